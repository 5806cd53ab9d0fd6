// Selection: one unit after another, and the keys for whole classes of units.
#include <algorithm>

#include "base/look-up.h"
#include "data/definitions/categories.h"
#include "data/definitions/units.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/simulation-state.h"
#include "view/selection-parts.h"
#include "view/world-view.h"

namespace zq::sim::selection {

namespace {

namespace kinds = data::mission_types;

void center_on(const Hooks& hooks, const Unit& unit) {
  if (hooks.center_view) hooks.center_view(hooks.user, {unit.x, unit.y, unit.z}, true);
}

// A unit that is still being built does not count, even if it is selectable.
bool ready(const Unit& unit) { return (unit.state_flags & unit_state::selectable) && unit.build_remaining == 0; }

// A unit may be without an owner, so the pointer is tested first.
bool owned_by_local(const World& world, const Unit& unit) {
  const Player* const owner = owner_of(world, unit);
  return owner && owner->player_id == world.local_player;
}

void deselect_local(WorldView& view) {
  for (Unit& unit : local_units(view.world)) {
    // Units that are not ready keep their mark.
    if (unit.type_index != 0 && ready(unit)) unit.state_flags &= ~unit_state::selected;
  }
  view.panel_unit = 0;
}

// The old selection goes first, so whatever `types` is drawn from it must be gathered before the
// call. The selection is gone even when nothing listed fits.
u32 select_listed(WorldView& view, const VisibleLists& lists, TypeMask types, const Hooks& hooks) {
  World& world = view.world;
  deselect_local(view);
  u32 count = 0;
  for (const u16 index : listed_units(view, lists)) {
    Unit& unit = world.units[index];
    // The lists can name units of other players, hence the test of the owner.
    if (!ready(unit) || !contains(types, unit.type_index) || !owned_by_local(world, unit)) continue;
    unit.state_flags |= unit_state::selected;
    ++count;
  }
  finish(view, hooks);
  return count;
}

// Selects the first idle unit after the one that came last, and starts again at the beginning once.
template <typename Idle>
Unit* cycle_idle(WorldView& view, i32& place, const Hooks& hooks, Idle idle) {
  deselect_local(view);
  const auto units = local_units(view.world);
  const auto search = [&](i32 after) -> Unit* {
    // Starts one behind `after`: 4 begins at 5, and -1 wraps to 0, the beginning. The bound gives
    // an empty rest when the place lies beyond the units.
    const auto rest = units.subspan(std::min(static_cast<std::size_t>(after) + 1, units.size()));
    const auto next = std::ranges::find_if(rest, idle);
    return next == rest.end() ? nullptr : &*next;
  };
  Unit* found = search(place);
  // The second search runs over all units, the last one included, so a single idle unit is found
  // again each time.
  if (!found) found = search(-1);
  if (found) {
    found->state_flags |= unit_state::selected;
    // Remembers a place among the local units, not a unit's index. It stays as it was when nothing
    // is found.
    place = static_cast<i32>(found - units.data());
    center_on(hooks, *found);
  }
  finish(view, hooks);
  return found;
}

// Without the function each unit answers -1, which the constructor search takes for idle.
i32 current_order(const ShortcutHooks& hooks, const Unit& unit) {
  return hooks.current_order ? hooks.current_order(hooks.user, unit) : -1;
}

}  // namespace

// --- All units in turn ---

void clear_cycle_marks(World& world) {
  // Goes through the units of all players, not just the local ones.
  for (Unit& unit : std::span(world.units, world.unit_count)) unit.state_flags &= ~unit_state::cycle_marks;
}

Unit* next_unmarked_unit(World& world) {
  const auto units = local_units(world);
  const auto find = [&] {
    return std::find_if(units.begin(), units.end(), [](const Unit& unit) {
      return unit.type_index != 0 && !(unit.state_flags & unit_state::cycle_marks);
    });
  };
  auto found = find();
  // When each unit has had its turn, the marks are cleared and the round begins again. Null is
  // therefore returned only when no local unit has a type.
  if (found == units.end()) {
    clear_cycle_marks(world);
    found = find();
  }
  return found != units.end() ? &*found : nullptr;
}

void cycle_next_unit(WorldView& view, const VisibleLists& lists, const Hooks& hooks) {
  Unit* const unit = next_unmarked_unit(view.world);
  if (!unit) return;
  view.info_unit = unit->index;
  center_on(hooks, *unit);
  // The visible units are collected after the view has moved, into a copy, because the caller's
  // lists are constant.
  VisibleLists visible = lists;
  collect_visible_units(view, visible, hooks);
  mark_visible_local(view, visible);
  // The unit is marked here in any case, even if it was not found visible; otherwise the next call
  // could choose it again.
  unit->state_flags |= unit_state::cycle_seen;
}

// --- Following the selected ones ---

Unit* next_selected_unit(World& world, Unit* current, bool backward) {
  const std::span<Unit> units = local_units(world);
  const auto place = static_cast<std::size_t>(current - units.data());
  // A unit that is missing or not a local one makes the search start from place 0, which is then
  // itself tried last.
  const std::size_t start = current && base::find_at(units, place) ? place : 0;
  for (std::size_t step = 1; step <= units.size(); ++step) {
    // Backward steps add the size less the step, so nothing goes below zero: from place 1 of 5
    // they try 0, 4, 3, 2 and then 1. The last step returns to the start, so a lone selected unit
    // follows itself.
    Unit& unit = units[(start + (backward ? units.size() - step : step)) % units.size()];
    if (unit.state_flags & unit_state::selected) return &unit;
  }
  return nullptr;
}

void follow_next_selected(World& world, bool backward) {
  Unit* const followed = unit_of(world, world.followed_unit);
  const Unit* const next = next_selected_unit(world, followed, backward);
  // With nothing selected, following ends.
  world.followed_unit = next ? UnitRef{next->index} : no_unit;
}

void select_next_viewpoint_unit(WorldView& view, const Hooks& hooks) {
  World& world = view.world;
  if (world.viewing_player >= player_count) return;
  const auto units = player_units(world, world.players[world.viewing_player]);
  const auto usable = [&](const Unit& unit) {
    return unit.type_index != 0 && simulation_state::unit_selectable(world, unit);
  };
  const auto first = std::find_if(units.begin(), units.end(), usable);
  // If several are selected, the first one counts as the current one. The search begins at
  // `first`, since nothing before it is usable.
  const auto current = std::find_if(
      first, units.end(), [&](const Unit& unit) { return usable(unit) && (unit.state_flags & unit_state::selected); });
  auto next = first;
  if (current != units.end()) {
    // This must come after `current` is found, as the search reads the marks that are cleared
    // here.
    clear_selection(world, hooks);
    view.panel_unit = 0;
    const auto after = std::find_if(current + 1, units.end(), usable);
    // With usable units at 2, 5 and 9, a selected 5 leads to 9. From 9 nothing follows, so `next`
    // stays at the first, 2.
    if (after != units.end()) next = after;
  }
  if (next != units.end()) next->state_flags |= unit_state::selected;
  view.hud_flags |= hud_flag::refresh;
}

// --- Whole classes of units ---

void build_shortcut_sets(const World& world, const data::defs::CategoryRegistry& categories, u32 type_count,
                         ShortcutSets& sets) {
  sets = {};
  const auto in_category = [&](const char* name, const UnitDef& def) {
    // A category that the registry does not know gives no mask and so contains no unit.
    const data::defs::CategoryMask* const mask = data::defs::category_registry_find(categories, name);
    return mask && data::defs::category_mask_contains(*mask, def.type_id);
  };
  // Units of the game's own builders, when its files name none.
  const auto is_builder = [](const UnitDef& def, bool moves) {
    // A bmcode other than 0 counts as moving. That parts constructors from factories, while air
    // bases and units that stand for a player are neither.
    return (def.unit_flags & unit_flag_builder) && !(def.unit_flags & unit_flag_air_base) &&
           (def.bmcode != 0) == moves && !data::defs::unit_def_stands_for_player(def);
  };
  bool constructors = false, factories = false;
  const std::span defs(world.unit_defs, world.unit_def_count);
  for (const UnitDef& def : defs) {
    // Types from type_count on are left out of the sets, in both passes.
    if (def.type_id >= type_count) continue;
    // Flying units are kept out even when the category names them.
    if (in_category("CTRL_W", def) && !(def.unit_flags & unit_flag_can_fly)) add_type(sets.mobile_combat, def.type_id);
    if (in_category("CTRL_B", def)) {
      add_type(sets.constructors, def.type_id);
      constructors = true;
    }
    if (in_category("CTRL_F", def)) {
      add_type(sets.factories, def.type_id);
      factories = true;
    }
  }
  // A second pass is needed because only after all definitions is it known whether a category
  // named any. Each set falls back by itself: files that name constructors but no factories still
  // get the factories from is_builder.
  for (const UnitDef& def : defs) {
    if (def.type_id >= type_count) continue;
    if (!constructors && is_builder(def, true)) add_type(sets.constructors, def.type_id);
    if (!factories && is_builder(def, false)) add_type(sets.factories, def.type_id);
  }
}

u32 select_selected_types_on_screen(WorldView& view, const VisibleLists& lists, u32 type_count, const Hooks& hooks) {
  // Collected before select_listed, which clears the very marks that are read here.
  TypeBits types{};
  for (const Unit& unit : local_units(view.world)) {
    if ((unit.state_flags & unit_state::selected) && unit.type_index < type_count) add_type(types, unit.type_index);
  }
  return select_listed(view, lists, types, hooks);
}

u32 select_mobile_combat_on_screen(WorldView& view, const VisibleLists& lists, const ShortcutSets& sets,
                                   const Hooks& hooks) {
  return select_listed(view, lists, sets.mobile_combat, hooks);
}

Unit* cycle_idle_constructor(WorldView& view, const ShortcutSets& sets, IdleCycle& cycle, const Hooks& hooks,
                             const ShortcutHooks& shortcut_hooks) {
  return cycle_idle(view, cycle.constructor, hooks, [&](const Unit& unit) {
    if (unit.health_percent_before < 2 || !unit.has_movement || !contains(sets.constructors, unit.type_index)) {
      return false;
    }
    const i32 order = current_order(shortcut_hooks, unit);
    // Idle means no order at all, which is a value below 0, or one of the two standby orders.
    return order < 0 || order == kinds::vtol_standby || order == kinds::standby;
  });
}

Unit* cycle_idle_factory(WorldView& view, const ShortcutSets& sets, IdleCycle& cycle, const Hooks& hooks,
                         const ShortcutHooks& shortcut_hooks) {
  return cycle_idle(view, cycle.factory, hooks, [&](const Unit& unit) {
    // A factory is idle under any order but building_build, so one with some other order is still
    // chosen.
    return ready(unit) && unit.owner_ref != 0 && contains(sets.factories, unit.type_index) &&
           current_order(shortcut_hooks, unit) != kinds::building_build;
  });
}

u32 filter_box_selection(World& world, const ShortcutSets& sets, DragFilter filter) {
  // Without a filter the box selection stays as it is, and the 0 is not a count of it.
  if (filter == DragFilter::none) return 0;
  const TypeMask mask = filter == DragFilter::mobile_combat  ? TypeMask(sets.mobile_combat)
                        : filter == DragFilter::constructors ? TypeMask(sets.constructors)
                        : filter == DragFilter::factories    ? TypeMask(sets.factories)
                                                             : TypeMask();
  u32 count = 0;
  for (Unit& unit : local_units(world)) {
    // Units that are not ready or have no owner_ref are passed over: they are not counted, and
    // keep their mark if they had one.
    if (!(unit.state_flags & unit_state::selected) || !ready(unit) || unit.owner_ref == 0) continue;
    if (contains(mask, unit.type_index)) {
      ++count;
    } else {
      // Only takes units out of the selection and never adds one, so the result is how many of the
      // box fit the filter.
      unit.state_flags &= ~unit_state::selected;
    }
  }
  return count;
}

}  // namespace zq::sim::selection
