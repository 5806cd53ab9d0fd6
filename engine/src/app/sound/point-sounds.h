// Point sounds: what a match lets be heard at places of the map, and what its units say.
#pragma once

#include <string_view>

#include "sim/match-runtime/match-listeners.h"

namespace zq::sim::match_runtime {
struct PointSound;
}

namespace zq::app {

class Runtime;
struct FrontendSession;

bool sounds_are_placed(const FrontendSession&);  // left and right of the listener
void play_point_sound(Runtime&, std::string_view name, const sim::match_runtime::PointSound& sound);
void play_wave_file(Runtime&, std::string_view file);

}  // namespace zq::app
