// Png layout: what the reader and the writer agree on: chunk names, allowed depths and the order of interlaced pixels.
#pragma once

#include <array>
#include <cstring>
#include <span>

#include "formats/pictures/png.h"

namespace zq::formats::png {

inline constexpr std::array<u8, 8> signature{0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};

constexpr u32 chunk_name(const char (&name)[5]) {
  return u32(name[0]) << 24 | u32(name[1]) << 16 | u32(name[2]) << 8 | u32(name[3]);
}
inline constexpr u32 header_chunk = chunk_name("IHDR"), palette_chunk = chunk_name("PLTE"),
                     transparency_chunk = chunk_name("tRNS"), data_chunk = chunk_name("IDAT"),
                     end_chunk = chunk_name("IEND");

inline u32 load_big(const u8* from) { return u32{from[0]} << 24 | u32{from[1]} << 16 | u32{from[2]} << 8 | from[3]; }

inline bool is_allowed(const Header& header) {
  constexpr u32 longest_side = 0x7FFFFFFF;
  if (!header.width || !header.height || header.width > longest_side || header.height > longest_side) return false;
  if (header.interlace > 1) return false;
  const u8 depth = header.bit_depth;
  const bool small = depth == 1 || depth == 2 || depth == 4;
  switch (header.color_type) {
    case ColorType::grey:
      return small || depth == 8 || depth == 16;
    case ColorType::palette:
      return small || depth == 8;
    case ColorType::rgb:
    case ColorType::grey_alpha:
    case ColorType::rgba:
      return depth == 8 || depth == 16;
  }
  return false;
}

inline u32 pixel_bits(const Header& header) { return u32{header.bit_depth} * channel_count(header.color_type); }
inline u64 packed_bytes(u64 pixels, u32 bits) { return (pixels * bits + 7) / 8; }

// One pass over the picture: every `step`th pixel from `first` on.
struct Pass {
  u8 first_x, first_y, step_x, step_y;
  u32 columns(const Header& h) const { return h.width > first_x ? (h.width - first_x - 1) / step_x + 1 : 0; }
  u32 rows(const Header& h) const { return h.height > first_y ? (h.height - first_y - 1) / step_y + 1 : 0; }
};

inline std::span<const Pass> passes(const Header& header) {
  static constexpr Pass whole[] = {{0, 0, 1, 1}};
  static constexpr Pass adam7[] = {{0, 0, 8, 8}, {4, 0, 8, 8}, {0, 4, 4, 8}, {2, 0, 4, 4},
                                   {0, 2, 2, 4}, {1, 0, 2, 2}, {0, 1, 1, 2}};
  return header.interlace ? std::span<const Pass>(adam7) : std::span<const Pass>(whole);
}

// Moves one pixel of `bits` between rows that are packed from the highest bit down; `to` is zero there.
inline void move_pixel(const u8* from, u64 from_pixel, u8* to, u64 to_pixel, u32 bits) {
  if (bits >= 8) {
    const u32 size = bits / 8;
    std::memcpy(to + to_pixel * size, from + from_pixel * size, size);
    return;
  }
  const u64 a = from_pixel * bits, b = to_pixel * bits;
  const u32 value = from[a / 8] >> (8 - bits - a % 8) & ((1u << bits) - 1);
  to[b / 8] = static_cast<u8>(to[b / 8] | value << (8 - bits - b % 8));
}

// What a byte is predicted from: left, above, and above left, whichever is nearest to their plane.
inline u8 paeth(int left, int above, int corner) {
  const int a = above - corner, b = left - corner;
  const int from_left = a < 0 ? -a : a, from_above = b < 0 ? -b : b, from_corner = a + b < 0 ? -a - b : a + b;
  if (from_left <= from_above && from_left <= from_corner) return static_cast<u8>(left);
  return static_cast<u8>(from_above <= from_corner ? above : corner);
}

}  // namespace zq::formats::png
