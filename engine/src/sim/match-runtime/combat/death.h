// Death: what ended a unit, and what is left of it.
#pragma once

#include "base/numbers.h"

namespace zq::sim::match_runtime {

inline constexpr i32 lethal = 30'000;  // damage that passes through all armour

// Kind of the damage that a unit took last: `Unit::death_cause`. Other numbers come from other machines and are kept.
enum class DeathKind : u8 {
  weapon = 1,
  paralysis = 2,
  self_destruction = 3,
  capture = 4,
  reclaimed = 5,
  lost_with_carrier = 6,
  left_wreck = 7,  // a corpse without smoke
  killed_by_script = 8,
  removed_by_construction = 9,
  healing = 10,
  unnoticed = 11,  // provokes no reaction
};

struct KillOutcome {
  DeathKind kind = DeathKind::weapon;
  i8 severity = 0;      // 0, or 1-100
  u8 corpse_level = 0;  // 0 no corpse, else how far down the chain of corpses
};

}  // namespace zq::sim::match_runtime
