/*
 * Turns a choice in the application menu into an event of SDL's queue, so that the dialog is
 * opened where events are handled and not inside the menu's callback. Installing comes first, as
 * it registers the event's type.
 */
#include "app/screens/settings/menu-item.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <optional>

#include "app/core/runtime/runtime.h"
#include "app/screens/settings/menu-host.h"

namespace zq::app {
namespace {

// The menu belongs to the process, and outlives a program that starts anew.
struct SettingsItem {
  ApplicationMenu menu;
  Uint32 event_type = 0;        // 0: none
  std::optional<bool> enabled;  // as the menu was last told
} item;

void post_engine_settings_request() {
  SDL_Event event{};
  event.type = item.event_type;
  if (!SDL_PushEvent(&event)) std::fprintf(stderr, "Settings could not be opened: %s\n", SDL_GetError());
}

}  // namespace

void install_engine_settings_menu_item(const ApplicationMenu& menu) {
  // Registered once and kept when the item is installed again. If SDL has no type left it stays 0,
  // and the item gets no callback.
  if (!item.event_type) item.event_type = SDL_RegisterEvents(1);
  item.menu = menu;
  // Forgets what the menu was told, so the next sync tells it again.
  item.enabled.reset();
  if (menu.supported()) menu.install(item.event_type ? post_engine_settings_request : nullptr);
}

void sync_engine_settings_menu_item(const Runtime& runtime) {
  const bool enabled = screen_offers_engine_settings(runtime.state);
  // An empty value equals neither answer, so the first call after installing always goes through;
  // later ones only on a change.
  if (item.enabled == enabled) return;
  item.enabled = enabled;
  item.menu.enable(enabled);
}

bool is_engine_settings_menu_event(const SDL_Event& event) { return item.event_type && event.type == item.event_type; }

}  // namespace zq::app
