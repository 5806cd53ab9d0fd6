/*
 * Builds small matches and asks what the player's view makes of them: which units are listed,
 * selected and found under the pointer, and which order or cursor a command then gives. Screen
 * joins a match to a view, a list of visible units and hooks that record who answers; Clicks adds
 * the hooks for orders. What lies under the pointer depends on the list, so collect_visible_units
 * has to run before it is asked for on the main view. Positions are given on the map, boxes and
 * pointers in pixels of the screen. The later tests use bare games or the land alone where no unit
 * is needed.
 */
#include "view/selection.h"

#include <gmock/gmock.h>

#include "base/measures.h"
#include "data/definitions/categories.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/orders/selection/gameplay-input.h"
#include "sim/orders/selection/group-shape.h"
#include "sim/orders/selection/unit-order.h"
#include "sim/paying-match.h"
#include "sim/rules/features/feature-runtime.h"
#include "view/picking.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::sim {
namespace {

using test::type_aircraft;
using test::type_builder;
using test::type_factory;
using test::type_tank;

// A view of 640 x 480 pixels whose corner is the corner of the map.
struct Screen : test::PayingMatch {
  // The rectangle holds its last pixel too: 128 to 767 is 640 wide and 32 to 511 is 480 high. The
  // list and the hooks point into this object, so it must not be copied or moved.
  Screen() {
    view.view_rect[0] = 128;
    view.view_rect[1] = 32;
    view.view_rect[2] = 767;
    view.view_rect[3] = 511;
    lists.units = visible;
    hooks.user = this;
    hooks.announce = [](void* user, zq::Unit& unit, data::UnitAnnouncementCategory) {
      static_cast<Screen*>(user)->voices.push_back(unit.index);
    };
  }
  // A unit added to a match can't be picked until it carries the selectable flag.
  u16 ready(u16 type, i32 x, i32 z, u8 player = 0) {
    const u16 index = add(player, type, x, z);
    unit(index).state_flags |= unit_state::selectable;
    return index;
  }
  // Goes through the slots in order, so results come sorted by index and not by when they were
  // selected. A type_index of 0 is an empty slot.
  std::vector<u16> selected() {
    std::vector<u16> result;
    for (const zq::Unit& unit : match->state.units) {
      if (unit.type_index != 0 && (unit.state_flags & unit_state::selected)) result.push_back(unit.index);
    }
    return result;
  }
  // Corners are pixels of the screen, not places on the map: the view begins at 128, 32, and
  // ground is drawn half its height further up.
  bool box(i32 x1, i32 y1, i32 x2, i32 y2, bool toggle = false) {
    return selection::select_units_in_box(view, lists, toggle, hooks, selection::ScreenRect{x1, y1, x2, y2});
  }
  WorldView view{match->world};
  std::array<u16, 8> visible{};
  selection::VisibleLists lists;
  selection::Hooks hooks;
  std::vector<u16> voices;
};

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Selection, BoxesSelectFromEitherCorner) {
  Screen match;
  const u16 near = match.ready(type_tank, 100, 100), far = match.ready(type_tank, 300, 300);
  match.ready(type_tank, 120, 120, 1);
  // The near tank at 100, 100 stands 20 high and shows at 128 + 100 = 228 and 32 + 100 - 10 = 122,
  // inside this box.
  EXPECT_TRUE(match.box(200, 100, 260, 140));
  EXPECT_THAT(match.selected(), ElementsAre(near));
  EXPECT_THAT(match.voices, ElementsAre(near));
  // The corners come in the wrong order and reach beyond the view. The other player's tank lies
  // inside as well but is not taken.
  EXPECT_TRUE(match.box(900, 900, 0, 0));
  EXPECT_THAT(match.selected(), ElementsAre(near, far));
  // With toggle the tank in the box changes its state and the one outside keeps its own. Without
  // it the selection is replaced.
  EXPECT_TRUE(match.box(200, 100, 260, 140, true));
  EXPECT_THAT(match.selected(), ElementsAre(far));
  EXPECT_FALSE(match.box(0, 0, 1, 1));
}

