// Playback: what the command line lets be heard.
#pragma once

#include "audio/sound-registry.h"

namespace zq::app {

struct Options;

audio::game_audio::PlaybackState interface_playback(const Options&);

}  // namespace zq::app
