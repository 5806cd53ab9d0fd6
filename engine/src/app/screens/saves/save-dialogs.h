// The dialogs of saved games: one to load, and one to save under a name.
#pragma once

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;

bool offers_saved_games(const AssetStore&);  // has the game a panel for them?

bool save_dialog_open(const Runtime&);  // as the highest dialog
bool load_dialog_open(const Runtime&);  // the same, or as a screen of its own

// Over whatever is open. A message over it says when there is nothing to load.
void open_load_dialog(Runtime&);
void open_save_dialog(Runtime&);  // the running match, or the way through the campaign after a mission

}  // namespace zq::app
