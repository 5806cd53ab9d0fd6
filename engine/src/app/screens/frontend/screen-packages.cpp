/*
 * Hands each event, tick and draw call to the open screen and to the overlays that belong to it.
 * Input asks the overlays from the last registered to the first and then the screen, while drawing
 * runs the other way, so whatever is painted on top is asked first. Callbacks leave their wishes
 * as flags in the run state, and the tick carries these out after its callbacks have returned. An
 * overlay is copied out of the registry before it is called, because the call may change the list.
 */
#include "app/screens/frontend/screen-packages.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <string>

#include "app/core/runtime/runtime.h"
#include "app/core/window/quitting.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/match-entry.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/runtime-services.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/event-conversion.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/notices/start-notices.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::app {
namespace {

// An overlay registered for Screen::none belongs to whatever screen is open.
bool belongs(const OverlayDesc& overlay, Screen screen) {
  return overlay.screen == screen || overlay.screen == Screen::none;
}

// The wheel is among them because its event also carries a pointer position that has to be
// converted to the frame.
bool pointer_event(const SDL_Event& event) {
  return event.type == SDL_EVENT_MOUSE_MOTION || event.type == SDL_EVENT_MOUSE_BUTTON_DOWN ||
         event.type == SDL_EVENT_MOUSE_BUTTON_UP || event.type == SDL_EVENT_MOUSE_WHEEL;
}

// A key that is still held from what was pressed before is no answer to a question, and presses no button of a panel.
bool answers_unasked(const SDL_Event& event) {
  namespace dialogs = ui::frontend_dialogs;
  // A question swallows each repeated key, a panel only Return, keypad Enter and Space, so a held
  // arrow key still moves about in a panel. With no dialog open nothing is swallowed.
  const dialogs::Dialog* dialog = dialogs::dialog_top();
  if (event.type != SDL_EVENT_KEY_DOWN || !event.key.repeat || !dialog) return false;
  const SDL_Keycode key = event.key.key;
  const bool presses = key == SDLK_RETURN || key == SDLK_KP_ENTER || key == SDLK_SPACE;
  return dialog->kind == dialogs::DialogKind::question || (dialog->kind == dialogs::DialogKind::panel && presses);
}

// Answers false for kinds of event that screens do not hear of. Keys bring their own modifiers and
// return at once; text returns without any.
bool read_input(Runtime& runtime, const SDL_Event& event, ScreenInput& input) {
  switch (event.type) {
    case SDL_EVENT_KEY_DOWN:
    case SDL_EVENT_KEY_UP:
      input.kind = event.type == SDL_EVENT_KEY_DOWN ? ScreenInputKind::key_down : ScreenInputKind::key_up;
      input.key = static_cast<i32>(event.key.key);
      input.modifiers = static_cast<u16>(event.key.mod);
      return true;
    case SDL_EVENT_TEXT_INPUT:
      input.kind = ScreenInputKind::text;
      input.text = event.text.text;
      return true;
    case SDL_EVENT_MOUSE_MOTION:
      input.kind = ScreenInputKind::motion;
      input.x = event.motion.x;
      input.y = event.motion.y;
      break;
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
      input.kind =
          event.type == SDL_EVENT_MOUSE_BUTTON_DOWN ? ScreenInputKind::button_down : ScreenInputKind::button_up;
      input.button = event.button.button;
      input.clicks = event.button.clicks;
      input.x = event.button.x;
      input.y = event.button.y;
      break;
    case SDL_EVENT_MOUSE_WHEEL:
      input.kind = ScreenInputKind::wheel;
      input.x = event.wheel.mouse_x;
      input.y = event.wheel.mouse_y;
      input.wheel = event.wheel.y;
      break;
    default:
      return false;
  }
  // Reached by pointer events alone: SDL's mouse events carry no modifier keys, so they are asked
  // for separately.
  input.modifiers = input_modifiers(runtime);
  return true;
}

// The flag falls before the load, so a request made while loading is kept for the next call
// instead of being wiped.
void load_requested_screen(Runtime& runtime) {
  if (!runtime.state.screen_requested) return;
  runtime.state.screen_requested = false;
  load(runtime, runtime.state.requested_screen);
}

}  // namespace

// The context points into the runtime and must not outlive it. Its match is null while none runs,
// and its screen is the one open at the time of this call.
ScreenContext screen_context(Runtime& runtime, const ScreenInput* input) {
  ScreenContext context;
  context.runtime = &runtime;
  context.services = &runtime_services;
  context.assets = &runtime.assets;
  context.frame = &frontend_view(runtime).frame;
  context.match = runtime.match ? runtime.match->state.world.get() : nullptr;
  context.input = input;
  context.screen = runtime.state.screen;
  return context;
}

