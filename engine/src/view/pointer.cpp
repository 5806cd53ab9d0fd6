/*
 * Keeps in the WorldView what the pointer is over, which command it holds and whether it scrolls
 * the radar, and derives from these what a press or click means. The press functions read the area
 * bits, so set_pointer_area has to run before them. A radar scroll ends through end_radar_scroll,
 * with the button that began it. For clicks, selection_order_cursor finds one cursor for the whole
 * selection, and click_action turns a cursor into an action.
 */
#include "view/pointer.h"

#include <algorithm>

#include "sim/orders/selection/selection-units.h"

namespace zq::sim::gameplay_input {

namespace {

using namespace pointer_flag;

bool right_click_interface(const WorldView& view) { return view.interface_mode == 1; }

Unit* hover_unit(const WorldView& view) {
  // Index 0 stands for no unit, and one beyond the units in use is treated alike.
  return view.hover_unit != 0 && view.hover_unit < view.world.unit_count ? &view.world.units[view.hover_unit] : nullptr;
}

}  // namespace

// --- What it is over and holds ---

OrderCommand pointer_command(const WorldView& view) { return static_cast<OrderCommand>(view.pointer_command); }
void set_pointer_command(WorldView& view, OrderCommand command) { view.pointer_command = static_cast<u8>(command); }
u8 pointer_flags(const WorldView& view) { return view.pointer_flags; }
void set_pointer_flags(WorldView& view, u8 flags) { view.pointer_flags = flags; }
FixedVec3 pointer_position(const WorldView& view) { return view.pointer_position; }
void set_pointer_position(WorldView& view, const FixedVec3& position) { view.pointer_position = position; }

void set_pointer_area(WorldView& view, bool radar, bool battlefield) {
  u8 flags = view.pointer_flags & static_cast<u8>(~over_map);
  // The radar goes before the battlefield when both are given, but not while it is locked. At most
  // one of the two bits is set afterwards, and over_map tells whether either is.
  if (radar && !(flags & radar_locked)) {
    flags = static_cast<u8>((flags & ~(over_battlefield | radar_locked)) | over_radar);
  } else {
    flags = static_cast<u8>((flags & ~(over_radar | over_battlefield)) | (battlefield ? over_battlefield : 0));
  }
  if (flags & (over_radar | over_battlefield)) flags |= over_map;
  view.pointer_flags = flags;
}

RightPress right_press(WorldView& view) {
  using enum RightPress;
  // A held command comes first: the right button then only puts it away, wherever the pointer is.
  if (pointer_command(view) != OrderCommand::click) return disarm;
  if (right_click_interface(view)) return view.pointer_flags & over_map ? order : nothing;
  if (view.pointer_flags & over_battlefield) return view.key_state & held_control ? look_around : deselect;
  if (!(view.pointer_flags & over_radar)) return nothing;
  // Both bits are set, so that only letting go of the right button ends the scroll.
  view.pointer_flags |= radar_scrolls | scrolls_with_right;
  return scroll_radar;
}

bool start_left_radar_scroll(WorldView& view) {
  const bool blocked =
      (view.pointer_flags & (radar_scrolls | over_battlefield | radar_locked)) || view.mouse_look.active;
  if (blocked || pointer_command(view) != OrderCommand::click || !(view.pointer_flags & over_radar) ||
      !right_click_interface(view)) {
    return false;
  }
  // scrolls_with_right is not touched here; end_radar_scroll clears it with each scroll it ends,
  // so the left button can end this one.
  view.pointer_flags |= radar_scrolls;
  return true;
}

bool can_start_radar_scroll(const WorldView& view, bool right_button, bool forced) {
  if ((view.pointer_flags & (radar_scrolls | over_battlefield | radar_locked)) || view.mouse_look.active) return false;
  const bool unarmed = pointer_command(view) == OrderCommand::click;
  // With a command held, only a forced scroll with the left button may begin.
  if (!(view.pointer_flags & over_radar) || (!unarmed && (!forced || right_button))) return false;
  // Unless forced, the button depends on the interface: the left one where right clicks give
  // orders, the right one elsewhere.
  return forced || right_button != right_click_interface(view);
}

bool start_radar_scroll(WorldView& view, bool right_button, bool forced) {
  if (!can_start_radar_scroll(view, right_button, forced)) return false;
  view.pointer_flags = static_cast<u8>((view.pointer_flags & ~scrolls_with_right) | radar_scrolls |
                                       (right_button ? scrolls_with_right : 0));
  return true;
}

bool end_radar_scroll(WorldView& view, bool right_button) {
  // Letting go of the other button must not end the scroll.
  const bool began_so = ((view.pointer_flags & scrolls_with_right) != 0) == right_button;
  if (!(view.pointer_flags & radar_scrolls) || !began_so) return false;
  view.pointer_flags &= static_cast<u8>(~(radar_scrolls | scrolls_with_right));
  return true;
}

// --- What a click means ---

OrderCursor selection_order_cursor(const WorldView& view, OrderCommand command, const OrderCursorHooks& hooks) {
  World& world = view.world;
  Unit* const target = hover_unit(view);
  // The smallest value wins among the selected units, so the order of OrderCursor is a ranking,
  // and `normal` is left when no unit offers a better one.
  OrderCursor best = OrderCursor::normal;
  bool any = false;
  for (Unit& unit : selection::local_units(world)) {
    // A unit under the pointer gets no order upon itself, so it is passed over.
    if (&unit == target || !(unit.state_flags & unit_state::selected)) continue;
    any = true;
    best = std::min(best, order_cursor(world, command, unit, target, view.pointer_position, hooks));
  }
  // Selecting is offered only when no other unit is selected and no command is held.
  if (any || !target || command != OrderCommand::click) return best;
  const bool selects = target->player_id == world.local_player && unit_accepts_order(world, *target);
  return selects ? OrderCursor::select : OrderCursor::normal;
}

bool pointer_cursor(const WorldView& view, const OrderCursorHooks& hooks, OrderCursor& cursor) {
  const OrderCommand command = pointer_command(view);
  // False leaves `cursor` unset: a building site over the battlefield gets none from here.
  if ((view.pointer_flags & over_battlefield) && command == OrderCommand::build_site) return false;
  const bool over = view.pointer_flags & (over_radar | over_battlefield);
  cursor = over ? selection_order_cursor(view, command, hooks) : OrderCursor::normal;
  return true;
}

ClickAction click_action(const WorldView& view, OrderCommand command, OrderCursor cursor) {
  using enum ClickAction;
  if (cursor == OrderCursor::select) return select;
  // Relies on the order of the enum too: what stands before `red` is an order that can be given.
  if (cursor < OrderCursor::red) return order;
  return command == OrderCommand::click && right_click_interface(view) ? deselect : nothing;
}

// Not called by the engine.
u32 collect_selected_units(World& world, std::span<Unit*> out) {
  u32 count = 0;
  for (Unit& unit : selection::local_units(world)) {
    // Stops when `out` is full, so the count can be less than the number selected.
    if (count == out.size()) break;
    if (unit.state_flags & unit_state::selected) out[count++] = &unit;
  }
  return count;
}

}  // namespace zq::sim::gameplay_input
