// WAV resource: a sound of the game's files, turned into what the mixer takes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "audio/output/sound-output.h"

namespace zq {
class AssetStore;
}

namespace zq::audio {

struct ConvertedSound {
  StreamFormat format;   // 16 bits, 44,100 Hz, one or two channels
  std::vector<i16> pcm;  // interleaved
  i32 bytes() const { return static_cast<i32>(pcm.size() * sizeof(i16)); }
  u64 frames() const { return pcm.size() / format.channels; }
};

// False, and why, when there is no such resource, it is no sound, or it would take more than `most_bytes`.
bool load_converted(const AssetStore& store, std::string_view resource, u64 most_bytes, ConvertedSound& sound,
                    std::string& error);

}  // namespace zq::audio
