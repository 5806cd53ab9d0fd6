// Selection: boxes, clicks, kinds and squads.
#include "view/selection.h"

#include <algorithm>
#include <string_view>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/definitions/categories.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/selection/selection-units.h"
#include "sim/rules/scenario/player-setups.h"
#include "view/selection-parts.h"
#include "view/world-view.h"

namespace zq::sim::selection {

namespace {

// Keeps the selection as a bit in each unit's state_flags and lets boxes, clicks, type masks,
// squads and the commander search change it. collect_visible_units projects the pool to the
// screen, fills the caller's list and stores the number in view.visible_count; the pointer, the
// marking and the on-screen selection read that list, so it must be filled first. Many of the
// changes end in finish, which resets the panel and asks for a refresh. Positions are 16.16 fixed
// point, height lifts a unit by half its value, and the camera's own position lands at 128 across
// and 32 down.
constexpr i32 view_left = 128, view_top = 32;

std::span<Unit> pool(const World& world) { return {world.units, world.unit_count}; }
// A player number that finds no record gives an empty span, so callers can loop without a check.
std::span<Unit> units_of(const World& world, u32 player) {
  const Player* const known = base::find_at(all_players(world), player);
  return known ? player_units(world, *known) : std::span<Unit>();
}
std::span<Unit> viewed_units(const World& world) { return units_of(world, world.viewing_player); }

// Type index 0 is refused before the rules are asked, so unused entries of the pool never get
// selected.
bool selectable(const World& world, const Unit& unit) {
  return unit.type_index != 0 && simulation_state::unit_selectable(world, unit);
}

void clear_all(World& world, const Hooks& hooks) {
  // This walks the whole pool, not only the local player's units, and takes the cycle marks away
  // with the selection.
  for (Unit& unit : pool(world)) unit.state_flags &= ~(unit_state::selected | unit_state::cycle_marks);
  if (hooks.selection_cleared) hooks.selection_cleared(hooks.user);
}

void announce(const Hooks& hooks, Unit& unit) {
  if (hooks.announce) hooks.announce(hooks.user, unit, data::UnitAnnouncementCategory::select);
}

bool squad_member(const World& world, const Unit& unit, i32 squad) {
  return unit.squad == squad && selectable(world, unit);
}

ScreenRect drag_rectangle(const WorldView& view) {
  const auto corner = [&](std::size_t at) {
    // The box holds two points of x, height and z in whole units. With the camera at 400, 200 the
    // point 500, 40, 300 gives x = 500 - 400 + 128 = 228 and y = 300 - 200 - 20 + 32 = 112.
    const i32* const point = &view.drag_box[at];
    return std::pair{point[0] - view.camera_x + view_left, point[2] - view.camera_z - point[1] / 2 + view_top};
  };
  const auto [x1, y1] = corner(0);
  const auto [x2, y2] = corner(3);
  return {x1, y1, x2, y2};
}

// The corners may come in any order, as a box can be dragged up or to the left. All four edges
// count as inside, so a box without size still holds its one point.
bool inside(const ScreenRect& box, i32 x, i32 y) {
  return x >= std::min(box.left, box.right) && x <= std::max(box.left, box.right) &&
         y >= std::min(box.top, box.bottom) && y <= std::max(box.top, box.bottom);
}

// A load that hangs out of its carrier stands for it.
const Unit* meant_by(const WorldView& view, const VisibleLists& lists, const Unit& unit) {
  if (free_of_carrier(view.world, unit)) return &unit;
  const Unit* const carrier = unit_of(view.world, unit.carried_by);
  const bool shows = !(unit.state_flags & unit_state::carried_inside);
  // A load inside its carrier, or one whose carrier is not on the visible list, gives null, and
  // the pointer search passes over it.
  return shows && carrier && unit_listed(view, lists, carrier->index) ? carrier : nullptr;
}

}  // namespace

// A mask shorter than the type needs answers false instead of being read past its end, so an empty
// mask holds no type. Type 70 is bit 6 of word 2.
bool contains(TypeMask mask, u16 type) { return type / 32u < mask.size() && (mask[type / 32] >> type % 32 & 1); }

// The view is brought up to date before the hook runs, so the hook already sees the panel reset
// and the refresh asked for.
void finish(WorldView& view, const Hooks& hooks) {
  view.panel_unit = 0;
  view.hud_flags |= hud_flag::refresh;
  if (hooks.selection_changed) hooks.selection_changed(hooks.user);
}

// The hook keeps the address of the view, so the view must outlive it. The lambdas capture nothing
// and get the view back through their user pointer. The step to the next viewpoint unit runs with
// empty hooks and so calls none of them.
match_runtime::SelectionHook selection_listener(WorldView& view) {
  return {&view,
          [](void* user) {
            WorldView& view = *static_cast<WorldView*>(user);
            view.panel_unit = 0;
            view.hud_flags |= hud_flag::refresh;
          },
          [](void* user) { select_next_viewpoint_unit(*static_cast<WorldView*>(user), {}); },
          [](void* user, bool backward) { follow_next_selected(static_cast<WorldView*>(user)->world, backward); }};
}

ScreenRect game_view_rect(const WorldView& view) {
  return {view.view_rect[0], view.view_rect[1], view.view_rect[2], view.view_rect[3]};
}

// --- What is on the screen ---

void collect_visible_units(WorldView& view, VisibleLists& lists, const Hooks& hooks) {
  World& world = view.world;
  const ScreenRect shown = game_view_rect(view);
  const auto whole = [](i32 value) { return value >> 16; };
  const Player* const viewer = base::find_at(all_players(world), world.viewing_player);
  i32 count = 0;
  for (const Unit& unit : pool(world)) {
    const UnitDef* const def = unit.type_index != 0 ? definition_of(world, unit) : nullptr;
    if (!def) continue;
    // Low and high span the height that the unit takes up on the screen. For a unit off the ground
    // the span reaches down to the height of its plot, so it stays listed while only the ground
    // below it is in view. The map check guards the read of the plots.
    i32 low = whole(unit.y) + whole(def->box_min_y);
    const i32 column = plot_of(unit.x), row = plot_of(unit.z);
    const bool in_map = column >= 0 && row >= 0 && column < world.width_cells && row < world.height_cells;
    if ((unit.state_flags & unit_state::layer_mask) != unit_state::on_ground && in_map && world.plots) {
      low = std::min<i32>(low, world.plots[row * world.width_cells + column].height);
    }
    const i32 x = whole(unit.x) - view.camera_x + view_left, z = whole(unit.z) - view.camera_z + view_top;
    if (x + whole(def->box_min_x) > shown.right || x + whole(def->box_max_x) < shown.left) continue;
    const i32 high = whole(unit.y) + whole(def->model_height);
    // Height moves things up the screen, so the top edge uses high and the bottom edge low. With z
    // at 400, a box from -16 and high at 60, the top edge is 400 - 16 - 30 = 354.
    if (z + whole(def->box_min_z) - high / 2 > shown.bottom || z + whole(def->box_max_z) - low / 2 < shown.top)
      continue;
    const bool own = unit.player_id == world.viewing_player;
    // Without a viewer or without the hook, only the viewing player's own units are listed.
    const bool seen = own || (viewer && hooks.unit_visible && hooks.unit_visible(hooks.user, world, *viewer, unit));
    if (!seen) continue;
    // Counting goes on when the list is full, so visible_count can be greater than the number of
    // stored indices. Read the list through listed_units, which cuts the count to its size: 300
    // seen with room for 250 gives 250.
    if (u16* const entry = base::find_at(lists.units, static_cast<std::size_t>(count))) *entry = unit.index;
    ++count;
  }
  view.visible_count = count;
}

std::span<const u16> listed_units(const WorldView& view, const VisibleLists& lists) {
  const auto count = static_cast<std::size_t>(std::max(view.visible_count, 0));
  return lists.units.first(std::min(lists.units.size(), count));
}

bool unit_listed(const WorldView& view, const VisibleLists& lists, u16 unit) {
  const auto listed = listed_units(view, lists);
  return std::find(listed.begin(), listed.end(), unit) != listed.end();
}

// Answers the full visible count, which includes other players' units and those that found no room
// in the list, not the number of units marked.
i32 mark_visible_local(WorldView& view, const VisibleLists& lists) {
  World& world = view.world;
  for (const u16 index : listed_units(view, lists)) {
    Unit& unit = world.units[index];
    if (unit.player_id == world.local_player) {
      unit.state_flags = (unit.state_flags & ~unit_state::cycle_current) | unit_state::cycle_seen;
    }
  }
  return view.visible_count;
}

// --- Many at once ---

void clear_selection(World& world, const Hooks& hooks) { clear_all(world, hooks); }

void select_all(WorldView& view, const Hooks& hooks) {
  World& world = view.world;
  for (Unit& unit : local_units(world)) {
    if (selectable(world, unit)) unit.state_flags |= unit_state::selected;
  }
  finish(view, hooks);
}

// Two passes are needed, because a unit early in the pool may share its type with a selected one
// that comes later. Types from type_count on are not collected.
void select_matching_types(WorldView& view, const Hooks& hooks, u32 type_count) {
  World& world = view.world;
  TypeBits types{};
  for (const Unit& unit : local_units(world)) {
    if ((unit.state_flags & unit_state::selected) && unit.type_index < type_count) add_type(types, unit.type_index);
  }
  for (Unit& unit : local_units(world)) {
    if (selectable(world, unit) && contains(types, unit.type_index)) unit.state_flags |= unit_state::selected;
  }
  finish(view, hooks);
}

// With add, units outside the mask keep their state; without it they lose the selection. Units
// that cannot be selected are left as they are in both cases.
void apply_type_mask_selection(WorldView& view, TypeMask mask, bool add, const Hooks& hooks) {
  World& world = view.world;
  for (Unit& unit : local_units(world)) {
    if (!selectable(world, unit)) continue;
    if (contains(mask, unit.type_index)) {
      unit.state_flags |= unit_state::selected;
    } else if (!add) {
      unit.state_flags &= ~unit_state::selected;
    }
  }
  finish(view, hooks);
}

void select_visible_units(WorldView& view, const VisibleLists& lists, const Hooks& hooks) {
  World& world = view.world;
  clear_all(world, hooks);
  bool any = false;
  for (const u16 index : listed_units(view, lists)) {
    Unit& unit = world.units[index];
    if (unit.player_id != world.local_player || !selectable(world, unit)) continue;
    unit.state_flags |= unit_state::selected;
    any = true;
  }
  if (any) finish(view, hooks);
}

// --- Boxes and clicks ---

bool select_units_in_box(WorldView& view, const VisibleLists& lists, bool toggle, const Hooks& hooks,
                         const std::optional<ScreenRect>& rectangle) {
  World& world = view.world;
  if (!toggle) clear_all(world, hooks);
  const ScreenRect box = rectangle ? *rectangle : drag_rectangle(view);
  bool changed = false;
  u32 count = 0;
  Unit* last = nullptr;
  for (Unit& unit : local_units(world)) {
    if (selectable(world, unit)) {
      i32 x = (unit.x >> 16) - view.camera_x + view_left;
      // Dividing by 131072 takes off the 16 fraction bits and halves the height in one step: a
      // height of 40, stored as 2621440, lifts the unit by 20 pixels.
      i32 y = (unit.z >> 16) - unit.y / 131072 - view.camera_z + view_top;
      // The hook may replace x and y, but it is asked only when the caller passes a rectangle; the
      // drag box is always compared with the flat projection above. A false answer leaves the unit
      // out.
      const bool projects = rectangle && hooks.project_unit;
      if ((!projects || hooks.project_unit(hooks.user, unit, x, y)) && inside(box, x, y)) {
        unit.state_flags = toggle ? unit.state_flags ^ unit_state::selected : unit.state_flags | unit_state::selected;
        changed = true;
      }
    }
    // The count covers the whole selection of the local player, not just the box, so with toggle
    // the units selected before count too.
    if (!(unit.state_flags & unit_state::selected)) continue;
    ++count;
    last = &unit;
  }
  view.panel_unit = 0;
  clear_cycle_marks(world);
  mark_visible_local(view, lists);
  if (changed) view.hud_flags |= hud_flag::refresh;
  // A count of one means that last is set. A toggle that leaves a single unit selected announces
  // that unit, even if it lies outside the box.
  if (count == 1) announce(hooks, *last);
  if (count > 1 && hooks.interface_sound) hooks.interface_sound(hooks.user, "SelectMultipleUnits");
  return count != 0;
}

void select_cursor_unit(WorldView& view, const VisibleLists& lists, bool toggle, const Hooks& hooks) {
  World& world = view.world;
  // The hover index may be stale or out of range, so the unit is looked up and tested again before
  // it is used.
  Unit* const hovered = base::find_at(pool(world), view.hover_unit);
  if (!hovered || hovered->player_id != world.local_player || !selectable(world, *hovered)) return;
  Unit& unit = *hovered;
  if (toggle) {
    unit.state_flags ^= unit_state::selected;
    if (unit.state_flags & unit_state::selected) announce(hooks, unit);
    view.panel_unit = 0;
  } else {
    clear_all(world, hooks);
    // This must follow clear_all, which takes the cycle marks away.
    mark_visible_local(view, lists);
    unit.state_flags |= unit_state::selected;
    announce(hooks, unit);
  }
  view.hud_flags |= hud_flag::refresh;
}

// Answers 0 when nothing is hit. On the battlefield the smallest unit under the pointer wins, on
// the minimap the nearest dot.
u16 unit_under_pointer(WorldView& view, const VisibleLists& lists, const Hooks& hooks) {
  World& world = view.world;
  const i32 x = view.pointer[0], y = view.pointer[1];
  u16 best = 0;
  if (inside(game_view_rect(view), x, y)) {
    i32 least = 2147418112;
    for (const u16 index : listed_units(view, lists)) {
      const Unit* const unit = meant_by(view, lists, world.units[index]);
      const UnitDef* const def = unit && unit->type_index != 0 ? definition_of(world, *unit) : nullptr;
      if (!def) continue;
      // The hit is tested on the listed unit itself, while size and answer come from the unit it
      // stands for, so pointing at a hanging load picks its carrier.
      if (!hooks.pointer_hits_unit || !hooks.pointer_hits_unit(hooks.user, world, world.units[index], x, y)) continue;
      // The size is the area on the screen, with height halved as in the projection. Sides of 2, 2
      // and 3 give 2 * (1 + 3) = 8, still in 16.16. The product needs 64 bits before the division.
      // On a tie the unit listed first stays.
      const i32 size = static_cast<i32>(i64{def->box_size_x} * (def->box_size_y / 2 + def->box_size_z) / 65536);
      if (size >= least) continue;
      least = size;
      best = unit->index;
    }
  } else if (inside({lists.minimap_rect[0], lists.minimap_rect[1], lists.minimap_rect[2], lists.minimap_rect[3]}, x,
                    y)) {
    // Distances are squared, so a dot must lie less than two pixels away: an offset of 1, 1 gives
    // 2 and hits, an offset of 2, 0 gives 4 and misses.
    i32 least = 4;
    for (const MinimapDot& dot : lists.picks.first(std::min<std::size_t>(lists.pick_count, lists.picks.size()))) {
      const i32 distance = (dot.x - x) * (dot.x - x) + (dot.y - y) * (dot.y - y);
      if (distance >= least || !free_of_carrier(world, world.units[dot.unit])) continue;
      least = distance;
      best = dot.unit;
    }
  }
  return best;
}

// --- The commander ---

void find_commander(WorldView& view, bool select, const Hooks& hooks) {
  World& world = view.world;
  const std::string_view name = scenario::commander_of(world, world.viewing_player);
  // The first unit with the commander's name ends the search. The view is centred on it even when
  // select is false, and without a match nothing changes.
  for (Unit& unit : viewed_units(world)) {
    const UnitDef* const def = selectable(world, unit) ? definition_of(world, unit) : nullptr;
    if (!def || std::string_view(def->unit_name) != name) continue;
    if (hooks.stop_tracking) hooks.stop_tracking(hooks.user);
    if (hooks.center_view) hooks.center_view(hooks.user, {unit.x, unit.y, unit.z}, true);
    if (!select) return;
    if (hooks.selection_changed) hooks.selection_changed(hooks.user);
    clear_all(world, hooks);
    unit.state_flags |= unit_state::selected;
    view.hud_flags |= hud_flag::refresh;
    return;
  }
}

void follow_commander(World& world, const data::defs::CategoryRegistry& categories) {
  const data::defs::CategoryMask* const commanders = data::defs::category_registry_find(categories, "Commander");
  if (!commanders) return;
  for (const Unit& unit : local_units(world)) {
    // The loop does not stop at a match, so with several commanders the last one in the pool is
    // followed.
    if (data::defs::category_mask_contains(*commanders, unit.type_index)) world.followed_unit = {unit.index};
  }
}

// --- Squads ---

void assign_squad(World& world, i32 squad, const Hooks& hooks) {
  // Squad numbers are changed only through the hook, so without it there is nothing to do.
  if (!hooks.assign) return;
  for (Unit& unit : local_units(world)) {
    if (unit.type_index == 0) continue;
    if (unit.state_flags & unit_state::selected) {
      hooks.assign(hooks.user, unit, squad);
    } else if (unit.squad == squad) {
      // Members that are not selected go to squad 0, which leaves the squad equal to the
      // selection.
      hooks.assign(hooks.user, unit, 0);
    }
  }
}

bool squad_has_type(const World& world, i32 squad, TypeMask mask) {
  const auto units = local_units(world);
  return std::any_of(units.begin(), units.end(), [&](const Unit& unit) {
    return squad_member(world, unit, squad) && contains(mask, unit.type_index);
  });
}

bool squad_has_armed_unit(const World& world, i32 squad) {
  const auto units = local_units(world);
  return std::any_of(units.begin(), units.end(), [&](const Unit& unit) {
    return squad_member(world, unit, squad) && (unit.state_flags & unit_state::armed);
  });
}

bool select_squad(WorldView& view, i32 squad, bool add, TypeMask mask, const Hooks& hooks) {
  World& world = view.world;
  // Types in the mask are left out only if the squad holds such a type and an armed unit as well.
  // A squad of two masked units and one armed unit of another type selects just the armed one;
  // without an armed unit all of them are selected.
  const bool leaves_out = squad_has_type(world, squad, mask) && squad_has_armed_unit(world, squad);
  bool any = false;
  for (Unit& unit : local_units(world)) {
    if (!selectable(world, unit)) continue;
    if (unit.squad == squad) {
      const bool wanted = !leaves_out || !contains(mask, unit.type_index);
      // Members that are left out lose the selection even with add.
      unit.state_flags = wanted ? unit.state_flags | unit_state::selected : unit.state_flags & ~unit_state::selected;
    } else if (!add) {
      unit.state_flags &= ~unit_state::selected;
    }
    // With add this also counts selected units outside the squad, so a true answer does not prove
    // that the squad has members.
    any = any || (unit.state_flags & unit_state::selected);
  }
  finish(view, hooks);
  return any;
}

}  // namespace zq::sim::selection
