// Damage: what a hit does to a unit, and units that change hands.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;

struct TransferredUnit {
  f32 build_remaining = 0;
  u16 health = 0;
  u16 pitch = 0, heading = 0, roll = 0;
  std::array<u8, 3> stockpiles{};
};

void apply_damage_event(Match& match, unit_spawn::Slot& target, unit_spawn::Slot* source, i16 amount, u8 kind,
                        u8 direction);
void paralyze(Match& match, unit_spawn::Slot& slot, i32 ticks);
bool capture_unit(Match& match, unit_spawn::Slot& captured, unit_spawn::Slot& capturer);
bool transfer_unit(Match& match, u16 unit, u8 owner, const TransferredUnit* state);

}  // namespace zq::sim::match_runtime
