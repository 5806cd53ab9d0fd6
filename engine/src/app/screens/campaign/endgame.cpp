/*
 * Carries a finished match through its end screen to whatever follows. `keep_finished_match` takes
 * the outcome, the score and the last picture out of the match before leaving it, then loads the
 * screen. There `tick_endgame` runs the handler of the current step, from a possible message
 * through darkening and choosing to the glamour picture, the scores and the panel. Input only sets
 * `clicked`, which the glamour and score steps use up. The shared `EndgameState` counts as active
 * while its `match` is set, and `release_endgame` ends that.
 */
#include "app/screens/campaign/endgame.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <exception>
#include <utility>

#include "app/controls/touch/touch-state.h"
#include "app/core/options/options.h"
#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/match/match-clock.h"
#include "app/match/view/match-entry.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/end-panel.h"
#include "app/screens/campaign/glamour.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-sounds.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/notices/start-notices.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"
#include "assets/store/asset-store.h"
#include "base/measures.h"
#include "formats/decoded.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/screens/screen-registry.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace front = ui::frontend_state;
using data::campaign::CampaignFile;
using data::campaign::CampaignPath;

constexpr u32 second = ticks_a_second, column_pause = 10, sound_delay = 2 * second;
// Ten shades from level -19 down to -28, each made on the pixels the one before has left.
constexpr i32 shade_steps = 10, first_shade = -19;
constexpr u32 shade_pause = 2;

// A campaign mission brings its own multipliers, while other matches take them from the scenario.
// A missing key counts as "0", and `atof` makes 0 of text that is no number.
ui::campaign::ScoreFactors score_factors(Runtime& runtime, bool campaign) {
  if (campaign) {
    const CampaignFile& mission = campaign_state(runtime).campaign;
    return {mission.kill_multiplier, mission.time_multiplier};
  }
  const auto value = [&](const char* key) {
    return static_cast<f32>(std::atof(scenario_value(runtime, key).value_or("0").c_str()));
  };
  return {value("killmul"), value("timemul")};
}

// The picture of high resolution comes over it.
Image blank_glamour() {
  // The size matters as well as the colour: `choose` skips the glamour step for a picture of width
  // 0.
  constexpr u8 dark[] = {8, 17, 25};
  Image picture;
  picture.width = 640;
  picture.height = 480;
  picture.rgb.resize(std::size_t{640} * 480 * 3);
  for (std::size_t i = 0; i < picture.rgb.size(); ++i) picture.rgb[i] = dark[i % 3];
  return picture;
}

// An empty image means that there is nothing to show, and `choose` then goes straight to the
// scores. A named file that is missing is replaced by a stock picture. One that can't be read or
// decoded is reported on stderr and gives the empty image, so a bad picture doesn't stop the end
// screen.
Image load_glamour(Runtime& runtime) {
  if (end_presentation_enabled(runtime)) return blank_glamour();
  const std::string* name = campaign_path(&campaign_state(runtime).campaign, CampaignPath::glamour_picture);
  if (!name || name->empty()) return {};
  std::string path = "bitmaps/glamour/" + *name;
  if (!runtime.assets.file_size(path)) path = "bitmaps/glamour/Arm01.PCX";
  try {
    return ui::decoded::require(decode_pcx(runtime.assets.read(path).bytes), path);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "glamour picture unavailable: %s\n", error.what());
    return {};
  }
}

// The panel is opened here, before the bars have run. `EndgameStep::panel` comes only when they
// have settled.
void show_scores(Runtime& runtime, EndgameState& endgame) {
  endgame.step = EndgameStep::scores;
  endgame.glamour = {};
  open_end_panel(runtime);
}

bool is_won_mission(const FinishedMatch& match) {
  return match.kind == data::campaign::SessionKind::campaign && match.won();
}

void tell_extensions(Runtime& runtime, MatchEvent event) {
  call_hook_or_report(runtime.extension, &Extension::match_event, hook_error_report(runtime), runtime, event);
}