TEST(Selection, OnlyWhatIsOnTheScreenIsListed) {
  Screen match;
  const u16 shown = match.ready(type_tank, 100, 100);
  // The view shows 480 rows from the top of the map, so a tank at 900 is below it.
  match.ready(type_tank, 100, 900);
  match.ready(type_tank, 140, 140, 1);  // nobody says that it is visible
  selection::collect_visible_units(match.view, match.lists, match.hooks);
  EXPECT_EQ(match.view.visible_count, 1);
  EXPECT_TRUE(selection::unit_listed(match.view, match.lists, shown));
}

TEST(Selection, WhoStandsDeepInAHollowIsSeenFurtherDown) {
  Screen match;
  const u16 tank = match.ready(type_tank, 100, 200);
  UnitDef& def = match->state.unit_defs[type_tank];
  // The box now reaches down 20, as much as the ground is high here, so its lowest point is drawn
  // without any shift upwards. The feet therefore show at their own z, and the tank leaves the
  // view one row after that.
  def.box_min_y = -20 * whole;
  const i32 feet = 200 + (def.box_max_z >> 16);
  for (const auto& [camera, shown] : {std::pair{feet, 1}, {feet + 1, 0}}) {
    match.view.camera_z = camera;
    selection::collect_visible_units(match.view, match.lists, match.hooks);
    EXPECT_EQ(match.view.visible_count, shown) << camera;
  }
  EXPECT_FALSE(selection::unit_listed(match.view, match.lists, tank));
}

// The list is as long as the caller made it; the others are counted.
TEST(Selection, AFullListTakesNobodyMore) {
  Screen match;
  for (i32 i = 0; i < 3; ++i) match.ready(type_tank, 100 + 50 * i, 100);
  match.lists.units = std::span(match.visible).first(2);
  selection::collect_visible_units(match.view, match.lists, match.hooks);
  EXPECT_EQ(match.view.visible_count, 3);
  // The third tank is counted, but its place stays 0. visible_count can thus be larger than the
  // list, and whoever walks the list must stop at the list's own length.
  EXPECT_THAT(match.visible, ElementsAre(1, 2, 0, 0, 0, 0, 0, 0));
}

// Builders of a squad stay out while it has other units, and are taken when they are all that is
// left.
TEST(Selection, SquadsLeaveTheirBuildersAtHome) {
  Screen match;
  const u16 tank = match.ready(type_tank, 100, 100), builder = match.ready(type_builder, 200, 100);
  match.unit(tank).squad = match.unit(builder).squad = 3;
  selection::TypeBits builders{};
  // One bit for each type, numbered by the type.
  builders[0] = 1u << type_builder;
  EXPECT_TRUE(selection::select_squad(match.view, 3, false, builders, match.hooks));
  EXPECT_THAT(match.selected(), ElementsAre(tank));
  match.unit(tank).squad = -1;
  EXPECT_TRUE(selection::select_squad(match.view, 3, false, builders, match.hooks));
  EXPECT_THAT(match.selected(), ElementsAre(builder));
  selection::TypeBits tanks{};
  tanks[0] = 1u << type_tank;
  EXPECT_TRUE(selection::squad_has_type(match->world, 3, builders));
  // The tank has left the squad by now, so asking for its type must find nothing although the tank
  // still exists.
  EXPECT_FALSE(selection::squad_has_type(match->world, 3, tanks));
}

TEST(Selection, WithoutCategoriesACommanderIsNoOrdinaryBuilder) {
  Screen match;
  zq::UnitDef& builder = match->world.unit_defs[type_builder];
  const u32 flags = builder.unit_flags | zq::unit_flag_builder;
  // A commander is known by two signs together, the flag and the ability. A unit with the ability
  // alone remains an ordinary builder.
  const struct {
    u32 flags, abilities;
    bool listed;
  } cases[] = {
      {0, 0, true},
      {zq::unit_flag_hide_damage, zq::unit_ability_show_player_name, false},  // the signs of one
      {0, zq::unit_ability_show_player_name, true},
  };
  for (const auto& c : cases) {
    builder.unit_flags = flags | c.flags;
    builder.ability_flags = c.abilities;
    builder.bmcode = 1;
    selection::ShortcutSets sets;
    selection::build_shortcut_sets(match->world, {}, match->world.unit_def_count, sets);
    // The shift binds more tightly than the and, so this reads the bit of the builder's type.
    EXPECT_EQ((sets.constructors[0] >> type_builder & 1) != 0, c.listed) << c.flags << ' ' << c.abilities;
  }
}

