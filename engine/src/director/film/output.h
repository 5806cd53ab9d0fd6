// Director output: takes a film frame by frame and leaves its chunks, and at last the whole, in a folder.
//
// Calls out of order throw std::logic_error, files and the encoder std::runtime_error. After either it is of no use.
#pragma once

#include <fstream>
#include <optional>

#include "director/film/encoder.h"
#include "director/film/frame-hashing.h"
#include "director/film/manifests.h"
#include "director/film/paths.h"

namespace zq::app {

struct DirectorOutputSettings {
  DirectorPaths paths;
  u32 width = 0, height = 0;  // even
  formats::zqscript::Decimal framerate;
  EncoderSettings encoder;
  bool whole = false;  // all chunks are drawn: only then are they joined, and the run's manifest is written
};

class DirectorOutput {
 public:
  explicit DirectorOutput(DirectorOutputSettings settings);

  void begin_chunk(u32 index, u64 first_frame);
  void add_frame(u64 frame, u32 tick, std::span<const u8> rgb);
  void add_samples(std::span<const i16> samples);  // left, right, left...
  ChunkSummary end_chunk();
  void finish(const RunDescription& description);

  base::sha256::Digest pcm_digest() const { return base::sha256::finish(all_pcm_); }
  const std::vector<ChunkSummary>& chunks() const { return chunks_; }

 private:
  struct File {
    std::filesystem::path path;
    std::ofstream stream;
    explicit File(std::filesystem::path name);
    void write(std::span<const u8> bytes);
    void close();
  };
  // Its header is zeros until it is finished.
  struct WaveFile : File {
    u64 frames = 0;
    explicit WaveFile(std::filesystem::path name);
    void add(std::span<const u8> bytes);
    void finish();
  };
  struct OpenChunk {
    ChunkSummary summary;
    File manifest;
    WaveFile wave;
    base::sha256::Hasher manifest_text, pcm;
    std::optional<EncoderPipe> encoder;
    OpenChunk(const DirectorPaths& paths, u32 index);
  };

  void list_frame(u64 frame, u32 tick, const base::sha256::Digest& digest);
  void join_chunks();

  DirectorOutputSettings settings_;
  std::optional<OpenChunk> chunk_;
  std::optional<WaveFile> joined_wave_;
  base::sha256::Hasher all_pcm_;
  std::vector<ChunkSummary> chunks_;
  bool finished_ = false;
  FrameHashing hashing_;
};

// One frame as a PNG file, whose path it answers.
std::filesystem::path write_still(const DirectorPaths&, u64 frame, std::span<const u8> rgb, u32 width, u32 height);

}  // namespace zq::app
