/*
 * Turns mouse events in a match into camera moves, panel presses, selections and orders. Each
 * event is converted to frame coordinates and stored in the pointer state, then offered in turn to
 * the right drag, the radar and the column, and the first to take it ends the matter. What remains
 * starts, follows or finishes a left drag on the battlefield. The wheel has its own entry and only
 * zooms.
 */
#include "app/input/match-pointer.h"

#include <SDL3/SDL.h>

#include <utility>

#include "app/frontend/presentation-screens.h"
#include "app/hud/build-pages.h"
#include "app/hud/hud-pages.h"
#include "app/hud/match-hud.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/view/armed-commands.h"
#include "app/view/match-camera.h"
#include "app/view/match-pointer-state.h"
#include "app/view/pointer.h"
#include "app/view/radar.h"
#include "app/view/right-press.h"
#include "app/view/selected-units.h"
#include "app/view/selection-orders.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace input = sim::gameplay_input;

struct PointerEvent {
  f32 x = 0, y = 0;
  u8 button = 0;
  i32 clicks = 0;
};

PointerEvent read(const SDL_Event& event) {
  // Motion and button events use different members of the SDL union, so the type must be checked
  // before reading. Motion gets button 0 and no clicks.
  if (event.type == SDL_EVENT_MOUSE_MOTION) return {event.motion.x, event.motion.y, 0, 0};
  return {event.button.x, event.button.y, event.button.button, event.button.clicks};
}

// A gadget of the column is pressed where the button goes down, and acts when it is let go there, too.
bool press_hud(Runtime& runtime, const SDL_Event& event, const PointerEvent& pointer) {
  HudPage& page = hud_page(runtime);
  if (event.type == SDL_EVENT_MOUSE_BUTTON_DOWN) {
    // This relies on hover_match_hud having run for the same event.
    page.pressed = page.hovered;
    return page.hovered.has_value();
  }
  if (event.type != SDL_EVENT_MOUSE_BUTTON_UP) return false;
  // The stored press is cleared whatever follows, so it can act only once. A release that belongs
  // to a press is also taken when it lands elsewhere, which keeps it from the battlefield.
  const std::optional<std::size_t> pressed = std::exchange(page.pressed, std::nullopt);
  if (!pressed) return false;
  // Either bit is enough for a gadget to accept a button other than the left one.
  constexpr u8 takes_right_button = 4 | 8;
  const bool left = pointer.button == SDL_BUTTON_LEFT;
  if (pressed == page.hovered &&
      (left || (page.resources.layout[*pressed].common.commonattribs & takes_right_button) != 0)) {
    activate_match_hud(runtime, *pressed, left);
  }
  return true;
}

// While the radar is dragged, the view goes where the pointer is on it.
bool follow_radar_scroll(Runtime& runtime, const SDL_Event& event, const PointerEvent& pointer) {
  constexpr u8 radar_scrolls = 16;
  World& world = runtime.match->world;
  if (!(input::pointer_flags(world) & radar_scrolls)) return false;
  // The release ends the scroll, yet the camera is still moved once more to the final point.
  if (event.type == SDL_EVENT_MOUSE_BUTTON_UP) input::end_radar_scroll(world, pointer.button == SDL_BUTTON_RIGHT);
  center_camera_on_radar_point(runtime, pointer.x, pointer.y);
  return true;
}

bool begin_radar_scroll(Runtime& runtime, const PointerEvent& pointer) {
  if (!radar_contains(runtime, pointer.x, pointer.y)) return false;
  World& world = runtime.match->world;
  const bool right = pointer.button == SDL_BUTTON_RIGHT;
  const bool on_view = radar_viewport_contains(runtime, pointer.x, pointer.y);
  // The left button has a second way to start scrolling when the first is refused; the right one
  // has not.
  if (!input::start_radar_scroll(world, right, on_view) && (right || !input::start_left_radar_scroll(world))) {
    return false;
  }
  center_camera_on_radar_point(runtime, pointer.x, pointer.y);
  return true;
}

