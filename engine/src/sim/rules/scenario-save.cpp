// Scenario save: conditions in a saved game.
#include "base/unwritten.h"
#include "sim/rules/scenario.h"

namespace zq::sim::scenario {

// Gives the five entry points that name, save and load conditions the same body: a call to
// `unwritten` with the function's own name, without reading an argument.
const char* condition_record_name(u32) { unwritten("condition_record_name"); }
bool save_condition(const Condition&, data::persist::Bank&) { unwritten("save_condition"); }
bool load_condition(Condition&, data::persist::Bank&) { unwritten("load_condition"); }
bool save_conditions(const Controller&, data::persist::Bank&, GameKind) { unwritten("save_conditions"); }
bool load_conditions(Controller&, data::persist::Bank&, GameKind) { unwritten("load_conditions"); }

}  // namespace zq::sim::scenario
