// Scenario save: conditions in a saved game. What the map says of them is not saved: it comes from the map again.
#include <array>

#include "base/look-up.h"
#include "data/persist/bank.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::sim::scenario {
namespace {

using data::persist::Bank;

// A condition has one account, named by its kind, and some have a count that goes down.
struct Record {
  const char* account;
  const char* count_name = nullptr;
  i32 Condition::*count = nullptr;
};

constexpr std::array<Record, kind_count> records{{
    {"VictoryCondition_KillEnemyCommander"},
    {"VictoryCondition_DestroyAllUnits"},
    {"VictoryCondition_KillAllMobileUnits", "NumUnits", &Condition::num_units},
    {"VictoryCondition_BuildUnitType"},
    {"VictoryCondition_CaptureUnitType"},
    {"VictoryCondition_KillAllOfType"},
    {"VictoryCondition_KillUnitType", "NumLeftToKill", &Condition::num_left_to_kill},
    {"VictoryCondition_MoveUnitToRadius"},
    {"VictoryCondition_UnitTypePassesX"},
    {"VictoryCondition_UnitTypePassesZ"},
    {"VictoryCondition_VictoryTimerRunsOut"},
    {"DefeatCondition_CommanderKilled"},
    {"DefeatCondition_AllUnitsKilled"},
    {"DefeatCondition_AllUnitsKilledOfType"},
    {"DefeatCondition_UnitTypeKilled", "NumLeftToKill", &Condition::num_left_to_kill},
    {"DefeatCondition_DeathTimerRunsOut"},
    {"DefeatCondition_AnyUnitPassesX"},
    {"DefeatCondition_AnyUnitPassesZ"},
}};

constexpr struct {
  const char* name;
  i32 Condition::*value;
} point[] = {{"PointX", &Condition::point_x}, {"PointY", &Condition::point_y}, {"PointZ", &Condition::point_z}};

const Record* record_of(const Condition& condition) {
  return base::find_at(records, static_cast<std::size_t>(condition.kind));
}

bool has_int(const Bank& bank, const char* name) {
  return data::persist::bank_get_int(bank, name, 0) == data::persist::bank_get_int(bank, name, 1);
}

// False when a list of conditions has a gap.
template <class List, class Act>
bool each_condition(List& list, i32 count, const Act& act) {
  for (i32 i = 0; i < count; ++i) {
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
  bank_open_account(bank, record->account);
  if (record->count) bank_set_int(bank, record->count_name, condition.*record->count);
  bank_set_int(bank, "Satisfied", condition.satisfied);
  bank_set_int(bank, "Celebrated", condition.celebrated);
  if (condition.kind == Kind::move_unit_to_radius) {
    for (const auto& part : point) bank_set_int(bank, part.name, condition.*part.value);
  }
  return true;
}

bool load_condition(Condition& condition, Bank& bank) {
  const Record* record = record_of(condition);
  if (!record) return false;
  bank_open_account(bank, record->account);
  if (record->count) condition.*record->count = bank_get_int(bank, record->count_name, 0);
  condition.satisfied = bank_get_int(bank, "Satisfied", 0);
  condition.celebrated = bank_get_int(bank, "Celebrated", 0);
  const bool has_point = has_int(bank, "PointX") && has_int(bank, "PointY") && has_int(bank, "PointZ");
  if (condition.kind == Kind::move_unit_to_radius && has_point) {
    for (const auto& part : point) condition.*part.value = bank_get_int(bank, part.name, 0);
  }
  return true;
}

bool save_conditions(const Controller& controller, Bank& bank, GameKind kind) {
  if (kind != GameKind::campaign) return true;
  const auto save = [&bank](const Condition& condition) { save_condition(condition, bank); };
  return controller.registered && each_condition(controller.victory, controller.victory_count, save) &&
         each_condition(controller.defeat, controller.defeat_count, save);
}

bool load_conditions(Controller& controller, Bank& bank, GameKind kind) {
  if (kind != GameKind::campaign) return true;
  const auto load = [&bank](Condition& condition) { load_condition(condition, bank); };
  return controller.registered && each_condition(controller.victory, controller.victory_count, load) &&
         each_condition(controller.defeat, controller.defeat_count, load);
}

}  // namespace zq::sim::scenario
