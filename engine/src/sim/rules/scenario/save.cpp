// Scenario save: conditions in a saved game. What the map says of them is not saved: it comes from the map again.
#include "base/enum-rows.h"
#include "base/look-up.h"
#include "data/persist/bank.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::sim::scenario {
namespace {

using data::persist::Bank;

// A condition has one account, named by its kind, and some have a count that goes down.
struct Record {
  Kind kind;
  const char* account;
  const char* count_name = nullptr;
  // Points to the field that holds the count. Null for kinds without one, and count_name is read
  // only when this is set.
  i32 Condition::*count = nullptr;
};

// The account names are keys in saved games: after a renaming, conditions in earlier saves would
// no longer be found.
constexpr Record records[] = {
    {Kind::kill_enemy_commander, "VictoryCondition_KillEnemyCommander"},
    {Kind::destroy_all_units, "VictoryCondition_DestroyAllUnits"},
    {Kind::kill_all_mobile_units, "VictoryCondition_KillAllMobileUnits", "NumUnits", &Condition::num_units},
    {Kind::build_unit_type, "VictoryCondition_BuildUnitType"},
    {Kind::capture_unit_type, "VictoryCondition_CaptureUnitType"},
    {Kind::kill_all_of_type, "VictoryCondition_KillAllOfType"},
    {Kind::kill_unit_type, "VictoryCondition_KillUnitType", "NumLeftToKill", &Condition::num_left_to_kill},
    {Kind::move_unit_to_radius, "VictoryCondition_MoveUnitToRadius"},
    {Kind::unit_type_passes_x, "VictoryCondition_UnitTypePassesX"},
    {Kind::unit_type_passes_z, "VictoryCondition_UnitTypePassesZ"},
    {Kind::victory_timer_runs_out, "VictoryCondition_VictoryTimerRunsOut"},
    {Kind::commander_killed, "DefeatCondition_CommanderKilled"},
    {Kind::all_units_killed, "DefeatCondition_AllUnitsKilled"},
    {Kind::all_units_killed_of_type, "DefeatCondition_AllUnitsKilledOfType"},
    {Kind::unit_type_killed, "DefeatCondition_UnitTypeKilled", "NumLeftToKill", &Condition::num_left_to_kill},
    {Kind::death_timer_runs_out, "DefeatCondition_DeathTimerRunsOut"},
    {Kind::any_unit_passes_x, "DefeatCondition_AnyUnitPassesX"},
    {Kind::any_unit_passes_z, "DefeatCondition_AnyUnitPassesZ"},
};
// record_of uses the kind as an index into the table, so a row missing or out of order would save
// a condition under another's name. This stops the build instead.
static_assert(std::size(records) == kind_count && base::rows_in_order(records, &Record::kind));

// One table for saving and loading, so that both use the same names for the same fields.
constexpr struct {
  const char* name;
  i32 Condition::*value;
} point[] = {{"PointX", &Condition::point_x}, {"PointY", &Condition::point_y}, {"PointZ", &Condition::point_z}};

const Record* record_of(const Condition& condition) {
  return base::find_at(records, static_cast<std::size_t>(condition.kind));
}

bool has_int(const Bank& bank, const char* name) {
  // Asks twice with different fallbacks. A stored 7 comes back as 7 both times; a missing value
  // comes back as 0 and then 1, which differ.
  return data::persist::bank_get_int(bank, name, 0) == data::persist::bank_get_int(bank, name, 1);
}

// False when a list of conditions has a gap.
template <class List, class Act>
bool each_condition(List& list, i32 count, const Act& act) {
  for (i32 i = 0; i < count; ++i) {
    // Conditions before the gap have already been acted on and stay so.
    if (!list[i]) return false;
    act(*list[i]);
  }
  return true;
}

}  // namespace

// Not called by the engine.
const char* condition_record_name(u32 kind) {
  const Record* record = base::find_at(records, kind);
  return record ? record->account : nullptr;
}

bool save_condition(const Condition& condition, Bank& bank) {
  const Record* record = record_of(condition);
  if (!record) return false;
  // The account must be opened first: the values that follow carry no condition name of their own.
  bank_open_account(bank, record->account);
  if (record->count) bank_set_int(bank, record->count_name, condition.*record->count);
  bank_set_int(bank, "Satisfied", condition.satisfied);
  bank_set_int(bank, "Celebrated", condition.celebrated);
  // The point is the one thing from the map that is saved, since point_y may have changed from
  // unresolved_point to the real ground.
  if (condition.kind == Kind::move_unit_to_radius) {
    for (const auto& part : point) bank_set_int(bank, part.name, condition.*part.value);
  }
  return true;
}

// Needs a condition already built from the map: its kind picks the account, and type, line, radius
// and timer are not read here.
bool load_condition(Condition& condition, Bank& bank) {
  const Record* record = record_of(condition);
  if (!record) return false;
  bank_open_account(bank, record->account);
  if (record->count) condition.*record->count = bank_get_int(bank, record->count_name, 0);
  // A missing mark reads as 0, so the condition counts as neither met nor announced.
  condition.satisfied = bank_get_int(bank, "Satisfied", 0);
  condition.celebrated = bank_get_int(bank, "Celebrated", 0);
  // The three parts are taken together or not at all; if one is missing, the point from the map
  // stays.
  const bool has_point = has_int(bank, "PointX") && has_int(bank, "PointY") && has_int(bank, "PointZ");
  if (condition.kind == Kind::move_unit_to_radius && has_point) {
    for (const auto& part : point) condition.*part.value = bank_get_int(bank, part.name, 0);
  }
  return true;
}

bool save_conditions(const Controller& controller, Bank& bank, GameKind kind) {
  if (kind != GameKind::campaign) return true;
  const auto save = [&bank](const Condition& condition) { save_condition(condition, bank); };
  // False for an unregistered controller or a gap in either list. A gap among the victory
  // conditions also leaves the defeat conditions unsaved.
  return controller.registered && each_condition(controller.victory, controller.victory_count, save) &&
         each_condition(controller.defeat, controller.defeat_count, save);
}

// Run this after the conditions are registered, because it fills in existing ones and creates
// none. When it returns false, some may already hold loaded values.
bool load_conditions(Controller& controller, Bank& bank, GameKind kind) {
  if (kind != GameKind::campaign) return true;
  const auto load = [&bank](Condition& condition) { load_condition(condition, bank); };
  return controller.registered && each_condition(controller.victory, controller.victory_count, load) &&
         each_condition(controller.defeat, controller.defeat_count, load);
}

}  // namespace zq::sim::scenario
