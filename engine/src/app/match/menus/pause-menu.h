// The menu of a match, which pauses it for a lone player.
#pragma once

#include <optional>
#include <string_view>

#include "app/match/menus/team-session.h"

namespace zq::app {

class Runtime;

// The menu itself, or the panel that was opened from it.
enum class MatchMenuLevel : u8 { pause, exit_menu, exit_question, restart, game_settings };
enum class Leaving : u8 { to_menu, to_system };

// The panels are dialogs. Others may lie below them (a message) and above them (help, saved games).
struct MatchMenus {
  bool shown = false;
  MatchMenuLevel level = MatchMenuLevel::pause;
  Leaving leaving = Leaving::to_menu;                             // what the question is about
  bool opened_by_close = false, menu_shown_before_close = false;  // the window's own button asks
  TeamPanelSession team;

  // Places in the stack of dialogs.
  std::size_t first = 0;              // of the lowest of these panels
  std::optional<std::size_t> column;  // of the menu itself
  std::size_t end = 0;                // above the highest
};

bool match_menu_shown(const Runtime&);
bool match_question_open(const Runtime&);  // whether to leave the match
// The menu is the highest of the match's own panels, and with the second nothing at all lies over it.
bool ingame_menu_column_parent_shown(const Runtime&);
bool ingame_menu_column_shown(const Runtime&);

void show_match_pause_menu(
    Runtime&);  // anew, when it's there already; without its panel the match is held all the same
// The menu's button for the live close-up, which it has over the metal view. True when that has changed.
bool sync_match_closeup_control(Runtime&, bool visible, bool available);
void resume_match_pause(Runtime&);
void activate_pause_gadget(Runtime&, std::string_view gadget);  // of the highest panel

}  // namespace zq::app
