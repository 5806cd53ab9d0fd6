// The list of camera feeds and its file, and the sizes and places of the panel.
#include "render/panel/feeds.h"

#include <gmock/gmock.h>

#include <fstream>

#include "render/panel/pacing.h"
#include "render/panel/panel-window.h"
#include "support/places.h"

namespace kry::render {
namespace {

using namespace std::chrono_literals;
using Selected = std::array<std::size_t, 2>;

// Checks the camera feeds and the panel's measures without a window. The list must keep a usable
// selection while feeds come and go, and its file must give back what is sound in it. The rest are
// calculations of size, pace and place, with the time passed in as a value, so nothing has to
// wait.
TEST(CameraFeeds, KeepTheirSelectionUsable) {
  CameraFeedList feeds;
  while (feeds.add({})) {
  }
  EXPECT_EQ(feeds.entries.back().name, "Custom POV 16");
  EXPECT_FALSE(feeds.remove(2));
  // Removing feed 5 shifts the selected 18 down to 17, and removing that last one wraps round to
  // 1.
  feeds.enable(0, false);
  EXPECT_EQ(feeds.selected, (Selected{18, 1}));
  EXPECT_TRUE(feeds.remove(5));
  EXPECT_EQ(feeds.selected, (Selected{17, 1}));
  EXPECT_TRUE(feeds.remove(17));
  EXPECT_EQ(feeds.selected, (Selected{1, 1})) << "past the disabled first";
  for (std::size_t i = feeds.entries.size(); i-- > 0;) feeds.enable(i, false);
  EXPECT_EQ(feeds.selected, (Selected{1, 1}));
}

TEST(CameraFeeds, ReadWhatIsSoundOfTheirFile) {
  const zq::test::TemporaryFolder folder;
  const auto file = folder.path() / "feeds.txt";
  const auto loaded = [&](const std::string& text) {
    // The temporary stream lives until the return expression ends, so without the flush the text
    // could still be in its buffer when the file is read.
    return std::ofstream{file} << text << std::flush, load_camera_feeds(file);
  };
  const std::string rest = " 1 2 3 0 2 0.01\n", sound = "\"A \\\"b\\\"\" 0" + rest;
  // The number counts the feeds kept beside the three built-in ones. A wrong first number costs
  // the sound line too, a faulty line just itself.
  const std::pair<std::string, std::size_t> cases[] = {
      {"2 1 1 1\n" + sound, 0},
      {"1 1 1 1\n" + std::string(300, 'x') + " 1" + rest + sound, 1},
      {"1 1 1 1\n\"\xff\" 1" + rest + sound, 1},
      {"1 1 1 1\n" + sound + "x 2" + rest + sound, 1},
  };
  for (const auto& [text, count] : cases) EXPECT_EQ(loaded(text).entries.size(), 3 + count) << text;

  ASSERT_TRUE(store_camera_feeds(loaded("1 1 7 0\n" + sound), folder.path() / "new" / "feeds.txt"));
  std::stringstream written;
  written << std::ifstream{folder.path() / "new" / "feeds.txt"}.rdbuf();
  // Values out of range are replaced, not refused: 7 became 1, 2 became 1.5 and 0.01 became 0.15.
  EXPECT_EQ(written.str(), "1 1 1 0\n\"A \\\"b\\\"\" 0 1 2 3 0 1.5 0.150000006\n");
}

TEST(CameraPanelSizes, FitThePixelBudget) {
  // A square of 1000 shrinks to 960, which has the 921600 pixels of 1280 by 720.
  const std::pair<std::array<int, 2>, PictureSize> cases[] = {
      {{2000, 100}, {1280, 180}}, {{100, 2000}, {320, 960}}, {{1000, 1000}, {960, 960}}, {{1600, 900}, {1280, 720}},
      {{300, 300}, {320, 320}},   {{396, 255}, {396, 255}},  {{0, 5}, {640, 360}}};
  for (const auto& [area, size] : cases)
    EXPECT_EQ(picture_size_for(area[0], area[1]), size) << area[0] << 'x' << area[1];
}

TEST(CameraPanelSizes, SettleBeforeTheyTakeEffect) {
  const PanelClock::time_point start{};
  SettlingSize size;
  EXPECT_TRUE(size.update({400, 300}, start));
  EXPECT_FALSE(size.update({401, 300}, start));
  EXPECT_FALSE(size.update({401, 300}, start + 79ms));
  EXPECT_TRUE(size.update({401, 300}, start + 80ms));
  // A width that changes every 50 ms never rests for 80 ms, yet is taken after 250 ms.
  for (std::uint32_t step = 0; step <= 5; ++step)
    EXPECT_EQ(size.update({500 + step, 300}, start + 1s + 50ms * step), step == 5);
}

TEST(CameraPanelPacing, TakesThirtyScenesASecond) {
  ScenePacing pacing;
  int taken = 0;
  // Waiting 33.3 ms from the last scene would round up to 35 ms here and take 286, so lateness
  // must not add up.
  for (PanelClock::time_point now{}; now < PanelClock::time_point{9990ms}; now += 7ms)
    if (pacing.allows(now)) pacing.accept(now), ++taken;
  EXPECT_EQ(taken, 300);
}

TEST(CameraPanelPlaces, AvoidTheGameWhereTheyCan) {
  using panel_window::Rect;
  EXPECT_EQ(panel_window::docked_place(1000, 700), (Rect{632, 8, 360, 523}));
  EXPECT_EQ(panel_window::docked_place(1920, 480), (Rect{1492, 8, 420, 464}));
  EXPECT_EQ(panel_window::docked_place(300, 200), (Rect{0, 8, 300, 200}));
  // The panel stands 12 pixels beside, above or below the game, or over its top right corner when
  // no side has room.
  const std::array<Rect, 2> cases[] = {{{{100, 900, 800, 500}, {912, 837, 420, 563}}},
                                       {{{700, 50, 800, 600}, {268, 50, 420, 563}}},
                                       {{{100, 700, 1400, 600}, {100, 125, 420, 563}}},
                                       {{{100, 0, 1400, 600}, {100, 612, 420, 563}}},
                                       {{{0, 0, 1600, 1400}, {1180, 0, 420, 563}}}};
  for (const auto& [game, place] : cases)
    EXPECT_EQ(panel_window::floating_place(game, {0, 0, 1600, 1400}), place) << game.y;
}

}  // namespace
}  // namespace kry::render
