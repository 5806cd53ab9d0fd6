/*
 * Drives the program without a person at it. Menu clicks are played on the frontend's own state,
 * by moving its pointer and activating the gadget beneath, while pointer, key, wheel and text
 * input is built as SDL events, most of which go straight through dispatch_event. Points are given
 * in the frame and mapped to window coordinates when there is a renderer, since that is what SDL's
 * mouse events carry. Dispatch is synchronous, so the effect of an event's handler can be looked
 * at once the call returns. Failures are thrown, except in goes_on_after, where ending the run is
 * the answer asked for.
 */
#include "checks/synthetic-clicks.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <stdexcept>
#include <string>

#include "app/controls/input/dispatch.h"
#include "app/controls/input/frontend-activation.h"
#include "app/controls/input/frontend-pointer.h"
#include "app/core/runtime/runtime.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/pointer/pointer.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/event-conversion.h"

namespace zq::app {
namespace {

using ui::gui_layout::Gadget;

constexpr i32 canvas_width = 640, canvas_height = 480;

}  // namespace

void exercise_click(Runtime& runtime, std::string_view name) {
  FrontendView& view = frontend_view(runtime);
  const auto& layout = view.resources.layout;
  // The first gadget of that name wins, so a later one with the same name cannot be reached from
  // here.
  const auto found = std::ranges::find(layout, name, [](const Gadget& gadget) { return gadget.common.name; });
  if (found == layout.end()) throw std::runtime_error("navigation check lacks button: " + std::string{name});

  const auto& button = found->common;
  const auto& panel = layout.front().common;
  // On map selection the panel stands in the middle of the 640 by 480 canvas; elsewhere positions
  // count from its corner. A panel 500 wide and 300 high starts at 70, 90, so a button at xpos 20
  // with width 80 is clicked at x = 70 + 20 + 40 = 130.
  const bool centred = runtime.state.screen == Screen::map_selection;
  const i32 left = centred ? (canvas_width - panel.width) / 2 : 0,
            top = centred ? (canvas_height - panel.height) / 2 : 0;
  const f32 x = static_cast<f32>(left + button.xpos) + static_cast<f32>(button.width) * 0.5f;
  const f32 y = static_cast<f32>(top + button.ypos) + static_cast<f32>(button.height) * 0.5f;

  update_pointer(runtime, x, y);
  // The press: the gadget that the pointer really hits is selected, not the one that was found by
  // name. One that cannot be pressed leaves nothing selected, which makes the comparison below
  // throw.
  view.selected_gadget = view.hovered_gadget && frontend_gadget_pressable(runtime, *view.hovered_gadget)
                             ? static_cast<i32>(*view.hovered_gadget)
                             : FrontendView::none;
  // The screen is drawn again between press and release, as it would be for a held button, and the
  // hover is then taken afresh. If the redraw puts something else under the point, the click is
  // refused instead of activating it.
  rebuild_surface(runtime);
  update_pointer(runtime, x, y);
  if (!view.hovered_gadget || view.selected_gadget != static_cast<i32>(*view.hovered_gadget)) {
    throw std::runtime_error("navigation click did not retain selection: " + std::string{name});
  }
  activate(runtime);
  // The selection is an index into a layout, and the action may have loaded another one, where the
  // same index would mean a different gadget.
  view.selected_gadget = FrontendView::none;
}

// The match goes first, if there is one, then what the end screen holds. Only then is the skirmish
// set up and its state entered, so that the surface is rebuilt from the new state.
void return_to_skirmish_menu(Runtime& runtime) {
  if (runtime.match) leave_match(runtime);
  release_endgame(runtime);
  run_frontend_step(runtime, ui::frontend_state::Step::set_up_skirmish);
  frontend_session(runtime).state.state = ui::frontend_state::at::skirmish;
  rebuild_surface(runtime);
}

namespace {

void dispatch_check_event(Runtime& runtime, SDL_Event& event, const char* what) {
  bool running = true;
  dispatch_event(runtime, event, running);
  if (!running) throw std::runtime_error(std::string{what} + " ended the run");
}

void send_check_key(Runtime& runtime, u32 key, bool down) {
  SDL_Event event = check_key_event(runtime, key, down);
  dispatch_check_event(runtime, event, "a key");
}

}  // namespace

void send_check_pointer(Runtime& runtime, u32 type, MapPoint at, u8 button, u8 clicks) {
  f32 x = static_cast<f32>(at.x), y = static_cast<f32>(at.y);
  // Without a renderer there is no mapping, and the point is passed on as it is.
  if (runtime.sdl.renderer && !frame_to_window(runtime.sdl.renderer, x, y, &x, &y)) {
    throw std::runtime_error(std::string{"SDL_RenderCoordinatesToWindow: "} + SDL_GetError());
  }
  // Id 0 is SDL's value for no window, which lets the events be built in a run without one.
  const SDL_WindowID window = runtime.sdl.window ? SDL_GetWindowID(runtime.sdl.window) : 0;
  SDL_Event event{};
  event.type = type;
  if (type == SDL_EVENT_MOUSE_MOTION) {
    event.motion.windowID = window;
    // Motion carries a mask of the buttons held, not a button number: the right button, number 3,
    // becomes bit 4. Button 0 means that none is held.
    event.motion.state = button ? SDL_BUTTON_MASK(button) : 0;
    event.motion.x = x;
    event.motion.y = y;
  } else {
    event.button.windowID = window;
    event.button.x = x;
    event.button.y = y;
    event.button.button = button;
    event.button.clicks = clicks;
    event.button.down = type == SDL_EVENT_MOUSE_BUTTON_DOWN;
  }
  dispatch_check_event(runtime, event, "a pointer event");
}

void click_check_point(Runtime& runtime, MapPoint at, u8 button) {
  // The motion comes before the press so that whatever follows the pointer has already seen the
  // point when the button goes down.
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, at);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, at, button);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, at, button);
}

