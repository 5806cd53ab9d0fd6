// Clicks: a battle in which the pointer comes by everything, under every command.
#include "sim/battles/clicks.h"

#include <vector>

#include "data/legacy-defs.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/selection/command-summary.h"
#include "sim/orders/selection/unit-order.h"
#include "sim/rules/combat/combat-commands.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::test {

using sim::match_runtime::Match;

namespace {

// What each unit would do for, or to, each other one.
void note_commands(Field& f, std::span<const u16> units) {
  using sim::match_runtime::OrderCommand;
  Match& match = f.match;
  for (const u16 one : units) {
    // Takes ordered pairs, since what one would do to another need not hold the other way round:
    // three units give six pairs, with two commands each. Index 0 in the list means no unit and is
    // passed over.
    for (const u16 other : units) {
      if (one == 0 || other == 0 || one == other) continue;
      const auto source = command_source(match, match.slots[one]);
      const auto target = command_target(match, match.slots[one], match.state.units[other]);
      for (const OrderCommand command : {OrderCommand::move, OrderCommand::attack}) {
        const auto name = resolve_combat_command(command, source, &target, static_cast<u8>(match.world.sea_level));
        // The length goes before the letters, so two names in a row cannot blur into one. A
        // missing name leaves just a 0.
        f.note({name ? static_cast<i64>(name->size()) : 0});
        for (const char letter : name.value_or("")) f.note({letter});
      }
    }
  }
}

}  // namespace

// Builds the answers that the command code asks of a match. The hooks keep a bare pointer to the
// match, so they must not outlive it; the lambdas capture nothing and get it back through their
// first argument. All points count as mapped, so unexplored ground changes no cursor here.
sim::gameplay_input::OrderCursorHooks order_hooks(Match& match) {
  using namespace sim::gameplay_input;
  OrderCursorHooks hooks;
  hooks.user_data = &match;
  hooks.point_mapped = [](void*, World&, const FixedVec3&) { return true; };
  hooks.feature_at = [](void*, World& map, const FixedVec3& point) { return feature_at_position(map, point); };
  hooks.weapon_reaches_unit = [](void* user, World&, Unit& unit, Unit& target) {
    return weapon_can_reach(*static_cast<Match*>(user), unit.index, target.index, 0);
  };
  // A null entry means that the unit has no ground movement.
  hooks.has_movement = [](void* user, World&, const Unit& unit) {
    return static_cast<Match*>(user)->movement->ground_runtimes[unit.index] != nullptr;
  };
  hooks.rules = match.rules_view();
  return hooks;
}

