// Music source: an opened music file that gives its samples from start to end.
#pragma once

#include <cstdio>
#include <memory>
#include <string>

#include "audio/music/music-decoder.h"

namespace zq::audio {

struct FileCloser {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using MusicFile = std::unique_ptr<std::FILE, FileCloser>;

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
