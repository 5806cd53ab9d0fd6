// Spawn subsystems: what the match does for a unit that is being created.
#pragma once

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::ground_orders {
struct GroundRuntime;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

struct SlotRuntime;

// Apart from the destructor every member is pure virtual, so an implementation has to supply all
// of them. Slots, runtimes and movement are passed only by reference or pointer, which is why
// forward declarations are enough here.
struct SpawnSubsystems {
  virtual ~SpawnSubsystems() = default;
  virtual void stop_weapon(unit_spawn::Slot&, u32 weapon) = 0;
  virtual void assign_squad(unit_spawn::Slot&, i32 squad) = 0;  // -1 none
  virtual void initialize_weapons(unit_spawn::Slot&, SlotRuntime&) = 0;
  virtual void initialize_extraction_rate(unit_spawn::Slot&, SlotRuntime&) = 0;
  // The result is a plain pointer, so the signature leaves open who frees it; settle that with the
  // implementation before storing it.
  virtual ground_orders::GroundRuntime* create_movement(unit_spawn::Slot&) = 0;
  virtual void fit_spawn_height(unit_spawn::Slot&) = 0;
  virtual void register_occupancy(unit_spawn::Slot&) = 0;
  virtual void notify_created(unit_spawn::Slot&) = 0;
  virtual void notify_finished(unit_spawn::Slot&) = 0;
  // The mask is a `u8`, so bits above the lowest eight cannot be passed.
  virtual void set_activation(unit_spawn::Slot&, u8 mask, bool on) = 0;
  virtual void update_sight(unit_spawn::Slot&) = 0;
  virtual void notify_scenario_created(unit_spawn::Slot&) = 0;
  virtual FixedVec3 piece_world_position(unit_spawn::Slot&, i32 piece) = 0;
  virtual u16 direction_to(i32 dx, i32 dz) = 0;
  virtual i32 distance(i32 dx, i32 dz) = 0;
  // The result shares its range with real heights, so test for -1 before doing arithmetic with it.
  virtual i32 sample_terrain_height(i32 x, i32 z) = 0;  // whole world units, -1 off the map
  virtual void set_yard_open(unit_spawn::Slot&, bool open) = 0;
};

}  // namespace zq::sim::match_runtime
