/*
 * Checks how the place and format of the samples are found in RIFF, DIGI and raw data, and how a
 * position becomes a left and right gain. Files are built in memory, and describe_wave moves a
 * cursor over them while it fills a layout. The offsets expected follow from the sizes of the
 * headers written.
 */
#include "audio/wave-container.h"

#include <gtest/gtest.h>

#include "audio/placement.h"
#include "audio/wave-file.h"

using namespace zq;
using namespace zq::audio;
using test::format_chunk;
using test::riff_file;

namespace {

// The rate sits at offset 22 and the samples start at 8 + 14 + 4 + 6 + 8 = 40.
std::vector<u8> digi_file(u32 rate) {
  test::ByteWriter file;
  file.text("DIGI", 8);
  file.text("HSHD", 14);
  file.put(rate);
  file.text("", 6);
  file.text("SDAT", 8);
  file.text("samples", 7);
  return file.bytes;
}

}  // namespace

TEST(WaveContainer, FindsTheSamples) {
  const struct {
    const char* name;
    std::vector<u8> file;
    bool described;
    WaveLayout layout;
  } cases[] = {
      {"riff",
       riff_file({format_chunk(1, 2, 22'050, 16), {"data", {1, 2, 3, 4}}}),
       true,
       {WaveKind::riff, {22'050, 16, 2}, 44, 4}},
      {"odd chunk before",
       riff_file({{"LIST", {1, 2, 3}}, format_chunk(1, 1, 8000, 8), {"data", {1}}}, false),
       true,
       {WaveKind::riff, {8000, 8, 1}, 55, 1}},
      {"short format", riff_file({format_chunk(1, 2, 22'050, 16, 14), {"data", {1, 2}}}), false, {}},
      {"no samples", riff_file({format_chunk(1, 2, 22'050, 16), {"data", {}}}), false, {}},
      {"no data chunk", riff_file({format_chunk(1, 2, 22'050, 16)}), false, {}},
      {"cut", {'R', 'I', 'F', 'F', 0xff, 0xff, 0xff, 0x7f, 'W', 'A', 'V', 'E'}, false, {}},
      {"digi", digi_file(22'050), true, {WaveKind::digi, {22'050, 8, 1}, 40, 7}},
      {"digi at an odd rate", digi_file(11'000), true, {WaveKind::digi, {11'025, 8, 1}, 40, 7}},
      {"raw", {1, 2, 3}, true, {WaveKind::raw, {11'025, 8, 1}, 0, 3}},
      {"empty", {}, true, {WaveKind::raw, {11'025, 8, 1}, 0, 0}},
  };
  // In "odd chunk before" no pad byte is written and none is skipped: 12 + 11 + 24 + 8 = 55. A
  // DIGI rate of 11,000 is read as 11,025, and data with neither tag counts as raw from offset 0,
  // even when empty.
  for (const auto& c : cases) {
    WaveCursor cursor = wave_cursor(c.file.data(), static_cast<u32>(c.file.size()));
    WaveLayout layout;
    ASSERT_EQ(describe_wave(cursor, layout), c.described) << c.name;
    if (!c.described) continue;
    EXPECT_EQ(layout.kind, c.layout.kind) << c.name;
    EXPECT_EQ(layout.format, c.layout.format) << c.name;
    EXPECT_EQ(layout.data_offset, c.layout.data_offset) << c.name;
    EXPECT_EQ(layout.data_size, c.layout.data_size) << c.name;
    // The cursor must end at the first sample, ready for reading.
    EXPECT_EQ(cursor.position, layout.data_offset) << c.name;
  }
}

TEST(Placement, IsHeardLeftAndRight) {
  const struct {
    VoicePosition position;
    f32 least, left, right;
  } cases[] = {{{10, 0, 0}, 1, 0, 0.1f},
               {{-10, 0, 0}, 1, 0.1f, 0},
               {{0, 0, 0}, 1, 1, 1},
               {{0, 5, 0}, 0, 1, 1},
               {{3, 0, 4}, 10, 0.4f, 1}};
  for (const auto& c : cases) {
    // Beyond the least distance the gain is least / distance, and the far side loses the share x /
    // distance: {3, 0, 4} is 5 away, within 10, so right is 1 and left 1 - 3/5 = 0.4. A least
    // distance of 0 means no falloff.
    const auto gain = spatial_stereo_gain(voice_spatial(true, c.least, 1e20f, &c.position));
    EXPECT_FLOAT_EQ(gain.left, c.left) << c.position.x;
    EXPECT_FLOAT_EQ(gain.right, c.right) << c.position.x;
  }
  EXPECT_TRUE(voice_spatial(true, 1, 2, nullptr).unplaced);
  EXPECT_EQ(spatial_stereo_gain({}).left, 1);
}
