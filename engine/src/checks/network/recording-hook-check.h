// Recording-hook check: recordings are declined, refused and replayed through the hooks that the director uses.
#pragma once

#include "app/outside/network/network-play.h"

namespace zq::app {

// Answers the exit code; throws when a hook misbehaves.
int check_recording_hook(NetworkPlay&, u64 ticks);

}  // namespace zq::app