// All three stand below the view, so cycling isn't bound to what the screen shows. The second
// round proves that it begins again after the last.
TEST(Selection, CyclingVisitsEveryUnit) {
  Screen match;
  const u16 units[] = {match.ready(type_tank, 100, 900), match.ready(type_tank, 300, 900),
                       match.ready(type_tank, 500, 900)};
  for (int round = 0; round < 2; ++round) {
    for (const u16 unit : units) {
      selection::cycle_next_unit(match.view, match.lists, match.hooks);
      EXPECT_EQ(match.view.info_unit, unit) << round;
    }
  }
  match.unit(units[1]).state_flags |= unit_state::selected;
  // The only selected unit is its own successor, so the search goes all the way round and may end
  // where it began.
  EXPECT_EQ(selection::next_selected_unit(match->world, &match.unit(units[1]), false), &match.unit(units[1]));
  EXPECT_EQ(selection::next_selected_unit(match->world, &match.unit(units[2]), true), &match.unit(units[1]));
  match.unit(units[2]).state_flags |= unit_state::selected;
  const u16 enemy = match.ready(type_tank, 700, 900, 1);
  // Selected are the second and the third. The search may start from a unit that isn't selected,
  // or from another player's, and wraps at either end: backward from the first comes the third.
  for (const auto& [from, backward, to] : {std::tuple{units[0], false, units[1]},
                                           {units[1], false, units[2]},
                                           {units[2], false, units[1]},
                                           {units[0], true, units[2]},
                                           {units[2], true, units[1]},
                                           {enemy, false, units[1]}}) {
    EXPECT_EQ(selection::next_selected_unit(match->world, &match.unit(from), backward)->index, to) << from << backward;
  }
  selection::clear_selection(match->world, match.hooks);
  // Null is a valid start, and null is also the answer when nothing is selected.
  EXPECT_EQ(selection::next_selected_unit(match->world, nullptr, false), nullptr);
  EXPECT_THAT(match.selected(), IsEmpty());
}

// As in a replay that follows nobody.
TEST(Selection, WithoutAPlayerHereThereIsNothingToSelect) {
  Screen match;
  // Selected by hand, so that the calls below find nothing for want of a player and not for want
  // of a selected unit.
  match.unit(match.ready(type_tank, 100, 100)).state_flags |= unit_state::selected;
  zq::World& world = match->world;
  // With no_player as an index there is no entry in the players to read, so each of these calls
  // has to turn back first.
  world.local_player = world.viewing_player = no_player;
  match.view.hud_flags = 0;
  EXPECT_FALSE(match.box(0, 0, 900, 900));
  selection::collect_visible_units(match.view, match.lists, match.hooks);
  EXPECT_EQ(match.view.visible_count, 0);
  selection::select_next_viewpoint_unit(match.view, match.hooks);
  // The key for the next viewpoint must leave the flags as they were, too.
  EXPECT_EQ(match.view.hud_flags, 0);
  EXPECT_EQ(selection::next_selected_unit(world, nullptr, false), nullptr);
  EXPECT_TRUE(match.voices.empty());
}

