/*
 * Turns one command into an order for each selected unit and hands these to the match. The
 * simulation works out kind and place per unit from the target and the pointer position kept in
 * the view, so that position is set first. While queueing, an order that is already in the queue
 * is taken back instead of given twice. The text that comes back tells the player what was done,
 * and carry_out shows it and disarms the command.
 */
#include "app/match/view/selection/selection-orders.h"

#include <algorithm>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/match-clock.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/reclaim-point.h"
#include "app/match/view/selection/order-trace.h"
#include "app/match/view/suspended-input.h"
#include "data/mission-types.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace kinds = data::mission_types;
using sim::gameplay_input::SelectionOrder;
using sim::match_runtime::cancel_queued_order;
using sim::match_runtime::Match;
using sim::match_runtime::OrderAim;

// The place by which an order is found in the queue: the ground, what shows there, or the unit that it follows.
std::optional<FixedVec3> place_of(const Match& match, u8 kind, const OrderAim& aim) {
  // A followed unit moves, so its present place is used and not the ground that was clicked.
  const bool follows = aim.target && (kind == kinds::follow_ground || kind == kinds::vtol_follow);
  if (follows) return match.world.units[aim.target.index].place();
  if (!aim.ground) return {};
  const bool on_feature = kind == kinds::reclaim || kind == kinds::vtol_reclaim || kind == kinds::resurrect;
  return on_feature ? sim::gameplay_input::feature_place(match.world, *aim.ground) : std::optional{*aim.ground};
}

// False when the same is not queued.
bool take_back(Runtime& runtime, u16 unit, u8 kind, const OrderAim& aim) {
  const auto place = place_of(*runtime.match, kind, aim);
  // Without a place a null pointer goes along, and the order is looked for by kind and target.
  return cancel_queued_order(*runtime.match, unit, kind, aim.target.index, place ? &*place : nullptr,
                             command_state(runtime).snapped_point);
}

bool moves(u8 kind) { return kind == kinds::move_ground || kind == kinds::vtol_move || kind == kinds::queued_move; }

// What the player reads once the order is given. Aircraft attack units and the ground by the same orders.
std::string name_of(u8 kind, UnitRef target) {
  // Changes the local copy only: the order already given keeps its kind, and just the words
  // differ.
  if (!target && (kind == kinds::air_strike || kind == kinds::air_to_ground)) kind = kinds::suppress;
  const kinds::OrderKind& order = kinds::order_kind(kind);
  return *order.words.given ? order.words.given : std::string{order.name};
}

}  // namespace

// Three answers: nothing when no order was given or taken back, an empty text when orders were
// only taken back, else a name.
std::optional<std::string> issue_selection_orders(Runtime& runtime, OrderCommand command, u16 target,
                                                  const std::optional<FixedVec3>& ground, bool queued) {
  if (!runtime.match || (current_extension_state(runtime) & (watching_only | input_suspended)) != 0) return {};
  Match& match = *runtime.match;
  World& world = match.world;
  namespace input = sim::gameplay_input;
  // Must come before the trace and selection_orders, which both read the pointer position from the
  // view.
  if (ground) input::set_pointer_position(*runtime.view, *ground);

  const std::optional<FixedVec3> feature = ground ? feature_reclaim_point(runtime, *ground) : std::nullopt;
  // `aim` holds pointers, here into `feature` and in the loop into `orders`. Both have to outlive
  // it, and `orders` must not be resized while the loop runs.
  OrderAim aim{.feature = feature ? &*feature : nullptr};
  if (input::command_binds_cursor_unit(command)) aim.target = {target};
  const bool traced = runtime.options.trace_input;
  if (traced) trace_resolution(*runtime.view, command, target, ground, aim.target.index, queued);
  // Room for one order from every unit slot; `count` tells how many were filled.
  std::vector<SelectionOrder> orders(world.unit_count);
  const u32 count = input::selection_orders(world, command, aim.target, input::pointer_position(*runtime.view),
                                            order_cursor_hooks(runtime), orders);

  std::optional<std::string> text;
  for (u32 i = 0; i < count; ++i) {
    const u16 unit = orders[i].unit->index;
    const u8 kind = orders[i].order;
    // Each unit has its own point, which can differ from the clicked one, for instance when a
    // group keeps its shape.
    if (ground) aim.ground = &orders[i].point;
    if (traced) trace_order(world, i, count, orders[i]);
    if (queued && take_back(runtime, unit, kind, aim)) {
      // An empty text marks that something was done, and leaves room for the name of an order
      // given later in the loop.
      if (!text) text.emplace();
      continue;
    }
    const bool given = give_order(match, unit, kind, aim, queued);
    if (traced && moves(kind)) trace_move(world, orders[i], given, queued);
    // A move doesn't replace a name that is already there, but any other order does: move, attack,
    // move reads as the attack.
    if (given && (!text || text->empty() || !moves(kind))) text = name_of(kind, aim.target);
  }
  return text;
}

void carry_out(Runtime& runtime, OrderCommand command, u16 target, const std::optional<FixedVec3>& ground,
               bool queued) {
  // Nothing done and only taken back both become an empty text here. The command is disarmed in
  // either case, but the status text stays as it was.
  std::string text = issue_selection_orders(runtime, command, target, ground, queued).value_or("");
  finish_issued_command(runtime);
  if (text.empty()) return;
  runtime.state.status_text = command == OrderCommand::blast && target == 0 ? "D-Gun ground" : std::move(text);
}

}  // namespace zq::app