// After the last mission of a campaign comes its movie, and then the main menu.
void end_campaign(Runtime& runtime) {
  FrontendSession& session = frontend_session(runtime);
  const bool movies = offers_movies() && (session.state.application_flags & front::movies_allowed);
  const u8 ending = !movies                         ? front::at::main_menu
                    : session.preferences.side == 0 ? front::at::first_ending
                                                    : front::at::second_ending;
  // This resets the very `EndgameState` that the step handlers hold by reference, match included,
  // so they must return right after `end_campaign`.
  release_endgame(runtime);
  set_frontend_state(session.state, frontend_hosts(runtime), ending);
  // The states get at most three passes to leave this screen. If they haven't by then, the main
  // menu is loaded directly, so the player isn't left on an end screen without a match.
  for (i32 pass = 0; pass < 3 && runtime.state.screen == Screen::campaign_end; ++pass) run_frontend_states(runtime);
  if (runtime.state.screen == Screen::campaign_end) load(runtime, Screen::main_menu);
  if (!offers_movies()) show_missing_content(runtime, MissingContent::further_missions);
}

void start_darkening(EndgameState& endgame, u32 now) {
  endgame.step = EndgameStep::darken;
  endgame.shades_made = 0;
  endgame.shaded_at = now;
}

// Makes one shade whenever at least two ticks have passed, so ten take at least 20 ticks, two
// thirds of a second. The call after the tenth switches the output back and moves on to `choose`,
// which runs on the next tick.
void tick_darkening(Runtime& runtime, EndgameState& endgame, u32 now) {
  if (endgame.shades_made == shade_steps) {
    finish_battlefield_shade(runtime);
    endgame.step = EndgameStep::choose;
  } else if (now >= endgame.shaded_at + shade_pause) {
    endgame.shaded_at = now;
    shade_battlefield(runtime.endgame.make(), first_shade - endgame.shades_made++);
  }
}

// Only a multiplayer match goes through the message step. It is entered even when there is no
// text, and `tick_endgame` leaves it as soon as no dialog is open.
void begin(Runtime& runtime, EndgameState& endgame, u32 now) {
  if (endgame.match->kind != data::campaign::SessionKind::multiplayer) return start_darkening(endgame, now);
  tell_extensions(runtime, MatchEvent::endgame_started);
  endgame.step = EndgameStep::message;
  constexpr u8 left_by_choice = 2;
  // Taking the reason out of the match keeps the message from being shown again if this step is
  // run once more.
  const u8 reason = std::exchange(endgame.match->leave_reason, u8{0});
  if (reason == 0 || reason == left_by_choice || !runtime.extension.disconnect_text) return;
  const char* text = call_hook_or_raise(runtime.extension, &Extension::disconnect_text, reason);
  if (text) show_frontend_message(runtime, translate_ui(text), 320, true, true);
}

// Decides what follows the darkening. Winning the last mission ends the campaign at once where a
// movie is allowed, unless the high resolution presentation is enabled: then `ends_campaign` puts
// that off until the player has clicked the picture away. Other won missions show their glamour
// picture first. Lost missions, skirmishes and multiplayer matches load none and go on to the
// scores.
void choose(Runtime& runtime, EndgameState& endgame) {
  const bool mission_won = is_won_mission(*endgame.match);
  if (mission_won && !endgame.can_continue && campaign_state(runtime).campaign.no_movie == 0) {
    if (!end_presentation_enabled(runtime)) return end_campaign(runtime);
    endgame.ends_campaign = true;
  }
  if (mission_won) endgame.glamour = load_glamour(runtime);
  if (!endgame.glamour.width) return show_scores(runtime, endgame);
  endgame.step = EndgameStep::glamour;
  endgame.glamour_since = endgame_now(runtime.endgame.get());
}

// Looks at the state of the button and the fingers at this moment, so holding either counts as
// well as a new press.
bool pointer_down(Runtime& runtime) {
  return (SDL_GetMouseState(nullptr, nullptr) & SDL_BUTTON_LMASK) || touch_finger_count(runtime);
}

