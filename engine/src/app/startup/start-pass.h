// A pass of the start: finds the game, opens the window, and plays until the player quits or changes the mod.
#pragma once

#include "app/options/options.h"

namespace zq::app {

struct Extension;
struct HostDisplay;

inline constexpr int start_again = -1;

// The program's exit code, or `start_again`.
int run_once(Options options, const Extension& extension, HostDisplay& display);

}  // namespace zq::app
