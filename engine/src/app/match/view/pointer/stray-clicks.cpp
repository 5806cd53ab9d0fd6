/*
 * Decides for each mouse press and release whether it belongs to the screen that is now shown. A
 * press is compared with the screen of the press before it, and the result is kept in the strays
 * of the pointer state. A dropped press leaves its button there, so that its release is dropped
 * too. Clicks that pass are renumbered, so that a row begins with the first one made here.
 */
#include "app/match/view/pointer/stray-clicks.h"

#include <SDL3/SDL.h>

#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/settings/dialog-actions.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::app {
namespace {

// With elsewhere at 2, the third click of a row becomes its first. A count that is not higher
// stays as it is, so the result never falls to zero.
void count_from_here(const StrayClicks& state, SDL_MouseButtonEvent& button) {
  if (button.clicks > state.elsewhere) button.clicks = static_cast<u8>(button.clicks - state.elsewhere);
}

bool take_release(StrayClicks& state, SDL_MouseButtonEvent& button) {
  if (state.dropped_button == button.button) {
    state.dropped_button = 0;
    return true;
  }
  count_from_here(state, button);
  return false;
}

}  // namespace

SeenScreen open_screen(Runtime& runtime) {
  const auto& dialogs = ui::frontend_dialogs::open_dialogs();
  const std::size_t others = std::size_t{unit_info_open(runtime)} + (engine_settings_dialog(runtime) != nullptr);
  return {runtime.state.screen, dialogs.size() + others, dialogs.empty() ? std::string{} : dialogs.back().name};
}

bool take_stray_click(Runtime& runtime, SDL_Event& event) {
  if (event.type != SDL_EVENT_MOUSE_BUTTON_DOWN && event.type != SDL_EVENT_MOUSE_BUTTON_UP) return false;
  StrayClicks& state = pointer_state(runtime).strays;
  SDL_MouseButtonEvent& button = event.button;
  if (event.type == SDL_EVENT_MOUSE_BUTTON_UP) return take_release(state, button);

  SeenScreen here = open_screen(runtime);
  const bool unseen = state.waiting > 0;
  if (unseen) --state.waiting;
  // A first click is stray only if it was already waiting, since a new row owes nothing to the
  // screen before.
  const bool stray = unseen || (button.clicks > 1 && state.pressed_on && *state.pressed_on != here);
  state.pressed_on = std::move(here);
  state.dropped_button = stray ? button.button : u8{0};
  // A kept later click leaves the offset alone, so the rest of its row is shifted by the same
  // amount.
  if (stray || button.clicks < 2) state.elsewhere = stray ? button.clicks : u8{0};
  if (!stray) count_from_here(state, button);
  return stray;
}

// While a screen was loading, the system counted no double clicks.
void ignore_waiting_clicks(PointerState& pointer) {
  // Pumping comes first, or presses that the system still holds would be missed. The peek only
  // counts them and leaves them in the queue.
  SDL_PumpEvents();
  pointer.strays.waiting =
      SDL_PeepEvents(nullptr, 0, SDL_PEEKEVENT, SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_DOWN);
}

// A blank screen, unlike an empty optional, differs from the one shown, so the next press is
// dropped if it continues a row.
void forget_clicks(Runtime& runtime) { pointer_state(runtime).strays.pressed_on = SeenScreen{}; }

}  // namespace zq::app
