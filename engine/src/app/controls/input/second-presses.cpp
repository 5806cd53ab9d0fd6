#include "app/controls/input/second-presses.h"

#include <SDL3/SDL.h>

#include <cmath>
#include <utility>

#include "app/controls/pad/pad-pointer.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/dialog-actions.h"
#include "base/measures.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::app {
namespace {

enum class PressDevice : u8 { mouse, keyboard, gamepad };

// The screen, or the panel that lies on it.
struct PressedPlace {
  Screen screen = Screen::none;
  std::size_t dialogs = 0;
  std::string dialog;  // the top one's file
  bool settings = false, notice = false;
  ui::frontend_multiplayer::MultiplayerScreen multiplayer = {};
  ui::frontend_multiplayer::SidePanel multiplayer_panel = {};
  bool multiplayer_message = false;
  bool operator==(const PressedPlace&) const = default;
};

}  // namespace

struct LastPress {
  PressedPlace place;
  PressDevice device = PressDevice::mouse;
  f32 x = 0, y = 0;  // of the mouse, on the window
  u64 done_ns = 0;   // with all that came of it
  bool ignored = false;
  bool moved_on = false;  // another key was pressed since, as those that go to the next button
};

namespace {

// The system counts clicks on and on: who never pauses is still heard once a second.
constexpr u64 pair_ns = 300 * ns_in_ms, clicks_ns = 1000 * ns_in_ms;
constexpr f32 clicks_radius = 32;

PressedPlace pressed_place(Runtime& runtime) {
  const auto* dialog = ui::frontend_dialogs::dialog_top();
  const auto& multiplayer = ui::frontend_multiplayer::multiplayer_host();
  return {.screen = runtime.state.screen,
          .dialogs = ui::frontend_dialogs::open_dialogs().size(),
          .dialog = dialog ? dialog->name : "",
          .settings = engine_settings_dialog(runtime) != nullptr,
          .notice = player_notice_shown(runtime.player_notices.get()),
          .multiplayer = multiplayer.screen,
          .multiplayer_panel = multiplayer.side,
          .multiplayer_message = !multiplayer.message.empty()};
}

bool of_mouse(const SDL_Event& event) {
  return event.type == SDL_EVENT_MOUSE_BUTTON_DOWN || event.type == SDL_EVENT_MOUSE_BUTTON_UP;
}

// Programs that play make events without a time, and mean each of them.
bool is_press(const SDL_Event& event) {
  if (event.common.timestamp == 0) return false;
  if (event.type != SDL_EVENT_KEY_DOWN && event.type != SDL_EVENT_KEY_UP) return of_mouse(event);
  const SDL_Keycode key = event.key.key;
  return !event.key.repeat && (key == SDLK_SPACE || key == SDLK_RETURN || key == SDLK_KP_ENTER);
}

PressDevice device_of(const SDL_Event& event) {
  const u32 which = of_mouse(event) ? event.button.which : event.key.which;
  if (which == pad_access::pad_input_id) return PressDevice::gamepad;
  return of_mouse(event) ? PressDevice::mouse : PressDevice::keyboard;
}

bool second_of_pair(Runtime& runtime, const LastPress& last, const SDL_Event& event) {
  const u64 since = touch_dispatch_access::now_ns(runtime) - last.done_ns;
  if (device_of(event) != last.device) return false;
  if (last.device != PressDevice::mouse) return since < pair_ns;
  // Who clicks on through the menus means it. On the map he would send somebody off.
  if (event.button.clicks > 1) return since < (runtime.state.screen == Screen::match ? clicks_ns : pair_ns);
  // The system counts a click anew that has waited until the next screen was there.
  const bool near = std::hypot(event.button.x - last.x, event.button.y - last.y) < clicks_radius;
  return near && since < pair_ns && runtime.state.screen != last.place.screen;
}

}  // namespace

bool press_counts(Runtime& runtime, bool second) {
  LastPress& last = runtime.last_press.make();
  const PressedPlace place = pressed_place(runtime);
  if (second && place != last.place) return false;
  last.place = place;
  return true;
}

bool ignores_press(Runtime& runtime, const SDL_Event& event) {
  LastPress& last = runtime.last_press.make();
  if (!is_press(event)) {
    if (event.type == SDL_EVENT_KEY_DOWN && !event.key.repeat && device_of(event) == last.device) last.moved_on = true;
    return false;
  }
  if (event.type == SDL_EVENT_MOUSE_BUTTON_UP || event.type == SDL_EVENT_KEY_UP) return last.ignored;
  const bool second = !std::exchange(last.moved_on, false) && second_of_pair(runtime, last, event);
  last.device = device_of(event);
  if (of_mouse(event)) last.x = event.button.x, last.y = event.button.y;
  return last.ignored = !press_counts(runtime, second);
}

void note_press_done(Runtime& runtime, const SDL_Event& event) {
  if (!is_press(event)) return;
  LastPress& last = runtime.last_press.make();
  if (!last.ignored) last.done_ns = touch_dispatch_access::now_ns(runtime);
}

void note_match_seen(Runtime& runtime) {
  const u64 now = runtime.last_press.make().done_ns = touch_dispatch_access::now_ns(runtime);
  if (runtime.touch && runtime.touch->beside_map) runtime.touch->beside_map->lifted_ns = now;
}

}  // namespace zq::app