// The dead leave the builder in a late slot while the count of units falls to 1. A search that
// stopped after units_owned slots would miss it in the round with six others.
TEST(Selection, TheKeyForIdleBuildersFindsThoseWhoOutlivedTheOthers) {
  for (const i32 others : {0, 6}) {
    Screen match;
    for (i32 i = 0; i < others; ++i)
      match.unit(match.ready(type_tank, 100 + 100 * i, 900)).state_flags |= unit_state::dying;
    const u16 builder = match.ready(type_builder, 100, 300);
    match.tick(60);
    // Makes sure that the dying are really gone; otherwise the round would not test the gap.
    ASSERT_EQ(match->world.players[0].units_owned, 1);
    selection::ShortcutSets sets;
    sets.constructors[0] = 1u << type_builder;
    selection::IdleCycle cycle;
    EXPECT_EQ(selection::cycle_idle_constructor(match.view, sets, cycle, match.hooks, {}), &match.unit(builder));
  }
}

TEST(Selection, APointerOnTheLoadFindsTheShip) {
  Screen match;
  const u16 load = match.ready(type_tank, 400, 300), ship = match.ready(type_builder, 400, 300);
  match.unit(load).carried_by = UnitRef{ship};
  // Hits whatever it is asked about, so both units are under the pointer and the ship must be
  // preferred to its load.
  match.hooks.pointer_hits_unit = [](void*, zq::World&, const zq::Unit&, i32, i32) { return true; };
  match.view.pointer[0] = 400, match.view.pointer[1] = 300;
  selection::collect_visible_units(match.view, match.lists, match.hooks);
  EXPECT_EQ(selection::unit_under_pointer(match.view, match.lists, match.hooks), ship);

  // Now only the load is hit. While it hangs outside, that still means the ship; once it is
  // carried inside, it can't be seen and so can't be hit.
  match.hooks.pointer_hits_unit = [](void*, zq::World&, const zq::Unit& unit, i32, i32) { return !!unit.carried_by; };
  EXPECT_EQ(selection::unit_under_pointer(match.view, match.lists, match.hooks), ship) << "where the load hangs out";
  match.unit(load).state_flags |= unit_state::carried_inside;
  EXPECT_EQ(selection::unit_under_pointer(match.view, match.lists, match.hooks), 0) << "where nothing shows";

  // Both dots share one place, so distance can't decide between them. The load is passed over here
  // as well.
  std::array<selection::MinimapDot, 2> dots{{{load, 20, 20}, {ship, 20, 20}}};
  match.lists.picks = dots;
  match.lists.pick_count = 2;
  match.lists.minimap_rect = {0, 0, 126, 126};
  match.view.pointer[0] = match.view.pointer[1] = 20;
  EXPECT_EQ(selection::unit_under_pointer(match.view, match.lists, match.hooks), ship) << "on the radar";
}

// On the radar the nearest dot is meant, if it is less than two pixels away.
TEST(Selection, DotsOnTheRadarAreUnderThePointer) {
  Screen match;
  std::array<selection::MinimapDot, 2> dots{{{7, 20, 20}, {9, 23, 20}}};
  match.lists.picks = dots;
  match.lists.pick_count = 2;
  match.lists.minimap_rect = {0, 0, 126, 126};
  // Dots lie at 20, 20 and 23, 20. From 19, 21 it is about 1.4 pixels to the first, which counts;
  // from 18, 20 it is exactly 2, which doesn't. 22, 20 is 2 from the first and 1 from the second,
  // so 9 is meant.
  const struct {
    i32 x, y;
    u16 unit;
  } cases[] = {{20, 20, 7}, {19, 21, 7}, {18, 20, 0}, {20, 22, 0}, {21, 20, 7}, {22, 20, 9}, {24, 19, 9}, {25, 20, 0}};
  for (const auto& c : cases) {
    match.view.pointer[0] = c.x;
    match.view.pointer[1] = c.y;
    EXPECT_EQ(selection::unit_under_pointer(match.view, match.lists, match.hooks), c.unit) << c.x << " " << c.y;
  }
}

// --- What a click means ---

struct Clicks : Screen {
  // Target 0 stands for none. The point is passed in each case, so an order on a unit must come
  // from the target and not from a missing place.
  data::mission_types::Kind order(gameplay_input::OrderCommand command, u16 unit_index, u16 target = 0) {
    const FixedVec3 point = test::at(500, 500);
    return gameplay_input::unit_order(match->world, command, unit(unit_index), target ? &unit(target) : nullptr, &point,
                                      order_hooks);
  }
  gameplay_input::OrderCursorHooks order_hooks;
};

