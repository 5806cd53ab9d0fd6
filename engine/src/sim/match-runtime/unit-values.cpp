/*
 * Defines the free functions get_unit_value and set_unit_value, whose bodies only pass their own
 * name to `unwritten`.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/script-instance.h"

namespace zq::sim::match_runtime {

i32 get_unit_value(zq::World&, unit_spawn::Slot&, std::span<unit_spawn::Slot>, i32, i32, i32, UnitValueHost&) {
  unwritten("get_unit_value");
}
void set_unit_value(unit_spawn::Slot&, i32, i32, UnitValueHost&) { unwritten("set_unit_value"); }

}  // namespace zq::sim::match_runtime
