/*
 * Walks through the briefings of both sides, the sound test of the settings and a skirmish, and
 * compares what the probe recorded with what should have sounded. The dummy audio driver has to be
 * forced before audio starts, and the check then demands it of the open output. Each step silences
 * the routes and opens a phase of the probe, so that only its own sounds count. The report gains
 * its marks as steps pass, and is written along the way, at the end and after a failure.
 */
#include "checks/sound/audio-routing-check.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <exception>
#include <stdexcept>
#include <string>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"
#include "audio/output/output-choice.h"
#include "audio/output/sound-output.h"
#include "audio/routing-probe.h"
#include "audio/routing-report.h"
#include "checks/settings-clicks.h"
#include "checks/sound/audio-routing-match.h"
#include "checks/synthetic-clicks.h"
#include "platform/environment.h"
#include "ui/engine-settings/dialog/pages.h"
#include "ui/engine-settings/dialog/rows.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace probe = audio::routing_probe;
namespace preferences = ui::frontend_state::initialization;

// Serves both as the demand on the list of missions and as the measure of completeness: 2 sides of
// 25 make 50 briefings.
constexpr std::size_t missions_of_a_side = 25;
constexpr char sound_test_cue[] = "NotOKToBuild";

// Called before the first step of the check, so a bad destination fails at once and not after
// minutes. An existing file is refused, so an earlier report isn't overwritten.
fs::path report_path() {
  const auto wanted = platform::environment_value("KRY_AUDIO_ROUTING_REPORT");
  require(wanted && !wanted->empty(), "missing report destination");
  const fs::path path = path_from_utf8(*wanted);
  require(path.is_absolute() && !fs::exists(path) && fs::is_directory(path.parent_path()),
          "report needs a fresh absolute path with an existing parent");
  return path;
}

void turn_sounds_on(Runtime& runtime) {
  auto& chosen = frontend_session(runtime).preferences;
  chosen.fx_volume = 27;
  // Replaces the mode bits by mode 1 and adds speech; the other flags stay as they are. The placed
  // effects of the match later switch to mode 2.
  chosen.sound_flags =
      static_cast<u16>((chosen.sound_flags & ~preferences::sound::mode_mask) | 1 | preferences::sound::speech);
  apply_saved_volumes(runtime);
}

// --- Briefings ---

void click_briefing_control(Runtime& runtime, const char* name) {
  const auto* gadget = widget(runtime, name);
  require(gadget && gadget->common.active, "missing active briefing control");
  const auto& place = gadget->common;
  // A widget's place counts from the panel's corner: with the panel at x 100, a control at 20 and
  // 30 wide is clicked at 135.
  const auto panel = panel_origin(runtime);
  click_check_point(runtime, {panel.x + place.xpos + place.width / 2, panel.y + place.ypos + place.height / 2});
}

void hear_narration_alone(const char* stage) {
  // The window is reset before the wait, so that what was mixed earlier doesn't count towards this
  // stage.
  probe::reset_mix_window(true);
  probe::wait_for_mix(mix_wait);
  probe::stage(stage);
}

void let_effects_end(audio::game_audio::SdlWavPlayer& player) {
  const u64 begin = SDL_GetTicks();
  // Finished voices are collected before each look at the count. The loop polls every 10 ms and
  // gives up after mix_wait.
  for (player.collect_finished(); player.effect_voices() && SDL_GetTicks() - begin < mix_wait;
       player.collect_finished()) {
    SDL_Delay(10);
  }
  // Fails both when time ran out and when the narration ended too: what is measured next must be
  // the narration alone.
  require(!player.effect_voices() && player.stream_busy(),
          "briefing effects did not drain while the narration remained active");
}

bool same_narration_twice() {
  std::vector<std::string> heard;
  for (const auto& start : probe::current().starts) {
    // Starts that decoded nothing are left out. Exactly two must remain, one from the entry and
    // one from the replay, so a third start fails the check as well.
    if (start.route == "wav-stream" && start.decoded_frames > 0) heard.push_back(start.resource);
  }
  return heard.size() == 2 && heard[0] == heard[1];
}

void check_briefing(Runtime& runtime, std::size_t mission, const std::string& label) {
  auto& player = sounds(runtime).player;
  silence_routes(runtime);
  // The mission must be chosen and the phase opened before the briefing is shown, because showing
  // it starts the narration that the phase is to record.
  campaign_state(runtime).selected_mission = mission;
  probe::begin_phase(label);
  show_mission_briefing(runtime);
  require(runtime.state.screen == Screen::briefing && briefing_as_configured(runtime) && player.stream_busy(),
          "briefing entry did not start the packaged narration");
  player.collect_finished();
  require(!player.effect_voices(), "briefing entry has an unrelated effect voice");
  hear_narration_alone("entry");
  // The same control stops the narration and starts it again, so it is clicked twice, with a look
  // at the stream after each click.
  click_briefing_control(runtime, "SHUTUP");
  require(!player.stream_busy(), "narration toggle did not stop the stream");
  click_briefing_control(runtime, "SHUTUP");
  require(player.stream_busy(), "narration toggle did not restart the stream");
  let_effects_end(player);
  hear_narration_alone("toggle-replay");
  // Asked while the phase is still open, as it reads the current one. The click that leaves the
  // briefing comes after the phase.
  require(same_narration_twice(), "entry and replay did not decode and queue the same narration");
  probe::end_phase();
  click_briefing_control(runtime, "PrevMenu");
  require(runtime.state.screen == Screen::new_campaign && !player.stream_busy(),
          "leaving the briefing did not silence the narration");
}