void press(Runtime& runtime, const PointerEvent& pointer) {
  if (begin_radar_scroll(runtime, pointer)) return;
  if (pointer.button == SDL_BUTTON_RIGHT) {
    // The right press is handled as an order only if no right drag begins.
    if (!begin_match_right_drag(runtime, pointer.x, pointer.y)) {
      // While a building is to be placed, a left press starts no drag here.
      handle_match_right_press(runtime, pointer.x, pointer.y, {}, {});
    }
  } else if (pointer.button == SDL_BUTTON_LEFT && command_state(runtime).armed != ArmedCommand::place_building &&
             !radar_contains(runtime, pointer.x, pointer.y) && battlefield_contains(runtime, pointer.x, pointer.y)) {
    begin_match_drag(runtime, pointer.x, pointer.y);
  }
}

void release_left(Runtime& runtime, const PointerEvent& pointer) {
  LeftDrag& drag = pointer_state(runtime).left;
  if (match_drag_is_click(runtime)) {
    drag.active = false;
    return handle_match_left_click(runtime, pointer.x, pointer.y, pointer.clicks);
  }
  // The corners are read before the drag is marked as over.
  const DragCorners corners = match_drag_corners(runtime);
  drag.active = false;
  // The armed command decides what the rectangle means; attack and blast share one area order, and
  // without an area command it selects units.
  switch (command_state(runtime).armed) {
    case ArmedCommand::attack:
    case ArmedCommand::blast:
      return area_order_units(runtime, corners.first, corners.last, AreaOrder::attack);
    case ArmedCommand::repair:
      return area_order_units(runtime, corners.first, corners.last, AreaOrder::repair);
    case ArmedCommand::reclaim:
      return area_order_units(runtime, corners.first, corners.last, AreaOrder::reclaim);
    default:
      return box_select_units(runtime, corners.first, corners.last, queueing(runtime));
  }
}

}  // namespace

bool take_match_pointer(Runtime& runtime, const SDL_Event& original) {
  if (runtime.state.screen != Screen::match || !runtime.match) return false;
  SDL_Event event = original;
  // An event that can't be converted counts as taken. Without a renderer its coordinates are used
  // as they are.
  if (runtime.sdl.renderer && !convert_event_to_frame(runtime, event)) return true;
  const PointerEvent pointer = read(event);
  // SDL marks mouse events that it makes from touches with a special id, which tells a real mouse
  // from a finger.
  pointer_state(runtime).mouse =
      (event.type == SDL_EVENT_MOUSE_MOTION ? event.motion.which : event.button.which) != SDL_TOUCH_MOUSEID;
  update_pointer(runtime, pointer.x, pointer.y);
  record_pointer_event(runtime, event);
  // A right drag is still followed during a pause, but otherwise only the pointer's position is
  // updated then.
  if (follow_match_right_drag(runtime, event) || match_clock(runtime).paused) return true;

  if (follow_radar_scroll(runtime, event, pointer)) return true;
  update_match_pointer(runtime, pointer.x, pointer.y);
  // Hovering must be renewed before press_hud, which compares the pressed gadget with the hovered
  // one.
  hover_match_hud(runtime, pointer.x, pointer.y);
  // An active left drag bypasses the column, so letting go over a panel still finishes it.
  if (!pointer_state(runtime).left.active && press_hud(runtime, event, pointer)) return true;
  switch (event.type) {
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
      press(runtime, pointer);
      break;
    case SDL_EVENT_MOUSE_MOTION:
      track_match_drag(runtime);
      break;
    case SDL_EVENT_MOUSE_BUTTON_UP:
      if (pointer.button == SDL_BUTTON_LEFT) release_left(runtime, pointer);
      break;
    default:
      break;
  }
  return true;
}

void turn_match_wheel(Runtime& runtime, const SDL_Event& event) {
  // The two reversals cancel out: a flipped wheel with the option set zooms as a normal one does.
  const bool reversed = (event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED) != runtime.options.reverse_wheel_zoom;
  SDL_Event converted = event;
  if (!convert_event_to_frame(runtime, converted)) return;
  // The conversion serves the pointer's position; the amount comes from the original event.
  handle_match_zoom(runtime, reversed ? -event.wheel.y : event.wheel.y, converted.wheel.mouse_x,
                    converted.wheel.mouse_y);
}

}  // namespace zq::app
