/*
 * Checks small building blocks of the display with values worked out by hand: the cursor that
 * steps through a sprite animation, the sampling of textures along a line, sprites with a depth
 * for each pixel, and the choice of the next display mode. The tests share no state. Within a test
 * the calls build on each other, since cursors and sprites carry the result of one call into the
 * next.
 */
#include <gtest/gtest.h>

#include "formats/pictures/gaf.h"
#include "present/sprites/depth-sprites.h"
#include "present/texture-rows.h"
#include "present/world/display-modes.h"
#include "sim/models/sprite-animation.h"
#include "test-display.h"

namespace zq {
namespace {

using namespace sim::sprite_animation;

formats::gaf::Sequence sequence_of(u16 flags, std::initializer_list<i16> durations) {
  formats::gaf::Sequence sequence;
  sequence.flags = flags;
  for (const i16 duration : durations) sequence.frames.emplace_back().duration = duration;
  return sequence;
}

TEST(SpriteAnimation, ShowsEachFrameForItsTicks) {
  const auto one = sequence_of(1, {3});
  Cursor cursor;
  // There is no frame 9 in a sequence of one, so the cursor starts at frame 0.
  EXPECT_EQ(initialize(cursor, &one, 9), 1);
  EXPECT_EQ(cursor.frame, 0);
  EXPECT_FALSE(tick(cursor));
  EXPECT_FALSE(tick(cursor));
  EXPECT_TRUE(tick(cursor));
  EXPECT_EQ(cursor.time_left, 3);
  EXPECT_EQ(advance_elapsed_bounded(cursor, 100, 100), Advance::same_frame);

  // The low byte of 0x100 is zero, so this sequence does not repeat. The second tick still reports
  // a change, from the last frame to none.
  const auto two = sequence_of(0x100, {1, 1});
  EXPECT_EQ(initialize(cursor, &two, 0), 0) << "only the low byte counts";
  EXPECT_TRUE(tick(cursor));
  EXPECT_EQ(current_frame(cursor), &two.frames[1]);
  EXPECT_TRUE(tick(cursor));
  EXPECT_EQ(current_frame(cursor), nullptr);
  EXPECT_FALSE(tick(cursor));
}

TEST(SpriteAnimation, TakesLongStepsAtOnce) {
  const auto three = sequence_of(0, {2, 2, 2}), still = sequence_of(1, {0, 0});
  Cursor cursor;
  initialize(cursor, &three, 0);
  // Two frames use up 4 of the 5 ticks, and the third has 1 of its 2 left. The next 5 ticks run
  // past the end, where the cursor lets go of its sequence.
  EXPECT_EQ(advance_elapsed_bounded(cursor, 5, 100), Advance::new_frame);
  EXPECT_EQ(cursor.frame, 2);
  EXPECT_EQ(cursor.time_left, 1);
  EXPECT_EQ(advance_elapsed_bounded(cursor, 5, 100), Advance::ended);
  EXPECT_EQ(cursor.frame, 3);
  EXPECT_EQ(cursor.sequence, nullptr);
  initialize(cursor, &still, 0);
  // Frames of no duration use up no time, so a repeating sequence of them would go round forever
  // without the limit on steps.
  EXPECT_EQ(advance_elapsed_bounded(cursor, 1, 1000), Advance::step_limit);
}

TEST(TextureRows, ReadAlongALine) {
  std::vector<u8> texture(32 * 32);
  for (std::size_t i = 0; i < texture.size(); ++i) texture[i] = static_cast<u8>(i / 32 * 8 + i % 32 / 4);
  std::array<u8, 6> out;
  // Positions are in 16.16 fixed point: the start is column 0.5, row 1.5, and each step goes 4
  // columns and 1 row on. The second sample is column 4, row 2, so 2 * 8 + 4 / 4 = 17.
  present::sample_texture_row_w32(out.data(), texture.data(), 6, 0x8000, 0x18000, 0x40000, 0x10000);
  EXPECT_EQ(out, (std::array<u8, 6>{8, 17, 26, 35, 44, 53}));

  auto surface = present::create_surface(11, 6);
  for (std::size_t i = 0; i < surface.storage.size(); ++i) surface.storage[i] = static_cast<u8>(i);
  present::sample_surface_line(out.data(), surface.surface, 10, 5, 0, 0, 6);
  // A row has 11 bytes, so 65 is row 5, column 10, and 53 is row 4, column 9.
  EXPECT_EQ(out, (std::array<u8, 6>{65, 53, 40, 27, 14, 1}));
}

TEST(DepthSprites, ShowWhatIsNearer) {
  test::TestDisplay display;
  auto from = present::create_two_plane_sprite(3, 1), to = present::create_two_plane_sprite(4, 1);
  // The first half of the storage holds colours, the second half depths, where a larger number is
  // nearer.
  from.storage = {1, 2, 0, 10, 10, 10};
  to.storage = {9, 9, 9, 9, 50, 15, 16, 0};
  // The added 5 makes each depth 15. That draws over an equal 15 but not over 16, and the third
  // pixel stays out because colour 0 is transparent.
  present::composite_depth_sprite(from.sprite, to.sprite, 1, 0, 5);
  EXPECT_EQ(to.storage, (std::vector<u8>{9, 1, 9, 9, 50, 15, 16, 0}));
  // 10 + 255 becomes 9 in a byte, which lies behind the 50. A sum that stopped at 255 would be
  // drawn.
  present::composite_depth_sprite(from.sprite, to.sprite, -1, 0, 255);
  EXPECT_EQ(to.storage[0], 9);
  auto narrow = present::create_two_plane_sprite(2, 2);
  narrow.storage = {9, 9, 9, 9, 0, 0, 0, 0};
  present::composite_depth_sprite(from.sprite, narrow.sprite, 1, 0, 0);
  EXPECT_EQ(narrow.storage, (std::vector<u8>{9, 1, 9, 9, 0, 10, 0, 0})) << "cut at the edge";

  present::tint_sprite_below_depth(to.sprite, 15);
  EXPECT_EQ(to.storage[1], display.context.blue_table[1]);
  EXPECT_EQ(to.storage[2], 9);
  present::clear_sprite_below_depth(to.sprite, 15);
  EXPECT_EQ(to.storage, (std::vector<u8>{9, 0, 9, 0, 50, 15, 16, 0}));
}

TEST(DisplayModes, GoRoundInOrder) {
  using namespace present::world_renderer;
  DisplayMode modes[]{{800, 600, 1}, {640, 480, 2}, {320, 200, 3}, {640, 400, 4}, {1024, 768, 5}}, next;
  // The step after the largest mode comes round to 640 x 480, past the two smaller ones. As 640 x
  // 400 is no stop on the round, starting from it fails below.
  EXPECT_TRUE(cycle_display_mode(modes, 5, 1024, 768, false, next));
  EXPECT_EQ(next.detail, 2u);
  EXPECT_TRUE(cycle_display_mode(modes, 3, 640, 480, true, next));
  EXPECT_EQ(next.detail, 5u);
  EXPECT_FALSE(cycle_display_mode(modes, 3, 640, 400, true, next));
}

}  // namespace
}  // namespace zq
