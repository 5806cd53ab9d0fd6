// The whiteboard: what one player draws arrives on the boards of the others.
#include "ui/hud/players/whiteboard.h"

#include <gtest/gtest.h>

using namespace zq;
using namespace zq::ui::hud;

namespace {

// Carries over everything that waits on one board, batch by batch, until an empty batch says that
// nothing is left. The first byte of a batch is its number of marks, and all of them must be
// taken.
std::vector<std::size_t> send(Whiteboard& from, Whiteboard& to, const MarkerHeard& heard = {}) {
  std::vector<std::size_t> sizes;
  for (std::vector<u8> batch = whiteboard_take_batch(from); !batch.empty(); batch = whiteboard_take_batch(from)) {
    EXPECT_EQ(whiteboard_apply_batch(to, batch, heard), batch[0]);
    sizes.push_back(batch.size());
  }
  return sizes;
}

}  // namespace

TEST(Whiteboard, StrokesTravelInSmallBatches) {
  Whiteboard own, other;
  for (i32 i = 0; i < 20; ++i) whiteboard_draw_line(own, {i, 300}, {i + 1, 301}, 212);
  whiteboard_place_marker(own, {70, 80}, 212, "here");
  std::string heard;
  EXPECT_EQ(send(own, other, [&](u8, const std::string& text) { heard = text; }),
            (std::vector<std::size_t>{97, 97, 49, 13}));
  ASSERT_EQ(other.lines.size(), 20u);
  EXPECT_EQ(other.lines[19].to, (WhiteboardPoint{20, 301}));
  EXPECT_EQ(heard, "here");
  EXPECT_EQ(other.newest, (WhiteboardPoint{70, 80}));
}

TEST(Whiteboard, ChangesAndErasuresArriveToo) {
  Whiteboard own, other;
  whiteboard_place_marker(own, {100, 100}, 80, "");
  whiteboard_draw_line(own, {120, 100}, {400, 100}, 80);
  EXPECT_TRUE(whiteboard_move_marker(own, {100, 100}, {200, 200}));
  EXPECT_TRUE(whiteboard_edit_marker(own, {200, 200}, "base"));
  EXPECT_FALSE(whiteboard_edit_marker(own, {1, 1}, "nobody")) << "and nobody is told";
  send(own, other);
  EXPECT_EQ(other.markers.at(0).text, "base");
  // The line ends at 400, close to this spot, but begins at 120, so it stays. The erasure at (125,
  // 95) is five off its beginning and takes it away.
  whiteboard_area_erase(own, {390, 100});
  EXPECT_EQ(own.lines.size(), 1u) << "a line belongs to where it begins";
  whiteboard_spot_erase(own, {125, 95});
  send(own, other);
  EXPECT_TRUE(other.lines.empty());
  EXPECT_EQ(other.markers.size(), 1u);
}

TEST(Whiteboard, MarkersAreFoundNearby) {
  Whiteboard board;
  whiteboard_place_marker(board, {100, 100}, 80, "old");
  whiteboard_place_marker(board, {100, 100}, 80, "new");
  // Of two markers in one place the newer is found, so what was put on top is what one gets. Nine
  // pixels to the right still count, ten to the left don't.
  EXPECT_EQ(whiteboard_marker_at(board, {109, 100}), 1);
  EXPECT_EQ(whiteboard_marker_at(board, {90, 100}), -1);
}

TEST(Whiteboard, DamagedBatchesEndAtTheDamage) {
  Whiteboard board;
  const std::vector<u8> line{1, 0, 1, 0, 2, 0, 9, 0, 3, 0, 4, 0};
  // The count promises three lines but only two follow. Both are kept, and the result tells how
  // many were really there.
  std::vector<u8> batch{3};
  for (int i = 0; i < 2; ++i) batch.insert(batch.end(), line.begin(), line.end());
  EXPECT_EQ(whiteboard_apply_batch(board, batch, {}), 2u);
  // This text has no closing zero, so its end is unknown and the marker is dropped. Below, 77 is
  // no kind of mark, and since its length can't be known either, reading stops there.
  EXPECT_EQ(whiteboard_apply_batch(board, std::vector<u8>{1, 3, 0, 1, 0, 2, 0, 9, 'n', 'o', ' ', 'e', 'n', 'd'}, {}),
            0u);
  EXPECT_EQ(whiteboard_apply_batch(board, std::vector<u8>{1, 77, 0, 0, 0, 0, 0}, {}), 0u);
  EXPECT_EQ(board.lines.size(), 2u);
  EXPECT_TRUE(board.markers.empty());
}

TEST(Whiteboard, AFloodOfMarksPushesOutTheOldest) {
  Whiteboard board;
  const std::vector<u8> last{1, 3, 0, 7, 0, 7, 0, 9, 0}, line{1, 1, 0, 1, 0, 2, 0, 9, 0, 3, 0, 4, 0};
  // Far more than the limits of 10,000 markers and 100,000 lines, so that both lists must drop
  // marks. The marker sent last must survive.
  for (int i = 0; i < 200'000; ++i) {
    whiteboard_apply_batch(board, std::vector<u8>{1, 3, 0, 1, 0, 2, 0, 9, 0}, {});
    whiteboard_apply_batch(board, line, {});
  }
  whiteboard_apply_batch(board, last, {});
  EXPECT_LE(board.markers.size(), 10'000u);
  EXPECT_LE(board.lines.size(), 100'000u);
  EXPECT_EQ(board.markers.back().at, (WhiteboardPoint{7, 7}));
}
