// Screen set-up: all screens and layers that the program knows.
#pragma once

namespace zq::app {

class Runtime;

// Fills the registry; throws when a registration was refused.
void register_screens(Runtime&);

}  // namespace zq::app
