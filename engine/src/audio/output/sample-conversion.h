// Sample conversion: sound of any format as the mixer wants it, 44,100 Hz with one or two channels of 16 bits.
#pragma once

#include <span>
#include <vector>

#include "audio/output/sound-output.h"

namespace zq::audio {

inline constexpr u32 mixer_rate = 44'100;

// Replaces `out` by the whole frames of `bytes`; channels behind the second are dropped.
void decode_frames(const StreamFormat& format, std::span<const u8> bytes, std::vector<i16>& out);

// The most bytes that `convert_for_mixer` makes of so many; 0 for a format that it refuses.
u64 converted_bytes(const StreamFormat& format, u64 bytes);

// Converts a whole sound, at half its loudness, and answers its channels: 1, 2, or 0 for a format that it refuses.
u32 convert_for_mixer(const StreamFormat& format, std::span<const u8> bytes, std::vector<i16>& out);

}  // namespace zq::audio
