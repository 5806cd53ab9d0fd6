// The pointer over a match: the unit and the ground under it, and how the rules of selection see the screen.
#pragma once

#include <optional>
#include <vector>

#include "app/match/view/camera/match-camera.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/orders/selection/gameplay-input.h"
#include "view/selection.h"

union SDL_Event;

namespace zq::app {

class Runtime;

// A press that began over the ground: a click, or a band around units.
struct LeftDrag {
  bool active = false;
  FixedVec3 press, current;  // whole map pixels
  u32 press_tick = 0;
};

// A right press over the ground: an order, or the map pulled along.
struct RightDrag {
  bool active = false, panning = false;
  f32 x = 0, y = 0;  // where it began, on the canvas
  f32 window_x = 0, window_y = 0;
  FinePoint map;  // the map's point there
  FixedVec3 ground;
  u16 modifiers = 0;
};

// What a press notes for its release: keys that it counts with may have come up by then.
struct PressNote {
  u8 button = 0, clicks = 0;  // 0: none is down
  u16 modifiers = 0;          // Shift and Control
  u32 tick = 0;
};

// What the button went down on while commanders are placed.
enum class PlacementPress : u8 { none, commander, done_button };

// What the list of units on the screen was made for.
struct ScreenMoment {
  i32 tick = -1;
  i32 camera_x = 0, camera_z = 0, right = 0, bottom = 0;
  bool operator==(const ScreenMoment&) const = default;
};

struct PointerState {
  u16 cursor_unit = 0;   // under the pointer, 0 for none
  u16 primary_unit = 0;  // whose orders the side column shows
  bool mouse = false;    // not a finger that the system turned into one
  bool lifted = false;   // it was a finger, which points at nothing any more
  u16 tapped_unit = 0;   // by that finger, which has not selected it
  std::vector<u16> units_on_screen;
  ScreenMoment listed_at;
  PlacementPress placement = PlacementPress::none;
  u16 dragged_unit = 0;  // see `order_drag_pointer`
  i32 last_squad = 0;    // selected last; selecting it again centres the view
  sim::selection::IdleCycle idle_cycle;
  bool look_begins = false;    // mouse look, in this frame
  bool panel_pressed = false;  // the unit information, or a panel of the touch controls
  bool left_pressed = false;   // on the battlefield or the radar
  PressNote press;
  std::vector<SDL_Event> waiting_keys;  // until a click is over
  LeftDrag left;
  RightDrag right;
};

PointerState& pointer_state(Runtime&);

bool battlefield_contains(Runtime&, f32 x, f32 y);
// On the match's own screen, see `bind_match_view`, and back.
MapPoint game_screen_point(Runtime&, f32 x, f32 y);
MapPoint game_screen_canvas(Runtime&, MapPoint point);
std::optional<FixedVec3> match_world_point(Runtime&, f32 x, f32 y);
std::optional<FixedVec3> match_pointer_ground(Runtime&, f32 x, f32 y);  // nearest on the battlefield, whole pixels

void update_match_pointer(Runtime&, f32 x, f32 y);
u16 unit_at_pointer(Runtime&);  // the frontmost on the battlefield, or on the megamap in its place; 0 for none
void record_pointer_event(Runtime&, const SDL_Event& event);

sim::selection::VisibleLists on_screen_lists(Runtime&);
bool unit_on_screen(Runtime&, u16 unit);
sim::selection::Hooks selection_hooks(Runtime&);
sim::gameplay_input::OrderCursorHooks order_cursor_hooks(Runtime&);
sim::gameplay_input::OrderCursor pick_match_cursor(Runtime&);

}  // namespace zq::app