TEST(GameplayInput, EachUnitFindsItsOwnOrder) {
  using gameplay_input::OrderCommand;
  namespace kinds = data::mission_types;
  Clicks match;
  const u16 tank = match.ready(type_tank, 100, 100), plane = match.ready(type_aircraft, 200, 100);
  const u16 builder = match.ready(type_builder, 300, 100), factory = match.ready(type_factory, 500, 200);
  const u16 enemy = match.ready(type_tank, 400, 400, 1), hurt = match.ready(type_tank, 100, 300);
  // Damaged enough to be worth a repair. That alone makes the builder's move onto it a repair,
  // while onto a sound tank it is a follow.
  match.unit(hurt).health = 50;
  const u16 dying = match.ready(type_tank, 200, 300);
  // It keeps its slot and its health, but no longer counts as in play and so gets no order.
  match.unit(dying).state_flags &= ~unit_state::in_play;
  // The same command means different things by who gets it and what it points at. A tank can't
  // follow a plane and moves to the ground below; attacking without a target is suppress; and a
  // builder has nothing to attack with, but a click on an enemy reclaims.
  const struct {
    OrderCommand command;
    u16 unit, target;
    u8 order;
  } cases[] = {
      {OrderCommand::move, tank, 0, kinds::move_ground},
      {OrderCommand::move, plane, 0, kinds::vtol_move},
      {OrderCommand::patrol, plane, 0, kinds::vtol_patrol},
      {OrderCommand::patrol, builder, 0, kinds::repair_patrol},
      {OrderCommand::move, builder, hurt, kinds::repair_unit},
      {OrderCommand::move, tank, hurt, kinds::follow_ground},
      {OrderCommand::move, builder, tank, kinds::follow_ground},
      {OrderCommand::move, tank, plane, kinds::move_ground},
      {OrderCommand::defend, tank, plane, kinds::none},
      {OrderCommand::defend, plane, tank, kinds::vtol_follow},
      {OrderCommand::move, builder, dying, kinds::none},
      {OrderCommand::click, tank, enemy, kinds::attack_chase},
      {OrderCommand::click, tank, hurt, kinds::none},
      {OrderCommand::click, builder, enemy, kinds::reclaim_unit},
      {OrderCommand::attack, plane, enemy, kinds::air_to_ground},
      {OrderCommand::attack, tank, 0, kinds::suppress},
      {OrderCommand::attack, builder, enemy, kinds::none},
      {OrderCommand::stop, factory, 0, kinds::stop},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(match.order(c.command, c.unit, c.target), c.order)
        << "command " << int(c.command) << " unit " << c.unit << " target " << c.target;
  }
}

TEST(GameplayInput, WithNothingSelectedThePointerShowsWhoCanBe) {
  using gameplay_input::OrderCommand, gameplay_input::OrderCursor;
  Clicks match;
  const u16 own = match.ready(type_tank, 100, 100), enemy = match.ready(type_tank, 400, 400, 1);
  const u16 frame = match.ready(type_tank, 200, 200);
  // Half built, so its owner can't select it yet.
  match.unit(frame).build_remaining = 0.5F;
  const auto cursor_over = [&](u16 unit, OrderCommand command = OrderCommand::click) {
    match.view.hover_unit = unit;
    return selection_order_cursor(match.view, command, match.order_hooks);
  };
  EXPECT_EQ(cursor_over(own), OrderCursor::select);
  EXPECT_EQ(cursor_over(enemy), OrderCursor::normal);
  EXPECT_EQ(cursor_over(frame), OrderCursor::normal);
  EXPECT_EQ(cursor_over(0), OrderCursor::normal);
  // An armed command doesn't select, so the own tank gets no special pointer under it.
  EXPECT_EQ(cursor_over(own, OrderCommand::attack), OrderCursor::normal);
}

