// The check of the multiplayer screens: every one of them by pointer and keys, on the loopback network.
#pragma once

namespace zq::app {

class Runtime;

void check_multiplayer_screens(Runtime&);  // throws when it fails

}  // namespace zq::app
