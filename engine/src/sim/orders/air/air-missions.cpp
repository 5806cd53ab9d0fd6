// Air missions: goals in the air, the way back to the map, and landing pads for damaged aircraft.
#include "sim/orders/air/air-missions.h"

#include <algorithm>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::sim::match_runtime {

namespace {

using simulation_state::wake::goal_events;

// A place beyond 32,767 would come round at the other end of the largest maps. This leaves room to turn.
i32 moved(i32 place, i64 way) {
  constexpr i64 farthest = i64{32'400} * whole;
  // The sum is taken in i64: 32,000 + 800 units would exceed what an i32 holds in 16.16, and comes
  // out as 32,400.
  return static_cast<i32>(std::clamp(place + way, -farthest, farthest));
}

}  // namespace

// Headings point against their sine and cosine, so the way is subtracted. The height stays as it
// is.
FixedVec3 forward(const FixedVec3& point, u16 angle, i32 distance) {
  return {moved(point.x, -i64{unit_movement::sine_scaled(angle, distance)}), point.y,
          moved(point.z, -i64{unit_movement::cosine_scaled(angle, distance)})};
}

// Seen from the result, `point` lies straight ahead at `angle`. build_step uses this to find
// places that face the target.
FixedVec3 backward(const FixedVec3& point, u16 angle, i32 distance) {
  return {moved(point.x, unit_movement::sine_scaled(angle, distance)), point.y,
          moved(point.z, unit_movement::cosine_scaled(angle, distance))};
}

// Fits forward: going forward from `from` at this heading leads towards `to`.
u16 heading_to(const FixedVec3& from, const FixedVec3& to) {
  return static_cast<u16>(base::game_math::direction(from.x - to.x, from.z - to.z));
}

// --- Goals ---

void TickHost::AirMission::fly_to(const FixedVec3& point, i32 radius) {
  host.set_aircraft_goal(slot, runtime, &point, radius);
}

void TickHost::AirMission::install(const air::AirGoal& goal) { host.install_air_goal(slot, runtime, &goal); }

void TickHost::AirMission::install_with_altitude(air::AirGoal goal, i16 altitude) {
  // The altitude must be in the goal before it is installed. The goal comes by value, so the
  // caller's own stays unchanged.
  air::air_goal_set_altitude(goal, host.air_host(), altitude);
  install(goal);
}

i16 TickHost::AirMission::cruise_altitude() { return def().cruise_alt; }

// An empty slot is bound to weapon 0, whose range is that of the whole map.
i32 TickHost::AirMission::reach() {
  return slot.legacy.weapons[0].weapon_flags & combat_state::WeaponSlot::has_weapon ? weapons().range(0) : 0;
}

i32 TickHost::AirMission::draw_bearing() {
  // Spans the full turn of 65,536 headings.
  const auto bearing = static_cast<i32>(host.random_bounded(65536));
  runtime.parameter2 = bearing & 1;  // nobody reads it, but saved games keep it
  return bearing;
}

// --- What turns an aircraft back ---

bool TickHost::AirMission::off_map() const {
  const spatial_state::Unit& record = host.match.land->spatial_world.units.at(slot.index);
  // A unit that is in no bucket does not count as outside.
  return record.in_bucket && !record.bucket_on_grid;
}

bool TickHost::AirMission::return_to_map() {
  constexpr i32 way_back = 800 * whole;
  if (!off_map()) return false;
  const zq::World& world = host.match.world;
  const FixedVec3 middle{world.scroll_width / 2 * whole, 0, world.scroll_height / 2 * whole};
  // The leg is a fixed 800 units towards the middle, not the whole way there. Callers keep their
  // step and ask again when woken.
  fly_to(forward(place(), heading_to(place(), middle), way_back), 128);
  // Added to the mask, so what the mission already waits for still wakes it.
  order.wait_mask |= goal_events;
  return true;
}

bool TickHost::AirMission::health_low() {
  constexpr u8 spares_untransportable = 1;
  const zq::UnitDef& type = def();
  // Low means under three quarters, with the quarter rounded down first: of 1,003 the limit is 3 *
  // 250 = 750, and 750 itself is not low.
  if (slot.legacy.health >= 3 * static_cast<i32>(type.max_damage / 4)) return false;
  // With the rule at 1, aircraft that cannot be transported stay out; with other values each
  // damaged one may retreat.
  return host.match.rules_view()->air_no_repair_retreat_flag.flag != spares_untransportable ||
         !(type.ability_flags & unit_ability_not_transportable);
}

bool TickHost::AirMission::land_on_nearby_pad() {
  constexpr u32 repair_pad = unit_flag_builder | unit_flag_air_base;
  constexpr i64 most_away = 3840 * 3840;
  const simulation_state::Player* const owner = slot.unit.owner;
  if (!owner) return false;
  const std::span<UnitView> units = owner->units;

  const auto is_pad = [&](const UnitView& unit) {
    // Type 0 marks an empty slot. A pad that is switched off is passed over.
    if (unit.legacy.type_index == 0 || !(unit.legacy.activation & activation_bit::active)) return false;
    // Both flags are needed, so a plain builder or a plain air base does not count.
    if ((def_of(unit.legacy).unit_flags & repair_pad) != repair_pad) return false;
    const i64 dx = i64{slot.legacy.x} - unit.legacy.x, dz = i64{slot.legacy.z} - unit.legacy.z;
    // Squares of 16.16 values carry 32 fraction bits; the shift leaves whole square units to
    // compare with 3,840 squared.
    return (dx * dx >> 32) + (dz * dz >> 32) <= most_away;
  };
  const auto pads = static_cast<u32>(std::count_if(units.begin(), units.end(), is_pad));
  if (pads == 0) return false;
  // One draw among the counted pads gives each the same chance. Without a pad nothing is drawn.
  u32 chosen = host.random_bounded(pads);
  const auto pad =
      std::find_if(units.begin(), units.end(), [&](const UnitView& u) { return is_pad(u) && chosen-- == 0; });
  run_first(*create_order(data::mission_types::vtol_landing, &*pad, nullptr));
  return true;
}

}  // namespace zq::sim::match_runtime
