/*
 * Sets up the motion of one movable unit from its definition, steers it, fits it to the terrain
 * and packs its motion for saved games. Whether another machine simulates the unit is settled at
 * construction and splits the flow: a local unit first works on its navigation and then steers
 * along it, while a mirrored one skips the first and follows the points it was told. Position and
 * heading live in the referenced unit record, which must outlive this object.
 */
#include "sim/orders/routes/ground-runtime.h"

#include <algorithm>
#include <cstring>

#include "data/legacy-defs.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/units/legacy-views.h"
#include "sim/rules/economy/unit-activation.h"

namespace zq::sim::ground_orders {

namespace {

constexpr u8 layer_and_blocked = unit_state::layer_mask | unit_movement::movement_blocked;

// Visits the saved numbers of a unit's motion with their places in the block.
template <class Runtime, class Visit>
void visit_mobility(Runtime& r, Visit&& visit) {
  visit(0, r.motion.velocity.x);
  visit(4, r.motion.velocity.y);
  visit(8, r.motion.velocity.z);
  for (std::size_t i = 0; i < r.flight_words.size(); ++i) visit(12 + 4 * i, r.flight_words[i]);
  visit(24, r.motion.speed);
  visit(28, r.motion.turn_step);
  // Starts at byte 30, which isn't a multiple of four, so it has to be copied bytewise.
  visit(30, r.fourth_flight_word);
}
constexpr std::size_t flags_place = 34;

}  // namespace

GroundRuntime::GroundRuntime(unit_spawn::Slot& slot, const zq::UnitDef& definition, u64 class_key, u64 construction)
    : unit(slot.legacy),
      movement_class(class_key),
      acceleration(definition.acceleration),
      brake_rate(definition.brake_rate) {
  const simulation_state::UnitType* const type = slot.unit.definition;
  // Without a type the speed limits, the flags and `mirrored` keep their defaults.
  if (!type) return;
  motion.max_speed = definition.max_velocity;
  motion.turn_rate = definition.turn_rate;
  motion.type_flags = type->unit_flags;
  motion.flags = static_cast<u8>((construction & 0xFF & ~u64{layer_and_blocked}) | unit_state::on_ground);
  motion.last_move_tick = static_cast<u32>(construction >> 32);
  const simulation_state::Player* const owner = slot.unit.owner;
  mirrored = owner && owner->legacy.active && owner->legacy.controller == controller::remote;
  // 0xF4 drops the bits for a valid route, a wanted search and a change, then the last is set
  // again. So 0x0700 gives 4 | 8 = 12, and 0 gives 8.
  if (!mirrored) navigation.nav_flags = static_cast<u8>((construction >> 8 & 0xF4) | navigation_changed);
}

bool GroundRuntime::fit_height(const unit_movement::Terrain& terrain, const formats::objects3d::Model& model,
                               const unit_movement::GroundClock& clock) {
  if (unit.def_index == 0) return false;
  unit_movement::GroundPose pose{unit.x,    unit.y,         unit.z,           unit.heading,      unit.pitch,
                                 unit.roll, unit.bob_phase, unit.state_flags, motion.type_flags, motion.max_speed};
  // The fit works on a copy of the pose, so height and tilt of the unit stay as they were when it
  // fails.
  if (!unit_movement::fit_ground(terrain, unit_movement::ground_quad(model), pose, motion, clock)) return false;
  unit.y = pose.y;
  unit.pitch = pose.pitch;
  unit.roll = pose.roll;
  return true;
}

// --- Saved games ---

std::array<u8, mobility_bytes> GroundRuntime::save_mobility() const {
  std::array<u8, mobility_bytes> bytes{};
  visit_mobility(*this,
                 [&](std::size_t place, const auto& value) { std::memcpy(&bytes[place], &value, sizeof value); });
  bytes[flags_place] = motion.flags & layer_and_blocked;
  return bytes;
}

void GroundRuntime::load_mobility(std::span<const u8, mobility_bytes> bytes) {
  visit_mobility(*this, [&](std::size_t place, auto& value) { std::memcpy(&value, &bytes[place], sizeof value); });
  // The other flags stay as they are, since only the layer and blocked bits were saved.
  motion.flags = static_cast<u8>((motion.flags & ~layer_and_blocked) | (bytes[flags_place] & layer_and_blocked));
}

// --- Moving ---

// A stunned unit comes to a halt, but keeps its way and goes on along it afterwards.
const Navigation& GroundRuntime::way() const {
  static const Navigation halt;
  return unit.activation & activation_bit::paralysed ? halt : navigation;
}

void GroundRuntime::steer(u8 water_level) {
  if (mirrored) {
    steer_ground(unit, motion, mirrored_navigation, acceleration, brake_rate, water_level);
  } else {
    steer_ground(unit, motion, way(), acceleration, brake_rate, water_level);
  }
}

void GroundRuntime::navigate(simulation_state::Unit& view, u32 tick, Host& host) {
  if (mirrored) return;
  UnitView own{view, unit, motion, navigation};
  tick_navigation(own, tick, host);
}

void GroundRuntime::drive(simulation_state::Unit& view, u32 tick, u8 water_level, Host& host) {
  // Navigation goes first, so that steering sees the points of this tick. It also runs for a
  // stunned unit, since only `steer` asks `way`.
  navigate(view, tick, host);
  steer(water_level);
}

}  // namespace zq::sim::ground_orders
