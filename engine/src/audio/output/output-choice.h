// Output choice: the one sound output of the process, and which kind it is.
#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "base/numbers.h"

namespace zq::audio {

class SoundOutput;

enum class SoundOutputKind : u8 { sdl, wave_out };

// Made with the first call, which must not race another, and never destroyed.
SoundOutput& sound_output();

// Puts another output in front of it; null takes it away again. The caller keeps it.
void set_sound_output(SoundOutput* output);

// `wanted`: the value of ZQ_SOUND_OUTPUT.
SoundOutputKind choose_sound_output(std::optional<std::string_view> wanted, bool before_vista);

std::unique_ptr<SoundOutput> wave_out_sound_output_create();  // null without such a device

}  // namespace zq::audio
