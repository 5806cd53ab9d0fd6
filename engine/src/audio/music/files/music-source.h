// Music source: an opened music file that gives its samples from start to end.
#pragma once

#include <algorithm>
#include <cstdio>
#include <memory>
#include <string>

#include "audio/music/files/music-decoder.h"

namespace zq::audio {

struct FileCloser {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using MusicFile = std::unique_ptr<std::FILE, FileCloser>;

// Decoders look for sound until the file ends, and the game waits for them. So they get only so much of it at a time.
struct RationedFile {
  static constexpr std::size_t head_bytes = 32 << 20;  // room for a picture of the cover
  static constexpr std::size_t block_bytes = 4 << 20;  // twice the largest block of any format

  MusicFile file;
  std::size_t left = head_bytes;

  void next_block() { left = block_bytes; }
  std::size_t read(void* to, std::size_t size) {
    const std::size_t got = std::fread(to, 1, std::min(size, left), file.get());
    left -= got;
    return got;
  }
};

struct MusicSource {
  MusicCodec codec = MusicCodec::none;
  u32 rate = 0;
  u32 channels = 0;
  bool vorbis_order = false;  // of the channels; else as in WAVE files

  virtual ~MusicSource() = default;
  // Writes up to `frames` interleaved frames and answers how many; 0 at the end.
  virtual u32 read(f32* output, u32 frames) = 0;

  bool in_range() const { return channels >= 1 && channels <= 8 && rate >= 1'000 && rate <= 768'000; }
};

// Each answers null, and why, when the file is none of its kind. `file` stands at its start.
std::unique_ptr<MusicSource> open_wave_source(MusicFile file, std::string& reason);
std::unique_ptr<MusicSource> open_vorbis_source(MusicFile file, std::string& reason);
std::unique_ptr<MusicSource> open_mp3_source(MusicFile file, std::string& reason);
std::unique_ptr<MusicSource> open_flac_source(MusicFile file, bool in_ogg, std::string& reason);

}  // namespace zq::audio
