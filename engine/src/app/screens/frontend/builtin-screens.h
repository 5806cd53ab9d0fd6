// The game's own screens, and the steps of the front end's states that they carry out.
#pragma once

namespace zq::app {

struct ScreenRegistry;

void register_builtin_screens(ScreenRegistry& registry);
// Bound when nobody else has bound them.
void register_idle_steps(ScreenRegistry& registry);

}  // namespace zq::app
