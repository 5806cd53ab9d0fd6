// Restriction dialogs: the panel of saved games, used to save and load lists of restrictions. Not called by the engine.
#pragma once

#include <functional>
#include <vector>

#include "ui/frontend/named-files.h"
#include "ui/frontend/panel.h"

namespace zq::ui::frontend {

struct RestrictDialog {
  SaveRoots roots;
  std::function<void(const char* name)> play_sound{};  // both may be empty
  std::function<void(const char* text)> show_message{};
  std::vector<NamedFile> lists{};  // the rows of "GAMES", newest first
};

// What the screen is to do after a click.
struct RestrictAction {
  enum class Kind : u8 { none, cancelled, deleted, load, save };
  Kind kind = Kind::none;
  std::filesystem::path path{};  // to load or to save; empty when no row is chosen
};

void restrict_enter_save(Panel& panel, RestrictDialog& dialog);
bool restrict_enter_load(Panel& panel, RestrictDialog& dialog);  // false, with a message, when there are no lists
void restrict_on_games_selected(Panel& panel, const RestrictDialog& dialog);
// The panel says what was clicked.
RestrictAction restrict_on_save_click(Panel& panel, RestrictDialog& dialog);
RestrictAction restrict_on_load_click(Panel& panel, RestrictDialog& dialog);

}  // namespace zq::ui::frontend
