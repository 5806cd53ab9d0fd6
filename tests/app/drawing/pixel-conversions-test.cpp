/*
 * Converts a small RGB picture to 32-bit and 16-bit texels and checks the pixels against a plain
 * formula. The overlay conversions are checked for what they leave out: a pixel equal to the
 * reference picture, or to a key colour, becomes 0. They also report in one flag for each band of
 * rows whether it holds something to show. The last test picks such a key colour from a palette.
 */
#include "app/drawing/output/pixels/pixel-conversions.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "platform/processes/job-pool.h"

using namespace zq;
using namespace zq::app;

namespace {

// 37 x 65 pixels: three bands, the last of one row.
constexpr u32 width = 37, height = 65;

// Bytes rise by 7 or 8 and wrap at 256, so neighbouring channels differ and swapped ones would
// show. The first pixel is 0, 7, 15.
std::vector<u8> picture() {
  std::vector<u8> pixels(width * height * 3);
  for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<u8>(i * 31 >> 2);
  return pixels;
}

}  // namespace

TEST(PixelConversions, PackEveryPixelWithAndWithoutThreads) {
  const std::vector<u8> pixels = picture();
  std::array<u8, 256> brighter{};
  for (std::size_t i = 0; i < 256; ++i) brighter[i] = static_cast<u8>(255 - i / 2);
  // Stands in for the missing table, so that one formula checks both cases.
  std::array<u8, 256> same{};
  std::iota(same.begin(), same.end(), u8{0});
  platform::job_pool::Pool pool{4};

  // The casts give both entries of the list one type; a bare nullptr beside a pointer would not
  // compile here.
  for (const u8* gamma : {static_cast<const u8*>(nullptr), static_cast<const u8*>(brighter.data())}) {
    for (platform::job_pool::Pool* threads : {static_cast<platform::job_pool::Pool*>(nullptr), &pool}) {
      std::vector<u32> words(width * height);
      std::vector<u16> halves(width * height);
      convert_rgb24_xrgb({pixels.data(), width * 3, width, height}, {reinterpret_cast<u8*>(words.data()), width * 4},
                         gamma, threads);
      convert_rgb24_rgb565({pixels.data(), width * 3, width, height}, {reinterpret_cast<u8*>(halves.data()), width * 2},
                           gamma, threads);
      const u8* table = gamma ? gamma : same.data();
      for (std::size_t i = 0; i < words.size(); ++i) {
        const u32 red = table[pixels[i * 3]], green = table[pixels[i * 3 + 1]], blue = table[pixels[i * 3 + 2]];
        ASSERT_EQ(words[i], 0xFF000000 | red << 16 | green << 8 | blue) << i;
        // Keeps the upper 5, 6 and 5 bits. Without gamma the first pixel, 0, 7, 15, becomes 0 | 1
        // << 5 | 1 = 33.
        ASSERT_EQ(halves[i], (red >> 3) << 11 | (green >> 2) << 5 | blue >> 3) << i;
      }
    }
  }
}

TEST(PixelConversions, OverlaysShowOnlyWhatDiffers) {
  const std::vector<u8> reference = picture();
  std::vector<u8> pixels = reference;
  const std::size_t changed = 40 * width + 5;  // in the second band
  // The smallest possible difference, one bit of green, must be enough.
  pixels[changed * 3 + 1] ^= 1;
  // Starts with 7 everywhere, to tell a texel that was written as 0 from one that was not touched.
  std::vector<u32> words(width * height, 7);
  const TexelRows out{reinterpret_cast<u8*>(words.data()), width * 4};
  const Rgb24Rows rows{pixels.data(), width * 3, width, height};

  // Two flags cannot hold three bands, and the call must then write nothing.
  std::array<u8, 2> too_few{};
  convert_rgb24_overlay_argb(rows, reference.data(), out, nullptr, too_few, nullptr);
  EXPECT_EQ(words, std::vector<u32>(width * height, 7));

  // The nines show that flags of unchanged bands are set to 0 and not just left.
  std::array<u8, 3> bands{9, 9, 9};
  convert_rgb24_overlay_argb(rows, reference.data(), out, nullptr, bands, nullptr);
  EXPECT_EQ(bands, (std::array<u8, 3>{0, 1, 0}));
  for (std::size_t i = 0; i < words.size(); ++i) ASSERT_EQ(words[i] != 0, i == changed) << i;

  const std::array<u8, 3> key{pixels[0], pixels[1], pixels[2]};
  convert_rgb24_keyed_overlay_argb(rows, key, out, nullptr, bands, nullptr);
  EXPECT_EQ(words[0], 0u);
  EXPECT_EQ(words[changed] >> 24, 0xFFu);
}

TEST(PixelConversions, TheKeyColourIsTheLowestThatNothingHas) {
  // Entries take four bytes, of which the fourth does not count. In the last case 0, 0, 0 and 0,
  // 0, 1 are both taken, the latter with a 9 behind it, so the key is 0, 0, 2.
  const struct {
    std::vector<u8> palette;
    std::array<u8, 3> key;
  } cases[] = {
      {{}, {0, 0, 0}},
      {{0, 0, 1, 0}, {0, 0, 0}},
      {{0, 0, 1, 0, 5, 5, 5, 0, 0, 0, 0, 0, 0, 0, 1, 9}, {0, 0, 2}},
  };
  for (const auto& c : cases) EXPECT_EQ(overlay_key_colour(c.palette), c.key) << c.palette.size();
}
