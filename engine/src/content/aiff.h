// AIFF: a track of the game's disc, read as a WAVE file with the very same samples.
#pragma once

#include "content/byte-sources.h"

namespace kry::content {

// Takes only what a disc holds: 44.1 kHz, stereo, 16 bits, not compressed.
Source aiff_to_wave(Source source);

}  // namespace kry::content
