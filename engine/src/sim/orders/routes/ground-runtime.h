// Ground runtime: what a unit that can move keeps between two ticks.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "sim/orders/routes/drive-controller.h"
#include "sim/orders/routes/ground-orders.h"
#include "sim/orders/routes/unit-movement.h"

namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::ground_orders {

inline constexpr u32 mobility_bytes = 35;

struct GroundRuntime {
  // `construction` is 0 in a match. Its bytes preset motion and navigation flags and the last move tick.
  GroundRuntime(unit_spawn::Slot& slot, const zq::UnitDef& definition, u64 movement_class, u64 construction = 0);

  bool fit_height(const unit_movement::Terrain& terrain, const formats::objects3d::Model& model,
                  const unit_movement::GroundClock& clock);
  bool dynamics_bound() const;
  bool bind_dynamics(rigid_dynamics::World& world, u32 body, const rigid_dynamics::BodyProfile& body_profile,
                     const unit_movement::DriveProfile& drive_profile);
  void unbind_dynamics();
  bool reset_dynamics(bool keep_motion);
  bool publish_motion(u32 tick, bool locally_controlled, unit_movement::Host& host);
  bool publish_restored(unit_movement::Host& host);
  std::vector<u8> save_drive_state() const;
  bool load_drive_state(std::span<const u8> bytes);
  std::array<u8, mobility_bytes> save_mobility() const;
  void load_mobility(std::span<const u8, mobility_bytes> bytes);
  const Navigation& way() const;  // that it follows now
  void steer(u8 water_level);
  bool prepare_motion(u8 water_level, u16 turn_limit);  // in place of it for a unit that moves as a body
  bool drive(simulation_state::Unit& unit, u32 tick, u8 water_level, Host& host);

  zq::Unit& unit;
  unit_movement::Movement motion;
  Navigation navigation;
  MirroredNavigation mirrored_navigation;
  u8 mirrored = 0;  // 1: simulated on another machine
  u64 movement_class = 0;
  std::array<i32, 3> flight_words{};
  i32 fourth_flight_word = 0;
  i32 acceleration = 0, brake_rate = 0;
  unit_movement::DriveController drive_controller;
};

}  // namespace zq::sim::ground_orders