TEST(GameplayInput, TransportsTakeWhatTheyHaveRoomFor) {
  Clicks match;
  const u16 transport = match.ready(type_builder, 100, 100), aboard = match.ready(type_tank, 200, 100);
  const u16 next = match.ready(type_tank, 300, 100);
  UnitDef &carrier = match->state.unit_defs[type_builder], &tank = match->state.unit_defs[type_tank];
  carrier.ability_flags |= unit_ability_load;
  carrier.transport_size = 2;
  tank.min_water_depth = -1;
  const auto loads = [&] {
    return gameplay_input::can_load_unit(match->world, match.unit(transport), match.unit(next));
  };
  // The ability and the size are there, but the capacity is still 0.
  EXPECT_FALSE(loads());
  carrier.transport_capacity = 1;
  EXPECT_TRUE(loads());
  // Only the head of the list is set, which is enough for one unit aboard: the place is taken at
  // capacity 1 and one is free at 2.
  match.unit(transport).first_carried = UnitRef{aboard};
  EXPECT_FALSE(loads()) << "it is full";
  carrier.transport_capacity = 2;
  EXPECT_TRUE(loads());
  // Puts 0 in place of the type and keeps the old one for later. A unit without a definition must
  // be refused before its definition is read.
  const u32 type = std::exchange(match.unit(transport).def_index, 0);
  EXPECT_FALSE(loads()) << "it has just been removed";
  match.unit(transport).def_index = type;
  tank.ability_flags |= unit_ability_not_transportable;
  EXPECT_FALSE(loads());
}

TEST(GameplayInput, FeaturesLieOnTheMapAlone) {
  Game game;
  std::vector<MapPlot> plots(12);  // 4 x 3, a feature on each
  std::vector<FeatureDef> features(1);
  // 0 is the first feature definition, not an empty plot, so each plot carries one.
  for (MapPlot& plot : plots) plot.feature = 0;
  game.width_cells = 4;
  game.height_cells = 3;
  game.feature_defs = features.data();
  game.feature_def_count = 1;
  const auto lies_at = [&](i32 column, i32 row) {
    // A plot is 16 map units and a unit is 1 << 16, so a shift by 20 gives the corner of the plot.
    return gameplay_input::feature_at_position(game, {column << 20, 0, row << 20}) != nullptr;
  };
  EXPECT_FALSE(lies_at(1, 1)) << "a world without a map";
  game.plots = plots.data();
  // Row and column have to be checked apart. Column -1 of row 1 would come to 1 * 4 - 1 = 3, a
  // plot that exists at the end of the row above; column 4 would be the start of the row below.
  for (const auto& [column, row, lies] :
       {std::tuple{0, 0, true}, {3, 2, true}, {-1, 1, false}, {4, 1, false}, {1, -1, false}, {1, 3, false}}) {
    EXPECT_EQ(lies_at(column, row), lies) << column << ", " << row;
  }
}

TEST(GameplayInput, TheBigGunWantsItsWholePrice) {
  using gameplay_input::OrderCommand, gameplay_input::OrderCursor;
  Clicks match;
  zq::Unit& tank = match.unit(match.ready(type_tank, 100, 100));
  // The weapon's number is one above its place in weapon_defs, so that 0 can mean no weapon.
  tank.weapons[2].weapon_type = test::cannon + 1;
  match->world.unit_defs[type_tank].ability_flags |= unit_ability_special_attack;
  match->world.weapon_defs[test::cannon].energy_per_shot = 500;
  match->world.weapon_defs[test::cannon].metal_per_shot = 20;
  zq::Player& player = match->world.players[0];
  const auto cursor = [&](f32 energy, f32 metal) {
    player.energy = energy, player.metal = metal;
    return order_cursor(match.match->world, OrderCommand::blast, tank, nullptr, test::at(300, 300), match.order_hooks);
  };
  EXPECT_EQ(cursor(500, 20), OrderCursor::attack);
  // One short in energy, then one short in metal: each alone forbids the shot. The pointer is the
  // one for a target too far away.
  EXPECT_EQ(cursor(499, 20), OrderCursor::too_far);
  EXPECT_EQ(cursor(500, 19), OrderCursor::too_far);
  tank.weapons[2].weapon_type = 0;
  EXPECT_EQ(cursor(500, 20), OrderCursor::too_far) << "a unit whose mod has taken the gun away";
}

