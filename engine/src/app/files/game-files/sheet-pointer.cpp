/*
 * Folds SDL's mouse, wheel and finger events into one stream of pointer inputs in pixels.
 * SheetPointer::take sends each event to the mouse or the finger half, and both consult holder_,
 * which a press claims and a release or cancellation frees. The wheel passes whoever holds the
 * pointer, placed where the mouse was last seen. SheetDrag starts from a press and turns later
 * heights of the pointer into points to scroll.
 */
#include "app/files/game-files/sheet-pointer.h"

#include <algorithm>
#include <cmath>

namespace zq::app {
namespace {

using Kind = PointerInput::Kind;
using ui::game_files::Viewport;

// Must be exceeded, and grows with the scale: at scale 2 a press becomes a drag after more than 20
// pixels.
constexpr f32 drag_start_points = 10;

// Not a touchpad, nor what is made up for a mouse or a pen.
bool accepted_touch(SDL_TouchID touch) {
  if (touch == SDL_MOUSE_TOUCHID || touch == SDL_PEN_TOUCHID) return false;
  return touch == scripted_touch_screen || SDL_GetTouchDeviceType(touch) == SDL_TOUCH_DEVICE_DIRECT;
}

// The end is not inside, so two areas that touch never both hold the same place.
bool inside(f32 at, i32 start, i32 length) {
  return at >= static_cast<f32>(start) && at < static_cast<f32>(start + length);
}

}  // namespace

ui::game_files::Point PointerInput::point() const {
  return {static_cast<i32>(std::lround(x)), static_cast<i32>(std::lround(y))};
}

std::optional<PointerInput> SheetPointer::take(const SDL_Event& event, const Viewport& viewport) {
  switch (event.type) {
    case SDL_EVENT_MOUSE_MOTION:
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
      return take_mouse(event, viewport.scale);
    case SDL_EVENT_MOUSE_WHEEL:
      if (event.wheel.which == SDL_TOUCH_MOUSEID) return {};
      // A flipped wheel reports the opposite sign; turning it back gives `notches` one direction
      // on all systems.
      return PointerInput{Kind::wheel, mouse_x_, mouse_y_, false,
                          event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -event.wheel.y : event.wheel.y};
    case SDL_EVENT_FINGER_DOWN:
    case SDL_EVENT_FINGER_MOTION:
    case SDL_EVENT_FINGER_UP:
    case SDL_EVENT_FINGER_CANCELED:
      return take_finger(event.tfinger, viewport);
    default:
      return {};
  }
}

std::optional<PointerInput> SheetPointer::take_mouse(const SDL_Event& event, f32 scale) {
  const bool moves = event.type == SDL_EVENT_MOUSE_MOTION, presses = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN;
  // SDL also makes mouse events out of touches. They are dropped, as the finger events already
  // tell of the same touch.
  if ((moves ? event.motion.which : event.button.which) == SDL_TOUCH_MOUSEID || holder_ == Holder::finger) return {};
  mouse_x_ = (moves ? event.motion.x : event.button.x) * scale;
  mouse_y_ = (moves ? event.motion.y : event.button.y) * scale;
  // Passed on without a press too, which lets a sheet follow a hovering mouse.
  if (moves) return PointerInput{Kind::move, mouse_x_, mouse_y_};
  // Drops a press while the mouse already holds, and a release without a press that was taken.
  if (event.button.button != SDL_BUTTON_LEFT || presses == (holder_ == Holder::mouse)) return {};
  holder_ = presses ? Holder::mouse : Holder::nobody;
  return PointerInput{presses ? Kind::down : Kind::up, mouse_x_, mouse_y_};
}

std::optional<PointerInput> SheetPointer::take_finger(const SDL_TouchFingerEvent& finger, const Viewport& viewport) {
  // SDL gives finger places as fractions of the window: 0.5 in a width of 800 is pixel 400.
  PointerInput input{Kind::move, finger.x * static_cast<f32>(viewport.width),
                     finger.y * static_cast<f32>(viewport.height), true};
  if (finger.type == SDL_EVENT_FINGER_DOWN) {
    if (holder_ != Holder::nobody || !accepted_touch(finger.touchID)) return {};
    holder_ = Holder::finger;
    touch_ = finger.touchID;
    finger_ = finger.fingerID;
    input.kind = Kind::down;
  } else if (holder_ != Holder::finger || finger.touchID != touch_ || finger.fingerID != finger_) {
    return {};
  } else if (finger.type != SDL_EVENT_FINGER_MOTION) {
    // A cancelled finger frees the pointer as well, or no later press would be taken.
    holder_ = Holder::nobody;
    input.kind = finger.type == SDL_EVENT_FINGER_UP ? Kind::up : Kind::cancelled;
  }
  return input;
}

// Positive when the pointer goes up. Once dragging it stays so, even back at the start. At scale
// 1.5, a press at 100 moved to 80 passes the 15 pixels needed and gives 13 points; the anchor goes
// to 80.5, and the half pixel left over counts in the next move.
i32 SheetDrag::move_to(f32 y, const ui::game_files::Layout& layout) {
  // Keeps the division below from a scale of zero.
  const f32 scale = std::max(layout.scale, 0.01f);
  const ui::game_files::Rect& view = layout.scroll_view;
  dragging_ |= inside(press_.x, view.x, view.width) && inside(press_.y, view.y, view.height) &&
               std::abs(y - press_.y) > drag_start_points * scale;
  if (!dragging_) return 0;
  const i32 points = static_cast<i32>((anchor_y_ - y) / scale);
  anchor_y_ -= static_cast<f32>(points) * scale;
  return points;
}

void push_scripted_finger(SDL_EventType type, f32 x, f32 y, const Viewport& viewport) {
  if (viewport.width <= 0 || viewport.height <= 0) return;
  SDL_Event event{};
  // Shares its place with event.type in SDL's union, so this also sets the type of the event.
  event.tfinger.type = type;
  event.tfinger.touchID = scripted_touch_screen;
  // The same for down, motion and up, as take_finger follows a finger by its ids.
  event.tfinger.fingerID = 1;
  event.tfinger.x = x / static_cast<f32>(viewport.width);
  event.tfinger.y = y / static_cast<f32>(viewport.height);
  event.tfinger.pressure = type == SDL_EVENT_FINGER_UP ? 0 : 1;
  SDL_PushEvent(&event);
}

}  // namespace zq::app
