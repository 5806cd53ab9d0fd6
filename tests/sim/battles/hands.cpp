// Hands: a battle of clicks, keys and chat.
#include <array>
#include <cstdlib>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/match-runtime/world-view.h"
#include "sim/orders/selection/gameplay-input.h"
#include "sim/orders/selection/selection.h"
#include "sim/rules/messages.h"
#include "sim/rules/speed.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

namespace kinds = data::mission_types;
namespace selection = sim::selection;
namespace messages = sim::messages;
namespace speed = sim::speed;
using sim::match_runtime::Match;

// Acts out clicks, keys and chat, choosing each action from the step number alone, and notes
// results and callbacks in the field. play_with_both_hands builds a new Hands at each tick and
// calls select, command, point, talk and look in that order; select moves the camera that point
// then aims with, and look records what is left at the end. Whatever must outlast a tick is
// therefore kept in field.named or in the world. click_everywhere is a battle of its own, which
// asks for cursor and order over many pairs of unit and target.
struct Hands {
  explicit Hands(Field& battle) : field(battle) {
    WorldView& view = field.match.world.view;
    constexpr i32 screen[] = {128, 32, 767, 511};
    std::copy_n(screen, 4, view.view_rect);
    lists.units = visible;
    // The two radar dots lie at 20, 20 and 22, 21, so that the pointer at 21, 21 in select falls
    // between them, inside the radar's rectangle.
    dots = {{{first(), 20, 20}, {static_cast<u16>(first() + 1), 22, 21}}};
    lists.picks = dots;
    lists.pick_count = 2;
    lists.minimap_rect = {0, 0, 126, 126};
    // The callbacks capture nothing and reach this object through user. A copy of Hands would
    // still carry the address of the first one, so it must stay where it was built while the hooks
    // are in use.
    hooks = {.user = this,
             .unit_visible = [](void* user, World&, const zq::Player& viewer,
                                const zq::Unit& unit) { return unit_visible(of(user), viewer.player_id, unit); },
             .pointer_hits_unit =
                 [](void*, World& world, const zq::Unit& unit, i32 x, i32 y) {
                   // Takes the whole part of the 16.16 position, subtracts the camera and adds the
                   // corner of the view, 128 and 32. A unit at x 700 with the camera at 460 is
                   // thus at 368 on the screen, and x from 309 to 427 hits it. Height is left out.
                   return std::abs((unit.x >> 16) - world.view.camera_x + 128 - x) < 60 &&
                          std::abs((unit.z >> 16) - world.view.camera_z + 32 - y) < 60;
                 },
             .announce =
                 [](void* user, zq::Unit& unit, u32 event) {
                   // The first number tells which callback spoke: 1 to 6 belong to selection, 7 to
                   // 9 to the message log. A new callback needs a number of its own, or the notes
                   // can't be told apart.
                   hear(user, {1, unit.index, event});
                 },
             .interface_sound =
                 [](void* user, const char* name) {
                   hear(user, {2, name[0]});
                 },
             .selection_changed = [](void* user) { hear(user, {3}); },
             .selection_cleared = [](void* user) { hear(user, {4}); },
             .center_view =
                 [](void* user, const FixedVec3& place, bool) {
                   hear(user, {5, place.x, place.z});
                 },
             .stop_tracking = [](void* user) { hear(user, {6}); },
             .assign = [](void* user, zq::Unit& unit, i32 squad) { set_unit_squad(of(user), unit.index, squad); }};
    // Same pattern as the hooks above. The random source answers 1 each time, so that nothing
    // drawn through it differs between runs.
    log = {.user = this,
           .play_sound =
               [](void* user, const char* name) {
                 hear(user, {7, name[0]});
               },
           .changed = [](void* user) { hear(user, {8}); },
           .random = [](void*) { return 1u; },
           .center_on =
               [](void* user, i32 x, i32 z, bool) {
                 hear(user, {9, x, z});
               }};
  }

  static Match& of(void* user) { return static_cast<Hands*>(user)->field.match; }
  static void hear(void* user, std::initializer_list<i64> values) { static_cast<Hands*>(user)->field.note(values); }
  // Needs the name "first", which is set at tick 0 before any Hands is built.
  u16 first() const { return field.named["first"]; }

  void select(u32 step);
  void command(u32 step);
  void point(u32 step);
  void talk(u32 step);
  void look();

  Field& field;
  // Sixty slots for lists.units, zeroed at each tick because the whole object is new.
  std::array<u16, 60> visible{};
  std::array<selection::MinimapDot, 2> dots;
  selection::VisibleLists lists;
  selection::Hooks hooks;
  messages::Hooks log;
};

