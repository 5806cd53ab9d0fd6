// The panels of a match's menus: how they come and go in the stack of dialogs, and those that the menu leads to.
#pragma once

#include <string>
#include <string_view>

#include "app/match/menus/pause-menu.h"
#include "ui/frontend/exit-wording.h"

namespace zq::ui::frontend {
struct GameSettingsView;
}
namespace zq::ui::frontend_dialogs {
struct Dialog;
}

namespace zq::app {

class Runtime;

bool multiplayer_session(const Runtime&);
bool match_is_replay(const Runtime&);  // it can be neither saved nor restarted

// Where players go when they leave a match, as an extension calls it; empty for the main menu.
std::string return_label(Runtime&);
void take_return_label(Runtime&);  // as a match begins; its end screen still has it, when its session is gone
inline constexpr std::size_t longest_return_label = ui::frontend::longest_return_name;

// --- match-menus.cpp ---

MatchMenus& hold_match_for_menu(Runtime&);  // before a panel opens
void let_match_go(Runtime&);                // without its menus
// On top of all others; its presses go to `activate_pause_gadget`. Null when the game lacks it. A picture takes the
// place of its face.
ui::frontend_dialogs::Dialog* open_menu_panel(Runtime&, const std::string& layout, u32 flags,
                                              const char* picture = nullptr);
// Over the battlefield, in the place of the panel that the menu led to before. When it's null, that one stays.
ui::frontend_dialogs::Dialog* open_menu_level(Runtime&, MatchMenuLevel level, const std::string& layout, bool darkens,
                                              const char* picture = nullptr);
void close_menu_panels_from(MatchMenus&, std::size_t place);
void close_match_menu_panels(Runtime&);  // with every other dialog, as the match ends

// --- leaving-match.cpp ---

void ingame_enter_exit_menu(Runtime&);
void ingame_on_exit_menu_click(Runtime&, std::string_view button);
void ingame_on_exit_confirm_click(Runtime&, std::string_view button);
// From the briefing, and from the dialogs that lie over the menu. False when the match is not shown even then.
bool return_to_match_for_close(Runtime&);
// Asks whether the program is to end in the middle of a match. False when there is nothing to ask, or no way to.
bool request_match_close(Runtime&);

// --- restart.cpp ---

void open_restart_dialog(Runtime&);
void ingame_on_restart_click(Runtime&, std::string_view button);
void restart_match(Runtime&);  // when that fails, the main menu says why

// --- game-settings.cpp ---

// As the match is played, which may have begun with other settings than the player has now.
ui::frontend::GameSettingsView game_settings_view(Runtime&);
void open_game_settings_sheet(Runtime&);
void ingame_on_game_settings_click(Runtime&, std::string_view button);

}  // namespace zq::app
