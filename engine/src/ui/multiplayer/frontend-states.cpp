/*
 * Drives the main menu and the multiplayer screens as a state machine: the state says which screen
 * is up, the signal what has just happened there. run_state handles one pass, in which a Pass
 * method picks the case for the current signal, has the host run steps, and sets the state or
 * signal that the next pass will see. The launched flag, set in the room, is what makes
 * handover_mode ask for the match.
 */
#include "ui/multiplayer/frontend-states.h"

#include <initializer_list>
#include <stdexcept>
#include <utility>

#include "sim/match-runtime/legacy-records.h"

namespace zq::netgame::frontend {
namespace {

using namespace ui::frontend_state;

// Steps and queries for a program that has these screens in its state machine. Ours has a screen host, and binds none.
namespace hook {
constexpr Step refresh_games{259}, lobby_start{265}, network_setup{267}, open_games{281}, close_games{282},
    enter_game{283}, open_room{287}, load_match{288}, room_entered{289}, run_room{290}, close_room{291},
    leave_room{292}, leave_session{293}, forget_players{294}, leave_program{295};
constexpr Query started_by_lobby{512}, lobby_present{513}, lobby_waits{514}, service_open{515};
}  // namespace hook

// Signals that only these states know.
constexpr u8 game_chosen = 17, lobby_game = 18, watch_game = 19, game_waits = 20, join_game = 21;
// The first two choose a map list, the last two are application modes. Mode 0 stands for no
// change, both in `pending_app_mode` and in what handover_mode returns.
constexpr i32 all_maps = 0, multiplayer_maps = 3, lobby_mode = 1, match_mode = 3;
constexpr u8 network_flag = 1, watching_flag = setup_option::watching;

// Binds the three objects of one run_state call, so that the handlers can be written without
// passing them on. It holds references only and keeps nothing from pass to pass.
struct Pass {
  MultiplayerFrontend& frontend;
  State& state;
  Host& host;

  void steps(std::initializer_list<Step> all) {
    for (const Step step : all) host.step(step, state);
  }
  bool ask(Query query) { return host.query(query, state) != 0; }
  void enter(u8 number) { set_frontend_state(state, host, number); }
  void signal(u8 number) { set_frontend_signal(state, host, number); }
  bool launch_wanted() const { return frontend.launch && frontend.launch->kind != 0; }

  // Throws on an index beyond the slots, so no handler writes outside the records.
  SlotRecord& local_entry() {
    if (state.slots_flag >= state.slot_records.size()) throw std::out_of_range("frontend local player index");
    return state.slot_records[state.slots_flag];
  }
  SlotRecord::Descriptor& local_descriptor() {
    if (!local_entry().descriptor) throw std::invalid_argument("frontend player descriptor is absent");
    return *local_entry().descriptor;
  }

  // Undoes what the single player signal of the main menu sets, so a change of mind there leaves
  // no stale flag.
  void choose_multiplayer() {
    host.select_map_list(state, multiplayer_maps);
    state.flags &= static_cast<u8>(~single_player_entered);
  }

  // True means that the state and signal have already been changed, and the caller must not set up
  // its own screen. run_games turns the signal left here into an ordinary entry.
  bool follow_lobby() {
    if (!ask(hook::started_by_lobby)) return false;
    state.flags |= network_flag;
    enter(games_state);
    signal(lobby_game);
    return true;
  }

  // Three ways in: on to the games for a program that a lobby started, a lobby start alone when
  // one waits, or the menu itself. `main_menu_entry` remembers the first way, because leave_room
  // then has no menu to return to and leaves the program.
  void enter_main_menu() {
    if (follow_lobby()) {
      frontend.main_menu_entry = true;
    } else if (!launch_wanted() && ask(hook::lobby_present) && ask(hook::lobby_waits)) {
      // Returns before the cursor is shown.
      return steps({hook::lobby_start});
    } else {
      host.select_map_list(state, all_maps);
      frontend.main_menu_entry = false;
      steps({Step::set_up_main_menu});
      // With a launch the menu is set up but passed at once: the next pass sees the multiplayer
      // signal.
      launch_wanted() ? signal(signal::multiplayer) : steps({Step::main_menu_shown});
    }
    host.set_cursor_visible(state, true);
  }

  void run_main_menu() {
    steps({Step::menu});
    switch (state.signal) {
      case signal::entered:
        return enter_main_menu();
      case signal::settled:
        steps({Step::idle});
        // The request is cleared as it is read, so the setup runs once for each.
        if (std::exchange(frontend.netsetup, false)) steps({hook::network_setup});
        return;
      case signal::single_player:
        state.flags |= single_player_entered;
        enter(at::single_player);
        return steps({Step::leave_menu});
      case signal::multiplayer:
        choose_multiplayer();
        enter(entry_state);
        return steps({Step::leave_menu});
      case signal::restart:
        return enter(at::start_up);
      case signal::exit:
        steps({Step::clear_selection, Step::leave_menu});
        return host.shut_down(state);
      case signal::credits:
        return enter(at::closing_movie);
    }
  }

