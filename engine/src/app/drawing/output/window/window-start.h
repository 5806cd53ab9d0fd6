// The window of runs that were given none.
#pragma once

namespace zq::app {

class Runtime;

// Opens the window unless the start has given one. Throws std::runtime_error with the reason when it can't.
void initialize_sdl(Runtime&);

}  // namespace zq::app