void drag_check_pointer(Runtime& runtime, MapPoint from, MapPoint to) {
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, from);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, from, SDL_BUTTON_LEFT);
  // The left button is named in the motion too, or the move would read as one with nothing held.
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, to, SDL_BUTTON_LEFT);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, to, SDL_BUTTON_LEFT);
}

SDL_Event check_wheel_event(const Runtime& runtime, f32 x, f32 y, f32 notches, bool flipped) {
  // The coordinates are both input and result, so x and y hold window coordinates from here on.
  if (runtime.sdl.renderer && !frame_to_window(runtime.sdl.renderer, x, y, &x, &y))
    throw std::runtime_error(std::string{"cannot map a wheel event into the window: "} + SDL_GetError());
  SDL_Event event{};
  event.type = SDL_EVENT_MOUSE_WHEEL;
  event.wheel.windowID = runtime.sdl.window ? SDL_GetWindowID(runtime.sdl.window) : 0;
  // The notches are stored with the sign given. A flipped wheel is marked by its direction alone,
  // so a caller who wants the values of a real flipped wheel has to turn the sign itself.
  event.wheel.y = notches;
  event.wheel.direction = flipped ? SDL_MOUSEWHEEL_FLIPPED : SDL_MOUSEWHEEL_NORMAL;
  event.wheel.mouse_x = x;
  event.wheel.mouse_y = y;
  return event;
}

bool goes_on_after(Runtime& runtime, SDL_Event event) {
  bool running = true;
  dispatch_event(runtime, event, running);
  // The run can end in two ways, by the flag that dispatch clears or by a quit request left in the
  // state. Both count here, whereas dispatch_check_event looks at the flag alone.
  return running && !runtime.state.quit_requested;
}

bool goes_on_after(Runtime& runtime, u32 type) {
  SDL_Event event{};
  event.type = type;
  event.window.windowID = runtime.sdl.window ? SDL_GetWindowID(runtime.sdl.window) : 0;
  return goes_on_after(runtime, event);
}

SDL_Event check_key_event(const Runtime& runtime, u32 key, bool down, u16 modifiers) {
  SDL_Event event{};
  event.type = down ? SDL_EVENT_KEY_DOWN : SDL_EVENT_KEY_UP;
  event.key.windowID = runtime.sdl.window ? SDL_GetWindowID(runtime.sdl.window) : 0;
  event.key.key = key;
  // The keypad's Enter is given its scancode outright; other keys are looked up in the current
  // layout. The null argument drops the modifiers that the layout would need for the key, so the
  // caller has to pass those in modifiers.
  event.key.scancode = key == SDLK_KP_ENTER ? SDL_SCANCODE_KP_ENTER : SDL_GetScancodeFromKey(key, nullptr);
  event.key.mod = modifiers;
  event.key.down = down;
  return event;
}

// Sends the press alone, so the key counts as down for the program until release_check_key.
// tap_check_key does both.
void press_check_key(Runtime& runtime, u32 key) { send_check_key(runtime, key, true); }
void release_check_key(Runtime& runtime, u32 key) { send_check_key(runtime, key, false); }
void tap_check_key(Runtime& runtime, u32 key) {
  press_check_key(runtime, key);
  release_check_key(runtime, key);
}

void type_check_text(Runtime& runtime, const char* text) {
  SDL_Event event{};
  event.type = SDL_EVENT_TEXT_INPUT;
  // The event holds the pointer and not a copy, so the text has to outlive the dispatch.
  event.text.text = text;
  dispatch_check_event(runtime, event, "a text");
}

}  // namespace zq::app