bool dispatch_screen_input(Runtime& runtime, const SDL_Event& event) {
  const ScreenRegistry& registry = runtime.screens;
  const Screen screen = runtime.state.screen;
  const ScreenDesc* description = screen_find(registry, screen);
  const auto listens = [&](const OverlayDesc& overlay) { return overlay.input && belongs(overlay, screen); };
  // When neither the screen nor one of its overlays has an input handler, the event goes back to
  // the caller before anything is converted or swallowed.
  if (!(description && description->input) &&
      std::none_of(registry.overlays.begin(), registry.overlays.begin() + registry.overlay_count, listens)) {
    return false;
  }

  // Counts as taken, so the caller does not use the held key for something else.
  if (answers_unasked(event)) return true;
  // Conversion works on a copy, so the caller's event keeps its window coordinates. Without a
  // renderer the coordinates are used as they came; a pointer event that cannot be converted is
  // not taken.
  SDL_Event converted = event;
  if (pointer_event(event) && runtime.sdl.renderer && !convert_event_to_frame(runtime, converted)) return false;
  ScreenInput input;
  if (!read_input(runtime, converted, input)) return false;

  if (pointer_event(event) && input.kind != ScreenInputKind::wheel) {  // first: another screen may count otherwise
    runtime.state.pointer_x = input.x;
    runtime.state.pointer_y = input.y;
  }
  const ScreenContext context = screen_context(runtime, &input);
  bool taken = false;
  // The index is lowered in the test, so three overlays are visited as 2, 1, 0 and an empty list
  // ends at once without the unsigned counter wrapping. The first handler to answer non-zero ends
  // the search.
  for (u32 i = registry.overlay_count; i-- > 0 && !taken;) {
    const OverlayDesc overlay = registry.overlays[i];
    if (listens(overlay)) taken = overlay.input(context, overlay.user) != 0;
  }
  // This is the screen that was open when the event came, even if an overlay has changed the state
  // meanwhile.
  if (!taken && description && description->input) taken = description->input(context, description->user) != 0;
  return taken;
}

void tick_screen_packages(Runtime& runtime) {
  const ScreenRegistry& registry = runtime.screens;
  const ScreenContext context = screen_context(runtime);
  for (u32 i = 0; i < registry.overlay_count; ++i) {  // a tick may register another
    const OverlayDesc overlay = registry.overlays[i];
    if (overlay.tick && belongs(overlay, runtime.state.screen)) overlay.tick(context, overlay.user);
  }
  // Looked up after the overlays have ticked, so if one of them changed the screen, the new one
  // ticks.
  const ScreenDesc* screen = screen_find(registry, runtime.state.screen);
  if (screen && screen->tick) screen->tick(context, screen->user);
  // These two come before the requests are applied, so a request that they leave is carried out in
  // the same pass.
  run_pending_ending(runtime);
  run_pending_notice_return(runtime);
  apply_screen_request(runtime);
}

void draw_screen_packages(Runtime& runtime) {
  const ScreenRegistry& registry = runtime.screens;
  const ScreenContext context = screen_context(runtime);
  const ScreenDesc* screen = screen_find(registry, runtime.state.screen);
  if (screen && screen->draw) screen->draw(context, screen->user);
  for (u32 i = 0; i < registry.overlay_count; ++i) {
    const OverlayDesc overlay = registry.overlays[i];
    if (overlay.draw && belongs(overlay, runtime.state.screen)) overlay.draw(context, overlay.user);
  }
}

// Quitting goes before everything else, and a screen asked for at the same time is then not
// loaded. A run of the states may itself ask for a screen, hence the second load at the end.
void apply_screen_request(Runtime& runtime) {
  RunState& state = runtime.state;
  if (state.quit_requested) return finish_quit_request(runtime);
  load_requested_screen(runtime);
  if (!state.frontend_run_requested) return;
  state.frontend_run_requested = false;
  // During a match the wish for a run is dropped, not put off, as its flag is already down.
  if (state.screen == Screen::match) return;
  run_frontend_states(runtime);
  load_requested_screen(runtime);
}

void finish_quit_request(Runtime& runtime) {
  RunState& state = runtime.state;
  if (!state.quit_requested) return;
  // Lowered before the match is left, so a nested call finds nothing more to do.
  state.quit_requested = false;
  if (runtime.match) leave_match(runtime);
  // The exchange empties the stored message, so a later quit cannot show it again.
  const std::string message = std::exchange(state.quit_message, {});
  quit_application(state, runtime.sdl.window, message);
}

// A filled overlays_aside is itself the sign that the extensions' overlays are away, so asking
// twice for the same thing changes nothing.
void set_extension_overlays_aside(Runtime& runtime, bool aside) {
  ScreenRegistry& registry = runtime.screens;
  if (aside == !registry.overlays_aside.empty()) return;
  const auto begin = registry.overlays.begin();
  if (!aside) {
    std::copy(registry.overlays_aside.begin(), registry.overlays_aside.end(), begin);
    registry.overlay_count = static_cast<u32>(registry.overlays_aside.size());
    registry.overlays_aside.clear();
    runtime.state.main_menu_overlay = registry.main_menu_overlay_aside;
    return;
  }
  const auto& extensions = registry.extension_overlays;
  // The whole list is saved, not just the extensions' part, so that the way back restores the
  // order in which layers draw and hear input.
  registry.overlays_aside.assign(begin, begin + registry.overlay_count);
  registry.main_menu_overlay_aside = runtime.state.main_menu_overlay;
  const auto end = std::remove_if(begin, begin + registry.overlay_count, [&](const OverlayDesc& overlay) {
    return std::find(extensions.begin(), extensions.end(), overlay) != extensions.end();
  });
  // The overlays that stay keep their order. With five registered and two of them from extensions,
  // the count becomes 3 and the slots behind it no longer matter.
  registry.overlay_count = static_cast<u32>(end - begin);
  runtime.state.main_menu_overlay = false;
}

}  // namespace zq::app
