/*
 * Checks the cursor pictures that the program draws itself: a hand, and a set of moving cursors
 * made from a list of names. Both are drawn with the colours of a given palette and come back as
 * frames with pixels and a mask. The tests hand them a plain grey palette and read single pixels,
 * without a window or a match.
 */
#include <gtest/gtest.h>

#include "app/match/view/pointer/drawn-hand.h"
#include "app/match/view/pointer/replacement-cursors.h"

using namespace zq;
using namespace zq::app;

namespace {

// Four bytes make one colour, so entry 5 is bytes 20 to 23, all of them 5.
std::array<u8, 1024> greys() {
  std::array<u8, 1024> palette{};
  for (std::size_t i = 0; i < palette.size(); ++i) palette[i] = static_cast<u8>(i / 4);
  return palette;
}

}  // namespace

TEST(Cursors, TheHandKeepsClearOfItsOwnColours) {
  auto palette = greys();
  EXPECT_EQ(drawn_hand(palette).frames[0].transparent, 0);
  // Entries 0 and 1 become a dark and a light grey that the hand itself uses, so the transparent
  // index has to move on to 2.
  for (const std::size_t i : {0, 1}) std::fill_n(&palette[i * 4], 3, i ? u8{238} : u8{20});
  const auto hand = drawn_hand(palette).frames[0];
  EXPECT_EQ(hand.transparent, 2);
  EXPECT_EQ(hand.pixels[9], 0) << "its topmost finger";
  EXPECT_EQ(hand.mask[8], 0);
}

TEST(Cursors, TheDrawnSetMoves) {
  // Name 0 stands for no cursor, so 23 names give 22 sequences, and number 1 is found at index 0.
  const char* names[23] = {""};
  std::fill(names + 1, names + 23, "cursor");
  const auto palette = greys();
  const auto set = replacement_cursors::make(palette, names).sequences;
  ASSERT_EQ(set.size(), 22u);
  const auto drawn = [&](std::size_t number, std::size_t frame, int x, int y) {
    return set[number - 1].frames[frame].mask[static_cast<std::size_t>(y * 32 + x)] != 0;
  };
  EXPECT_EQ(set[18].frames.size(), 1u);
  EXPECT_EQ(set[18].frames[0].origin_x, 3);
  // The point lies 11 above the middle of a picture 32 wide. A ring of 9 with its outline ends at
  // 10; one of 10 reaches it.
  EXPECT_FALSE(drawn(1, 1, 16, 5)) << "a ring of 9 and its outline";
  EXPECT_TRUE(drawn(1, 2, 16, 5)) << "grows to 10";
  for (const auto& sequence : set) {
    for (const auto& frame : sequence.frames) {
      EXPECT_TRUE(std::any_of(frame.mask.begin(), frame.mask.end(), [](u8 mask) { return mask == 255; }));
    }
  }
}
