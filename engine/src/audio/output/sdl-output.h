// SDL output: the usual sound output, through SDL's audio device.
#pragma once

#include <memory>

namespace zq::audio {

class SoundOutput;

std::unique_ptr<SoundOutput> sdl_sound_output_create();

}  // namespace zq::audio
