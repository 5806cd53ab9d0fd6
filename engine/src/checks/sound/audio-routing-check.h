// Does every sound of the program reach the device? Walks through all that sounds and listens to the mix.
#pragma once

#include "app/core/options/options.h"

namespace zq::app {

class Runtime;

// Before anything sounds. Throws when the system has opened a real device already.
void prepare_audio_routing_check(const Options& options);

// Takes minutes and writes a report, whose place the environment names. Throws what went wrong.
void check_audio_routing(Runtime&);

}  // namespace zq::app