// --- The sound test of the settings ---

// What keeps the settings from being clicked is told as this check's own failure.
template <class Clicks>
void in_settings(Clicks clicks) {
  try {
    clicks();
  } catch (const std::runtime_error& problem) {
    require(false, problem.what());
  }
}

void check_sound_test(Runtime& runtime, std::string& resource) {
  using ui::engine_settings::Setting;
  load(runtime, Screen::main_menu);
  in_settings([&] { open_settings_page(runtime, ui::engine_settings::Page::audio); });
  // The dialog can be used without a test for null: turning the page would have thrown if it
  // weren't open.
  const auto rows = open_rows(*engine_settings_dialog(runtime)).rows;
  require(std::ranges::any_of(rows, [](const auto& row) { return row.setting == Setting::test_effects_volume; }),
          "Audio page has no Sound Test row");
  resource = interface_sound_resource(runtime, sound_test_cue);
  require(!resource.empty(), "Sound Test has no selected registered cue");
  // Silences what opening the dialog and turning its page may have set off, so that the click
  // below is the only source of starts.
  silence_routes(runtime);
  probe::begin_phase("sound-test-pointer");
  in_settings([&] { click_setting(runtime, Setting::test_effects_volume); });
  probe::wait_for_mix(mix_wait);
  const auto starts = probe::current().starts;
  // Exactly one start is allowed, so a cue played twice fails just like a silent one.
  require(starts.size() == 1 && is_effect(starts[0], resource),
          "Sound Test pointer did not decode and start its registered cue");
  probe::end_phase();
  cancel_settings(runtime);
}

// Carries the report through the steps. A mark is set only after its step has returned, so after a
// failure the report shows how far the check came.
struct RoutingCheck {
  Runtime& runtime;
  fs::path file;
  audio::RoutingReport report{.sound_test_cue = sound_test_cue};

  void briefings() {
    for (i32 side = 0; side < 2; ++side) {
      frontend_session(runtime).preferences.side = side;
      load(runtime, Screen::new_campaign);
      for (std::size_t mission = 0; mission < missions_of_a_side; ++mission) {
        discover_campaigns(runtime);  // each briefing leads back to the first one listed
        require(campaign_state(runtime).mission_files.size() == missions_of_a_side, "needs 25 missions per side");
        // Sides count from 0 and missions from 1 in the label: the first mission of the second
        // side is "briefing-1-1".
        check_briefing(runtime, mission, "briefing-" + std::to_string(side) + "-" + std::to_string(mission + 1));
        ++report.fifty_briefings;
        // Written after each briefing, so that a run cut short still leaves its count so far.
        write_routing_report(file, report);
      }
    }
  }

  void all() {
    turn_sounds_on(runtime);
    briefings();
    check_sound_test(runtime, report.sound_test_resource);
    report.sound_test_pointer = true;
    {
      MatchRoutes match{runtime};
      match.check_responses();
      report.response_queue_priority = true;
      // Must come before the placed effects, which play the hit sound that this call finds and
      // keeps.
      report.battle_sound_resource = match.battle_sound();
      match.check_placed_effects();
      report.spatial_mix = true;
      match.check_music();
      report.music_categories = true;
    }
    require(report.fifty_briefings == 2 * missions_of_a_side, "incomplete briefing coverage");
    report.complete = true;
    write_routing_report(file, report);
  }
};

}  // namespace

void prepare_audio_routing_check(const Options& options) {
  if (!options.check_audio_routing) return;
  const char* driver = SDL_GetCurrentAudioDriver();
  // Audio that isn't running yet is no obstacle, nor is a dummy driver already in use. Audio
  // running with a different driver, or with none that can be named, is too late to change.
  const bool another = SDL_WasInit(SDL_INIT_AUDIO) && (!driver || std::string_view{driver} != "dummy");
  // SDL reads this hint when audio starts. Override priority puts it above the environment
  // variable of the same name.
  if (another || !SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "dummy", SDL_HINT_OVERRIDE)) {
    throw std::runtime_error("--check-audio-routing cannot enforce the dummy driver");
  }
  probe::enable();
}

void check_audio_routing(Runtime& runtime) {
  const Options& options = runtime.options;
  require(runtime.sdl.window && runtime.sdl.renderer && !options.mute && !options.headless_check,
          "requires the native window and active audio routes");
  // Asks the output that is really open, where the hint could only express a wish.
  require(audio::sound_output().driver_name() == "dummy", "device is not the dummy driver");
  // Built outside the try block: without a valid path there is no place for a report of the
  // failure.
  RoutingCheck check{runtime, report_path()};
  try {
    check.all();
  } catch (const std::exception& error) {
    check.report.failure = error.what();
    check.report.complete = false;
    try {
      write_routing_report(check.file, check.report);
    } catch (const std::exception&) {  // the first failure is the one to tell
    }
    // Once the inner handler is done, this throws the first error again, even if writing the
    // report failed too.
    throw;
  }
  std::printf("audio routing check v2: complete\n");
}

}  // namespace zq::app
