// Leaving a match before its end: the exit menu, and the question that comes before it's too late.
#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/core/window/text-input.h"
#include "app/match/menus/match-menus.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/team-menu.h"
#include "app/match/view/match-entry.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/frontend/exit-wording.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
using dialogs::Dialog;

// A panel that lacks the gadget is left alone: dialog_find answers below 0 then, which must not
// become an index.
void show_gadget(Dialog& dialog, const char* name, bool shown) {
  const i32 gadget = dialog_find(dialog, name);
  if (gadget >= 0) dialog.resources.layout[static_cast<std::size_t>(gadget)].common.active = shown;
}

// Mods may ask in their own words.
ui::frontend::ExitWording exit_wording(Runtime& runtime) {
  // A default-constructed message holds the usual question. Only a text that differs from it
  // counts as the mod's own; otherwise exit_question stays empty.
  const data::mod_profile::StringsMessage usual;
  const auto* profile = mod_profile(runtime);
  const bool own = profile && profile->strings.message.exit_confirm != usual.exit_confirm;
  return {.return_name = return_label(runtime), .exit_question = own ? profile->strings.message.exit_confirm : ""};
}

// Asks before leaving. The destination is kept in the menus' state, where
// ingame_on_exit_confirm_click finds it once a button is pressed. It is stored only after the
// panel has opened, so a failure changes no earlier destination.
bool ingame_enter_exit_confirm(Runtime& runtime, Leaving where) {
  Dialog* question = open_menu_level(runtime, MatchMenuLevel::exit_question, "YESORNO.GUI", false);
  if (!question) return false;
  runtime.menus.make().leaving = where;
  set_dialog_text(*question, "CHOICE1", "Yes");
  set_dialog_text(*question, "CHOICE2", "No");
  const auto wording = exit_wording(runtime);
  set_dialog_text(*question, "TITLE",
                  where == Leaving::to_system ? exit_to_system_question(wording)
                                              : exit_to_menu_question(wording, dialogs::dialog_translate));
  // No has the focus at first, the same answer that enter_match_menu gives.
  question->focus = dialog_find(*question, "CHOICE2");
  return true;
}

// Closing the panels resets the whole MatchMenus, its leaving field included. The destination
// therefore comes by value, and is still good when it is read after the reset.
void leave(Runtime& runtime, Leaving where) {
  close_match_menu_panels(runtime);
  leave_match(runtime);
  if (where == Leaving::to_system) {
    // Only asks for the end; no other screen is loaded on this path.
    runtime.state.quit_requested = true;
    return;
  }
  load(runtime, Screen::main_menu);
}

}  // namespace

// The game's file hides the restart, which network matches don't have. Players of a room go back to it.
void ingame_enter_exit_menu(Runtime& runtime) {
  Dialog* menu = open_menu_level(runtime, MatchMenuLevel::exit_menu, "EXITMENU.GUI", true);
  // A replay keeps the panel as its file lays it out, without a restart.
  if (!menu || match_is_replay(runtime)) return;
  if (!multiplayer_session(runtime)) {
    show_gadget(*menu, "RESTART", true);
    return set_dialog_text(*menu, "RESTART", "Restart");
  }
  // What a network match offers depends on the wording: a button that isn't offered is hidden, and
  // an empty caption keeps the one in the panel.
  const auto offered = network_exit_menu(exit_wording(runtime));
  if (!offered.main_menu) show_gadget(*menu, "MAINMENU", false);
  if (!offered.exit_game) show_gadget(*menu, "EXITGAME", false);
  if (!offered.main_menu_caption.empty()) set_dialog_text(*menu, "MAINMENU", offered.main_menu_caption);
}

void ingame_on_exit_menu_click(Runtime& runtime, std::string_view button) {
  dialogs::dialog_play_sound("Options");
  if (button == "CANCEL") show_match_pause_menu(runtime);
  if (button == "RESTART" && !multiplayer_session(runtime)) open_restart_dialog(runtime);
  // CANCEL and RESTART have been dealt with above and end here, as does an unknown button.
  if (button != "MAINMENU" && button != "EXITGAME") return;
  ingame_enter_exit_confirm(runtime, button == "MAINMENU" ? Leaving::to_menu : Leaving::to_system);
}

void ingame_on_exit_confirm_click(Runtime& runtime, std::string_view button) {
  dialogs::dialog_play_sound("Exit");
  const MatchMenus& menus = runtime.menus.make();
  if (button == "CHOICE1") return leave(runtime, menus.leaving);
  if (button != "CHOICE2") return;
  // No leads back to where the player was: straight into play if the window was closed with no
  // menu open, else to the pause menu.
  if (menus.opened_by_close && !menus.menu_shown_before_close) return resume_match_pause(runtime);
  show_match_pause_menu(runtime);
}

bool return_to_match_for_close(Runtime& runtime) {
  if (!runtime.match || outcome_title_shown(runtime)) return false;
  // The default button of the briefing is pressed for the player. The next line then checks
  // whether that led to the match.
  if (runtime.state.screen == Screen::briefing) press_briefing_default(runtime, true);
  if (runtime.state.screen != Screen::match) return false;
  const MatchMenus& menus = runtime.menus.make();
  // Dialogs from menus.end upwards lie over the menu's own panels. With 4 dialogs and an end of 2,
  // the upper two go and the menu stays.
  if (menus.shown && dialogs::dialog_count() > menus.end) {
    stop_text_input(runtime);
    close_menu_panels_from(runtime.menus.make(), menus.end);
  }
  return true;
}

bool request_match_close(Runtime& runtime) {
  if (!return_to_match_for_close(runtime)) return false;
  MatchMenus& menus = runtime.menus.make();
  // A second try to close while the question stands must not open another one.
  if (menus.opened_by_close) return true;
  // Read before the question opens, because opening it sets menus.shown to true.
  const bool shown = menus.shown;
  menus.team = {};
  // Without the panel nobody could answer, so the program ends at once instead of ignoring the
  // request.
  if (!ingame_enter_exit_confirm(runtime, Leaving::to_system)) {
    std::fprintf(stderr, "YESORNO.GUI unavailable; closing without confirmation\n");
    leave(runtime, Leaving::to_system);
    return false;
  }
  menus.opened_by_close = true;
  menus.menu_shown_before_close = shown;
  runtime.state.status_text = "Exit";
  return true;
}

}  // namespace zq::app
