// Saved orders: one order of a unit and where it leads, as saved games keep them.
#pragma once

#include "base/numbers.h"

namespace zq::data::persist {

enum class SavedGoalKind : u32 { none = 0, air_target = 2, air_seek = 3, circle = 4, ring = 5, outline = 6 };

// Which of an order's fields stand in `point`, `parameter`, `value`, `count` and `request`
// depends on the kind of the order.
struct SavedOrder {
  u16 unit = 0;    // whose order it is
  u16 target = 0;  // another unit, 0 none
  SavedGoalKind goal_kind = SavedGoalKind::none;
  u8 kind = 0;   // place among mission_types::registered_names
  u8 phase = 0;  // how far it has come
  u32 wait_mask = 0;
  u32 wake_tick = 0;
  i32 point[3] = {};  // x, y, z in 16.16 world units
  i16 parameter[2] = {};
  u32 sighting_cell = 0;  // x in the low half, z in the high one
  i32 value = 0;          // for the three building orders the unit type in its low half
  i32 count = 0;
  i32 request = 0;
  u8 command_flags = 0;
  u8 runtime_flags = 0;
  u8 queue_flags = 0;
  u8 mission_flags = 0;
  u32 event_bits = 0;
  u32 issue_tick = 0;  // not in the order's own record: saved games keep it apart

  bool operator==(const SavedOrder&) const = default;
};

struct SavedCircleGoal {
  i16 centre_x = 0, centre_z = 0;
  i32 radius = 0;
  i32 radius_cells_sq = 0;
  bool operator==(const SavedCircleGoal&) const = default;
};

struct SavedRingGoal {
  i16 centre_x = 0, centre_z = 0;
  i32 inner_radius = 0;
  i32 radius = 0;
  i32 inner_cells_sq = 0;
  i32 radius_cells_sq = 0;
  bool operator==(const SavedRingGoal&) const = default;
};

struct SavedOutlineGoal {
  i32 x0 = 0, x1 = 0, z0 = 0, z1 = 0;
  bool operator==(const SavedOutlineGoal&) const = default;
};

struct SavedAirTargetGoal {
  u16 owner = 0;   // a unit, 0 none
  u16 target = 0;  // a unit, 0 none
  u16 goal_flags = 0;
  i16 arrival_radius = 0;
  i16 altitude = 0;
  u16 bearing = 0;
  i16 piece = 0;
  i32 words[4] = {};  // the point and what follows it
  bool operator==(const SavedAirTargetGoal&) const = default;
};

struct SavedAirSeekGoal {
  u16 owner = 0;  // a unit, 0 none
  u16 goal_flags = 0;
  i32 point[3] = {};
  i32 velocity[3] = {};
  u16 angles[3] = {};  // the second is the heading that it seeks
  bool operator==(const SavedAirSeekGoal&) const = default;
};

// Only the area of its kind means anything; the others are zero.
struct SavedGoal {
  SavedGoalKind kind = SavedGoalKind::none;
  SavedCircleGoal circle;
  SavedRingGoal ring;
  SavedOutlineGoal outline;
  SavedAirTargetGoal air_target;
  SavedAirSeekGoal air_seek;
  bool operator==(const SavedGoal&) const = default;
};

}  // namespace zq::data::persist
