/*
 * Runs the front end one step at a time: `dispatch` picks a function by the state number, and that
 * function acts on the signal, asks the host for work and may choose the next state or signal. A
 * change of state puts the signal back to `entered`, so the new state can set itself up at the
 * next dispatch; many screens then move on to `settled`, where they idle until another signal
 * arrives. A signal left in `pending_signal` is taken over when the next dispatch begins.
 * Everything remembered between dispatches is in `State`, and all outside effects go through
 * `Host`.
 */
#include "ui/frontend-state/state-machine.h"

namespace zq::ui::frontend_state {
namespace {

constexpr i32 campaign_maps = 1, skirmish_maps = 2, all_maps = 0;

// Ends the set-up of a state: the next dispatch idles instead of running the `entered` branch
// again.
void settle(State& state, Host& host) { set_frontend_signal(state, host, signal::settled); }

// Clears bits 1, 4 and 8 of `flags` and bits 4 and 16 of `mode_flags`, and keeps the rest: `flags`
// of 15 becomes 2. A launch flag left from the last match would make `tick_frontend_mode` look for
// a game to start again.
void clear_mode_flags(State& state) {
  state.flags &= static_cast<u8>(~(1u | game_launched | single_player_entered));
  state.mode_flags &= static_cast<u8>(~(4u | 16u));
}

void play_start_up(State& state, Host& host) {
  host.step(Step::start_up, state);
  host.set_cursor_visible(state, false);
  // With movies off or the intro skipped, `play_movie_at_start` keeps its value, so the long intro
  // still waits for a later start.
  if ((state.application_flags & movies_allowed) && !state.skip_intro) {
    host.play_movie(state, movie::intro);
    if (state.play_movie_at_start) {  // the long intro plays at the first start only
      set_frontend_state(state, host, at::intro);
      // Cleared before the save step, so that the step already sees 0.
      state.play_movie_at_start = 0;
      host.step(Step::save_preferences, state);
      return;
    }
  }
  set_frontend_state(state, host, at::main_menu);
}

void play_movie_then_main_menu(State& state, Host& host, std::string_view movie) {
  host.step(Step::leave_menu, state);
  host.play_movie(state, movie);
  set_frontend_state(state, host, at::main_menu);
}

void run_main_menu(State& state, Host& host) {
  // The switch reads the signal after this step, so one that the host sets with
  // `set_frontend_signal` during it is handled in the same dispatch.
  host.step(Step::menu, state);
  switch (state.signal) {
    // There is no `settle` here, unlike in `run_single_player`: the signal stays `entered` until
    // something else changes it.
    case signal::entered:
      host.select_map_list(state, all_maps);
      host.step(Step::set_up_main_menu, state);
      host.step(Step::main_menu_shown, state);
      host.set_cursor_visible(state, true);
      break;
    case signal::settled:
      host.step(Step::idle, state);
      break;
    case signal::single_player:
      state.flags |= single_player_entered;
      set_frontend_state(state, host, at::single_player);
      host.step(Step::leave_menu, state);
      break;
    case signal::restart:
      set_frontend_state(state, host, at::start_up);
      break;
    case signal::exit:
      host.step(Step::clear_selection, state);
      host.step(Step::leave_menu, state);
      host.shut_down(state);
      break;
    case signal::credits:
      set_frontend_state(state, host, at::closing_movie);
      break;
    default:
      break;
  }
}

// Takes two dispatches: the first only settles, the second plays `movie` and then the closing one.
// The launch flag is cleared on the way out, so the finished match doesn't count as a new launch.
void play_ending(State& state, Host& host, std::string_view movie) {
  if (state.signal == signal::entered) return settle(state, host);
  if (state.signal != signal::settled) return;
  host.play_movie(state, movie);
  host.play_movie(state, movie::ending_5);
  state.flags &= static_cast<u8>(~game_launched);
  set_frontend_state(state, host, at::main_menu);
  host.set_app_mode(state, app_mode::front_end);
}

void run_single_player(State& state, Host& host) {
  host.step(Step::menu, state);
  switch (state.signal) {
    case signal::entered:
      host.step(Step::set_up_single_player, state);
      host.step(Step::reset_player_slots, state);
      settle(state, host);
      break;
    case signal::settled:
      host.step(Step::idle, state);
      break;
    case signal::back:
      set_frontend_state(state, host, at::main_menu);
      break;
    case signal::new_campaign:
    case signal::any_mission:
      host.open_new_game_panel(state, 1);
      set_frontend_state(state, host, at::new_game);
      // Settled at once, because `run_new_game` does nothing but its menu step for `entered` and
      // would not idle.
      settle(state, host);
      break;
    case signal::skirmish:
      host.step(Step::load_preferences, state);
      host.select_map_list(state, skirmish_maps);
      // Left at `entered`, so that `run_match_choice` does the set-up at the next dispatch.
      set_frontend_state(state, host, at::skirmish);
      break;
    case signal::load_game:
      set_frontend_state(state, host, at::load_game);
      // Set up from here, once the state has changed, because `run_load_game` has no `entered`
      // branch.
      host.step(Step::set_up_load_game, state);
      settle(state, host);
      break;
    default:
      break;
  }
}

void run_new_game(State& state, Host& host) {
  host.step(Step::menu, state);
  if (state.signal == signal::settled) host.step(Step::idle, state);
  if (state.signal == signal::back) return set_frontend_state(state, host, at::single_player);
  if (state.signal != signal::campaign && state.signal != signal::mission) return;
  host.select_map_list(state, campaign_maps);
  // The signal is read for the argument before `set_frontend_state` runs and puts it back to
  // `entered`.
  set_frontend_state(state, host, state.signal == signal::campaign ? at::campaign : at::any_mission);
}

// A screen on which a match is chosen, until it is launched or the player goes back.
void run_match_choice(State& state, Host& host, Step set_up, void (*go_back)(State&, Host&)) {
  host.step(Step::menu, state);
  if (state.signal == signal::entered) {
    host.step(set_up, state);
    settle(state, host);
  } else if (state.signal == signal::settled) {
    host.step(Step::idle, state);
  } else if (state.signal == signal::launch) {
    // Only marks the launch; state and signal stay as they are. `tick_frontend_mode` sees the flag
    // and asks the host which kind of game to start.
    state.flags |= game_launched;
  } else if (state.signal == signal::back) {
    go_back(state, host);
  }
}

void leave_skirmish(State& state, Host& host) { set_frontend_state(state, host, at::single_player); }

void run_load_game(State& state, Host& host) {
  if (state.signal == signal::settled) host.step(Step::idle, state);
  if (state.signal == signal::back) set_frontend_state(state, host, at::single_player);
}

// Going back depends on how the player got here. A mission chosen from the new game panel leads
// back to that panel, `next_mission` hands over to the end-of-mission mode without changing the
// state, and the last campaign state goes to the single player screen.
void leave_campaign(State& state, Host& host) {
  if (state.state == at::campaign || state.state == at::any_mission) {
    // Comes before the change of state, because the panel's kind is read from the old number: 1
    // for `any_mission`, 0 for `campaign`.
    host.open_new_game_panel(state, state.state == at::any_mission ? 1 : 0);
    set_frontend_state(state, host, at::new_game);
    settle(state, host);
  } else if (state.state == at::next_mission) {
    host.step(Step::leave_mode, state);
    host.step(Step::enter_end_mission, state);
    host.set_app_mode(state, app_mode::end_of_mission);
    host.set_endgame_state(state, 7);
    host.step(Step::mode_entered, state);
  } else {
    host.set_app_mode(state, app_mode::front_end);
    set_frontend_state(state, host, at::single_player);
  }
}

}  // namespace

// The host hears of the change twice, with the old number still in place and then with the new
// one. Both signals are set together; otherwise an older pending signal would replace `entered` at
// the next dispatch and the set-up would be missed.
void set_frontend_state(State& state, Host& host, u8 number) {
  host.step(Step::state_changes, state);
  state.state = number;
  host.step(Step::state_changes, state);
  state.signal = state.pending_signal = signal::entered;
}

void set_frontend_signal(State& state, Host& host, u8 signal) {
  host.step(Step::state_changes, state);
  state.signal = state.pending_signal = signal;
}

void reset_to_main_menu(State& state, Host& host) {
  set_frontend_state(state, host, at::main_menu);
  host.step(Step::load_default_palette, state);
}

// Not called by the engine.
void enter_frontend_mode(State& state, Host& host) {
  // The state number isn't set here, so the front end can go on with the screen it had;
  // `reset_to_frontend_mode` goes to the main menu instead.
  host.set_cursor(state, cursor::normal);
  host.step(Step::mode_entered, state);
  clear_mode_flags(state);
  host.select_map_list(state, all_maps);
  host.step(Step::enter_front_end, state);
  host.set_app_mode(state, app_mode::front_end);
}

// Not called by the engine.
void reset_to_frontend_mode(State& state, Host& host) {
  reset_to_main_menu(state, host);
  clear_mode_flags(state);
  host.select_map_list(state, all_maps);
  host.step(Step::enter_front_end, state);
  host.step(Step::reset_front_end, state);
  host.set_app_mode(state, app_mode::front_end);
}

void dispatch(State& state, Host& host, const StateHandler& handler) {
  if (state.pending_signal != state.signal) {
    host.step(Step::state_changes, state);
    state.signal = state.pending_signal;
  }
  // The hook sees the signal already taken over and may replace any state, built-in ones included.
  // State 6 has no case below, so it does nothing unless a hook handles it.
  if (handler.hook && handler.hook(handler.context, state, host)) return;

  switch (state.state) {
    case at::start_up:
      return play_start_up(state, host);
    case at::intro:
      return play_movie_then_main_menu(state, host, movie::intro_followup);
    case at::main_menu:
      return run_main_menu(state, host);
    case at::closing_movie:
      return play_movie_then_main_menu(state, host, movie::ending_5);
    case at::first_ending:
      return play_ending(state, host, movie::ending_3);
    case at::second_ending:
      return play_ending(state, host, movie::ending_4);
    case at::package:
      host.step(Step::menu, state);
      if (state.signal == signal::settled) host.step(Step::idle, state);
      return;
    case at::single_player:
      return run_single_player(state, host);
    case at::new_game:
      return run_new_game(state, host);
    case at::skirmish:
      return run_match_choice(state, host, Step::set_up_skirmish, leave_skirmish);
    case at::load_game:
      return run_load_game(state, host);
    case at::campaign:
    case at::any_mission:
    case at::next_mission:
    case at::last_campaign_state:
      return run_match_choice(state, host, Step::set_up_campaign, leave_campaign);
    default:
      return;
  }
}

// Not called by the engine.
void tick_frontend_mode(State& state, Host& host, const StateHandler& handler) {
  host.step(Step::before_dispatch, state);
  dispatch(state, host, handler);
  i32 mode = 0;
  // A launch goes before the handler's mode: kind 1 gives mode 4, kind 2 gives mode 5, and the
  // handler is asked only while the mode is still 0.
  if ((state.flags & game_launched) && host.query(Query::launch_kind, state) == 1) mode = 4;
  if (!mode && (state.flags & game_launched) && host.query(Query::launch_kind, state) == 2) mode = 5;
  if (!mode && handler.mode) mode = handler.mode(handler.context, state);
  if (mode) {
    host.step(Step::leave_mode, state);
    host.set_app_mode(state, mode);
  }
  host.step(Step::leave_mode, state);
  host.step(Step::after_mode, state);
  host.step(Step::mode_entered, state);
}

}  // namespace zq::ui::frontend_state