// Sweeps each tick over pairs of unit and target under each command and notes the cursor and the
// order that come out. Then it tries the pointer itself and at last a group order. The target list
// is made anew each tick, as units come and go.
void click_everywhere(Field& f, u32 tick) {
  using namespace sim::gameplay_input;
  Match& match = f.match;
  World& world = match.world;
  WorldView& view = f.view;
  if (tick == 0) {
    const char* const ours[] = {"ARMCOM",  "ARMPW",    "ARMFLASH", "FXAWRIT", "FXAREVV", "FXACONA", "FXAFIGH",
                                "FXABOMB", "ARMATLAS", "ARMLAB",   "FXATOWR", "FXABLOW", "ARMSAM",  "FXAHOVR"};
    for (i32 i = 0; i < 14; ++i) f.add(0, ours[i], 500 + 70 * (i % 7), 600 + 160 * (i / 7));
    f.fixture->unit(f.add(0, "ARMFLASH", 500, 900)).health = 100;
    f.add(0, "ARMSOLAR", 600, 900, false);
    f.add(0, "FXAPAD", 720, 900);
    f.add(1, "CORAK", 1000, 900), f.add(1, "CORCOM", 1060, 900), f.add(1, "FXCFIGH", 1120, 900);
    f.add(1, "FXCLAB", 1200, 900);
    kill_unit(match, f.add(0, "ARMFLASH", 900, 1000), sim::match_runtime::DeathKind::left_wreck);
    f.named["last"] = f.add(1, "FXCTANK", 1000, 1060);
  }
  OrderCursorHooks hooks = order_hooks(match);
  // Follows the same parity as the view's interface_mode below, so hooks and view agree on the way
  // of clicking.
  hooks.right_click_interface = tick % 2;
  // The leading 0 stands for bare ground. The loops below turn it into a null target when it is
  // aimed at and skip it when it would have to act.
  std::vector<u16> targets{0};
  for (const Unit& unit : match.state.units) {
    if (unit.type_index != 0) targets.push_back(unit.index);
  }
  if (tick % 20 == 0) note_commands(f, targets);
  view.interface_mode = static_cast<i32>(tick % 2);
  for (const u16 target : targets) {
    view.hover_unit = target;
    // Over bare ground the pointer rests on 900, 1000, where the wreck was left, for two ticks of
    // three, and on 1400, 1000 for the third.
    view.pointer_position = target ? FixedVec3{world.units[target].x, world.units[target].y, world.units[target].z}
                                   : f.at(tick % 3 ? 900 : 1400, 1000);
    // Goes by the numbers of the enum from 1 up to build_site, so a command placed after
    // build_site would not be tried.
    for (u8 command = 1; command <= static_cast<u8>(OrderCommand::build_site); ++command) {
      for (const u16 one : targets) {
        Unit& unit = world.units[one];
        if (one == 0 || unit.player_id != 0 || one == target) continue;
        Unit* const aim = target ? &world.units[target] : nullptr;
        const auto as = static_cast<OrderCommand>(command);
        // Cursor and order are worked out from the same inputs and noted side by side, so a
        // disagreement between the two shows in the record.
        f.note({static_cast<i64>(order_cursor(world, as, unit, aim, view.pointer_position, hooks)),
                static_cast<i64>(unit_order_of(unit_order(world, as, unit, aim, &view.pointer_position, hooks)))});
      }
    }
  }
  for (u8 cursor = 1; cursor <= static_cast<u8>(OrderCursor::normal); ++cursor) {
    for (const OrderCommand command : {OrderCommand::click, OrderCommand::move})
      f.note({static_cast<i64>(click_action(view, command, static_cast<OrderCursor>(cursor)))});
  }
  set_pointer_command(view, tick % 3 ? OrderCommand::click : OrderCommand::attack);
  // Exactly one of the two flags is set, in turn.
  set_pointer_area(view, tick % 2 == 0, tick % 2 == 1);
  for (const u16 target : targets) {
    view.hover_unit = target;
    OrderCursor cursor{};
    // The cursor starts from a fixed value, so what is noted is defined even when nothing is
    // decided.
    const bool decided = pointer_cursor(view, hooks, cursor);
    f.note({decided, static_cast<i64>(cursor)});
  }
  // Then all go where the pointer is, as a group.
  for (const u16 unit : targets) {
    if (unit != 0 && world.units[unit].player_id == 0) world.units[unit].state_flags |= unit_state::selected;
  }
  view.hover_unit = 0;
  view.pointer_position = f.at(800 + 100 * static_cast<i32>(tick % 5), 1200);
  // One place for each unit slot, so the orders of all selected units fit.
  std::vector<SelectionOrder> orders(world.unit_count);
  const u32 count = selection_orders(world, tick % 2 ? OrderCommand::patrol : OrderCommand::move, no_unit,
                                     view.pointer_position, hooks, orders);
  // Group orders are worked out on each tick but carried out only on multiples of 20. Those are
  // even and divisible by five, so what is issued is a move to 800, 1200.
  for (const SelectionOrder& order : std::span(orders).first(tick % 20 == 0 ? count : 0)) {
    issue_order(match, order.unit->index, order.order, tick % 3 == 0, 0, &order.point, 0, 0);
  }
}

}  // namespace zq::test
