// Smacker: the game's movies: their table of frames, and the decoders of one frame's picture, palette and sound.
#pragma once

#include <array>
#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::formats::smacker {

using Bytes = std::span<const u8>;

struct Limits {
  u64 file_bytes;
  u32 width, height, frames, frame_bytes, tree_bytes;
};

struct Header {
  u32 width = 0;
  i32 height = 0;
  u32 frames = 0;
  i32 frame_rate = 0;             // above 0 ms a frame, below 0 units of 10 microseconds, 0 none
  u32 flags = 0, tree_bytes = 0;  // flags: bit 1 interlaced, bit 2 doubled in height
  std::array<u32, 4> tree_sizes{};
  std::array<u32, 7> audio{};
  double frame_rate_hz() const;
};

struct FrameEntry {
  u32 index = 0;
  u64 offset = 0;
  u32 size = 0;
  u8 type = 0;  // bit 0 a palette chunk, bits 1 to 7 a sound chunk of track 0 to 6
  bool valid = false;
};

struct OpenResult;

struct SmackerReader {
  std::filesystem::path path;
  Header header;
  std::vector<FrameEntry> frames;

  static OpenResult open(const std::filesystem::path& path, const Limits& limits);
  FrameEntry frame(u32 index) const;  // not valid: no such frame
  bool read_huffman_trees(std::vector<u8>& out, std::string& error) const;
};

struct OpenResult {
  std::optional<SmackerReader> reader;
  std::string error;
};

struct Chunks {
  Bytes palette;
  std::array<Bytes, 7> audio;  // without their 4-byte length
  Bytes video;
};

bool split_frame(Bytes frame, u8 type, const Header& header, Chunks& chunks, std::string& error);

// Colours that the chunk does not name stay, or come from another place of the palette before it.
bool update_palette(Bytes chunk, std::array<u8, 768>& palette, std::string& error);

struct VideoState;

struct VideoDecoder {
  std::vector<u8> frame;  // width x height palette indices, kept until the next decode
  std::shared_ptr<VideoState> state;

  static std::optional<VideoDecoder> create(const Header& header, Bytes trees, std::string& error);
  bool decode(Bytes chunk, std::string& error);
};

struct AudioFormat {
  u8 encoding = 0;  // 0 none, 1 raw, 2 compressed
  u32 rate = 0;
  u8 channels = 0, bits = 0;
};

AudioFormat audio_format(u32 word);

// `out` becomes the chunk's samples, channel after channel; 8-bit sound is widened.
bool decode_audio(Bytes chunk, const AudioFormat& format, std::vector<i16>& out, std::string& error);

}  // namespace zq::formats::smacker
