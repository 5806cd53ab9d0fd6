// The player's input on the chooser screen: keys, mouse, fingers and gamepads.
#include <algorithm>
#include <cmath>
#include <utility>

#include "app/files/game-folder/chooser/chooser-state.h"
#include "base/enum-rows.h"

namespace zq::app {
namespace {

using ui::folder_chooser::Key;
using ui::folder_chooser::Target;
using ui::folder_chooser::TargetKind;

// The gap between the two limits stops a stick that trembles near one of them from stepping again
// and again: at 0.4 a direction already taken is kept, but no new one begins.
constexpr f32 stick_push = 0.5f, stick_let_go = 0.3f, stick_scroll_speed = 1200;  // points a second

// The range of Sint16 is uneven: -32768 / 32767 lies just below -1, and the clamp brings it back.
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
    // With no direction held the answer is false, so take_left_stick goes on to look for a new
    // push.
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

void ChooserScreen::handle_event(const SDL_Event& event) {
  // The pointer gets every event first. Only what it doesn't turn into input goes on to the keys,
  // pads and window.
  if (const auto input = pointer_.take(event, window_.viewport())) return take_pointer(*input);
  switch (event.type) {
    case SDL_EVENT_QUIT:
    case SDL_EVENT_WINDOW_CLOSE_REQUESTED:
      return finish({});
    case SDL_EVENT_KEY_DOWN:
      return take_key(event.key);
    case SDL_EVENT_GAMEPAD_AXIS_MOTION:
    case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
    case SDL_EVENT_GAMEPAD_BUTTON_UP:
    case SDL_EVENT_GAMEPAD_ADDED:
    case SDL_EVENT_GAMEPAD_REMOVED:
      return take_pad_event(event);
    default:
      // Combined with the old value, so that a window event without effect doesn't cancel a redraw
      // that is already due.
      dirty_ |= window_.take_window_event(event.type);
  }
}

// SDL repeats key-down events while a key is held, so keys need no repeat of their own as the pads
// do.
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
      // Acts without going through press_key, and does nothing unless folders are being browsed.
      if (model.browsing) act({TargetKind::parent, 0});
  }
}

// Keyboard, pad buttons and held directions all come through here. The layout has to be up to date
// first, because the target is worked out from it.
void ChooserScreen::press_key(Key key) {
  lay_out_if_due();
  const Target target = ui::folder_chooser::press_key(layout, ui, key);
  change();
  act(target);
}

void ChooserScreen::take_pointer(const PointerInput& input) {
  // A mouse that moves with no button down changes nothing, so it doesn't cause a redraw either.
  if (input.kind == PointerInput::Kind::move && !press_) return;
  switch (input.kind) {
    case PointerInput::Kind::down:
      lay_out_if_due();
      press_.emplace(input);
      press_down(layout, ui, input.point());
      break;
    case PointerInput::Kind::move:
      scroll(layout, ui, press_->move_to(input.y, layout.sheet));
      // Until the press has become a drag it may still be a click, so the pressed item keeps its
      // mark.
      if (!press_->dragging()) return;
      ui.pressed = -1;
      break;
    case PointerInput::Kind::up:
      // Letting go after a drag must not activate what happens to be under the pointer.
      if (!press_->dragging()) act(press_up(layout, ui, input.point()));
      [[fallthrough]];
    case PointerInput::Kind::cancelled:
      press_.reset();
      ui.pressed = -1;
      break;
    case PointerInput::Kind::wheel:
      // The sign is turned round, so positive notches scroll by a negative distance. Rounding lets
      // fractions of a notch from fine wheels count.
      scroll(layout, ui, static_cast<i32>(std::lround(-input.notches * wheel_notch_points)));
  }
  dirty_ = true;
}

void ChooserScreen::open_pad(SDL_JoystickID id) {
  // SDL counts how often a pad is opened. Skipping one that is already open keeps a single entry
  // in the list and one close for it.
  if (SDL_GetGamepadFromID(id)) return;
  if (SDL_Gamepad* pad = SDL_OpenGamepad(id)) pad_.pads.push_back(pad);
}

