/*
 * Keeps the panels of a match's menu as one run in the stack of dialogs, from menus.first up to
 * but not including menus.end. Holding the match notes where that run starts and drops pending
 * commands and presses; opening a panel moves the end up, and closing pops from the top and pulls
 * the marks down. Presses in a panel go to activate_pause_gadget. Code that changes the stack
 * beneath these marks must keep them in step, since they are plain counts and not pointers.
 */
#include "app/match/menus/match-menus.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "app/controls/input/match-pointer.h"
#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/match/console/match-console.h"
#include "app/match/match-clock.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/screens/frontend/screen-packages.h"
#include "data/data-layout.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
using dialogs::Dialog;

// Failures end as a message and null, not as an exception. If a picture was asked for, the panel
// is tried once more without it; that second call has no picture, so it can't recurse further.
Dialog* open(Runtime& runtime, const std::string& layout, u32 flags, const char* picture) {
  const auto press = [&runtime](const std::string& gadget) { activate_pause_gadget(runtime, gadget); };
  try {
    Dialog* dialog = dialogs::open_panel(screen_context(runtime), layout.c_str(), flags, press, picture);
    if (!dialog) throw std::runtime_error(layout + " is unavailable");
    // Only a panel beside the column that has no picture needs the tiled face, and it still opens
    // without one.
    const bool tiled = !picture && (flags & dialogs::flag::beside_column);
    if (tiled && !gaf_sequence(dialog->resources.shared_sprites, "BackTile")) {
      std::fprintf(stderr, "match panel '%s' has no BackTile face\n", data::defs::gui_path(layout).c_str());
    }
    return dialog;
  } catch (const std::exception& error) {
    if (!picture) {
      std::fprintf(stderr, "match HUD '%s' unavailable: %s\n", data::defs::gui_path(layout).c_str(), error.what());
      return nullptr;
    }
    Dialog* plain = open(runtime, layout, flags, nullptr);
    if (plain) std::fprintf(stderr, "%s backdrop unavailable: %s\n", plain->name.c_str(), error.what());
    return plain;
  }
}

}  // namespace

bool multiplayer_session(const Runtime& runtime) { return current_extension_state(runtime) & network_session; }
bool match_is_replay(const Runtime& runtime) { return current_extension_state(runtime) & replaying; }

void take_return_label(Runtime& runtime) {
  constexpr std::size_t most_kept = 31;
  const char* label = call_hook_or_raise(runtime.extension, &Extension::return_label);
  // A null label counts as empty, and what goes beyond 31 bytes is cut off.
  runtime.console.make().return_label = std::string_view{label ? label : ""}.substr(0, most_kept);
}

std::string return_label(Runtime& runtime) { return runtime.console.make().return_label; }

MatchMenus& hold_match_for_menu(Runtime& runtime) {
  MatchMenus& menus = runtime.menus.make();
  // Only the first call sets the marks; later ones must not, or the panels already open would fall
  // out of the run.
  if (!menus.shown) menus.first = menus.end = dialogs::dialog_count();
  menus.shown = true;
  reset_match_command(runtime);
  if (runtime.match) drop_match_presses(runtime);
  return menus;
}

void let_match_go(Runtime& runtime) {
  MatchMenus& menus = runtime.menus.make();
  if (menus.shown) close_menu_panels_from(menus, menus.first);
  menus = {};
  if (runtime.match) drop_match_presses(runtime);
}

Dialog* open_menu_panel(Runtime& runtime, const std::string& layout, u32 flags, const char* picture) {
  Dialog* panel = open(runtime, layout, flags, picture);
  if (panel) hold_match_for_menu(runtime).end = dialogs::dialog_count();
  return panel;
}

// The new panel opens before the old one closes, so a failure leaves the old in place. The pause
// panel itself is never replaced: with it alone, end goes from 1 to 2. Opening another level makes
// 3 dialogs, closes the one at index 1, and end is 2 again.
Dialog* open_menu_level(Runtime& runtime, MatchMenuLevel level, const std::string& layout, bool darkens,
                        const char* picture) {
  const bool was_shown = match_menu_shown(runtime);
  MatchMenus& menus = hold_match_for_menu(runtime);
  const bool replaces = menus.level != MatchMenuLevel::pause;
  const std::size_t before = menus.end;
  const u32 flags = dialogs::flag::beside_column | (darkens ? dialogs::flag::shades_below : 0);
  if (!open_menu_panel(runtime, layout, flags, picture)) {
    // hold_match_for_menu has set this to true; without a panel, a menu that wasn't shown must not
    // count as shown.
    menus.shown = was_shown;
    return nullptr;
  }
  if (replaces) dialogs::dialog_close(dialogs::open_dialogs()[before - 1]);
  menus.end = dialogs::dialog_count();
  menus.level = level;
  return dialogs::dialog_top();
}

void close_menu_panels_from(MatchMenus& menus, std::size_t place) {
  while (dialogs::dialog_count() > place) dialogs::dialog_pop();
  // The marks may lie above what is left, so they are only ever lowered. An empty column compares
  // less than any number and is not touched by the test below.
  menus.end = std::min(menus.end, dialogs::dialog_count());
  menus.first = std::min(menus.first, menus.end);
  if (menus.column >= menus.end) menus.column.reset();
}

void close_match_menu_panels(Runtime& runtime) {
  dialogs::reset_dialogs();
  runtime.menus.make() = {};
}

}  // namespace zq::app
