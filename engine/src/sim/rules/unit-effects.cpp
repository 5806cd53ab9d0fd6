// Unit effects: the events that a unit's script raises.
#include "sim/rules/unit-effects.h"

namespace zq::sim::unit_effects {

void Runtime::emit_sfx(Slot&, u32, i32) {}
void Runtime::explode_piece(Slot&, u32, i32) {}

}  // namespace zq::sim::unit_effects
