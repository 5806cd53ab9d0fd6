// The player's input on the chooser screen: keys, mouse, fingers and gamepads.
#include <algorithm>
#include <cmath>
#include <utility>

#include "app/game-folder/chooser-state.h"

namespace zq::app {
namespace {

using ui::folder_chooser::Key;
using ui::folder_chooser::Target;
using ui::folder_chooser::TargetKind;

constexpr f32 wheel_notch = 40;  // points
constexpr f32 drag_start = 10;   // points, before a press becomes a drag
// Between the two thresholds nothing changes: at 0.4 a direction already taken goes on, but a new
// one doesn't start. A stick that trembles around 0.5 thus makes one step, not many.
constexpr f32 stick_push = 0.5f, stick_let_go = 0.3f, stick_scroll_speed = 1200;  // points a second

ui::folder_chooser::Point whole(f32 x, f32 y) {
  return {static_cast<i32>(std::lround(x)), static_cast<i32>(std::lround(y))};
}

// SDL's axes run from -32768 to 32767, so the lowest value would fall just below -1 without the
// clamp.
f32 axis_value(Sint16 value) { return std::clamp(static_cast<f32>(value) / 32'767, -1.0f, 1.0f); }

// A stick keeps its direction until it is nearly back at rest.
bool still_pushed(Direction direction, f32 x, f32 y) {
  switch (direction) {
    case Direction::up:
      return y <= -stick_let_go;
    case Direction::down:
      return y >= stick_let_go;
    case Direction::left:
      return x <= -stick_let_go;
    case Direction::right:
      return x >= stick_let_go;
    case Direction::none:
      break;
  }
  return false;
}

Direction pad_direction(u8 button) {
  switch (button) {
    case SDL_GAMEPAD_BUTTON_DPAD_UP:
      return Direction::up;
    case SDL_GAMEPAD_BUTTON_DPAD_DOWN:
      return Direction::down;
    case SDL_GAMEPAD_BUTTON_DPAD_LEFT:
      return Direction::left;
    case SDL_GAMEPAD_BUTTON_DPAD_RIGHT:
      return Direction::right;
    default:
      return Direction::none;
  }
}

}  // namespace

// Mouse positions are in window units and are scaled to pixels here. Events marked
// SDL_TOUCH_MOUSEID are SDL's mouse copies of touches; they are skipped because the finger events
// arrive as well, and a tap would count twice.
void ChooserScreen::handle_event(const SDL_Event& event) {
  const f32 scale = viewport_.scale;
  // Motion and release of the mouse count just for a press that the mouse began, so they can't
  // drag or end that of a finger.
  const bool by_mouse = press_.active && !press_.by_touch;
  switch (event.type) {
    case SDL_EVENT_QUIT:
    case SDL_EVENT_WINDOW_CLOSE_REQUESTED:
      return finish({});
    case SDL_EVENT_KEY_DOWN:
      return take_key(event.key);
    case SDL_EVENT_MOUSE_MOTION:
      if (event.motion.which != SDL_TOUCH_MOUSEID && by_mouse) move_to(event.motion.y * scale);
      return;
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
      if (event.button.which == SDL_TOUCH_MOUSEID || event.button.button != SDL_BUTTON_LEFT) return;
      return press_at({.x = event.button.x * scale, .y = event.button.y * scale});
    case SDL_EVENT_MOUSE_BUTTON_UP:
      if (event.button.which == SDL_TOUCH_MOUSEID || event.button.button != SDL_BUTTON_LEFT || !by_mouse) return;
      return release_at(event.button.x * scale, event.button.y * scale);
    case SDL_EVENT_MOUSE_WHEEL: {
      if (event.wheel.which == SDL_TOUCH_MOUSEID) return;
      // A flipped wheel reports the opposite sign, which is undone first. Positive then means away
      // from the player, while scroll() takes positive as down the list, hence the minus below:
      // one notch up is -40 points.
      const f32 notches = event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -event.wheel.y : event.wheel.y;
      scroll(layout, ui, static_cast<i32>(std::lround(-notches * wheel_notch)));
      dirty_ = true;
      return;
    }
    case SDL_EVENT_FINGER_DOWN:
    case SDL_EVENT_FINGER_MOTION:
    case SDL_EVENT_FINGER_UP:
    case SDL_EVENT_FINGER_CANCELED:
      return take_finger(event.tfinger);
    case SDL_EVENT_GAMEPAD_AXIS_MOTION:
    case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
    case SDL_EVENT_GAMEPAD_BUTTON_UP:
    case SDL_EVENT_GAMEPAD_ADDED:
    case SDL_EVENT_GAMEPAD_REMOVED:
      return take_pad_event(event);
    default:
      return take_window_event(event.type);
  }
}

void ChooserScreen::take_window_event(u32 type) {
  switch (type) {
    // The cases fall through from the greatest loss to the least. After a device reset the texture
    // is gone too, after lost render targets the pixel setup has to be renewed, and a window
    // change just needs a new picture.
    case SDL_EVENT_RENDER_DEVICE_RESET:
      if (texture_) SDL_DestroyTexture(texture_);
      texture_ = nullptr;
      [[fallthrough]];
    case SDL_EVENT_RENDER_TARGETS_RESET:
      scope_.use_window_pixels();
      [[fallthrough]];
    case SDL_EVENT_WINDOW_SHOWN:
    case SDL_EVENT_WINDOW_EXPOSED:
    case SDL_EVENT_WINDOW_RESIZED:
    case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
    case SDL_EVENT_WINDOW_RESTORED:
    case SDL_EVENT_WINDOW_DISPLAY_SCALE_CHANGED:
    case SDL_EVENT_WINDOW_SAFE_AREA_CHANGED:
      dirty_ = true;
  }
}

void ChooserScreen::take_key(const SDL_KeyboardEvent& key) {
  switch (key.key) {
    case SDLK_UP:
      return press_key(Key::up);
    case SDLK_DOWN:
      return press_key(Key::down);
    case SDLK_LEFT:
      return press_key(Key::left);
    case SDLK_RIGHT:
      return press_key(Key::right);
    case SDLK_RETURN:
    case SDLK_KP_ENTER:
    case SDLK_SPACE:
      return press_key(Key::activate);
    case SDLK_ESCAPE:
      return press_key(Key::back);
    case SDLK_TAB:
      return press_key(key.mod & SDL_KMOD_SHIFT ? Key::previous : Key::next);
    case SDLK_PAGEUP:
      return press_key(Key::page_up);
    case SDLK_PAGEDOWN:
      return press_key(Key::page_down);
    case SDLK_BACKSPACE:
      // Goes straight to the parent folder, wherever the keyboard's focus is; ignored when no
      // folder is being browsed.
      if (model.browsing) act({TargetKind::parent, 0});
  }
}

// Keyboard, pad buttons and held directions all end up here. The key is worked out against the
// layout, so one that is due must be made first, or the focus would move through old places.
void ChooserScreen::press_key(Key key) {
  lay_out_if_due();
  const Target target = ui::folder_chooser::press_key(layout, ui, key);
  change();
  act(target);
}

void ChooserScreen::press_at(const ChooserPress& press) {
  // One press at a time: a second finger or a click during a touch is ignored until the first has
  // ended.
  if (press_.active) return;
  lay_out_if_due();
  press_ = press;
  press_.active = true;
  // The anchor is the height up to which the list has already followed; it moves during a drag,
  // while the start of the press stays.
  press_.anchor_y = press.y;
  press_down(layout, ui, whole(press.x, press.y));
  dirty_ = true;
}

void ChooserScreen::move_to(f32 y) {
  // Keeps the divisions below from dividing by zero while the viewport has no scale.
  const f32 scale = std::max(viewport_.scale, 0.01f);
  if (!press_.dragging) {
    const auto& view = layout.sheet.scroll_view;
    const auto inside = [](f32 at, i32 start, i32 length) {
      return at >= static_cast<f32>(start) && at < static_cast<f32>(start + length);
    };
    const bool on_list = inside(press_.x, view.x, view.width) && inside(press_.y, view.y, view.height);
    // A drag needs a press that began on the list and has moved more than 10 points, which is 20
    // pixels at scale 2. Until then it can still become a click.
    if (!on_list || std::abs(y - press_.y) <= drag_start * scale) return;
    press_.dragging = true;
    // The item under the finger is let go, so that the drag doesn't also choose it.
    ui.pressed = -1;
  }
  const i32 points = static_cast<i32>((press_.anchor_y - y) / scale);
  if (points == 0) return;
  // Moves the anchor by whole points, so that the rest isn't lost. At scale 2, from 300 to 275 is
  // 12.5 points: 12 are scrolled, the anchor goes to 276, and half a point waits for the next
  // motion.
  press_.anchor_y -= static_cast<f32>(points) * scale;
  scroll(layout, ui, points);
  dirty_ = true;
}

void ChooserScreen::release_at(f32 x, f32 y) {
  // The press is cleared before act() runs, so whatever that sets off finds no press in progress.
  const bool dragged = std::exchange(press_, {}).dragging;
  dirty_ = true;
  if (dragged) {
    ui.pressed = -1;
  } else {
    act(press_up(layout, ui, whole(x, y)));
  }
}

void ChooserScreen::take_finger(const SDL_TouchFingerEvent& finger) {
  // SDL gives finger positions as shares of the window, from 0 to 1, not in its units like those
  // of the mouse.
  const f32 x = finger.x * static_cast<f32>(viewport_.width), y = finger.y * static_cast<f32>(viewport_.height);
  if (finger.type == SDL_EVENT_FINGER_DOWN) {
    // Touchpads are not direct devices: their fingers don't point at a place on the screen.
    // Touches that SDL makes from a mouse or pen are left out as well.
    const bool on_screen = finger.touchID != SDL_MOUSE_TOUCHID && finger.touchID != SDL_PEN_TOUCHID &&
                           SDL_GetTouchDeviceType(finger.touchID) == SDL_TOUCH_DEVICE_DIRECT;
    if (on_screen) press_at({.by_touch = true, .touch = finger.touchID, .finger = finger.fingerID, .x = x, .y = y});
    return;
  }
  // Other fingers may come and go during a press; just the one that began it moves or ends it.
  if (!press_.active || !press_.by_touch || finger.touchID != press_.touch || finger.fingerID != press_.finger) return;
  if (finger.type == SDL_EVENT_FINGER_MOTION) return move_to(y);
  if (finger.type == SDL_EVENT_FINGER_UP) return release_at(x, y);
  // What is left is a cancelled touch: the press is forgotten and nothing is chosen.
  press_ = {};
  ui.pressed = -1;
  dirty_ = true;
}

void ChooserScreen::open_pad(SDL_JoystickID id) {
  // A pad that is already open would otherwise be listed twice.
  if (SDL_GetGamepadFromID(id)) return;
  if (SDL_Gamepad* pad = SDL_OpenGamepad(id)) pad_.pads.push_back(pad);
}

void ChooserScreen::close_pad(SDL_JoystickID id) {
  const auto pad = std::find_if(pad_.pads.begin(), pad_.pads.end(),
                                [id](SDL_Gamepad* open) { return SDL_GetGamepadID(open) == id; });
  if (pad == pad_.pads.end()) return;
  SDL_CloseGamepad(*pad);
  pad_.pads.erase(pad);
  // The hold may have come from the pad that is gone, and its release would not arrive. The state
  // is shared by all pads, so a hold of another one ends too.
  release_hold();
  pad_.stick = Direction::none;
  pad_.right_y = 0;
}

void ChooserScreen::take_pad_event(const SDL_Event& event) {
  switch (event.type) {
    case SDL_EVENT_GAMEPAD_ADDED:
      return open_pad(event.gdevice.which);
    case SDL_EVENT_GAMEPAD_REMOVED:
      return close_pad(event.gdevice.which);
    case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
      return take_pad_button(event.gbutton.button);
    case SDL_EVENT_GAMEPAD_BUTTON_UP:
      // Just the button of the direction in force ends the hold. With down pressed after up,
      // letting go of up changes nothing; a hold by the stick isn't ended by buttons.
      if (!pad_.held_by_stick && pad_.held != Direction::none && pad_direction(event.gbutton.button) == pad_.held) {
        release_hold();
      }
      return;
    default:
      break;
  }
  const f32 value = axis_value(event.gaxis.value);
  if (event.gaxis.axis == SDL_GAMEPAD_AXIS_RIGHTY) {
    pad_.right_y = value;
    // Time counts anew from here, so that the span before this event isn't scrolled at the new
    // speed.
    pad_.last_tick = SDL_GetTicks();
  } else if (event.gaxis.axis == SDL_GAMEPAD_AXIS_LEFTX || event.gaxis.axis == SDL_GAMEPAD_AXIS_LEFTY) {
    (event.gaxis.axis == SDL_GAMEPAD_AXIS_LEFTX ? pad_.left_x : pad_.left_y) = value;
    take_left_stick();
  }
}

void ChooserScreen::take_pad_button(u8 button) {
  switch (button) {
    case SDL_GAMEPAD_BUTTON_SOUTH:
      return press_key(Key::activate);
    case SDL_GAMEPAD_BUTTON_EAST:
      return press_key(Key::back);
    case SDL_GAMEPAD_BUTTON_LEFT_SHOULDER:
      return press_key(Key::page_up);
    case SDL_GAMEPAD_BUTTON_RIGHT_SHOULDER:
      return press_key(Key::page_down);
    default:
      if (const Direction direction = pad_direction(button); direction != Direction::none) hold(direction, false);
  }
}

void ChooserScreen::take_left_stick() {
  const f32 x = pad_.left_x, y = pad_.left_y;
  // The first direction stays in force while its own axis is beyond 0.3, even if the other is
  // stronger. Held up and moved to x 0.9, y -0.4 it is still up; at y -0.2 it turns to right
  // without a stop at rest.
  if (still_pushed(pad_.stick, x, y)) return;
  if (std::max(std::abs(x), std::abs(y)) < stick_push) {
    // A stick coming to rest ends just a hold of its own; one that the direction pad took over
    // meanwhile goes on.
    if (std::exchange(pad_.stick, Direction::none) != Direction::none && pad_.held_by_stick) release_hold();
    return;
  }
  const Direction vertical = y < 0 ? Direction::up : Direction::down;
  const Direction direction = std::abs(y) >= std::abs(x) ? vertical : x < 0 ? Direction::left : Direction::right;
  if (std::exchange(pad_.stick, direction) != direction) hold(direction, true);
}

// Takes the place of an earlier hold, whether by stick or button, and makes the steps that are due
// at once.
void ChooserScreen::hold(Direction direction, bool by_stick) {
  pad_.held = direction;
  pad_.held_by_stick = by_stick;
  step_held(pad_.repeat.press(SDL_GetTicks()));
}

void ChooserScreen::release_hold() {
  pad_.held = Direction::none;
  pad_.repeat.release();
}

void ChooserScreen::step_held(u32 steps) {
  constexpr Key keys[] = {Key::up, Key::down, Key::left, Key::right};
  // The table needs Direction to count up, down, left and right from 1 in this order. The hold is
  // tested before each step, because a key press may end it.
  for (; steps > 0 && pad_.held != Direction::none; --steps) press_key(keys[static_cast<u8>(pad_.held) - 1]);
}

// The further the stick is pushed, the faster.
void ChooserScreen::scroll_by_stick() {
  const u64 now = SDL_GetTicks();
  const f32 pushed = std::abs(pad_.right_y) - stick_rest;
  if (pushed > 0 && now > pad_.last_tick) {
    // Counted from the edge of the rest zone and squared, for fine control near the middle: half
    // of the way gives a quarter of 1200, so 300 points a second. In 16 ms that is 4.8 points; 4
    // are scrolled and 0.8 is kept for the next call.
    const f32 share = pushed / (1 - stick_rest);
    pad_.scroll_rest +=
        std::copysign(static_cast<f32>(now - pad_.last_tick) / 1000 * stick_scroll_speed * share * share, pad_.right_y);
    const f32 points = std::trunc(pad_.scroll_rest);
    if (points != 0) {
      pad_.scroll_rest -= points;
      scroll(layout, ui, static_cast<i32>(points));
      dirty_ = true;
    }
  } else if (pushed <= 0) {
    pad_.scroll_rest = 0;
  }
  // Also at rest, so that a later push doesn't scroll for the idle time before it.
  pad_.last_tick = now;
}

}  // namespace zq::app