void ChooserScreen::close_pad(SDL_JoystickID id) {
  const auto pad = std::find_if(pad_.pads.begin(), pad_.pads.end(),
                                [id](SDL_Gamepad* open) { return SDL_GetGamepadID(open) == id; });
  if (pad == pad_.pads.end()) return;
  SDL_CloseGamepad(*pad);
  pad_.pads.erase(pad);
  // The removed pad can't send the release that would end a hold. The hold is shared by all pads,
  // so one that comes from another pad ends here too.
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
      // Only the button of the held direction ends the hold. The test against none matters because
      // pad_direction gives none for all other buttons, which would match an empty hold.
      if (!pad_.held_by_stick && pad_.held != Direction::none && pad_direction(event.gbutton.button) == pad_.held) {
        release_hold();
      }
      return;
    default:
      break;
  }
  // Of the events that handle_event passes on, only axis motion gets this far.
  const f32 value = axis_value(event.gaxis.value);
  if (event.gaxis.axis == SDL_GAMEPAD_AXIS_RIGHTY) {
    pad_.right_y = value;
    // Restarts the clock, so that scroll_by_stick doesn't apply the new value to time before this
    // motion.
    pad_.last_tick = SDL_GetTicks();
  } else if (event.gaxis.axis == SDL_GAMEPAD_AXIS_LEFTX || event.gaxis.axis == SDL_GAMEPAD_AXIS_LEFTY) {
    (event.gaxis.axis == SDL_GAMEPAD_AXIS_LEFTX ? pad_.left_x : pad_.left_y) = value;
    // An event carries one axis. The other keeps its last value, so the direction is always judged
    // from both.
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
      // Only directions repeat while they are held; the buttons above act once for each press.
      if (const Direction direction = pad_direction(button); direction != Direction::none) hold(direction, false);
  }
}

void ChooserScreen::take_left_stick() {
  const f32 x = pad_.left_x, y = pad_.left_y;
  // The direction taken first wins while it lasts: after a push to the right, x = 0.35 and y = 0.9
  // is still right, and down takes over only when x falls below 0.3.
  if (still_pushed(pad_.stick, x, y)) return;
  if (std::max(std::abs(x), std::abs(y)) < stick_push) {
    // If the direction pad has taken over the hold in the meantime, the stick's return to rest
    // leaves it alone.
    if (std::exchange(pad_.stick, Direction::none) != Direction::none && pad_.held_by_stick) release_hold();
    return;
  }
  const Direction vertical = y < 0 ? Direction::up : Direction::down;
  // The longer axis decides, and a tie goes to the vertical one: x = 0.6 and y = -0.6 gives up.
  const Direction direction = std::abs(y) >= std::abs(x) ? vertical : x < 0 ? Direction::left : Direction::right;
  if (std::exchange(pad_.stick, direction) != direction) hold(direction, true);
}

// A new hold replaces the one before, whichever control it came from. The repeat timer is told the
// time of the press and answers how many steps are due at once.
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
  // The row for none keeps the table in the order of the enum. Its key is never sent, because the
  // loop below ends at none.
  constexpr base::EnumRow<Direction, Key> keys[] = {{Direction::none, Key{}},
                                                    {Direction::up, Key::up},
                                                    {Direction::down, Key::down},
                                                    {Direction::left, Key::left},
                                                    {Direction::right, Key::right}};
  static_assert(base::rows_in_order(keys));
  // The hold is looked at again before each step, so if a key press leads to its release, the
  // remaining steps are dropped.
  for (; steps > 0 && pad_.held != Direction::none; --steps) press_key(base::said_of(keys, pad_.held));
}

// The further the stick is pushed, the faster.
void ChooserScreen::scroll_by_stick() {
  const u64 now = SDL_GetTicks();
  const f32 pushed = std::abs(pad_.right_y) - stick_rest;
  // Ticks are unsigned, so a difference is taken only when time has moved on.
  if (pushed > 0 && now > pad_.last_tick) {
    // The share runs from 0 at the edge of the rest zone to 1 at full push, and is squared for
    // fine control: a share of 0.5 gives 300 points a second, a full push 1200.
    const f32 share = pushed / (1 - stick_rest);
    pad_.scroll_rest +=
        std::copysign(static_cast<f32>(now - pad_.last_tick) / 1000 * stick_scroll_speed * share * share, pad_.right_y);
    // scroll takes whole points, so the fraction is carried over: 16 ms at full push make 19.2
    // points, of which 19 are scrolled and 0.2 waits. Truncating towards zero treats both
    // directions alike.
    const f32 points = std::trunc(pad_.scroll_rest);
    if (points != 0) {
      pad_.scroll_rest -= points;
      scroll(layout, ui, static_cast<i32>(points));
      dirty_ = true;
    }
  } else if (pushed <= 0) {
    // Back at rest the carried fraction is dropped, so the next push doesn't start with a
    // remainder of the last.
    pad_.scroll_rest = 0;
  }
  // Also set while the stick rests, otherwise the first step of a push would cover the whole pause
  // before it.
  pad_.last_tick = now;
}

}  // namespace zq::app
