// What the check of the dialogs that load and save asks of them, wherever they are opened.
#pragma once

#include <functional>

#include "checks/match-dialogs/panel-probes.h"
#include "ui/frontend/saved-games.h"

namespace zq::app {

std::vector<ui::frontend::SavedGame> listed_games(Runtime&);
i32 row_of_game(DialogDriver& driver, const std::string& file, const std::string& otherwise);  // without its ending
Area games_row(DialogDriver& driver, i32 row);                                                 // on the canvas
void click_games_row(DialogDriver& driver, i32 row);
// Its ground is lit between the letters as it is beside them.
void verify_lit_row(DialogDriver& driver, const Surface& unlit, const Surface& lit, const Area& row);

void verify_saves_backdrop(DialogDriver& driver, const std::string& label);  // of the dialog that is open
void verify_load_screen(DialogDriver& driver, const std::string& label);     // which a pack of pictures paints
void check_saved_preview(DialogDriver& driver, const ui::frontend::SavedGame& game, const std::string& label);

// `where` ends what is told: " over Single Player with no save", or nothing.
void close_no_saves_message(DialogDriver& driver, const std::string& where);  // which lies over the load dialog
// By Escape or by CANCEL; before that, each of these buttons is pressed and released elsewhere.
void leave_load_dialog(DialogDriver& driver, bool by_key, std::initializer_list<const char*> buttons,
                       const std::string& where);

// CANCEL and Escape lead back.
struct LoadDialogPlace {
  std::string label;  // "over Single Player"
  std::function<void()> open;
  std::function<bool()> back;
};
void check_load_dialog_leave(DialogDriver& driver, const LoadDialogPlace& place, bool saves);

}  // namespace zq::app