  void run_entry() {
    steps({Step::menu});
    switch (state.signal) {
      case signal::entered:
        // Does what the main menu does on its multiplayer signal, once for a launch.
        if (std::exchange(frontend.launch_applied, false)) choose_multiplayer();
        if (follow_lobby()) return;
        steps({open_multiplayer_screens});
        return signal(signal::settled);
      case signal::settled:
        return steps({Step::idle});
      case signal::launch:
        // Until the service is open the state and signal stay, so a later pass asks again.
        if (ask(hook::service_open)) enter(games_state);
        return;
      case signal::back:
        return enter(at::main_menu);
      case signal::load_game:
        enter(at::load_game);
        steps({Step::set_up_load_game});
        return signal(signal::settled);
    }
  }

  void run_games() {
    steps({Step::menu});
    switch (state.signal) {
      case signal::entered:
        // Settled is signalled before the steps run, so a signal that one of them sets in the
        // state isn't overwritten.
        signal(signal::settled);
        return steps({Step::reset_player_slots, hook::open_games, hook::refresh_games});
      case signal::settled:
        return steps({Step::idle, hook::refresh_games});
      case signal::back:
        steps({hook::close_games});
        return enter(entry_state);
      case game_chosen:
        steps({hook::enter_game});
        return enter(room_state);
      case lobby_game:
        return signal(signal::entered);
      case watch_game:
        local_descriptor().flags |= watching_flag;
        // Starts the state over, now with the watching flag in the local descriptor.
        return signal(signal::entered);
      case game_waits:
        return steps({Step::idle});
      case join_game:
        local_descriptor().word &= static_cast<u16>(~1);
        local_entry().flags &= static_cast<u8>(~2);
        return enter(room_state);
    }
  }

  // Leaves the room and the session before it looks for the next screen. A lobby comes first, then
  // the end of a program that passed the menu by; otherwise the transport decides, where 0 and 3
  // lead to the entry screen and others to the games.
  void leave_room() {
    state.flags |= network_flag;
    steps({hook::leave_room, hook::leave_session, hook::forget_players});
    if (ask(hook::lobby_present)) {
      enter(at::main_menu);
      return host.set_app_mode(state, lobby_mode);
    }
    if (frontend.main_menu_entry) return steps({hook::leave_program});
    const u32 transport = host.query(transport_kind, state);  // modem and cable have no list of games
    enter(transport == 0 || transport == 3 ? entry_state : games_state);
  }

  void run_room() {
    const bool launched = state.flags & game_launched;
    switch (state.signal) {
      case signal::entered:
        steps({launched ? hook::load_match : hook::open_room});
        // A match already launched skips the room and goes on as if it had just been chosen.
        signal(launched ? game_chosen : signal::settled);
        return steps({hook::room_entered});
      case signal::settled:
        steps({hook::run_room, Step::idle});
        // Read anew, since the step above gets the state and may have launched the game.
        if (!(state.flags & game_launched)) return;
        steps({hook::load_match, hook::close_room});
        return signal(game_chosen);
      case signal::back:
        return leave_room();
      // Runs again on each pass while the signal stands. The flag lets handover_mode report the
      // match.
      case game_chosen:
        steps({hook::load_match});
        state.flags |= game_launched;
    }
  }
};

}  // namespace

// A pending mode is applied once and before the state is looked at, so even a state that isn't
// handled here, for which this returns false, gets it.
bool run_state(MultiplayerFrontend& frontend, State& state, Host& host) {
  if (const i32 mode = std::exchange(frontend.pending_app_mode, 0)) host.set_app_mode(state, mode);
  Pass pass{frontend, state, host};
  switch (state.state) {
    case at::main_menu:
      pass.run_main_menu();
      break;
    case entry_state:
      pass.run_entry();
      break;
    case games_state:
      pass.run_games();
      break;
    case room_state:
      pass.run_room();
      break;
    case waiting_state:
      if (state.signal == signal::settled) pass.steps({Step::idle});
      break;
    default:
      return false;
  }
  return true;
}

i32 handover_mode(const MultiplayerFrontend&, const State& state) {
  return state.state == room_state && (state.flags & game_launched) ? match_mode : 0;
}

// Not called by the engine.
void reset_frontend_ui(MultiplayerFrontend&, State& state, Host& host) {
  set_frontend_state(state, host, at::start_up);
}

// The handler keeps a bare pointer to `frontend`, which must outlive it.
StateHandler state_handler(MultiplayerFrontend& frontend) {
  return {&frontend,
          [](void* own, State& state, Host& host) {
            return run_state(*static_cast<MultiplayerFrontend*>(own), state, host);
          },
          [](void* own, State& state) { return handover_mode(*static_cast<MultiplayerFrontend*>(own), state); }};
}

}  // namespace zq::netgame::frontend
