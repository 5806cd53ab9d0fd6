/*
 * Steps a cursor through picture sequences, first tick by tick and then over many ticks in one
 * call. Initialize binds the cursor to a sequence, which must stay alive while the cursor points
 * to it, and sequences whose flags have a low byte of 1 repeat while those with 0 end.
 */
#include "sim/models/sprite-animation.h"

#include <gtest/gtest.h>

#include "formats/pictures/gaf.h"

namespace zq::sim::sprite_animation {
namespace {

formats::gaf::Sequence sequence_of(u16 flags, std::initializer_list<i16> durations) {
  formats::gaf::Sequence sequence;
  sequence.flags = flags;
  for (const i16 duration : durations) sequence.frames.emplace_back().duration = duration;
  return sequence;
}

TEST(SpriteAnimation, ShowsEachFrameForItsTicks) {
  const auto one = sequence_of(1, {3});
  Cursor cursor;
  EXPECT_EQ(initialize(cursor, &one, 9), 1);
  EXPECT_EQ(cursor.frame, 0);
  EXPECT_FALSE(tick(cursor));
  EXPECT_FALSE(tick(cursor));
  EXPECT_TRUE(tick(cursor));
  EXPECT_EQ(cursor.time_left, 3);
  // 100 ticks restart the single frame of 3 ticks many times, but the picture stays the same, so
  // no new frame is reported.
  EXPECT_EQ(advance_elapsed_bounded(cursor, 100, 100), Advance::same_frame);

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
  // Five ticks use up 2 + 2 and one tick of the third frame, which leaves 1.
  EXPECT_EQ(advance_elapsed_bounded(cursor, 5, 100), Advance::new_frame);
  EXPECT_EQ(cursor.frame, 2);
  EXPECT_EQ(cursor.time_left, 1);
  EXPECT_EQ(advance_elapsed_bounded(cursor, 5, 100), Advance::ended);
  EXPECT_EQ(cursor.frame, 3);
  EXPECT_EQ(cursor.sequence, nullptr);
  initialize(cursor, &still, 0);
  // Frames without duration use up no time, so a repeating sequence of them would go round forever
  // without the step limit.
  EXPECT_EQ(advance_elapsed_bounded(cursor, 1, 1000), Advance::step_limit);
}

}  // namespace
}  // namespace zq::sim::sprite_animation
