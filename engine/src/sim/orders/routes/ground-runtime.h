// Ground runtime: what a unit that can move keeps between two ticks.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "base/numbers.h"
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
  std::array<u8, mobility_bytes> save_mobility() const;
  void load_mobility(std::span<const u8, mobility_bytes> bytes);
  const Navigation& way() const;  // that it follows now
  void steer(u8 water_level);
  void navigate(simulation_state::Unit& unit, u32 tick, Host& host);
  void drive(simulation_state::Unit& unit, u32 tick, u8 water_level, Host& host);  // both

  zq::Unit& unit;
  unit_movement::Movement motion;
  Navigation navigation;
  MirroredNavigation mirrored_navigation;
  u8 mirrored = 0;  // 1: simulated on another machine
  u64 movement_class = 0;
  std::array<i32, 3> flight_words{};
  i32 fourth_flight_word = 0;
  i32 acceleration = 0, brake_rate = 0;
};

}  // namespace zq::sim::ground_orders
