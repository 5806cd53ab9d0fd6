// The pictures of a movie.
#include <cstring>

#include "formats/movies/smacker-codes.h"
#include "formats/movies/smacker.h"

namespace zq::formats::smacker {
namespace {

// Values of 16 bits, coded by two trees for their bytes. Three leaves stand for the values used last.
class WordCodes {
 public:
  // A first bit of 0 means there is no tree: each value is then 0 and takes no bits. Otherwise
  // come two byte trees, three escape words and the word tree, in that order, because the leaves
  // of the last are coded by the first two.
  bool read(BitReader& bits) {
    if (!bits.take(1)) {
      tree_.set_single(0);
      return true;
    }
    CodeTree halves[2];
    for (CodeTree& half : halves)
      if (!read_byte_tree(bits, half)) return false;
    u32 escapes[3];
    for (u32& escape : escapes) escape = bits.take(16);
    const bool sound = tree_.read(bits, most_leaves, [&](BitReader& from) {
      const u32 low = halves[0].next(from), value = halves[1].next(from) << 8 | low;
      // A leaf equal to an escape becomes 0x10000 + i, beyond any 16-bit value, so `next` can tell
      // it from a plain one. Of two equal escapes the first wins.
      for (u32 i = 0; i < 3; ++i)
        if (value == escapes[i]) return recent_leaf + i;
      return value;
    });
    bits.take(1);
    return sound;
  }

  // Recent values do not carry over between pictures, so `decode` calls this before it reads a
  // chunk.
  void start_frame() { recent_ = {}; }

  u32 next(BitReader& bits) {
    u32 value = tree_.next(bits);
    if (value >= recent_leaf) value = recent_[value - recent_leaf];
    // A plain shift, not a move to the front: after a 7, {5, 7, 9} becomes {7, 5, 7}. A repeat of
    // the newest value changes nothing.
    if (value != recent_[0]) recent_ = {value, recent_[0], recent_[1]};
    return value;
  }

 private:
  static constexpr u32 recent_leaf = 0x10000, most_leaves = 0x10000 + 3;

  CodeTree tree_;
  std::array<u32, 3> recent_{};
};

// Entries 0 to 58 give 1 to 59 blocks, entries 59 to 63 give 128, 256, 512, 1024 and 2048. None is
// 0, so each type word moves `decode` forward.
constexpr std::array<u16, 64> run_lengths = [] {
  std::array<u16, 64> lengths{};
  for (u16 i = 0; i < 59; ++i) lengths[i] = i + 1;
  for (u16 i = 0; i < 5; ++i) lengths[59 + i] = static_cast<u16>(128 << i);
  return lengths;
}();

enum class Block : u8 { mono, full, kept, solid };

}  // namespace

struct VideoState {
  u32 width = 0, height = 0;
  WordCodes mono_maps, mono_colours, full_blocks, types;

  // `to` is the top left pixel of a block of 4 x 4.
  void draw_mono(BitReader& bits, u8* to) {
    // The low byte colours the map's 0 bits, the high byte its 1 bits: 0x2A07 gives dark 7 and
    // difference 0x2D, and 7 ^ 0x2D is 0x2A.
    const u32 colours = mono_colours.next(bits), dark = colours & 0xFF, difference = dark ^ colours >> 8;
    u32 map = mono_maps.next(bits);
    for (int row = 0; row < 4; ++row, to += width)
      for (int column = 0; column < 4; ++column, map >>= 1)
        to[column] = static_cast<u8>(dark ^ (difference & (0 - (map & 1))));
  }
  void draw_full(BitReader& bits, u8* to) {
    for (int row = 0; row < 4; ++row, to += width) {
      // The right pair comes first in the stream. 0x0403 and then 0x0201 make 0x04030201, stored
      // on a little-endian machine as pixels 1, 2, 3, 4.
      const u32 right = full_blocks.next(bits), left = full_blocks.next(bits), pixels = right << 16 | left;
      std::memcpy(to, &pixels, 4);
    }
  }
  void draw_solid(u8 colour, u8* to) const {
    for (int row = 0; row < 4; ++row, to += width) std::memset(to, colour, 4);
  }
};

std::optional<VideoDecoder> VideoDecoder::create(const Header& header, Bytes trees, std::string& error) {
  constexpr u64 most_pixels = 1 << 28;
  if (header.height <= 0 || !header.width || u64{header.width} * u64(header.height) > most_pixels) {
    error = "Smacker picture size is not usable";
    return {};
  }
  VideoDecoder decoder;
  decoder.state = std::make_shared<VideoState>();
  VideoState& state = *decoder.state;
  state.width = header.width;
  state.height = static_cast<u32>(header.height);
  BitReader bits{trees};
  // The four lie in one bit stream without gaps, so this order is part of the format.
  for (WordCodes* codes : {&state.mono_maps, &state.mono_colours, &state.full_blocks, &state.types}) {
    if (codes->read(bits)) continue;
    error = "Smacker trees are damaged";
    return {};
  }
  decoder.frame.resize(u64{state.width} * state.height);
  return decoder;
}

bool VideoDecoder::decode(Bytes chunk, std::string& error) {
  if (chunk.empty()) return true;  // the frame before stays
  VideoState& s = *state;
  for (WordCodes* codes : {&s.mono_maps, &s.mono_colours, &s.full_blocks, &s.types}) codes->start_frame();
  BitReader bits{chunk};
  // What is left of sides that 4 does not divide is never painted.
  const u32 columns = s.width / 4, blocks = columns * (s.height / 4);
  u8* line = frame.data();
  for (u32 block = 0, column = 0; block < blocks;) {
    // Bits 0 and 1 are the kind, bits 2 to 7 the entry in `run_lengths`, bits 8 to 15 the colour
    // of a solid block: 0x2A0B paints 3 solid blocks in colour 0x2A.
    const u32 word = s.types.next(bits);
    const auto kind = static_cast<Block>(word & 3);
    u32 run = std::min<u32>(run_lengths[word >> 2 & 63], blocks - block);
    block += run;
    for (; run; --run) {
      u8* to = line + column * 4;
      switch (kind) {
        case Block::mono:
          s.draw_mono(bits, to);
          break;
        case Block::full:
          s.draw_full(bits, to);
          break;
        case Block::kept:
          break;
        case Block::solid:
          s.draw_solid(static_cast<u8>(word >> 8), to);
          break;
      }
      if (++column == columns) column = 0, line += std::size_t{s.width} * 4;
    }
    // Checked once a run, as the reader goes on with zeros behind the end. On failure the blocks
    // painted so far stay in `frame`.
    if (bits.ran_out()) {
      error = "Smacker video chunk is truncated";
      return false;
    }
  }
  return true;
}

}  // namespace zq::formats::smacker
