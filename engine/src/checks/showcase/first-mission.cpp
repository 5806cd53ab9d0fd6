// The showcase of the campaign: its first mission, in which all units attack and the camera follows one of them.
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/statistics.h"
#include "app/match/view/camera/match-camera.h"
#include "checks/campaign/headless-campaign.h"
#include "checks/campaign/mission-orders.h"
#include "checks/headless/headless-match.h"
#include "checks/showcase/showcase.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

// A unit already followed is kept. Otherwise the first living unit of the local player that can
// move is taken, and with none the camera stays where it is.
void follow_own_unit(Runtime& runtime) {
  if (match_camera(runtime).tracking) return;
  const auto& units = runtime.match->state.units;
  const auto own = std::ranges::find_if(units, [&](const Unit& unit) {
    return lives(unit) && unit.player_id == runtime.match->world.local_player && unit.has_movement;
  });
  if (own != units.end()) begin_match_tracking(runtime, own->index);
}

}  // namespace

bool run_mission_showcase(Runtime& runtime) {
  constexpr i32 ticks_between_orders = 150;
  start_first_campaign_mission(runtime);
  i32 next_orders = 0;
  const bool goes_on = play_showcase(runtime, [&] {
    const i32 tick = runtime.match->world.game_tick;
    // Starting from 0, the first call gives orders at once. Orders given at tick 7 come again at
    // the first call from tick 157 on.
    if (tick < next_orders) return;
    next_orders = tick + ticks_between_orders;
    give_mission_orders(runtime);
    follow_own_unit(runtime);
  });
  if (runtime.match) write_match_snapshot(runtime);
  // Ends the following before run_showcase may hand the mission to the player, whose camera would
  // otherwise still be tied to a unit.
  stop_match_tracking(runtime);
  report_metal_statistics(runtime);
  return goes_on;
}

}  // namespace zq::app
