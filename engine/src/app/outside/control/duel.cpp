/*
 * Rewrites the skirmish roster for one human against one computer, and ends the campaign session
 * so that the next match counts as a skirmish.
 */
#include "app/outside/control/duel.h"

#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

void seat_duel(Runtime& runtime, const std::string& map, const std::array<i32, 2>& sides) {
  FrontendSession& session = frontend_session(runtime);
  swap_kept_skirmish(session);
  session.kept_skirmish.reset();
  auto& roster = session.skirmish;
  // Slots beyond the first two would otherwise keep their earlier players.
  for (auto& slot : roster.slots) slot.controller = controller::none;
  for (const i32 seat : {0, 1}) {
    auto& slot = roster.slots[static_cast<std::size_t>(seat)];
    slot.controller = seat ? controller::computer : controller::human;
    slot.side = sides[static_cast<std::size_t>(seat)];
    // Seat 0 gets group 0 and seat 1 group 1, so the two aren't allies.
    slot.ally_group = slot.color = seat;
  }
  roster.slot_count = 2;
  roster.map_name = map;
  campaign_state(runtime).session_active = false;
  ui::frontend_state::game_entry::reset_mission_results(session.state);
}

}  // namespace zq::app
