// The game's own screens, and what they and their overlays ask of the program.
#pragma once

namespace zq::app {

struct ScreenRegistry;

void register_builtin_screens(ScreenRegistry& registry);

}  // namespace zq::app
