// The pointer over a match: the unit and the ground under it, and how the rules of selection see the screen.
#pragma once

#include <optional>
#include <vector>

#include "app/view/match-camera.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/orders/gameplay-input.h"
#include "sim/orders/selection.h"

union SDL_Event;

namespace zq::app {

class Runtime;

// Bits of the match's key state.
enum HeldKey : u8 { held_left = 1, held_right = 2, held_shift = 4, held_control = 8 };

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

struct PointerState {
  u16 cursor_unit = 0;   // under the pointer, 0 for none
  u16 primary_unit = 0;  // whose orders the side column shows
  bool mouse = false;    // not a finger that the system turned into one
  std::vector<u16> units_on_screen;
  i32 last_squad = 0;  // selected last; selecting it again centres the view
  LeftDrag left;
  RightDrag right;
};

PointerState& pointer_state(Runtime&);

bool battlefield_contains(Runtime&, f32 x, f32 y);
MapPoint game_screen_point(Runtime&, f32 x, f32 y);  // on the match's own screen, see `bind_match_view`
std::optional<FixedVec3> match_world_point(Runtime&, f32 x, f32 y);
std::optional<FixedVec3> match_pointer_ground(Runtime&, f32 x, f32 y);  // nearest on the battlefield, whole pixels

void update_match_pointer(Runtime&, f32 x, f32 y);
void record_pointer_event(Runtime&, const SDL_Event& event);

sim::selection::VisibleLists on_screen_lists(Runtime&);
sim::selection::Hooks selection_hooks(Runtime&);
sim::gameplay_input::OrderCursorHooks order_cursor_hooks(Runtime&);
sim::gameplay_input::OrderCursor pick_match_cursor(Runtime&);

}  // namespace zq::app