// An order to move to a unit can't be given to that same unit, so it drops out of the list. Stop
// needs no target and goes to both.
TEST(GameplayInput, WhoIsPointedAtTakesNoOrdersAboutHimself) {
  using gameplay_input::OrderCommand;
  Clicks match;
  const u16 pointed_at = match.ready(type_tank, 100, 100), other = match.ready(type_tank, 300, 100);
  match.unit(pointed_at).state_flags |= unit_state::selected;
  match.unit(other).state_flags |= unit_state::selected;
  std::array<gameplay_input::SelectionOrder, 4> orders;
  const auto give = [&](OrderCommand command) {
    return selection_orders(match->world, command, {pointed_at}, test::at(100, 100), match.order_hooks, orders);
  };
  EXPECT_EQ(give(OrderCommand::stop), 2u);
  ASSERT_EQ(give(OrderCommand::move), 1u);
  EXPECT_EQ(orders[0].unit, &match.unit(other));
}

TEST(GameplayInput, OrdersAreCalledAsTheirKindIs) {
  using gameplay_input::UnitOrder;
  // Goes from the order to its name, from the name to the mission's kind, and back. Only 0 has no
  // kind, and it comes back as 0.
  for (u8 i = 0; i <= 38; ++i) {
    const auto order = static_cast<UnitOrder>(i);
    const u8 kind = data::mission_types::index_for_name(unit_order_name(order));
    EXPECT_EQ(kind == data::mission_types::none, i == 0);
    EXPECT_EQ(gameplay_input::unit_order_of(kind), order) << +i;
  }
}

// Each unit keeps its offset from the centre up to a radius that grows with the group. For two
// units that is the root of 2 * 3000, about 77. The near ones are 20 from the centre and keep
// their 40 apart; the far ones are 400 from it and are drawn in to 77 each.
TEST(GameplayInput, GroupsKeepTheirShapeWithinACircle) {
  using gameplay_input::GroupCentre;
  Clicks match;
  GroupCentre tight, wide;
  const u16 near[] = {match.ready(type_tank, 100, 100), match.ready(type_tank, 140, 100)};
  const u16 far[] = {match.ready(type_tank, 100, 900), match.ready(type_tank, 900, 900)};
  // The centre is only right once the whole group is in, so all are added before a point is asked
  // for.
  for (const u16 unit : near) add_to_group_centre(tight, match.unit(unit));
  for (const u16 unit : far) add_to_group_centre(wide, match.unit(unit));
  const auto spread = [&](const GroupCentre& centre, const u16(&units)[2]) {
    const FixedVec3 point = test::at(500, 500);
    const i32 a = group_order_point(centre, match.unit(units[0]), point).x;
    return (group_order_point(centre, match.unit(units[1]), point).x - a) >> 16;
  };
  EXPECT_EQ(spread(tight, near), 40);
  EXPECT_NEAR(spread(wide, far), 2 * 77, 2);  // the root of 3000 for each unit
}

