// Music decoder: a music file as stereo sound of 44,100 Hz, block by block.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "audio/output/resampler.h"

namespace zq::audio {

enum class MusicCodec : u32 { none, wave, vorbis, mp3, flac };

struct MusicSource;

// One thread at a time may use it.
class MusicDecoder {
 public:
  MusicDecoder();
  MusicDecoder(const MusicDecoder&) = delete;
  MusicDecoder& operator=(const MusicDecoder&) = delete;
  ~MusicDecoder();

  // WAVE, FLAC, MP3 and Ogg Vorbis, told apart by their first bytes. On failure `error` says why and names the file.
  bool open(const std::filesystem::path& path, std::string& error);
  // Adds the next frames to `output`. False at the end, also when the last frames came with this call.
  bool decode(std::vector<f32>& output);
  void close();

  MusicCodec codec() const;
  u32 source_rate() const;
  u32 source_channels() const;

 private:
  std::unique_ptr<MusicSource> source_;
  Resampler resampler_;
  std::vector<f32> frames_;  // as the file has them
  std::vector<f32> stereo_;
  bool ended_ = false;
};

}  // namespace zq::audio