// The remainder by 20 picks the action and the block of 20 picks one of four ways to do it, so all
// pairs have come up after 80 steps. Step 47 gives action 7 and way 2, with the camera at 520,
// 580.
void Hands::select(u32 step) {
  World& world = field.match.world;
  const auto types = world.unit_def_count;
  // Where the two idle searches stopped last time comes from field.named, and cases 6 and 7 write
  // it back. Without that each search would start afresh at every call.
  selection::IdleCycle cycle{field.named["idle builder"], field.named["idle works"]};
  selection::ShortcutSets sets;
  selection::build_shortcut_sets(world, small_game().definitions.categories, types, sets);
  // Tells the search what a unit is doing: the kind of the first order in its primary queue, or -1
  // when it has none.
  const selection::ShortcutHooks shortcuts{&field.match, [](void* match, const zq::Unit& unit) {
                                             const auto* order =
                                                 static_cast<Match*>(match)->unit_views[unit.index].queue.primary;
                                             return order ? i32{order->kind} : -1;
                                           }};
  // A search that finds nobody is noted as 0.
  const auto note = [&](const zq::Unit* unit) { field.note({unit ? unit->index : 0}); };
  const auto way = static_cast<i32>(step / 20 % 4);
  world.view.camera_x = 400 + 60 * way;
  world.view.camera_z = 500 + 40 * way;
  // Has to follow the camera move, because what is on the screen depends on it, and to precede the
  // switch, where several cases read the lists.
  selection::collect_visible_units(world, lists, hooks);
  switch (step % 20) {
    case 0:
      return selection::select_all(world, hooks);
    // Passes its box directly, while case 18 leaves one in the view and calls without it.
    case 1:
      field.note({selection::select_units_in_box(world, lists, way % 2, hooks,
                                                 selection::ScreenRect{500, 400, 200 + 30 * way, 60})});
      break;
    case 2:
      return selection::select_matching_types(world, hooks, types);
    // Way doesn't change within a block of 20, so the squad given a number here, 1 to 4, is the
    // one that case 5 calls up two steps later.
    case 3:
      return selection::assign_squad(world, 1 + way, hooks);
    case 4:
      return selection::apply_type_mask_selection(world, sets.constructors, way % 2, hooks);
    case 5:
      field.note({selection::select_squad(world, 1 + way, way % 2, sets.constructors, hooks)});
      break;
    case 6:
      note(selection::cycle_idle_constructor(world, sets, cycle, hooks, shortcuts));
      field.named["idle builder"] = static_cast<u16>(cycle.constructor);
      break;
    case 7:
      note(selection::cycle_idle_factory(world, sets, cycle, hooks, shortcuts));
      field.named["idle works"] = static_cast<u16>(cycle.factory);
      break;
    case 8:
      return selection::select_visible_units(world, lists, hooks);
    case 9:
      return selection::follow_next_selected(world, way % 2);
    case 10:
      field.note({selection::filter_box_selection(world, sets, static_cast<selection::DragFilter>(way))});
      break;
    case 11:
      return selection::select_next_viewpoint_unit(world, hooks);
    case 12:
      field.note({selection::select_selected_types_on_screen(world, lists, types, hooks)});
      break;
    case 13:
      field.note({selection::select_mobile_combat_on_screen(world, lists, sets, hooks)});
      break;
    case 14:
      return selection::cycle_next_unit(world, lists, hooks);
    case 15:
      return selection::find_commander(world, way % 2, hooks);
    case 16:
      return selection::follow_commander(world, small_game().definitions.categories);
    // Ways 0 to 2 put the pointer on the map at 200, 140, then 240, 190, then 280, 240; way 3 puts
    // it on the radar. The unit under it must be stored before select_cursor_unit is called.
    case 17:
      world.view.pointer[0] = way == 3 ? 21 : 200 + 40 * way;
      world.view.pointer[1] = way == 3 ? 21 : 140 + 50 * way;
      world.view.hover_unit = selection::unit_under_pointer(world, lists, hooks);
      return selection::select_cursor_unit(world, lists, way % 2, hooks);
    case 18: {
      // Two corners in world units, each as x, height, z. With way 0 the box runs from 420, 0, 520
      // to 800, 40, 800.
      const i32 box[] = {world.view.camera_x + 20,  0,  world.view.camera_z + 20,
                         world.view.camera_x + 400, 40, world.view.camera_z + 300};
      std::copy_n(box, 6, world.view.drag_box);
      field.note({selection::select_units_in_box(world, lists, way % 2, hooks)});
      break;
    }
    // Only 19 gets here, so each block of 20 ends with the selection cleared.
    default:
      return selection::clear_selection(world, hooks);
  }
}

