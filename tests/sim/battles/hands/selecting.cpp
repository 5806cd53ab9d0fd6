// Selecting: boxes, squads, keys for idle builders, and who is under the pointer.
#include <algorithm>
#include <array>
#include <cstdlib>

#include "data/legacy-defs.h"
#include "sim/battles/hands/hands.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/small-game.h"
#include "view/selection.h"
#include "view/world-view.h"

namespace zq::test {
namespace {

namespace selection = sim::selection;
using sim::match_runtime::Match;

// Selects units by box, squad, key and pointer, one action for each step, and notes the answers
// and callbacks. select_by_hand builds a Selecting for one step only, so the places where the idle
// searches stopped are kept in field.named, and the selection itself in the world. The constructor
// ties lists and hooks to this object; step then sets the camera, gathers what is visible and runs
// the action. The hooks hold its address, so it must not be copied or moved while they are in use.
struct Selecting {
  explicit Selecting(Field& battle) : field(battle) {
    const u16 first = field.named["first"];
    // Two radar dots close together, for the pointer at 21, 21 in case 17. The second belongs to
    // the unit after the first.
    dots = {{{first, 20, 20}, {static_cast<u16>(first + 1), 22, 21}}};
    lists.units = visible;
    lists.picks = dots;
    lists.pick_count = 2;
    lists.minimap_rect = {0, 0, 126, 126};
    hooks = {.user = this,
             .unit_visible = [](void* user, World&, const zq::Player& viewer,
                                const zq::Unit& unit) { return unit_visible(of(user), viewer.player_id, unit); },
             .pointer_hits_unit =
                 [](void* user, World&, const zq::Unit& unit, i32 x, i32 y) {
                   const WorldView& view = static_cast<Selecting*>(user)->field.view;
                   // Both sides are screen pixels: the camera is taken off the whole part of the
                   // position and the corner of the view, 128 and 32, added. Less than 60 away on
                   // both axes counts as a hit.
                   return std::abs((unit.x >> 16) - view.camera_x + 128 - x) < 60 &&
                          std::abs((unit.z >> 16) - view.camera_z + 32 - y) < 60;
                 },
             .announce =
                 [](void* user, zq::Unit& unit, data::UnitAnnouncementCategory event) {
                   // The leading number names the callback. Chatting uses 7 to 9 for its own, so
                   // the two don't clash in the notes.
                   hear(user, {1, unit.index, number_of(event)});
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
  }

  static Match& of(void* user) { return static_cast<Selecting*>(user)->field.match; }
  static void hear(void* user, std::initializer_list<i64> values) { static_cast<Selecting*>(user)->field.note(values); }

  void step(u32 step);

  Field& field;
  std::array<u16, 60> visible{};
  std::array<selection::MinimapDot, 2> dots;
  selection::VisibleLists lists;
  selection::Hooks hooks;
};

// Twenty actions in four ways make 80 different steps. Step 65 is action 5 in way 3: it calls up
// squad 4, with the camera at 580, 620.
void Selecting::step(u32 step) {
  World& world = field.match.world;
  WorldView& view = field.view;
  const auto types = world.unit_def_count;
  selection::IdleCycle cycle{field.named["idle builder"], field.named["idle works"]};
  selection::ShortcutSets sets;
  const data::defs::CategoryRegistry unsorted;  // games whose files say nothing of groups
  // Every second block of 20, ways 1 and 3, builds the sets from an empty registry, so all actions
  // that use them run with and without groups.
  selection::build_shortcut_sets(world, step / 20 % 2 ? unsorted : small_game().definitions.categories, types, sets);
  // The unit's index finds its queue; -1 means that no order is waiting there.
  const selection::ShortcutHooks shortcuts{&field.match, [](void* match, const zq::Unit& unit) {
                                             const auto* order =
                                                 static_cast<Match*>(match)->unit_views[unit.index].queue.primary;
                                             return order ? i32{order->kind} : -1;
                                           }};
  const auto note = [&](const zq::Unit* unit) { field.note({unit ? unit->index : 0}); };
  const auto way = static_cast<i32>(step / 20 % 4);
  view.camera_x = 400 + 60 * way;
  view.camera_z = 500 + 40 * way;
  // Fills the lists for the camera just set. The cases below that take lists would otherwise see
  // the new object's zeroed slots.
  selection::collect_visible_units(view, lists, hooks);
  switch (step % 20) {
    case 0:
      return selection::select_all(view, hooks);
    case 1:
      field.note({selection::select_units_in_box(view, lists, way % 2, hooks,
                                                 selection::ScreenRect{500, 400, 200 + 30 * way, 60})});
      break;
    case 2:
      return selection::select_matching_types(view, hooks, types);
    // Gives the squad number that case 5 asks for two steps later, as way is the same in both.
    case 3:
      return selection::assign_squad(world, 1 + way, hooks);
    case 4:
      return selection::apply_type_mask_selection(view, sets.constructors, way % 2, hooks);
    case 5:
      field.note({selection::select_squad(view, 1 + way, way % 2, sets.constructors, hooks)});
      break;
    case 6:
      note(selection::cycle_idle_constructor(view, sets, cycle, hooks, shortcuts));
      // Stored so that the next search, 20 steps on, goes on from this unit in a new object.
      field.named["idle builder"] = static_cast<u16>(cycle.constructor);
      break;
    case 7:
      note(selection::cycle_idle_factory(view, sets, cycle, hooks, shortcuts));
      field.named["idle works"] = static_cast<u16>(cycle.factory);
      break;
    case 8:
      return selection::select_visible_units(view, lists, hooks);
    case 9:
      return selection::follow_next_selected(world, way % 2);
    case 10:
      field.note({selection::filter_box_selection(world, sets, static_cast<selection::DragFilter>(way))});
      break;
    case 11:
      return selection::select_next_viewpoint_unit(view, hooks);
    case 12:
      field.note({selection::select_selected_types_on_screen(view, lists, types, hooks)});
      break;
    case 13:
      field.note({selection::select_mobile_combat_on_screen(view, lists, sets, hooks)});
      break;
    case 14:
      return selection::cycle_next_unit(view, lists, hooks);
    case 15:
      return selection::find_commander(view, way % 2, hooks);
    // Takes the full categories even in the blocks whose sets were built from the empty registry.
    case 16:
      return selection::follow_commander(world, small_game().definitions.categories);
    case 17:
      view.pointer[0] = way == 3 ? 21 : 200 + 40 * way;
      view.pointer[1] = way == 3 ? 21 : 140 + 50 * way;
      // select_cursor_unit comes after this, so that it works with the unit under the pointer's
      // new place and not with an old one.
      view.hover_unit = selection::unit_under_pointer(view, lists, hooks);
      return selection::select_cursor_unit(view, lists, way % 2, hooks);
    case 18: {
      const i32 box[] = {view.camera_x + 20, 0, view.camera_z + 20, view.camera_x + 400, 40, view.camera_z + 300};
      // Copies all six numbers, near corner and then far corner. The call below gets no rectangle
      // of its own, unlike the one in case 1.
      std::copy_n(box, 6, view.drag_box);
      field.note({selection::select_units_in_box(view, lists, way % 2, hooks)});
      break;
    }
    default:
      return selection::clear_selection(world, hooks);
  }
}

}  // namespace

// The object is a temporary that lives to the end of this statement, long enough for the hooks
// that point to it.
void select_by_hand(Field& field, u32 step) { Selecting(field).step(step); }

}  // namespace zq::test
