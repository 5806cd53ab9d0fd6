// Movement of the units that move as bodies: the physical world moves them, and the others hear of it.
#include "sim/match-runtime/units/movement.h"

#include "data/legacy-defs.h"
#include "sim/match-runtime/dynamics/match-dynamics.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::sim::match_runtime {
namespace {

bool supported(const Match& match) { return match.dynamics && match.dynamics->mode == ModernDynamicsMode::supported; }

// What its script hears: a body starts before it has speed, and rolls on after it was told to stop.
u32 body_move_rate(TickHost& host, unit_spawn::Slot& slot, const ground_orders::GroundRuntime& runtime) {
  const unit_movement::Movement& motion = runtime.motion;
  const unit_movement::DriveState& drive = runtime.drive_controller.state;
  const u32 plain = host.plain_move_rate(slot, motion);
  if (!supported(host.match))
    return unit_movement::requested_movement_rate(plain, motion, drive, slot.legacy.carried_by != no_unit);

  const u32 before = (slot.legacy.state_flags & unit_state::move_rate_mask) >> TickHost::move_rate_shift;
  const bool travels = unit_movement::travel_gait_scale(motion, slot.legacy.heading, motion.max_speed) != 0;
  if (before == 0) return travels && drive.requested_speed != 0 ? plain : 0;
  if (travels) return plain;
  return drive.requested_speed != 0 || drive.requested_turn != 0 ? before : 0;
}

}  // namespace

void TickHost::body_movement_tick(Slot& place, ground_orders::GroundRuntime& runtime) {
  const u16 carrier = carrier_of(place.legacy);
  navigate(place, runtime);
  if (carrier != 0) {
    ride(place, runtime, carrier);  // and its body goes
  } else if (!runtime.prepare_motion(static_cast<u8>(match.world.sea_level), supported(match) ? 1024 : 32768)) {
    match.fault.raise("ground drive preparation rejected physical state");
  }
  tell_movement(place, body_move_rate(*this, place, runtime));
}

bool TickHost::publish_modern_movement(zq::Unit& unit) {
  Slot& place = slot(unit_view(unit));
  ground_orders::GroundRuntime* const runtime = match.movement->ground_runtimes.at(place.index).get();
  if (!runtime || !runtime->dynamics_bound() || carrier_of(unit) != 0) return true;
  if (!runtime->publish_motion(static_cast<u32>(match.world.game_tick), simulation_state::locally_simulated(place.unit),
                               *this)) {
    match.fault.raise("ground drive publication rejected physical state");
    return false;
  }
  tell_movement(place, body_move_rate(*this, place, *runtime));
  return true;
}

bool TickHost::publish_restored_movement(zq::Unit& unit) {
  if (match.movement->ground_runtimes[unit.index]->publish_restored(*this)) return true;
  match.fault.raise("restored ground pose publication rejected physical state");
  return false;
}

}  // namespace zq::sim::match_runtime
