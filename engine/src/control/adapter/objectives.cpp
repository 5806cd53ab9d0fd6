// Objectives: what wins and what loses the match. How far each has come would tell of units in the fog.
#include "base/enum-rows.h"
#include "control/adapter/queries.h"
#include "sim/match-runtime/contest.h"

namespace zq::app::local_control {
namespace {

using sim::scenario::Condition;

// Adds one group's conditions to a list that the groups share. Progress is given as null with a
// reason, so that a reader can tell a withheld value from a forgotten one.
void append_group(const AdapterState& adapter, std::span<const std::optional<Condition>> group, std::string_view name,
                  Node& list) {
  for (std::size_t index = 0; index < group.size(); ++index) {
    // Empty places are skipped but still counted, so "index" is the place within the group: with
    // places 0 and 2 filled, the records say 0 and 2.
    if (!group[index]) continue;
    const Condition& condition = *group[index];
    // A kind without a descriptor is still listed, with a null name.
    const auto* kind = sim::scenario::descriptor(static_cast<u32>(condition.kind));
    append(list, object({{"index", integer(static_cast<i64>(index))},
                         {"group", string(name)},
                         {"kind", kind ? string(kind->name) : null()},
                         {"type_name", game_text(adapter, text_of(condition.unit_type))},
                         {"satisfied", boolean(condition.satisfied)},
                         {"celebrated", boolean(condition.celebrated)},
                         {"deadline", integer(condition.timer_ticks)},
                         {"line", integer(condition.line)},
                         {"point", cell(condition.point_x, condition.point_z)},
                         {"radius_fixed", integer(condition.radius)},
                         {"progress", null()},
                         {"progress_reason", string("not_disclosed")}}));
  }
}

}  // namespace

std::string_view local_control_outcome_name(i32 outcome) {
  using sim::scenario::Outcome;
  constexpr base::EnumRow<Outcome, std::string_view> names[] = {{Outcome::none, "ongoing"},
                                                                {Outcome::victory, "victory"},
                                                                {Outcome::defeat, "defeat"},
                                                                {Outcome::respawn, "respawn"},
                                                                {Outcome::watch, "watch"}};
  // The range test below takes the number of rows as the limit of the enum, which holds only while
  // the rows follow its order without gaps.
  static_assert(base::rows_in_order(names));
  // The raw number is tested before it is cast. With five rows, 4 gives "watch", while 5 or -1
  // gives "unavailable".
  const bool known = outcome >= 0 && outcome < static_cast<i32>(std::size(names));
  return known ? base::said_of(names, static_cast<Outcome>(outcome)) : "unavailable";
}

Node list_objectives(AdapterState& adapter, const Node&) {
  const Match& match = *adapter.match;
  Node conditions = array();
  // Victory comes before defeat in the one list. The index starts again at 0 in each group, so a
  // condition is identified by group and index together.
  append_group(adapter, match.contest->scenario.victory, "victory", conditions);
  append_group(adapter, match.contest->scenario.defeat, "defeat", conditions);
  return object({{"conditions", std::move(conditions)},
                 {"objective_rules", integer(match.contest->scenario.rules_version)},
                 {"outcome", string(local_control_outcome_name(match.contest->outcome))}});
}

}  // namespace zq::app::local_control