// The fade itself is drawn by `draw_glamour`; this only waits for it, starts the narration once,
// and then watches for a click.
void tick_glamour(Runtime& runtime, EndgameState& endgame, u32 now) {
  if (now < endgame.glamour_since + glamour_fade) return;
  if (!std::exchange(endgame.narrated, true)) {
    // Moving the start makes the wait below count from this tick. With `now` at 100 it becomes 95,
    // and clicks are taken after 95 + 5 + 30 = 130.
    endgame.glamour_since = now - glamour_fade;  // the first frame may have taken its time
    const std::string* sound = campaign_path(&campaign_state(runtime).campaign, CampaignPath::glamour_sound);
    if (sound && !end_presentation_enabled(runtime)) play_briefing_narration(runtime, *sound, sound_delay);
  }
  // A press that comes too early isn't lost: it stays in `clicked` and is used when this second is
  // over.
  if (now <= endgame.glamour_since + glamour_fade + second) return;
  if (!pointer_down(runtime) && !std::exchange(endgame.clicked, false)) return;
  // Leaving the picture cuts off narration that is still playing.
  stop_briefing_audio(sounds(runtime));
  endgame.ends_campaign ? end_campaign(runtime) : show_scores(runtime, endgame);
}

// Starts the columns one after another while the bars already started go on growing. `continue_at`
// begins at 0, so the first column starts without a wait. After a column started at tick 100 the
// next comes at 111, since `now` must exceed 110.
void tick_scores(Runtime& runtime, EndgameState& endgame, u32 now) {
  advance_score_bars(endgame.scores, now);
  if (score_bars_settled(endgame.scores)) {
    endgame.step = EndgameStep::panel;
    return;
  }
  const bool clicked = std::exchange(endgame.clicked, false);
  // With other machines in the match, a click can't cut the wait between columns short.
  const bool hurries = clicked && endgame.match->kind != data::campaign::SessionKind::multiplayer;
  if (!hurries && now <= endgame.continue_at) return;
  if (clicked) {
    for (std::size_t column = 0; column < ui::campaign::score_columns; ++column) {
      activate_score_column(endgame.scores, column);
    }
    play_interface_sound(runtime, "ActivateAllStatBars");
  }
  // `next_column` goes on counting after the last column until the bars have settled, so it has to
  // be checked before it is used.
  if (endgame.next_column < ui::campaign::score_columns) {
    activate_score_column(endgame.scores, endgame.next_column);
    const bool last = endgame.next_column == ui::campaign::last_score_column;
    play_interface_sound(runtime, last ? "EndGameScore" : "EndGameStatBar");
  }
  endgame.continue_at = now + column_pause;
  ++endgame.next_column;
}

void tick_endgame(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  EndgameState* endgame = runtime.endgame.get();
  if (!endgame || !endgame->match) return;
  const u32 now = endgame_now(endgame);
  switch (endgame->step) {
    case EndgameStep::begin:
      return begin(runtime, *endgame, now);
    case EndgameStep::message:
      // Any open dialog holds the end screen here, and the darkening starts from the tick at which
      // the last one is gone.
      if (!ui::frontend_dialogs::dialog_top()) start_darkening(*endgame, now);
      return;
    case EndgameStep::darken:
      return tick_darkening(runtime, *endgame, now);
    case EndgameStep::choose:
      return choose(runtime, *endgame);
    case EndgameStep::glamour:
      return tick_glamour(runtime, *endgame, now);
    case EndgameStep::scores:
      return tick_scores(runtime, *endgame, now);
    case EndgameStep::panel:
      return;
  }
}

// Until the scores stand, every key and every click only hurries them.
i32 take_endgame_input(const ScreenContext& context, void*) {
  // Nothing is taken without a finished match, or once the panel is there to be clicked. Before
  // that a press is noted in `clicked`, whatever key or button it was, and a release is answered
  // with 1 but changes nothing.
  EndgameState* endgame = context.runtime->endgame.get();
  if (!endgame || !endgame->match || endgame->step == EndgameStep::panel || !context.input) return 0;
  switch (context.input->kind) {
    case ScreenInputKind::key_down:
    case ScreenInputKind::button_down:
      endgame->clicked = true;
      return 1;
    case ScreenInputKind::key_up:
    case ScreenInputKind::button_up:
      return 1;
    default:
      return 0;
  }
}

}  // namespace

