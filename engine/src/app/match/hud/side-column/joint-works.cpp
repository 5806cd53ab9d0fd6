/*
 * Spreads build orders over the selected works of one type, so that they act as one. Both entry
 * points first gather the works, then add up their queues or change them. Nothing is kept between
 * calls: the group and its counts are read anew from the selection and the match.
 */
#include "app/match/hud/side-column/joint-works.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <span>
#include <vector>

#include "app/core/runtime/runtime.h"
#include "app/match/view/selection/selected-units.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app {
namespace {

using sim::match_runtime::Match;

// The shown one goes in first and unchecked, so the list is never empty. Others join only once
// they are finished.
std::vector<u16> joint_works(Runtime& runtime, u16 shown) {
  const auto& units = runtime.match->world.units;
  std::vector<u16> works{shown};
  for (const u16 unit : selected_local_ids(runtime)) {
    const bool joins = units[unit].type_index == units[shown].type_index && units[unit].build_remaining == 0;
    if (joins && unit != shown) works.push_back(unit);
  }
  return works;
}

i32 all_queued(const Match& match, u16 works) {
  std::array<sim::match_runtime::OrderRecordView, 64> orders;
  i32 count = 0;
  for (const bool secondary : {false, true}) {
    const u32 found = queue_records(match, works, secondary, orders);
    for (const auto& order : std::span(orders).first(found)) count += order.count;
  }
  return count;
}

}  // namespace

i32 jointly_queued(Runtime& runtime, u16 shown, u16 type) {
  i32 count = 0;
  for (const u16 works : joint_works(runtime, shown)) count += queued_build_count(*runtime.match, works, type);
  return count;
}

void change_joint_queues(Runtime& runtime, u16 shown, u16 type, i32 amount) {
  Match& match = *runtime.match;
  const std::vector<u16> works = joint_works(runtime, shown);
  if (works.size() == 1) return queue_factory_build(match, shown, type, amount);
  // One at a time with fresh counts, since each step can change who is next. A tie goes to the
  // earliest in the list: with 0 in the shown works and 2 in the other, three more make 3 and 2.
  for (i32 i = 0; i < std::abs(amount); ++i) {
    const u16 next = amount > 0 ? *std::ranges::min_element(works, {}, [&](u16 one) { return all_queued(match, one); })
                                : *std::ranges::max_element(
                                      works, {}, [&](u16 one) { return queued_build_count(match, one, type); });
    queue_factory_build(match, next, type, amount > 0 ? 1 : -1);
  }
}

}  // namespace zq::app
