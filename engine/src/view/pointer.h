// Pointer: what it is over and what it holds, and what a click there means for the selected units.
#pragma once

#include "sim/orders/selection/gameplay-input.h"
#include "view/world-view.h"

namespace zq::sim::gameplay_input {

OrderCommand pointer_command(const WorldView& view);
void set_pointer_command(WorldView& view, OrderCommand command);
u8 pointer_flags(const WorldView& view);
void set_pointer_flags(WorldView& view, u8 flags);
FixedVec3 pointer_position(const WorldView& view);
void set_pointer_position(WorldView& view, const FixedVec3& position);
// If both are true, the radar counts, unless it is locked.
void set_pointer_area(WorldView& view, bool over_radar, bool over_battlefield);

enum class RightPress : u8 { nothing, disarm, look_around, deselect, scroll_radar, order };
// On scroll_radar the scroll has already begun; the other results leave the view unchanged and the
// work to the caller.
RightPress right_press(WorldView& view);
bool start_left_radar_scroll(WorldView& view);
bool start_radar_scroll(WorldView& view, bool right_button, bool forced);
// Changes nothing, so it can be asked beforehand; start_radar_scroll makes the same test.
bool can_start_radar_scroll(const WorldView& view, bool right_button, bool forced);
// True only if a scroll was under way and this button had begun it.
bool end_radar_scroll(WorldView& view, bool right_button);

OrderCursor selection_order_cursor(const WorldView& view, OrderCommand command, const OrderCursorHooks& hooks);
// When it returns false, `cursor` has not been written.
bool pointer_cursor(const WorldView& view, const OrderCursorHooks& hooks, OrderCursor& cursor);
enum class ClickAction : u8 { nothing, select, deselect, order };
ClickAction click_action(const WorldView& view, OrderCommand command, OrderCursor cursor);
// Fills `out` from its beginning and returns how many places were used.
u32 collect_selected_units(World& world, std::span<Unit*> out);

}  // namespace zq::sim::gameplay_input
