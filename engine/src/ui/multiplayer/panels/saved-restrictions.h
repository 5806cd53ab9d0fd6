// Saved restrictions: the panel of saved games, in which the host keeps his limits under a name and finds them again.
// Not opened by the engine.
#pragma once

#include "ui/frontend/named-files.h"
#include "ui/multiplayer/panels/restrictions.h"

namespace zq::ui::frontend_multiplayer {

struct SavedRestrictions {
  frontend::SaveRoots roots;
  bool saving = false;
  std::vector<frontend::NamedFile> lists{};  // the rows of "GAMES", newest first
};

// The panel is to be opened; not when there is nothing to load.
bool saved_restrictions_open(const Lobby& lobby, SavedRestrictions& saved, Panel& panel);
void saved_restrictions_follow_list(const SavedRestrictions& saved, Panel& panel);
// True when the panel is to be closed.
bool saved_restrictions_handle_event(Lobby& lobby, SavedRestrictions& saved, RestrictPanel& restrictions, Panel& panel);

}  // namespace zq::ui::frontend_multiplayer
