// Saved orders: queues on their way into a saved game and back.
#pragma once

#include "base/numbers.h"

namespace zq {
struct Unit;
struct World;
}  // namespace zq
namespace zq::data::persist {
struct SavedGoal;
struct SavedOrder;
}  // namespace zq::data::persist
namespace zq::sim::simulation_state {
struct Order;
}

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

// The unit is the commander of its player's side.
bool side_commander(const zq::World& world, const zq::Unit& unit);

struct SavedOrderTails {
  simulation_state::Order** primary = nullptr;
  simulation_state::Order** secondary = nullptr;
};

using SavedOrderVisitor = void (*)(void* user, const data::persist::SavedOrder*, const data::persist::SavedGoal*);
void visit_saved_orders(const Match& match, u16 unit, SavedOrderVisitor visitor, void* user);
SavedOrderTails saved_order_tails(Match& match, u16 unit);
RuntimeOrder& restore_saved_order(Match& match, u16 unit, const data::persist::SavedOrder& order,
                                  const data::persist::SavedGoal& goal, SavedOrderTails& tails);
void install_head_goal(Match& match, u16 unit);

}  // namespace zq::sim::match_runtime
