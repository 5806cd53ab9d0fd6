// Selecting units with the mouse: one, all of a kind, or those in a band.
#pragma once

#include <vector>

#include "app/match/view/camera/match-camera.h"
#include "data/order-command.h"

namespace zq::app {

class Runtime;

inline constexpr u32 longest_click = 25;  // ticks

void select_match_unit(Runtime&, f32 x, f32 y, i32 clicks);
void box_select_units(Runtime&, MapPoint first, MapPoint last, bool additive);

// Against all in a band: to attack, blast, repair or reclaim. Other commands leave the band to select.
bool given_by_band(sim::gameplay_input::OrderCommand command);
void area_order_units(Runtime&, MapPoint first, MapPoint last, sim::gameplay_input::OrderCommand command);

void begin_match_drag(Runtime&, f32 x, f32 y);
void track_match_drag(Runtime&);
bool match_drag_is_click(Runtime&);
struct DragCorners {
  MapPoint first, last;  // on the canvas
};
DragCorners match_drag_corners(Runtime&);
MapPoint unit_canvas_point(Runtime&, u16 unit);
// Where a pointer meets it. In 3D that is the middle of its body: at its feet a click would pass between its legs.
MapPoint unit_click_point(Runtime&, u16 unit);

void adopt_selected_units(Runtime&);  // after any change of the selection
void clear_local_selection(Runtime&);
std::vector<u16> selected_local_ids(Runtime&);

}  // namespace zq::app
