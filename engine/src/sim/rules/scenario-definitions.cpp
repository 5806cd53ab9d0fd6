// Scenario definitions: conditions as a map's header states them.
#include "base/unwritten.h"
#include "sim/rules/scenario.h"

namespace zq::sim::scenario {

// Sets up and takes down the conditions of a scenario and builds single conditions from text.
// Construction, destruction, disabling and the notice of a new unit leave the controller as it is,
// and registration reports no error. The remaining functions pass their own names to unwritten.
void construct(Controller&) {}
// Answers none without asking the host or touching the controller, so this result does not show
// that any condition was registered.
DefinitionError register_conditions(Controller&, DefinitionHost&) { return DefinitionError::none; }
void destroy(Controller&) {}
void disable(Controller&) {}
const Descriptor* descriptor(u32) { unwritten("descriptor"); }
const char* definition_error_text(DefinitionError) { unwritten("definition_error_text"); }
bool condition_count_valid(i32) { unwritten("condition_count_valid"); }
void notify_unit_created(Controller&, u32) {}
std::optional<Condition> build_unit_type_condition(std::string_view) { unwritten("build_unit_type_condition"); }
std::optional<Condition> kill_all_of_type_condition(std::string_view) { unwritten("kill_all_of_type_condition"); }
std::optional<Condition> all_units_killed_of_type_condition(std::string_view) {
  unwritten("all_units_killed_of_type_condition");
}
std::optional<Condition> move_unit_to_radius_condition(std::string_view) { unwritten("move_unit_to_radius_condition"); }
std::optional<Condition> unit_type_passes_condition(Kind, std::string_view) { unwritten("unit_type_passes_condition"); }

}  // namespace zq::sim::scenario
