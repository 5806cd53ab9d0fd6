// The main loop: frame after frame, with rests while nobody looks.
#pragma once

#include <functional>

namespace zq::app {

class Runtime;

// `goes_on` is asked before each frame. True when it said no, false when the program is to end.
bool play_while(Runtime&, const std::function<bool()>& goes_on);

}  // namespace zq::app
