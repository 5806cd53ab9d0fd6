// Showcases: the game plays by itself in its window, to be watched, filmed or measured.
#pragma once

#include <functional>

namespace zq::app {

class Runtime;

// Clears the option `showcase` when the player is to go on from where it has ended.
void run_showcase(Runtime&);

void run_battle_showcase(Runtime&);   // two armies whose fallen come back
bool run_mission_showcase(Runtime&);  // false when the program was ended meanwhile

// Plays the running match for `--showcase-seconds` of its own time, or until it is decided or left, with a call of
// `direct` before each frame. False when the program was ended meanwhile.
bool play_showcase(Runtime&, const std::function<void()>& direct);

}  // namespace zq::app