// The unit changes every ten steps and goes round the eight added first. This relies on their
// numbers following one another: step 25 means first plus 2.
void Hands::command(u32 step) {
  Match& match = field.match;
  const auto unit = static_cast<u16>(first() + step / 10 % 8);
  // The place moves by 20 at each step and starts again after seven, from 700 to 820. The cancel
  // in case 2 therefore names another point than the moves of the two steps before it.
  const FixedVec3 near = field.at(700 + 20 * static_cast<i32>(step % 7), 700);
  const u16 works = field.named["works"];
  switch (step % 10) {
    case 0:
      issue_or_cancel_order(match, unit, kinds::move_ground, step % 20 != 0, 0, &near, 0, 0);
      break;
    case 1:
      issue_ground_move(match, unit, near, true);
      break;
    case 2:
      // The last argument alternates: true at steps 2, 22 and 42, false at 12 and 32.
      field.note({cancel_queued_order(match, unit, kinds::move_ground, 0, &near, step % 4 == 2)});
      break;
    case 3:
      queue_factory_build(match, works, field.type(step % 20 == 3 ? "ARMPW" : "ARMFLEA"), 3);
      break;
    // Takes back more than is there as well: three ARMPW are asked for at step 3, two are
    // withdrawn at step 4, and two more at step 14, when at most one is left.
    case 4:
      queue_factory_build(match, works, field.type("ARMPW"), -2);
      break;
    case 5:
      field.note({queued_build_count(match, works, field.type("ARMPW")),
                  queued_build_count(match, works, field.type("ARMFLEA"))});
      break;
    case 6:
      // The unit changes with the step but "sun" is in each call, so "sun" is toggled every ten
      // steps.
      toggle_self_destruct(match, std::array{unit, field.named["sun"]});
      break;
    case 7:
      toggle_activation(match, field.named["sun"], 1);
      break;
    case 8:
      // Steps 8, 48, 88 and so on, which pick only the first and the fifth of the eight units.
      if (step % 40 == 8) stop_orders(match, unit);
      break;
    default:
      note_order_target_seen(match, unit, 0, 3, 4);
  }
}

// Mode, key, command, area and button each change with a period of their own, so they keep meeting
// in new combinations. They are set before the presses, which read them from the world.
void Hands::point(u32 step) {
  namespace input = sim::gameplay_input;
  World& world = field.match.world;
  const bool right = step % 2, forced = step % 4 > 1;
  world.view.interface_mode = static_cast<i32>(step / 7 % 2);
  world.view.key_state = step % 5 == 0 ? 8 : 0;
  input::set_pointer_command(world, step % 11 == 0 ? input::OrderCommand::attack : input::OrderCommand::click);
  input::set_pointer_area(world, step % 3 == 0, step % 3 == 1);
  field.note({input::can_start_radar_scroll(world, right, forced)});
  if (step % 8 < 2) field.note({input::right_press(world)});
  if (step % 8 == 3) field.note({input::start_left_radar_scroll(world)});
  // Both flags are false here, since a step with remainder 4 by 8 is even and divides by 4. The
  // ends below come at remainder 6 for the left button and 7 for the right.
  if (step % 8 == 4) field.note({input::start_radar_scroll(world, right, forced)});
  if (step % 8 > 5) field.note({input::end_radar_scroll(world, right)});
  field.note({input::pointer_flags(world)});

  std::vector<input::PickUnit> units;
  for (const zq::Unit& unit : field.match.state.units) {
    // Type 0 marks an empty slot, for which no instance is asked. The list borrows the model
    // pointers and is dropped when this method returns.
    const auto* const posed = unit.type_index != 0 ? field.match.instance(unit.index) : nullptr;
    if (posed) units.push_back({unit.index, unit.x, unit.y, unit.z, {}, posed->model.model.get()});
  }
  const input::Camera camera{world.view.camera_x, world.view.camera_z};
  // Sweeps 28 columns from 140 to 680 along one row, which sinks by a pixel at each step from 130
  // to 179 and then starts again. A column that hits nobody leaves no note.
  for (i32 x = 140; x < 700; x += 20) {
    for (const u16 hit : input::hit_candidates(units, camera, {x, 130 + static_cast<i32>(step % 50)}))
      field.note({x, hit});
  }
}

