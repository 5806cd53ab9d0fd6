// Reports of new and finished units and started scripts.
#pragma once

#include <array>
#include <string_view>

#include "base/numbers.h"

namespace zq {
struct UnitDef;
}
namespace zq::sim::simulation_state {
struct Unit;
}

namespace zq::sim::match_runtime {

class Match;
class ScriptInstance;

// Numbers beyond the pool, as other machines and scripts may give them, stand for no unit.
simulation_state::Unit& view_of(const Match& match, u16 unit);
ScriptInstance* script_of(const Match& match, u16 unit);  // none: the unit plays without one

const UnitDef& replace_unit_def(Match& match, u32 type, const UnitDef& definition);
void report_finished(Match& match, u16 unit, u16 builder);
void share_named_script_start(Match& match, u16 unit, std::string_view name, u8 count,
                              const std::array<i32, 4>& arguments);
u64 fold_rule_state(const Match& match, u64 hash);

}  // namespace zq::sim::match_runtime
