// The checks of the commands that act on units: their targets, orders and routes, and the ranges drawn around them.
#include <algorithm>

#include "app/drawing/scene/overlays/order-overlays.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/selection/selected-units.h"
#include "base/scoped-value.h"
#include "checks/console/console-checks.h"
#include "checks/console/console-driver.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "sim/match-runtime/units/mission-units.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using game_option::shoot_all;

// Tries the console commands that act on units in a running match. check_console_unit_commands
// places a solar collector for the computer player and one for the local player, uses them for
// +shootall and +assign, kills both and ends with the limits of +search.
// check_console_range_overlays gives the commander a move order and compares the labels, markers
// and lines of the overlays with +showranges off and on. The helpers rely on their order:
// check_assign starts from the fire order that check_shoot_all sets.
void set_fire_order(Unit& unit, u32 order) {
  // The exclusive or flips only the bits that differ and leaves the other flags alone: going from
  // 2 to 1 flips both bits of 3. An order wider than the field would spill into the flags beside
  // it.
  unit.state_flags ^= (unit.fire_order() ^ order) << unit_state::fire_order_shift;
}

void check_shoot_all(const ConsoleDriver& check, Unit& commander, const Unit& solar) {
  using standing_order::fire_at_will;
  const auto target = [&] {
    const auto* found = find_automatic_target(check.match, check.match.unit_views[commander.index]);
    return found ? found->legacy.index : u16{0};
  };
  // Refers to the type and not to this unit, so clearing the flag affects every unit of the type
  // while the check runs.
  u32& solar_flags = match_content(check.runtime).types[solar.type_index].unit_flags;
  const base::ScopedValue without{solar_flags, solar_flags & ~unit_flag_shoot_me};  // in some games they have it
  set_fire_order(commander, fire_at_will);
  check.tick(30);
  check.require(!check.option(shoot_all), "ShootAll is on before the check");
  check.require(target() == 0, "the commander picks a target without ShootMe before +shootall");
  check.enter("+shootall");
  check.require(check.option(shoot_all), "+shootall did not set the ShootAll bit of Game.console_flags");
  const u16 picked = target();
  check.require(picked == solar.index, "with +shootall the commander picks ", picked,
                ", not the computer player's solar collector ", solar.index);
  // The command flips the option, so entering it twice also leaves it off, as the check found it.
  check.enter("+shootall");
  check.require(!check.option(shoot_all) && target() == 0, "a second +shootall did not turn it off");
}

void check_assign(const ConsoleDriver& check, const Unit& commander, const Unit& solar) {
  const auto assigned = [&](const Unit& unit) {  // of no kind when there is none
    // Looks at eight records of the unit's queue at most. Without a match it gives an empty
    // record, whose kind is 0.
    std::array<sim::match_runtime::OrderRecordView, 8> orders;
    queue_records(check.match, unit.index, false, orders);
    const auto found =
        std::ranges::find(orders, data::mission_types::standing_fire_order, &sim::match_runtime::OrderRecordView::kind);
    return found == orders.end() ? sim::match_runtime::OrderRecordView{} : *found;
  };
  const std::vector<u16> selection = selected_local_ids(check.runtime);
  // The solar collector is selected along with the commander to show that the command passes over
  // a type without fire orders.
  check.select(std::array{commander.index, solar.index});
  check.set_passphrase(false);
  check.enter("+assign Standing_FireOrder 2");
  check.require(assigned(commander).kind == 0, "+assign ran without the passphrase");
  check.set_passphrase(true);
  check.enter("+assign Standing_FireOrder 2");
  const sim::match_runtime::OrderRecordView order = assigned(commander);
  // The 2 from the command line arrives as count, while value stays 0.
  check.require(order.kind != 0 && order.value == 0 && order.count == 2, "+assign gave the commander kind ",
                +order.kind, " words ", order.value, ",", order.count);
  check.require(assigned(solar).kind == 0, "+assign gave a fire order to a type without fire orders");
  // The ticks carry the order out, not the command itself, so it gets up to 30 of them. The
  // commander still has fire_at_will from check_shoot_all, and the assigned order must bring that
  // to 0.
  for (i32 i = 0; i < 30 && commander.fire_order() != 0; ++i) check.tick();
  check.require(commander.fire_order() == 0, "the assigned fire order left fire order ", commander.fire_order());
  check.select(selection);
}

void check_search(const ConsoleDriver& check) {
  // The weight has 16 fraction bits: 0x18000 / 0x10000 = 1.5, and 0x28000 further down is 2.5.
  constexpr u32 usual_weight = 0x18000;
  const auto usual_nodes = static_cast<u32>(check.match.inputs.limits.path_search_nodes);
  // Enters the line and compares both limits; a null line compares them without entering anything.
  const auto limits_after = [&](const char* line, u32 nodes, u32 weight) {
    if (line) check.enter(line);
    const auto& jobs = check.match.routes->search_jobs.jobs;
    return jobs.budget == nodes && jobs.base_scale == weight;
  };
  check.require(limits_after(nullptr, usual_nodes, usual_weight), "the path search does not start at ", usual_nodes,
                " nodes and weight 1.5");
  check.set_passphrase(false);
  check.require(limits_after("+search 500 2.5", usual_nodes, usual_weight), "+search ran without the passphrase");
  check.set_passphrase(true);
  // Each step builds on the one before: the missing weight keeps 1.5 here, and the 0 in the next
  // command keeps the 500 set by this one.
  check.require(limits_after("+search 500", 500, usual_weight), "+search 500 did not set only the node credit");
  check.require(limits_after("+search 0 2.5", 500, 0x28000), "+search 0 2.5 did not set only the weight");
  const std::string usual = "+search " + std::to_string(usual_nodes) + " 1.5";
  check.require(limits_after(usual.c_str(), usual_nodes, usual_weight), usual, " did not restore the defaults");
}

}  // namespace

