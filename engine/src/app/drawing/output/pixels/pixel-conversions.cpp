/*
 * Converts rows of 3-byte pixels into 32-bit or 16-bit texels, with an optional gamma table. The
 * picture functions split the height into bands for the job pool and convert each row on its own,
 * so bands share no output. Opaque rows take a fast path of four pixels at a time where the
 * processor has it, then a plain one for the rest. Overlays compare each pixel with a reference or
 * a key colour first, and mark the bands in which something shows.
 */
#include "app/drawing/output/pixels/pixel-conversions.h"

#include <algorithm>
#include <cstring>

#include "platform/processes/job-pool.h"

namespace zq::app {
namespace {

constexpr u32 opaque = 0xFF000000;

#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__)
// Four pixels at a time, where the processor can move single bytes. Answers how many pixels were packed.
__attribute__((target("ssse3"))) u32 pack_fours(u32* out, const u8* in, u32 count) {
  using Bytes = u8 __attribute__((vector_size(16)));
  // Reverses each pixel's bytes to blue, green, red, which is 0xRRGGBB in a little-endian word.
  // The 15 only fills the fourth place, since `alpha` sets it to 255 anyway.
  constexpr Bytes order{2, 1, 0, 15, 5, 4, 3, 15, 8, 7, 6, 15, 11, 10, 9, 15};
  constexpr Bytes alpha{0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255};
  // Five pixels are just 15 bytes, so a load of 16 needs six left. With 10 pixels the loop packs 8
  // and stops at 2; whenever it has run, at least two remain.
  constexpr u32 pixels_read = 6;  // 16 bytes reach into the sixth
  u32 done = 0;
  for (; count - done >= pixels_read; done += 4) {
    Bytes pixels;
    std::memcpy(&pixels, in + std::size_t{done} * 3, sizeof pixels);
    pixels = __builtin_shuffle(pixels, order) | alpha;
    std::memcpy(out + done, &pixels, sizeof pixels);
  }
  return done;
}
u32 pack_quickly(u32* out, const u8* in, u32 count) {
  // The processor is asked once. An answer of 0 leaves the whole row to the caller's plain loop.
  static const bool able = __builtin_cpu_supports("ssse3");
  return able ? pack_fours(out, in, count) : 0;
}
#else
u32 pack_quickly(u32*, const u8*, u32) { return 0; }
#endif

constexpr u32 pack(u32 red, u32 green, u32 blue) { return opaque | red << 16 | green << 8 | blue; }

template <class Row>
void convert_rows(u32 height, platform::job_pool::Pool* pool, Row&& convert_row) {
  platform::job_pool::run_bands(pool, conversion_bands(height), [&](u32 band) {
    // A height of 70 makes three bands, the last of them rows 64 to 69.
    const u32 first = band * conversion_band_rows, end = std::min(first + conversion_band_rows, height);
    for (u32 row = first; row < end; ++row) convert_row(row);
  });
}

// `same(pixel, row, column)` tells where something else shows.
template <class Same>
void convert_overlay(const Rgb24Rows& picture, const TexelRows& out, const u8* gamma, std::span<u8> bands,
                     platform::job_pool::Pool* pool, Same&& same) {
  if (bands.size() < conversion_bands(picture.height)) return;
  // Bytes are only ever set to 1 below, so marks from the picture before have to go first.
  std::fill(bands.begin(), bands.end(), u8{0});
  convert_rows(picture.height, pool, [&](u32 row) {
    const u8* in = picture.pixels + row * picture.pitch;
    auto* words = reinterpret_cast<u32*>(out.texels + row * out.pitch);
    bool shown = false;
    for (u32 x = 0; x < picture.width; ++x, in += 3) {
      const bool hidden = same(in, row, x);
      // The comparison sees the colours before gamma; a hidden pixel becomes 0, which is fully
      // transparent.
      words[x] = hidden ? 0 : gamma ? pack(gamma[in[0]], gamma[in[1]], gamma[in[2]]) : pack(in[0], in[1], in[2]);
      shown |= !hidden;
    }
    // All rows of a band belong to one job, so no two jobs write the same byte.
    if (shown) bands[row / conversion_band_rows] = 1;
  });
}

}  // namespace

void pack_rgb24_row(u32* out, const u8* in, u32 count) {
  // The last pixel is written without a further check, so an empty row has to leave here.
  if (!count) return;
  const u32 done = pack_quickly(out, in, count);
  out += done;
  in += std::size_t{done} * 3;
  count -= done;
  // A word at a time takes one byte too many, which the last pixel can't spare.
  for (; count > 1; --count, in += 3) {
    // Bytes 11 22 33 44 load as 0x44332211, turn into 0x11223344, and shift to 0x00112233: the
    // fourth byte, which is the next pixel's red, drops out.
    u32 word;
    std::memcpy(&word, in, sizeof word);
    *out++ = opaque | __builtin_bswap32(word) >> 8;
  }
  *out = pack(in[0], in[1], in[2]);
}

void gamma_xrgb_row(u32* words, u32 count, const u8* gamma) {
  for (u32 i = 0; i < count; ++i) {
    const u32 word = words[i];
    // Works in place and keeps the top byte, so opacity does not pass through the table.
    words[i] = (word & opaque) | static_cast<u32>(gamma[word >> 16 & 0xFF]) << 16 |
               static_cast<u32>(gamma[word >> 8 & 0xFF]) << 8 | gamma[word & 0xFF];
  }
}

void pack_rgb24_rgb565_row(u16* out, const u8* in, u32 count, const u8* gamma) {
  for (u32 i = 0; i < count; ++i, in += 3) {
    const u32 red = gamma ? gamma[in[0]] : in[0], green = gamma ? gamma[in[1]] : in[1],
              blue = gamma ? gamma[in[2]] : in[2];
    // Gamma comes before the low bits are dropped. Red 200, green 100 and blue 50 become 25, 25
    // and 6, packed as 0xCB26.
    out[i] = static_cast<u16>((red >> 3) << 11 | (green >> 2) << 5 | blue >> 3);
  }
}

void convert_rgb24_xrgb(const Rgb24Rows& picture, const TexelRows& out, const u8* gamma,
                        platform::job_pool::Pool* pool) {
  convert_rows(picture.height, pool, [&](u32 row) {
    auto* words = reinterpret_cast<u32*>(out.texels + row * out.pitch);
    pack_rgb24_row(words, picture.pixels + row * picture.pitch, picture.width);
    if (gamma) gamma_xrgb_row(words, picture.width, gamma);
  });
}

void convert_rgb24_rgb565(const Rgb24Rows& picture, const TexelRows& out, const u8* gamma,
                          platform::job_pool::Pool* pool) {
  convert_rows(picture.height, pool, [&](u32 row) {
    pack_rgb24_rgb565_row(reinterpret_cast<u16*>(out.texels + row * out.pitch), picture.pixels + row * picture.pitch,
                          picture.width, gamma);
  });
}

void convert_rgb24_overlay_argb(const Rgb24Rows& picture, const u8* reference, const TexelRows& out, const u8* gamma,
                                std::span<u8> bands, platform::job_pool::Pool* pool) {
  convert_overlay(picture, out, gamma, bands, pool, [&](const u8* pixel, u32 row, u32 x) {
    // The reference is read with the picture's pitch, so it must have the same layout and at least
    // the same size.
    const u8* other = reference + row * picture.pitch + std::size_t{x} * 3;
    return pixel[0] == other[0] && pixel[1] == other[1] && pixel[2] == other[2];
  });
}

void convert_rgb24_keyed_overlay_argb(const Rgb24Rows& picture, std::array<u8, 3> key, const TexelRows& out,
                                      const u8* gamma, std::span<u8> bands, platform::job_pool::Pool* pool) {
  convert_overlay(picture, out, gamma, bands, pool, [key](const u8* pixel, u32, u32) {
    return pixel[0] == key[0] && pixel[1] == key[1] && pixel[2] == key[2];
  });
}

std::array<u8, 3> overlay_key_colour(std::span<const u8> palette) {
  std::array<u32, 256> colours{};
  // Bytes short of a whole entry and entries past the 256th are ignored.
  const std::size_t count = std::min(palette.size() / 4, colours.size());
  for (std::size_t i = 0; i < count; ++i) {
    const u8* entry = palette.data() + i * 4;
    colours[i] = static_cast<u32>(entry[0]) << 16 | static_cast<u32>(entry[1]) << 8 | entry[2];
  }
  std::sort(colours.begin(), colours.begin() + static_cast<std::ptrdiff_t>(count));
  u32 free = 0;
  // Needs ascending order. Colours 0, 0, 1, 3 raise `free` to 1, leave it for the duplicate, raise
  // it to 2, and stop at 3, so 2 is the answer. An empty palette gives black.
  for (std::size_t i = 0; i < count && colours[i] <= free; ++i) free += colours[i] == free;
  return {static_cast<u8>(free >> 16), static_cast<u8>(free >> 8), static_cast<u8>(free)};
}

}  // namespace zq::app
