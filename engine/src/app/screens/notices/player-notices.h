// Player notices: boxes over the menus about the player's own files, each with a button that opens a folder.
#pragma once

#include <filesystem>
#include <optional>

#include "ui/engine-settings/notices/notices.h"
#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;
struct ModStartGaps;
struct ScreenRegistry;

struct PlayerNotices {
  std::optional<ui::engine_settings::Notice> shown;  // one at a time
  std::filesystem::path folder;                      // that its button opens
  Screen screen = Screen::none;                      // it goes with that screen
  i32 held_key = 0;                                  // closed it, and is not to reach the menu below
  u32 times_shown = 0;
  bool mod_warning_due = true;
  bool for_nobody = false;  // they also show in runs that nobody watches

  // Frames of the main menu, in a row, that each has waited for its turn.
  u32 saves_wait = 0, found_wait = 0, mod_wait = 0;
};

void register_player_notices_overlay(ScreenRegistry& registry);
bool player_notice_shown(const PlayerNotices*);

// True from the second frame on in which only the main menu shows.
bool main_menu_is_calm(Runtime&, u32& frames_waited);

// Each is called once a frame, and shows its notice once.
void tell_saves_moved(Runtime&);
void tell_found_install(Runtime&);
void tell_incomplete_mod(Runtime&);

void show_mod_warning(Runtime&, const ModStartGaps& gaps);  // now, whatever is open
void show_mod_warning_on_main_menu(PlayerNotices&);         // when the player comes back to it

}  // namespace zq::app