void Hands::talk(u32 step) {
  World& world = field.match.world;
  const zq::Player &we = world.players[0], &they = world.players[1];
  // Set once, before the first line is posted.
  if (step == 0) messages::set_log_options(world, 5, 90, 1, 1);
  switch (step % 9) {
    case 0:
      messages::post_chat(world, we,
                          "All hands to the gravel pit, and bring the long ladders, the ropes and the lamps with you",
                          1, step % 2 ? "them" : nullptr, log);
      break;
    case 1:
      messages::post_message(world, "A drill stands still", 1, first(), 0, log);
      break;
    // The run of dots grows from 50 to 54 and starts again, at steps 2, 11, 20, 29, 38 and 47.
    // Each extra dot shifts the letters of two to four bytes by one, so that the limit falls at
    // different places within them.
    case 2:
      // Too long for a line, which must not end within a letter.
      messages::post_notice(world, (std::string(50 + step / 9 % 5, '.') + "Grüße aus Ærøskøbing, 我们在这里 𝄞").c_str(),
                            log);
      break;
    case 3:
      messages::post_kill_lead(world, they, 3, log);
      break;
    case 4:
      messages::post_elimination(world, they, log);
      break;
    case 5:
      messages::cycle_reported_units(world, log);
      break;
    case 6:
      speed::set_speed(world, 8 + static_cast<i32>(step % 5), log, {});
      break;
    case 7:
      // Steps 7, 25 and 43 raise the speed; 16, 34 and 52 lower it.
      step % 2 ? speed::raise_speed(world, log, {}) : speed::lower_speed(world, log, {1, 9});
      break;
    default: {
      // Tries mixed case, two spaces in a row and a number below zero, and on even steps a line
      // without numbers.
      const auto lock = speed::read_lock_line(step % 2 ? ".syncon  -3 12" : ".SyncOff");
      field.note({static_cast<i64>(lock.mode), lock.low, lock.high, messages::expire_oldest_message(world)});
      // Of the steps that come here, 8, 44 and 80 meet this, one in every 36.
      if (step % 4 == 0) messages::post_departure(world, 1, log);
    }
  }
}

// What all this leaves on the screen.
void Hands::look() {
  const World& world = field.match.world;
  const WorldView& view = world.view;
  field.note({view.panel_unit, view.hud_flags, view.followed_unit, view.info_unit, view.visible_count, view.hover_unit,
              world.game_speed, view.message_head, view.message_tail});
  for (const zq::Unit& unit : field.match.state.units) {
    if (unit.type_index != 0) field.note({unit.state_flags, unit.squad, unit.activation});
  }
  for (const MessageEntry& entry : view.messages) {
    for (const char letter : entry.text) field.note({letter});
    field.note({entry.tick, entry.unit, entry.player_byte, entry.flags});
  }
}

}  // namespace

