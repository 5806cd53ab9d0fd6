/*
 * Turns a key event into one of the console's hotkeys and carries it out. hotkey_of only decides,
 * from the key, the game options and the view's flags; handle_console_hotkey dispatches the
 * result, applies the console's switches and answers true to claim the key. Without a match no key
 * is claimed.
 */
#include "app/match/console/console-keys.h"

#include <SDL3/SDL.h>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/captures.h"
#include "app/match/console/match-console.h"
#include "ui/console/hotkeys.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using namespace ui::console;

std::optional<Hotkey> hotkey_of(const Console& console, const SDL_KeyboardEvent& event) {
  const auto is = [&event](SDL_Keycode code, SDL_Scancode place) {
    // The character or the place on the keyboard is enough, so the key also works on a layout that
    // has another character there.
    return event.key == code || event.scancode == place;
  };
  const bool f10 = is(SDLK_F10, SDL_SCANCODE_F10);
  if (is(SDLK_GRAVE, SDL_SCANCODE_GRAVE)) return Hotkey::damage_bars;
  // Tested before the remapped F10 below, so that Ctrl+F10 films in either case.
  if (f10 && (event.mod & SDL_KMOD_CTRL)) return Hotkey::film;
  if (console.world->game_options & passphrase_given) {
    const bool remapped = console.key_remaps;
    if (remapped ? is(SDLK_INSERT, SDL_SCANCODE_INSERT) : event.key == SDLK_BACKSLASH) return Hotkey::repeat_line;
    if (is(SDLK_F11, SDL_SCANCODE_F11) || (remapped && f10)) return Hotkey::debug_keys;
  }
  if (console.view->match_flags & debug_keys_on) {
    if (event.key == SDLK_EQUALS) return Hotkey::fill_stores;
    if (event.key == SDLK_RIGHTBRACKET) return Hotkey::kill_hovered_unit;
    if (event.key == SDLK_I) return Hotkey::info_words;
    if (event.key == SDLK_M) return Hotkey::next_debug_grid;
  }
  return {};
}

}  // namespace

bool handle_console_hotkey(Runtime& runtime, const SDL_KeyboardEvent& key) {
  Console* console = match_console(runtime);
  const auto hotkey = console ? hotkey_of(*console, key) : std::nullopt;
  if (!hotkey) return false;
  hotkey_dispatch(*console, capture_host(runtime), *hotkey);
  apply_console_switches(runtime);
  if (hotkey == Hotkey::debug_keys && (key.key == SDLK_F11 || key.scancode == SDL_SCANCODE_F11)) {
    // Read after the dispatch, so the text tells the new state.
    runtime.state.status_text = console->view->match_flags & debug_keys_on ? "Debug keys on" : "Debug keys off";
  }
  return true;
}

}  // namespace zq::app
