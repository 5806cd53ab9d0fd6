/*
 * Handles the keys that a mod's rules add to a match and says chat lines in the player's name. A
 * key event meets the screenshot key first, on whatever screen, then the build tools, then F11 for
 * the chat macro, and the first to take it stops the rest. The macro is split into lines, and each
 * is posted as chat, run as a console line if it starts with a plus, and read for the speed lock.
 */
#include "app/match/view/view-rules.h"

#include <SDL3/SDL.h>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/named-screenshots.h"
#include "app/match/console/match-console.h"
#include "app/match/hud/match-messages.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/view-settings.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "ui/controls/keyboard-profile.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// Control may come up before the key that it was pressed with.
bool is_screenshot_key(const SDL_KeyboardEvent& key, bool pressed) {
  const bool f9 = key.key == SDLK_F9 || key.scancode == SDL_SCANCODE_F9;
  return key.key == SDLK_PRINTSCREEN || key.scancode == SDL_SCANCODE_PRINTSCREEN ||
         (f9 && ((key.mod & SDL_KMOD_CTRL) || (pressed && !key.down)));
}

void run_chat_macro(Runtime& runtime) {
  for (const std::string& line : chat_macro_lines(view_settings(runtime).chat_macro)) {
    give_view_command(runtime, line, false);
  }
}

}  // namespace

bool handle_view_rule_key(Runtime& runtime, const SDL_Event& arrived) {
  SDL_Event event = arrived;
  const bool for_battlefield = keys_remapped(runtime);
  const kry::controls::EventScope remapped{event, for_battlefield};
  const bool key = event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP;
  // Remembers a press that was taken, so that its release is known even with Control already up.
  // The picture is captured on that release.
  bool& screenshot_key = runtime.state.screenshot_key_pressed;
  if (key && ui_rules(runtime).display_modes.on && is_screenshot_key(event.key, screenshot_key)) {
    screenshot_key = event.key.down;
    if (!event.key.down) capture_named_screenshot(runtime);
    return true;
  }
  // The wheel gets past this point only for the build tool; all that follows it needs a key.
  if ((!key && event.type != SDL_EVENT_MOUSE_WHEEL) || runtime.state.screen != Screen::match || !runtime.match) {
    return false;
  }
  const auto& rules = ui_rules(runtime);
  // What is written or pressed in a menu turns no building, but a key that comes up there ends its line all the same.
  const bool for_tool = for_battlefield || event.type == SDL_EVENT_KEY_UP;
  if (for_tool && (rules.build_preview.on || rules.build_tools.on) && handle_build_tool_key(runtime, event))
    return true;
  if (!key || !rules.options_dialog.on) return false;
  if (event.key.key != SDLK_F11 && event.key.scancode != SDL_SCANCODE_F11) return false;
  // Holding F11 runs the macro once, though its repeats and its release are taken too.
  if (event.type == SDL_EVENT_KEY_DOWN && !event.key.repeat) run_chat_macro(runtime);
  return true;
}

std::vector<std::string> chat_macro_lines(std::string_view text) {
  std::vector<std::string> lines;
  while (!text.empty()) {
    // With no break left, the line runs to the end of the text. "a\r\nb" gives "a", then an empty
    // piece between the two breaks, which is skipped, then "b".
    const std::size_t end = std::min(text.find_first_of("\r\n"), text.size());
    if (end != 0) lines.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return lines;
}

void give_view_command(Runtime& runtime, const std::string& text, bool relay) {
  if (!runtime.match || text.empty()) return;
  constexpr u8 to_nobody = 4;
  World& world = runtime.match->world;
  const u8 recipients = runtime.view->chat_mode;
  // The changed mode must last for this one post only. The player's own recipients are put back
  // below and are what the console line gets.
  if (!relay) runtime.view->chat_mode = to_nobody;
  sim::messages::post_chat(*runtime.view, world.players[world.local_player], text.c_str(), sim::messages::aside,
                           nullptr, message_hooks(runtime));
  runtime.view->chat_mode = recipients;
  if (text.starts_with('+')) run_console_line(runtime, text, recipients);  // its answers stand below it
  read_speed_lock_line(runtime, text.c_str());
}

}  // namespace zq::app
