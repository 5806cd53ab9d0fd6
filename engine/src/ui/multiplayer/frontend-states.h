// The states that games between machines add to the front end's state machine.
#pragma once

#include "ui/frontend-state/state-machine.h"
#include "ui/multiplayer/launch-block.h"

namespace zq::netgame::frontend {

constexpr u8 entry_state = 16, games_state = 17, room_state = 18, waiting_state = 21;
constexpr ui::frontend_state::Step open_multiplayer_screens{277};
constexpr ui::frontend_state::Query transport_kind{517};

struct MultiplayerFrontend {
  const ui::frontend_multiplayer::LaunchBlock* launch = nullptr;  // of which only the kind counts here
  bool main_menu_entry = false;                                   // the main menu was passed by
  bool netsetup = false;
  bool launch_applied = false;
  i32 pending_app_mode = 0;
};

ui::frontend_state::StateHandler state_handler(MultiplayerFrontend& frontend);
// True for the states that are handled here, the main menu among them.
bool run_state(MultiplayerFrontend& frontend, ui::frontend_state::State& state, ui::frontend_state::Host& host);
i32 handover_mode(const MultiplayerFrontend& frontend, const ui::frontend_state::State& state);
void reset_frontend_ui(MultiplayerFrontend& frontend, ui::frontend_state::State& state, ui::frontend_state::Host& host);

}  // namespace zq::netgame::frontend