// Milliseconds are turned into thirtieths of a second, so 2000 ms give 2000 * 30 / 1000 = 60. SDL
// counts in 64 bits, so the product is formed before the result is cut to 32.
u32 endgame_now(const EndgameState* endgame) {
  return endgame && endgame->pinned_clock ? *endgame->pinned_clock : static_cast<u32>(SDL_GetTicks() * second / 1000);
}

// Loaded at first use and kept from then on, as `release_endgame` carries the archive over. While
// it has no sequences, each call tries the file again.
const formats::gaf::Archive& match_titles(Runtime& runtime) {
  auto& titles = runtime.endgame.make().titles;
  if (titles.sequences.empty()) append_gaf_file(runtime, titles, "anims/igtitles.gaf");
  return titles;
}

namespace {

// An active campaign session decides first; the network flag is looked at only without one.
data::campaign::SessionKind session_kind(Runtime& runtime) {
  using data::campaign::SessionKind;
  if (campaign_state(runtime).session_active) return SessionKind::campaign;
  return current_extension_state(runtime) & network_match ? SessionKind::multiplayer : SessionKind::skirmish;
}

// A letter for each mission.
void note_mission_result(Runtime& runtime, const FinishedMatch& match) {
  // A negative mission number turns into a huge index here and is dropped by the same check as one
  // past the end.
  auto& results = frontend_session(runtime).state.mission_results;
  if (const auto at = static_cast<std::size_t>(match.mission); at < results.size())
    results[at] = match.won() ? 'W' : 'L';
}

}  // namespace

void select_mission_ahead(Runtime& runtime) {
  const EndgameState* endgame = runtime.endgame.get();
  if (!endgame || !endgame->match) return;
  CampaignState& campaign = campaign_state(runtime);
  const i32 mission = endgame->match->mission;
  // After a win without a further mission, the one just played stays selected.
  select_mission(campaign, endgame->match->won() ? mission_after(campaign, mission).value_or(mission) : mission);
}

// The order matters: the picture, the clock, the colours and the score are all read from the
// running match, so `leave_match` must come after them. Without a match nothing happens.
void keep_finished_match(Runtime& runtime) {
  if (!runtime.match) return;
  EndgameState& endgame = runtime.endgame.make();
  if (!runtime.options.windowless_control) keep_battlefield_frame(runtime);
  const i32 outcome = std::exchange(endgame.outcome, 0);  // the next match has its own
  FinishedMatch match = finished_match(*runtime.match, campaign_state(runtime), session_kind(runtime), outcome);
  match.tick = match_clock(runtime).timing.tick;
  std::ranges::copy(runtime.view->interface_colours, match.interface_colours.begin());
  const bool mission = match.kind == data::campaign::SessionKind::campaign;
  endgame.match = match;
  // A lost mission can be played again, so only a won one needs another after it. Outside a
  // campaign this is false.
  endgame.can_continue = mission && (!match.won() || mission_after(campaign_state(runtime), match.mission));
  endgame.scores = layout_score_entries(
      ui::campaign::build_score_summary(*runtime.match->state.world, score_factors(runtime, mission)));
  // The state may still hold values from an earlier end, so the progress of the steps is set back
  // by hand.
  endgame.step = EndgameStep::begin;
  endgame.next_column = 0;
  endgame.continue_at = 0;
  endgame.narrated = endgame.clicked = false;
  if (mission) {
    note_mission_result(runtime, match);
    // Reads the match from `endgame`, so it has to follow the assignment above.
    select_mission_ahead(runtime);
  }
  music_end_game(runtime);
  tell_extensions(runtime, MatchEvent::finished_kept);
  leave_match(runtime);
  load(runtime, Screen::campaign_end);
}

// The message step is left out because its dialog needs the pointer.
bool end_screen_hides_cursor(const EndgameState* endgame, const RunState& state) {
  return state.screen == Screen::campaign_end && endgame && endgame->match && endgame->step < EndgameStep::panel &&
         endgame->step != EndgameStep::message;
}

