// The start of SDL, with the hints that the game counts on.
#pragma once

namespace zq::app {

struct Options;

// Throws std::runtime_error with SDL's reason and the name of the call.
void require_sdl(bool done, const char* call);
void start_sdl(const Options& options);

void start_gamepads();  // without them the game goes on

}  // namespace zq::app
