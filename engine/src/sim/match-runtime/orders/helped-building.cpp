/*
 * Runs a build progress step on a mirror of the frame's health values, with a helper that carries
 * just its index, and writes the result back; a frame that no longer lives is left alone.
 */
#include "sim/match-runtime/orders/helped-building.h"

#include "sim/match-runtime/combat/health-host.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

void take_building_help(Match& match, u16 frame, u16 builder, f32 progress) {
  unit_spawn::Slot& slot = match.slots[frame];
  zq::Unit& unit = slot.legacy;
  if (!lives(unit)) return;
  const unit_health::UnitType type = health_type(match, slot);
  unit_health::Unit built = health_unit(slot, &type), helper{.index = builder};
  TickHost::HealthHost host(match, unit);
  host.energy = host.metal = {};  // accounts that are never stalled, and never stored
  host.mirror(built);
  // The share becomes work time: 0.25 of a build_time of 400 is 100.
  unit_health::apply_build_progress(helper, built, progress * static_cast<f32>(type.build_time), host);
  host.write_mirrored();
}

}  // namespace zq::sim::match_runtime