// Puts everything back to its defaults except the title archive, which would have to be loaded
// again, and the pinned clock. A second call finds no match and returns, so extensions hear of
// each release once. They are told first, while the finished match can still be read.
void release_endgame(Runtime& runtime) {
  EndgameState* endgame = runtime.endgame.get();
  if (!endgame || !endgame->match) return;
  tell_extensions(runtime, MatchEvent::endgame_released);
  EndgameState fresh;
  fresh.titles = std::move(endgame->titles);
  fresh.pinned_clock = endgame->pinned_clock;
  *endgame = std::move(fresh);
}

// Not every number leads to the step of its own value. 0 and 1 do, 2 to 6 all become `choose`, 7
// gives the scores, and anything higher gives the panel.
void set_endgame_state(Runtime& runtime, i32 step) {
  EndgameState* endgame = runtime.endgame.get();
  if (!endgame || !endgame->match || step < 0) return;
  const bool shown = runtime.state.screen == Screen::campaign_end;
  // Steps past the message skip the darkening or have it behind them, so the output must go back
  // to the size of the menus here.
  if (step > static_cast<i32>(EndgameStep::message)) finish_battlefield_shade(runtime);
  if (step < static_cast<i32>(EndgameStep::scores)) {  // the glamour picture is loaded when it is chosen
    endgame->step =
        step <= static_cast<i32>(EndgameStep::message) ? static_cast<EndgameStep>(step) : EndgameStep::choose;
    if (shown) hide_end_panel(frontend_view(runtime));
    return;
  }
  endgame->step = step == static_cast<i32>(EndgameStep::scores) ? EndgameStep::scores : EndgameStep::panel;
  endgame->glamour = {};
  if (shown) open_end_panel(runtime);
}

// A briefing that the panel has led to may have been left for the main menu.
void run_pending_ending(Runtime& runtime) {
  // Runs in every frame on the main menu, but costs little: without a finished match
  // `release_endgame` returns at once.
  if (runtime.state.screen == Screen::main_menu) release_endgame(runtime);
}

void register_campaign_screens(ScreenRegistry& registry) {
  OverlayDesc scores;
  scores.name = "end-of-game score screen";
  scores.screen = Screen::campaign_end;
  scores.order = 10;
  scores.input = take_endgame_input;
  scores.tick = tick_endgame;
  scores.draw = draw_endgame;
  overlay_register(registry, scores);
}

// "outcome1" also stands behind a lost mission, since that can be continued. Null is returned only
// if the won campaign's movie follows and the picture is missing.
const char* campaign_end_background(const ScreenContext& context, void*) {
  const EndgameState* endgame = context.runtime->endgame.get();
  if (endgame && endgame->can_continue) return "outcome1";
  // A campaign that ends with a movie need not bring the picture.
  const bool movie_follows = endgame && endgame->match && is_won_mission(*endgame->match) &&
                             campaign_state(*context.runtime).campaign.no_movie == 0;
  return movie_follows && !context.runtime->assets.file_size("bitmaps/outcome0.pcx") ? nullptr : "outcome0";
}

void enter_campaign_end(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  hide_end_panel(frontend_view(runtime));
  load_logo_textures(frontend_view(runtime), runtime.assets);
  EndgameState* endgame = runtime.endgame.get();
  if (endgame) endgame->reopen_panel = false;
  // With a fresh match the panel stays hidden until `show_scores` opens it. It is opened at once
  // when there is no finished match, or when the player comes back to an end whose scores were
  // already reached.
  if (!endgame || !endgame->match || endgame->step >= EndgameStep::scores) open_end_panel(runtime);
}

void leave_campaign_end(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  music_main_menu(runtime);
  EndgameState* endgame = runtime.endgame.get();
  if (!endgame) return;
  endgame->missions.clear();
  // With `reopen_panel` set the finished match outlives the screen, so that coming back from the
  // briefing finds it.
  if (!endgame->reopen_panel) release_endgame(runtime);
}

}  // namespace zq::app
