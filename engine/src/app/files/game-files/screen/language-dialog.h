// Language dialog: the settings' language page over the game-files screen, before the game's own fonts are there.
#pragma once

#include <functional>

#include "app/files/game-files/sheet-window.h"
#include "app/files/game-folder/chooser/start-language.h"

namespace zq::app {

struct GameFilesLanguageRequest {
  SheetWindow& window;  // what its canvas shows stays behind the dialog
  StartLanguage& language;
  std::optional<std::filesystem::path> preferences_file;  // none: the player's own
  std::function<void()> present;
  std::function<bool()> tick{};  // before each wait; false cancels
};

// True when the player has confirmed a language; it is saved then. An event that ends the program stays in the queue.
bool run_game_files_language_dialog(const GameFilesLanguageRequest& request);

}  // namespace zq::app