void check_console_unit_commands(Runtime& runtime) {
  const ConsoleDriver check{runtime, "console unit check"};
  World& world = check.world;
  // Takes the first local unit whose type has fire orders; it need not be the side's commander.
  Unit* commander = check.first_unit([&world](const Unit& unit) {
    return unit.player_id == world.local_player &&
           (definition_of(world, unit)->ability_flags & unit_ability_fire_orders);
  });
  check.require(check.computer_player() != no_player && commander && check.solar_type(),
                "needs a computer player, a local unit with fire orders and the solar collector type");
  // The options and the fire order are read before the checks change them, so that both can be put
  // back.
  const u16 options = world.game_options;
  const u32 usual_fire_order = commander->fire_order();

  Unit* hostile = check.spawn(check.computer_player(), check.solar_type(), *commander, 0, -6);
  check.require(hostile, "no solar collector placed for the computer player");
  check_shoot_all(check, *commander, *hostile);
  Unit* own = check.spawn(world.local_player, check.solar_type(), *commander, -6, 0);
  check.require(own, "no solar collector placed for the local player");
  check_assign(check, *commander, *own);
  set_fire_order(*commander, usual_fire_order);

  constexpr auto by_script = static_cast<u8>(sim::match_runtime::DeathKind::killed_by_script);
  sim::match_runtime::MissionUnitBinding binding{check.match, {}};
  const auto hooks = mission_unit_hooks(binding);
  // Removes both units through the hooks for mission units, as deaths by script. The tick after it
  // comes before the question whether they still live.
  for (Unit* unit : {hostile, own}) hooks.kill(hooks.user, *unit, by_script);
  check.tick();
  check.require(!lives(*hostile) && !lives(*own), "the placed solar collectors were not removed");

  check_search(check);
  world.game_options = options;
  check.tell(
      "+shootall let the commander pick a solar collector, +assign gave the selection a standing fire order, +search "
      "set the path search's node credit and weight");
}

void check_console_range_overlays(Runtime& runtime) {
  const ConsoleDriver check{runtime, "console range overlay check"};
  World& world = check.world;
  const Unit* commander = check.first_unit([&world](const Unit& unit) {
    return unit.player_id == world.local_player && sim::match_runtime::side_commander(world, unit);
  });
  check.require(commander, "no local commander");
  if (!game_cursors(runtime).available) load_game_cursors(runtime);  // the markers; without a window nobody has
  // Redraws the match, draws the order overlays again and returns what that pass counted. The
  // view's screen corner is set to 0 because the picture is the battlefield alone, so drawing
  // starts at its own corner.
  const auto draw = [&] {
    check.redraw();
    auto view = live_viewport(runtime, view_camera(runtime));
    view.screen_x = view.screen_y = 0;
    auto picture = match_pictures(runtime).battlefield;
    return draw_order_overlays(runtime, picture, view);
  };
  const std::vector<u16> selection = selected_local_ids(runtime);
  check.select({&commander->index, 1});
  // The target marker needs an order to show. The goal lies 96 map units along x, shifted by 16
  // for the fraction bits.
  issue_ground_move(check.match, commander->index, {commander->x + (96 << 16), commander->y, commander->z}, false);
  const bool was_on = runtime.view->show_ranges;
  // The command flips the display, so ranges are turned off first to give plain a count without
  // them.
  if (was_on) check.enter("+showranges");

  const OrderOverlayPass plain = draw();
  check.require(plain.labels.empty(), "ranges were labelled with ShowRanges off");
  check.require(plain.markers > 0, "the Move_Ground order drew no target marker");
  check.enter("+showranges");
  check.require(runtime.view->show_ranges, "+showranges did not turn the range display on");
  const OrderOverlayPass ranges = draw();
  // The pass without ranges may have lines of its own, so only a higher count shows that circles
  // were added.
  check.require(std::ranges::count(ranges.labels, "sight") && std::ranges::count(ranges.labels, "build distance") &&
                    ranges.lines > plain.lines,
                "ShowRanges did not circle the commander's sight and build distance");
  check.enter("+showranges");
  check.require(!runtime.view->show_ranges && draw().labels.empty(), "+showranges did not turn it off");

  if (was_on) check.enter("+showranges");
  // The move was ordered only for its marker, so it is stopped before the selection is put back.
  stop_orders(check.match, commander->index);
  check.select(selection);
  check.redraw();
  check.tell(
      "with Shift the commander's Move_Ground order draws its target marker, and +showranges adds its labelled sight "
      "and build distance circles through the order overlays");
}

}  // namespace zq::app
