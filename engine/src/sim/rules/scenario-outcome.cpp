// Scenario outcome: whether conditions hold, and what follows.
#include "base/unwritten.h"
#include "sim/rules/scenario.h"

namespace zq::sim::scenario {

// Holds the checks that decide how a scenario ends. dispatch ignores its event, and the two
// advance functions always answer that there is no outcome; all others pass their own names to
// unwritten. They come in layers: victory and defeat for a whole controller, tests of one
// condition against a world, a view or a single unit, and handlers for a destroyed or captured
// unit.
void dispatch(Controller&, Event, World&, Unit&, const ConditionHost&) {}
bool victory_check(Controller&, GameKind, const QueryContext&) { unwritten("victory_check"); }
bool defeat_check(Controller&, GameKind, const QueryContext&) { unwritten("defeat_check"); }
// Answers none for every mix of the six flags and leaves the state alone, so a caller that polls
// it sees no end. The flags share one type, so the compiler does not notice two that are swapped.
Outcome advance_outcome(OutcomeState&, bool, bool, bool, bool, bool, bool) { return Outcome::none; }
// Gives the same fixed answer and leaves the state alone too, whatever the flag and the number
// are.
Outcome advance_abandoned_outcome(OutcomeState&, bool, i32) { return Outcome::none; }
Query query_of(Kind) { unwritten("query_of"); }
bool evaluate_condition(Condition&, const QueryContext&) { unwritten("evaluate_condition"); }
// Takes the condition as const, so asking for a result cannot alter it, whereas evaluate_condition
// above may write to its condition.
bool condition_result(const Condition&) { unwritten("condition_result"); }
bool reacts_to(Kind, Event) { unwritten("reacts_to"); }
bool cell_on_line(i16, i32) { unwritten("cell_on_line"); }
// Gets one 16-bit value for a single unit; any_unit_passes_x further down takes the whole world
// instead.
bool any_unit_passes_x_unit(Condition&, i16) { unwritten("any_unit_passes_x_unit"); }
bool any_unit_passes_z_unit(Condition&, i16) { unwritten("any_unit_passes_z_unit"); }
bool unit_type_passes_x_unit(Condition&, const Unit&, const ConditionHost&) { unwritten("unit_type_passes_x_unit"); }
bool unit_type_passes_z_unit(Condition&, const Unit&, const ConditionHost&) { unwritten("unit_type_passes_z_unit"); }
bool finished_unit_of_type(Condition&, const Unit&, const ConditionHost&) { unwritten("finished_unit_of_type"); }
bool count_mobile_unit(Condition&, bool) { unwritten("count_mobile_unit"); }
bool count_type_match(Condition&, const Unit&) { unwritten("count_type_match"); }
bool qualifies_for_all_units_killed(const UnitStatus&) { unwritten("qualifies_for_all_units_killed"); }
bool all_units_killed_unit(Condition&, const UnitStatus&) { unwritten("all_units_killed_unit"); }
bool all_units_killed(Condition&, const OutcomeView&) { unwritten("all_units_killed"); }
bool destroy_all_units_met(Condition&, const OutcomeView&, const ConditionHost&) { unwritten("destroy_all_units_met"); }
bool timer_elapsed(const Condition&, u32) { unwritten("timer_elapsed"); }
bool any_unit_passes_x(Condition&, const World&) { unwritten("any_unit_passes_x"); }
bool any_unit_passes_z(Condition&, const World&) { unwritten("any_unit_passes_z"); }
bool build_unit_type_met(Condition&, const World&, const ConditionHost&) { unwritten("build_unit_type_met"); }
bool unit_type_passes_x_met(Condition&, const World&, const ConditionHost&) { unwritten("unit_type_passes_x_met"); }
bool unit_type_passes_z_met(Condition&, const World&, const ConditionHost&) { unwritten("unit_type_passes_z_met"); }
bool campaign_victory(Controller&, const QueryContext&) { unwritten("campaign_victory"); }
bool campaign_defeat(Controller&, const QueryContext&) { unwritten("campaign_defeat"); }
// The offline checks take the controller as const, while the campaign checks above are free to
// change it.
bool offline_victory(const Controller&, const OutcomeView&) { unwritten("offline_victory"); }
bool offline_defeat(const Controller&, const OutcomeView&) { unwritten("offline_defeat"); }
// This and the handlers below return nothing, and the condition is their only argument that is not
// const, so it is the place where a destroyed or captured unit can be recorded.
void kill_enemy_commander_destroyed(Condition&, const World&, const Unit&, const ConditionHost&) {
  unwritten("kill_enemy_commander_destroyed");
}
void kill_all_mobile_units_destroyed(Condition&, const World&, const Unit&, const ConditionHost&) {
  unwritten("kill_all_mobile_units_destroyed");
}
void kill_all_of_type_destroyed(Condition&, const World&, const Unit&, const ConditionHost&) {
  unwritten("kill_all_of_type_destroyed");
}
void kill_unit_type_destroyed(Condition&, const World&, const Unit&, const ConditionHost&) {
  unwritten("kill_unit_type_destroyed");
}
void commander_killed_destroyed(Condition&, const World&, const Unit&, const ConditionHost&) {
  unwritten("commander_killed_destroyed");
}
void all_units_killed_of_type_destroyed(Condition&, const World&, const Unit&, const ConditionHost&) {
  unwritten("all_units_killed_of_type_destroyed");
}
void unit_type_killed_destroyed(Condition&, const World&, const Unit&, const ConditionHost&) {
  unwritten("unit_type_killed_destroyed");
}
void capture_unit_type_captured(Condition&, const World&, const Unit&, const ConditionHost&) {
  unwritten("capture_unit_type_captured");
}

}  // namespace zq::sim::scenario
