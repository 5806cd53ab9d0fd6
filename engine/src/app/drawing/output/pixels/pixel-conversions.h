// Pixel conversions: pictures of red, green and blue as textures want them, in bands over the job pool.
#pragma once

#include <array>
#include <span>

#include "base/numbers.h"

namespace zq::platform::job_pool {
class Pool;
}

namespace zq::app {

struct Rgb24Rows {
  const u8* pixels = nullptr;
  std::size_t pitch = 0;  // bytes from one row to the next
  u32 width = 0, height = 0;
};
struct TexelRows {
  u8* texels = nullptr;
  std::size_t pitch = 0;
};

inline constexpr u32 conversion_band_rows = 32;
constexpr u32 conversion_bands(u32 height) { return (height + conversion_band_rows - 1) / conversion_band_rows; }

// Words of 0xFFRRGGBB. A gamma table has 256 bytes; null changes nothing.
void pack_rgb24_row(u32* out, const u8* in, u32 count);
void gamma_xrgb_row(u32* words, u32 count, const u8* gamma);
void pack_rgb24_rgb565_row(u16* out, const u8* in, u32 count, const u8* gamma);

void convert_rgb24_xrgb(const Rgb24Rows& picture, const TexelRows& out, const u8* gamma,
                        platform::job_pool::Pool* pool);
void convert_rgb24_rgb565(const Rgb24Rows& picture, const TexelRows& out, const u8* gamma,
                          platform::job_pool::Pool* pool);

// Overlays are transparent where the picture equals the reference, or the key colour. `bands` has a byte for each
// band and tells which hold a pixel that shows; with too few of them nothing is written.
void convert_rgb24_overlay_argb(const Rgb24Rows& picture, const u8* reference, const TexelRows& out, const u8* gamma,
                                std::span<u8> bands, platform::job_pool::Pool* pool);
void convert_rgb24_keyed_overlay_argb(const Rgb24Rows& picture, std::array<u8, 3> key, const TexelRows& out,
                                      const u8* gamma, std::span<u8> bands, platform::job_pool::Pool* pool);

// The lowest colour that no entry of a palette has, 4 bytes an entry.
std::array<u8, 3> overlay_key_colour(std::span<const u8> palette);

}  // namespace zq::app
