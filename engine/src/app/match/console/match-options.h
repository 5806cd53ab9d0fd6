// Options of the player that a match keeps with it, and the match's profiler.
#pragma once

#include "base/numbers.h"

namespace zq::sim::profile {
enum class Category : u8;
}

namespace zq::app {

class Runtime;

// Brings what the player chose into the running match: how it looks, and which mouse button gives orders.
void seed_match_options(Runtime&);
void take_match_options(Runtime&);  // the other way, after the console has changed them; nothing is saved

void begin_profile_window(Runtime&);
// The time since the last mark went to this.
void mark_profile(Runtime&, sim::profile::Category category);

}  // namespace zq::app
