// The player's folder: saved games, recordings, preferences, mods.
#pragma once

namespace zq::app {

class Runtime;

void start_user_folder(Runtime&);
void tell_saves_moved(Runtime&);

}  // namespace zq::app
