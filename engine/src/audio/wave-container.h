// Wave container: finds the samples and their format inside a sound file of the game.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::audio {

struct PcmFormat {
  u32 sample_rate = 0;  // frames a second
  u16 bits = 0;
  u16 channels = 0;
  bool operator==(const PcmFormat&) const = default;
};

// Bytes that somebody else owns. Reading past the end reads nothing.
struct WaveCursor {
  const u8* data = nullptr;
  u32 length = 0;
  u32 position = 0;
};

enum class WaveKind : i32 { raw, digi, riff };

struct WaveLayout {
  WaveKind kind = WaveKind::raw;
  PcmFormat format;
  u32 data_offset = 0;
  u32 data_size = 0;
};

WaveCursor wave_cursor(const u8* data, u32 length);
inline void wave_seek(WaveCursor& cursor, u32 position) { cursor.position = position; }
u32 wave_read(WaveCursor& cursor, void* to, u32 length);  // answers how much was there
u32 wave_remaining(const WaveCursor& cursor);

WaveKind detect_wave_container(WaveCursor& cursor);
// Leaves the cursor at the chunk's contents. Answers their size, 0 when there is no such chunk.
u32 find_wave_chunk(WaveCursor& cursor, std::string_view tag);
// Leaves the cursor at the samples. What is neither "DIGI" nor RIFF counts as raw samples of 8 bits, 11,025 Hz.
// False for a RIFF file without format or samples.
bool describe_wave(WaveCursor& cursor, WaveLayout& layout);

}  // namespace zq::audio