TEST(GameplayInput, TheGroundUnderThePointerIsFoundBehindHills) {
  Clicks match;
  const auto at = [&](i32 row) {
    return gameplay_input::terrain_intersection(match->land->terrain, 300, row, match->world.map_width,
                                                match->world.map_height);
  };
  // Row 200 meets ground 20 high at z = 210, since 210 - 20 / 2 = 200.
  const FixedVec3 flat = at(200);
  EXPECT_EQ(flat.y >> 16, 20);
  EXPECT_EQ(flat.z >> 16, 210);  // seen half its height further up
  // Rows above the map are held at the first and rows below it at the last; columns are treated
  // likewise.
  EXPECT_EQ(at(-50).z >> 16, at(0).z >> 16);
  EXPECT_EQ(at(5000), at(match->world.map_height - 1));
  const FixedVec3 corner = gameplay_input::terrain_intersection(match->land->terrain, 5000, 200, match->world.map_width,
                                                                match->world.map_height);
  EXPECT_EQ(corner.x >> 16, match->world.map_width - 1);
  // Without width or height there is no last plot to hold on to, so the answer is zero and the
  // terrain isn't read.
  const auto in_window = [&](i32 width, i32 height) {
    return gameplay_input::terrain_intersection(match->land->terrain, 0, 0, width, height).y >> 16;
  };
  EXPECT_EQ(in_window(1, 1), 20);
  EXPECT_EQ(in_window(0, 1), 0);
  EXPECT_EQ(in_window(1, 0), 0);
}

TEST(GameplayInput, FeaturesInTheSeaAreFoundWhereTheyShow) {
  test::MatchSetup setup = test::flat_setup();
  setup.map.sea_level = 60;
  for (u32 i = 0; i < setup.map.attributes.size(); ++i)  // the ground falls away to the east
    setup.map.attributes[i].height = static_cast<u8>(std::max(44 - 2 * static_cast<i32>(i % setup.map.width), 0));
  setup.features = {{.name = "Wall", .footprint_x = 2, .footprint_z = 2}};
  test::MatchFixture match(std::move(setup));
  const World& world = match->world;
  const auto at_height = [](i32 z, i32 y) { return FixedVec3{200 << 16, y << 16, z << 16}; };
  const FixedVec3 afloat = at_height(208, 60);
  // First the wall floats at the surface, 60 high, then it gets no place and lies on the sea bed,
  // which is 44 - 2 * 12 = 20 high in column 12.
  for (const FixedVec3* const place : {&afloat, static_cast<const FixedVec3*>(nullptr)}) {
    feature_runtime::place_feature(match->world, feature_host(*match), 12 * static_cast<u32>(world.width_cells) + 12, 0,
                                   place, nullptr, 0);
    EXPECT_EQ(gameplay_input::feature_at_position(world, at_height(200, 60)) != nullptr, place != nullptr);
    // The sea at z = 236 shows at row 236 - 30 = 206, and there the bed lies at z = 216, since 216
    // - 10 = 206. That is plot 13, under the sunken wall, whereas the floating one is found at z =
    // 200.
    EXPECT_EQ(gameplay_input::feature_at_position(world, at_height(236, 60)) != nullptr, place == nullptr);
  }
}

// Neither a unit as it is constructed nor one whose model is empty has bounds to test.
TEST(GameplayInput, WhatHasNoModelIsNeverHit) {
  const formats::objects3d::Model nothing;
  EXPECT_FALSE(gameplay_input::hits_root_bounds({}, {}, {}));
  gameplay_input::PickUnit empty;
  empty.model = &nothing;
  EXPECT_FALSE(gameplay_input::hits_root_bounds(empty, {}, {}));
}

TEST(GameplayInput, ArmedCommandsTakeTheFirstRightPress) {
  using namespace gameplay_input;
  Game game;
  WorldView view{game};
  set_pointer_area(view, false, true);
  // An armed command is dropped first in both interface modes. Only when nothing is armed does the
  // mode decide whether the right button gives an order or deselects.
  for (const i32 interface : {0, 1}) {
    view.interface_mode = interface;
    set_pointer_command(view, OrderCommand::attack);
    EXPECT_EQ(right_press(view), RightPress::disarm);
    set_pointer_command(view, OrderCommand::click);
    EXPECT_EQ(right_press(view), interface ? RightPress::order : RightPress::deselect);
  }
  view.interface_mode = 0;
  set_pointer_area(view, true, false);
  EXPECT_EQ(right_press(view), RightPress::scroll_radar);
  // The scroll goes on after a call with false, so the next call still finds it to end.
  EXPECT_FALSE(end_radar_scroll(view, false));
  EXPECT_TRUE(end_radar_scroll(view, true));
}

}  // namespace
}  // namespace zq::sim
