/*
 * Runs one frame: events first, then screens, music, camera, devices, extension hooks and the
 * match, and the picture last. run_frame takes the events and leaves the rest to idle_tick, which
 * takes none from the queue itself. A quit in the state ends idle_tick early at two points, before
 * the match steps or anything is drawn. The match may go away within a frame, so steps that need
 * it ask for it again.
 */
#include "app/program/frame.h"

#include "app/controls/input/dispatch.h"
#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/finger-dispatch.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/panel-control.h"
#include "app/drawing/output/captures/captures.h"
#include "app/drawing/output/render.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/renderer/renderer-notices.h"
#include "app/match/console/match-options.h"
#include "app/match/menus/outcome.h"
#include "app/match/view/pointer/lost-unit-command.h"
#include "app/match/view/pointer/pointer.h"
#include "app/program/frame-duties.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/mods/running-installs.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/menu-item.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"
#include "platform/storage/log-files.h"
#include "view/speed.h"

namespace zq::app {
namespace {

bool match_runs(const Runtime& runtime) { return runtime.state.screen == Screen::match && runtime.match; }

void tick_extension_frame(Runtime& runtime) {
  call_hook_or_raise(runtime.extension, &Extension::frame, runtime, FrameStage::network);
}

}  // namespace

// A cleared flag doesn't cut the frame short; idle_tick looks only at the quit in the state, and
// the caller ends the loop afterwards.
void run_frame(Runtime& runtime, bool& running) {
  begin_loop_frame(frame_clock(runtime), runtime.options);
  dispatch_events(runtime, running);
  idle_tick(runtime);
  collect_finished_sounds(runtime.sounds.get(), runtime.state);
  platform::log_files::maintain();
}

void idle_tick(Runtime& runtime) {
  RunState& state = runtime.state;
  take_frame_time(runtime);
  poll_cinematic_panel(runtime);
  state.view_moved = false;
  tick_screen_packages(runtime);
  sync_engine_settings_menu_item(runtime);
  step_music(runtime);
  present_unit_announcements(runtime);
  if (state.quit) return;

  if (state.screen == Screen::briefing) tick_mission_briefing(runtime);
  move_match_camera(runtime);
  tick_pad(runtime);
  tick_touch(runtime);

  // Asked once, so that marks are made only in a frame that began a profile window. A match that
  // starts later in this frame is first profiled in the next one.
  const bool profiled = match_runs(runtime);
  if (profiled) begin_profile_window(runtime);
  tick_extension_frame(runtime);
  if (profiled) mark_profile(runtime, sim::profile::Category::sync);
  call_hook_or_raise(runtime.extension, &Extension::frame, runtime, FrameStage::replay);
  // The request may become a quit here, hence the second test right after it.
  finish_quit_request(runtime);
  if (state.quit) return;

  if (match_runs(runtime)) pick_cursor_unit(runtime);
  tick_scroll_bars(runtime);
  step_match_frame(runtime);
  // Has to follow the step, since a unit can be lost in it. The step can also end the match, so
  // both lines ask anew.
  if (match_runs(runtime)) drop_command_of_lost_unit(runtime);
  if (match_runs(runtime)) present_match_outcome(runtime);

  tell_renderer_records(runtime);
  tell_saves_moved(runtime);
  tell_found_install(runtime);
  tell_incomplete_mod(runtime);
  tell_mod_installs(runtime);

  render(runtime);
  // Back to 1 after each picture, so a fraction set for this one doesn't carry over into a frame
  // that sets none.
  state.tick_alpha = 1.0f;
  if (!runtime.options.windowless_control) capture_film_frame(runtime);
  // The window was begun for a match that may have ended since, so the match is tested as well.
  if (profiled && runtime.match) mark_profile(runtime, sim::profile::Category::render_static);
  // Waits until the picture is drawn and filmed, so that both still come before the match is
  // finished.
  if (state.screen == Screen::match && !runtime.options.windowless_control) finish_match_outcome(runtime);
}

// There is no default case, so compilers that check switches can point out a new screen without a
// label. Values outside the enumeration end at the last return, as none does. The views refer to
// literals and stay valid.
std::string_view screen_label(Screen screen) {
  switch (screen) {
    case Screen::main_menu:
      return "main menu";
    case Screen::single_player:
      return "single player";
    case Screen::skirmish:
      return "skirmish";
    case Screen::map_selection:
      return "map selection";
    case Screen::loading:
      return "loading";
    case Screen::match:
      return "match";
    case Screen::options:
      return "options";
    case Screen::sound:
      return "sound";
    case Screen::visuals:
      return "visuals";
    case Screen::speeds:
      return "speeds";
    case Screen::music:
      return "music";
    case Screen::new_campaign:
      return "new campaign";
    case Screen::any_mission:
      return "any mission";
    case Screen::load_game:
      return "load game";
    case Screen::campaign_end:
      return "campaign end";
    case Screen::briefing:
      return "briefing";
    case Screen::none:
      break;
  }
  return "unnamed screen";
}

}  // namespace zq::app