// Notes cursor and order for each command, with every unit of player 0 as the one ordered and
// every unit, or nobody, under the pointer. Units that die or are built change the lists, which
// are gathered anew at each tick.
void click_everywhere(Field& f, u32 tick) {
  using namespace sim::gameplay_input;
  Match& match = f.match;
  World& world = match.world;
  if (tick == 0) {
    const char* const ours[] = {"ARMCOM",  "ARMPW",    "ARMFLASH", "FXAWRIT", "FXAREVV", "FXACONA", "FXAFIGH",
                                "FXABOMB", "ARMATLAS", "ARMLAB",   "FXATOWR", "FXABLOW", "ARMSAM",  "FXAHOVR"};
    for (i32 i = 0; i < 14; ++i) f.add(0, ours[i], 500 + 70 * (i % 7), 600 + 160 * (i / 7));
    f.fixture->unit(f.add(0, "ARMFLASH", 500, 900)).health = 100;
    f.add(0, "ARMSOLAR", 600, 900, false);
    f.add(0, "FXAPAD", 720, 900);
    f.add(1, "CORAK", 1000, 900), f.add(1, "CORCOM", 1060, 900), f.add(1, "FXCFIGH", 1120, 900);
    f.add(1, "FXCLAB", 1200, 900);
    // This wreck lies at 900, 1000, the same spot the pointer visits below when no unit is under
    // it.
    kill_unit(match, f.add(0, "ARMFLASH", 900, 1000), sim::match_runtime::DeathKind::left_wreck);
    f.named["last"] = f.add(1, "FXCTANK", 1000, 1060);
  }
  OrderCursorHooks hooks;
  hooks.user_data = &match;
  hooks.point_mapped = [](void*, World&, const FixedVec3&) { return true; };
  hooks.feature_at = [](void*, World& map, const FixedVec3& point) { return feature_at_position(map, point); };
  // Asks about weapon 0 alone.
  hooks.weapon_reaches_unit = [](void* user, World&, Unit& unit, Unit& target) {
    return weapon_can_reach(*static_cast<Match*>(user), unit.index, target.index, 0);
  };
  hooks.has_movement = [](void* user, World&, const Unit& unit) {
    return static_cast<Match*>(user)->movement->ground_runtimes[unit.index] != nullptr;
  };
  hooks.rules = match.rules_view();
  // The leading 0 stands for nobody under the pointer. As the same list also supplies the units to
  // be ordered, the inner loop has to skip 0.
  std::vector<u16> targets{0};
  for (const Unit& unit : match.state.units) {
    if (unit.type_index != 0) targets.push_back(unit.index);
  }
  world.view.interface_mode = static_cast<i32>(tick % 2);
  for (const u16 target : targets) {
    world.view.hover_unit = target;
    // Over open ground the pointer is at 1400 when the tick divides by three and at 900 otherwise.
    world.view.pointer_position = target
                                      ? FixedVec3{world.units[target].x, world.units[target].y, world.units[target].z}
                                      : f.at(tick % 3 ? 900 : 1400, 1000);
    for (u8 command = 1; command <= static_cast<u8>(OrderCommand::build_site); ++command) {
      for (const u16 one : targets) {
        Unit& unit = world.units[one];
        if (one == 0 || unit.player_id != 0 || one == target) continue;
        Unit* const aim = target ? &world.units[target] : nullptr;
        const auto as = static_cast<OrderCommand>(command);
        // Both calls get the same arguments, so each note pairs the cursor shown with the order
        // that a click would give.
        f.note({static_cast<i64>(order_cursor(world, as, unit, aim, world.view.pointer_position, hooks)),
                static_cast<i64>(unit_order(world, as, unit, aim, &world.view.pointer_position, hooks))});
      }
    }
  }
  for (u8 cursor = 1; cursor <= static_cast<u8>(OrderCursor::normal); ++cursor) {
    for (const OrderCommand command : {OrderCommand::click, OrderCommand::move})
      f.note({click_action(world, command, static_cast<OrderCursor>(cursor))});
  }
  // Then all go where the pointer is, as a group.
  for (const u16 unit : targets) {
    // Comes after the questions above, so that in the first tick they are asked before this marks
    // anybody as selected.
    if (unit != 0 && world.units[unit].player_id == 0) world.units[unit].state_flags |= unit_state::selected;
  }
  world.view.hover_unit = 0;
  world.view.pointer_position = f.at(800 + 100 * static_cast<i32>(tick % 5), 1200);
  // One entry for each unit slot, enough even if all were selected.
  std::vector<SelectionOrder> orders(world.unit_count);
  const u32 count = selection_orders(world, tick % 2 ? OrderCommand::patrol : OrderCommand::move, hooks, orders);
  // The orders are worked out at every tick but given only at each twentieth. Those ticks are even
  // and divide by five, so what is given is a move to 800, 1200 and not a patrol.
  for (const SelectionOrder& order : std::span(orders).first(tick % 20 == 0 ? count : 0)) {
    issue_order(match, order.unit->index, unit_order_kind(order.order), tick % 3 == 0, 0, &order.point, 0, 0);
  }
}

void play_with_both_hands(Field& field, u32 tick) {
  if (tick == 0) {
    const char* const ours[] = {"ARMPW", "ARMPW", "ARMFLASH", "FXAWRIT", "FXAWRIT", "ARMCOM", "ARMFAV", "FXAFIGH"};
    // These eight come before all other units, because command counts on from the number of the
    // first.
    for (i32 i = 0; i < 8; ++i) {
      const u16 unit = field.add(0, ours[i], 480 + 70 * (i % 4), 600 + 90 * (i / 4));
      if (i == 0) field.named["first"] = unit;
    }
    field.named["works"] = field.add(0, "ARMLAB", 800, 640);
    field.add(0, "FXAAIRW", 900, 800);
    field.named["sun"] = field.add(0, "ARMSOLAR", 520, 800);
    field.add(1, "CORAK", 620, 760), field.add(1, "CORMSTOR", 1500, 1500);
    follow_player_alliances(field.match, 0);
  }
  // Built only after tick 0 has named the units, since the constructor reads "first".
  Hands hands(field);
  hands.select(tick);
  hands.command(tick);
  hands.point(tick);
  hands.talk(tick);
  hands.look();
  if (tick % 100 == 0) field.pay();
}

}  // namespace zq::test
