// Game speed: how the player changes it, and what may hold it in bounds.
#pragma once

#include "base/numbers.h"

struct SDL_KeyboardEvent;
namespace zq::sim::speed {
struct Range;
}

namespace zq::app {

class Runtime;
struct MatchClock;

i32 game_speed_key_step(const SDL_KeyboardEvent& key);  // -1, 0 or 1
bool game_speed_locked(Runtime&);                       // for one who only watches
void adjust_game_speed(Runtime&, i32 step);
void set_game_speed(Runtime&, i32 speed);
void take_game_speed(Runtime&, i32 speed);  // decided elsewhere, and for this match alone
sim::speed::Range game_speed_range(Runtime&);

void lock_game_speed(Runtime&, i32 low, i32 high);  // steps from the normal speed; a speed outside is brought in
void unlock_game_speed(MatchClock&);

// A line of chat may hold the speed within bounds, or let it go, where the mod has that.
void read_speed_lock_line(Runtime&, const char* line);

}  // namespace zq::app
