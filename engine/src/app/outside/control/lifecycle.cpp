// Lifecycle commands: a client moves the game between its states, by the ways that the menus take.
#include <algorithm>

#include "app/core/clocks/match-time.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/match-clock.h"
#include "app/match/menus/match-menus.h"
#include "app/match/menus/outcome.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/match-entry.h"
#include "app/outside/control/control-state.h"
#include "app/outside/control/parameters.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/end-panel.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-match.h"
#include "app/sound/sounds.h"
#include "sim/rules/scenario/scenario.h"
#include "view/speed.h"

namespace zq::app {
namespace {

using namespace local_control;
using sim::scenario::Outcome;
using ui::frontend::SavePathUse;

// The longest stay after a quit; a client that reads its receipt sooner shortens it.
constexpr std::chrono::seconds time_to_read_quit_receipt{1};

// Syncs first, because the operation before it may have brought or removed a match. Otherwise the
// answer would carry the old epoch, and the client's next request would be refused as stale.
Result snapshot(Runtime& runtime) {
  sync_local_control_match(runtime);
  return success(local_control_session(runtime));
}

// For operations that report failure only through the status line of the game.
Result as_the_game_says(const Runtime& runtime) {
  return failure("operation_failed", as_utf8(runtime.state.status_text));
}

// False for a finished skirmish, which has an outcome title but no campaign session.
bool mission_finished(Runtime& runtime) {
  return outcome_title_shown(runtime) && campaign_state(runtime).session_active;
}

// --- The program and its sessions ---

Result quit(Runtime& runtime, const Request&) {
  ControlQuit& quit = runtime.local_control.make().quit;
  // This only marks the quit as carried out. poll_local_control ends the program in a later pass,
  // once may_leave agrees.
  quit.quitting = true;
  quit.deadline = std::chrono::steady_clock::now() + time_to_read_quit_receipt;
  return success(object());
}

// Works from any state: a match is left only if there is one, and the briefing's audio is stopped
// before the screen changes.
void show_main_menu(Runtime& runtime) {
  stop_briefing_audio(sounds(runtime));
  if (runtime.match) leave_match(runtime);
  release_endgame(runtime);
  load(runtime, Screen::main_menu);
}

Result start(Runtime& runtime, const Request& request) {
  // Only start_failed leads back to the main menu. Other failures, such as invalid parameters,
  // leave the current screen and match as they are.
  Result result = local_control_start(runtime, request);
  if (result.code == "start_failed") show_main_menu(runtime);
  return result;
}

Result return_to_menu(Runtime& runtime, const Request&) {
  show_main_menu(runtime);
  return snapshot(runtime);
}

// restart_match gives no result that is used here, so success is judged by whether a match exists
// afterwards.
Result restart(Runtime& runtime, const Request&) {
  restart_match(runtime);
  return runtime.match ? snapshot(runtime) : as_the_game_says(runtime);
}

// --- Time ---

Result too_late() { return failure("session_finished", "an ended match cannot pause or resume"); }

Result pause_match(Runtime& runtime, const Request&) {
  // The match may have ended after the command was admitted, so this is tested when it runs.
  if (outcome_title_shown(runtime)) return too_late();
  match_clock(runtime).paused = true;
  return snapshot(runtime);
}

Result resume_match(Runtime& runtime, const Request&) {
  if (outcome_title_shown(runtime)) return too_late();
  // The match has to be on screen again before the clock runs. If that fails, the pause stays as
  // it was.
  if (!return_to_match_for_close(runtime))
    return failure("unsupported_state", "the match cannot resume from this screen");
  match_clock(runtime).paused = false;
  // An open match menu holds a pause of its own, which clearing the clock's flag doesn't end.
  if (match_menu_shown(runtime)) resume_match_pause(runtime);
  return snapshot(runtime);
}

Result set_speed(Runtime& runtime, const Request& request) {
  const auto speed = integer_value(find(request.params, "speed"));
  const sim::speed::Range range = game_speed_range(runtime);
  // Compared as a 64-bit value, so that a huge number is refused here and not cut down to a valid
  // speed by the cast below. Both ends of the range are allowed.
  if (!speed || *speed < range.min || *speed > range.max) {
    return failure("invalid_params", "speed is outside the current rules");
  }
  set_game_speed(runtime, static_cast<i32>(*speed));
  return snapshot(runtime);
}

// --- Saved games ---

std::optional<std::string> saved_game_name(const Request& request) {
  constexpr std::size_t max_name_bytes = 128;
  const std::string_view name = string_value(find(request.params, "filename")).value_or("");
  // The name is appended to SAVEGAME\, so separators, a drive colon and the dot names are refused
  // to keep the file in that folder. The set of characters is given with its length, 4, because it
  // ends in a NUL that would otherwise be lost.
  const bool plain = !name.empty() && name.size() <= max_name_bytes && name != "." && name != ".." &&
                     name.find_first_of(std::string_view{"/:\\\0", 4}) == name.npos;
  return plain ? std::optional{std::string{name}} : std::nullopt;
}

Result bad_pause_option() { return failure("invalid_params", "paused must be a boolean session.load option"); }
Result bad_file_name() { return failure("invalid_params", "filename must be a plain saved-game filename"); }

Result save_game(Runtime& runtime, const Request& request) {
  // Refused even when false, since the option belongs to session.load; a client that sends it here
  // would expect an effect it doesn't have.
  if (find(request.params, "paused")) return bad_pause_option();
  const auto name = saved_game_name(request);
  if (!name) return bad_file_name();
  const auto path = game_file_path(runtime, "SAVEGAME\\" + *name, SavePathUse::writing);
  Node answer = object({{"filename", string(*name)}});
  // Without a window nothing has ended the mission yet, and what is worth saving is the state after it.
  if (runtime.options.windowless_control && mission_finished(runtime)) {
    // Taken before finish_match_outcome, which normally removes the match and with it the figures
    // of the final state.
    put(answer, "terminal_state", local_control_session(runtime));
    finish_match_outcome(runtime);
    // A match that is still there means that the outcome hasn't been completed, so nothing is
    // written.
    if (runtime.match) return failure("transition_deferred", "the mission's normal outcome hook deferred saving");
  }
  // Once a mission has been finished, the save holds the campaign between two missions, not a
  // running match.
  const auto save = runtime.match ? save_match_game : save_between_missions;
  return save(runtime, path, "Local game", 0) ? success(std::move(answer)) : as_the_game_says(runtime);
}

Result load_game(Runtime& runtime, const Request& request) {
  const Node* paused = find(request.params, "paused");
  // A missing option is fine and means no pause; one that is present must be a boolean.
  if (paused && !bool_value(paused)) return bad_pause_option();
  const auto name = saved_game_name(request);
  if (!name) return bad_file_name();
  if (!load_saved_game(runtime, game_file_path(runtime, "SAVEGAME\\" + *name, SavePathUse::reading))) {
    return as_the_game_says(runtime);
  }
  // A save made between missions loads no match, so there is nothing to pause. The answer then
  // says paused: false, even if the client asked for true.
  if (bool_value(paused) == true && runtime.match && !outcome_title_shown(runtime)) match_clock(runtime).paused = true;
  return success(
      object({{"filename", string(*name)}, {"paused", boolean(runtime.match && match_clock(runtime).paused)}}));
}

// --- From one mission to the next ---

bool start_briefed_mission(Runtime& runtime) {
  // The conditions run in order: the default button is pressed only on the briefing screen, and
  // the match is looked for only after that press. A press that starts no match counts as a
  // failure.
  return runtime.state.screen == Screen::briefing && press_briefing_default(runtime, false) && runtime.match;
}

// Goes through the end of a mission as a player would: outcome, end panel, briefing, next match.
// The outcome and mission number are passed in, because they come from different places depending
// on whether the match still exists.
Result continue_after(Runtime& runtime, Outcome outcome, i32 mission) {
  if (outcome != Outcome::victory && outcome != Outcome::defeat) {
    return failure("session_unfinished", "the mission has no terminal victory or defeat");
  }
  const i32 missions = campaign_count_missions(campaign_state(runtime).campaign);
  if (mission < 0 || mission >= missions) {
    return failure("operation_failed", "the finished mission is outside its installed campaign");
  }
  // The client gets the final state of the finished mission along with the new one, so it is kept
  // before the match goes.
  Node terminal_state = local_control_session(runtime);
  finish_match_outcome(runtime);
  if (runtime.match) return failure("transition_deferred", "the mission's normal outcome hook deferred continuation");
  // Missions count from 0: in a campaign of 5, a victory in mission 4 completes it. A defeat in
  // mission 4 goes on through the end panel.
  if (outcome == Outcome::victory && mission == missions - 1) {
    return success(object({{"status", string("campaign_complete")}, {"terminal_state", std::move(terminal_state)}}));
  }

  if (runtime.state.screen != Screen::campaign_end) {
    return failure("operation_failed", "the normal campaign end screen did not open");
  }
  open_end_panel(runtime);
  // The panel's default action has to lead to a briefing, since start_briefed_mission fails on any
  // other screen.
  activate_end_panel_default(runtime);
  if (!start_briefed_mission(runtime)) return as_the_game_says(runtime);
  Result next = snapshot(runtime);
  // Added to the snapshot of the new match, so one answer holds both states.
  put(next.value, "terminal_state", std::move(terminal_state));
  return next;
}

// Handles three situations in turn: a finished mission still loaded, a briefing that waits for its
// start, and a mission whose match has already gone, for example because session.save finished it.
Result continue_campaign(Runtime& runtime, const Request& request) {
  if (!runtime.options.windowless_control) {
    return failure("unsupported_mode", "explicit continuation requires a windowless socket session");
  }
  if (!request.params.items.empty()) return failure("invalid_params", "continuation takes an empty parameter object");
  const EndgameState& endgame = runtime.endgame.make();
  const CampaignState& campaign = campaign_state(runtime);
  if (runtime.match) {
    if (!mission_finished(runtime)) {
      return failure("session_unfinished", "continuation requires a finished campaign mission");
    }
    return continue_after(runtime, static_cast<Outcome>(endgame.outcome), campaign.campaign.mission_index);
  }
  // A briefing opened from within a match is excluded; only one that precedes a mission can start
  // it.
  if (runtime.state.screen == Screen::briefing && !campaign.briefing.in_match) {
    return start_briefed_mission(runtime) ? snapshot(runtime) : as_the_game_says(runtime);
  }
  if (!endgame.match || endgame.match->kind != data::campaign::SessionKind::campaign) {
    return failure("no_session", "there is no finished campaign mission to continue");
  }
  // A save has bound the next mission meanwhile, so it is the finished match that knows which one was played.
  const bool won = static_cast<Outcome>(endgame.match->outcome) == Outcome::victory;
  // Whatever isn't a victory is passed on as a defeat, so the outcome check in continue_after
  // holds for this path.
  return continue_after(runtime, won ? Outcome::victory : Outcome::defeat, endgame.match->mission);
}

// Both functions below read this table, so a new row is admitted and carried out without further
// changes. With needs_match set, the operation may use runtime.match without a test.
constexpr struct Operation {
  std::string_view method;
  Result (*run)(Runtime& runtime, const Request& request);
  bool needs_match = false;
} operations[] = {
    {"session.pause", pause_match, true},
    {"session.resume", resume_match, true},
    {"session.speed", set_speed, true},
    {"session.restart", restart, true},
    {"session.return", return_to_menu},
    {"session.save", save_game},
    {"session.load", load_game},
    {"session.continue", continue_campaign},
    {"session.start_skirmish", start},
    {"session.start_mission", start},
    {"instance.quit", quit},
};

}  // namespace

bool lifecycle_method(std::string_view method) { return std::ranges::count(operations, method, &Operation::method); }

Result local_control_lifecycle(Runtime& runtime, const Request& request) {
  const Operation* operation = std::ranges::find(operations, request.method, &Operation::method);
  if (operation == std::end(operations)) return failure("unknown_method", "unrecognized lifecycle operation");
  // Tested when the command runs, so the client finds this failure in the receipt and not in the
  // answer to its request.
  if (operation->needs_match && !runtime.match) {
    return failure("no_session", "this lifecycle operation requires a loaded match");
  }
  return operation->run(runtime, request);
}

}  // namespace zq::app
