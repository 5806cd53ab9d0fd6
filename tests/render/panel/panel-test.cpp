// The panel of the combat cameras on a display of its own, worked by hand, with real pictures.
#include "render/panel/panel.h"

#include <gmock/gmock.h>

#include <fstream>
#include <regex>

#include "../device/stage.h"
#include "control/documents.h"
#include "formats/pictures/png.h"
#include "platform/forms/loop.h"
#include "render/panel/panel-window.h"
#include "support/hand.h"
#include "support/places.h"
#include "support/virtual-display.h"

namespace kry::render {
namespace {

namespace forms = zq::platform::forms;
namespace json = zq::app::local_control;
namespace window = panel_window;
using testing::EndsWith, testing::HasSubstr, testing::StartsWith;

std::string contents(const std::filesystem::path& file) {
  return (std::stringstream{} << std::ifstream{file, std::ios::binary}.rdbuf()).str();
}

// The ground lies flat at 5, so the fixture's eye at height 25 has the clearance of 20 that the
// snapshot's summary must report.
Scene red_scene() {
  Scene scene = test::unlit_scene();
  scene.clear_color = {1, 0, 0, 1};
  scene.terrain = std::make_shared<Terrain>(Terrain{2, 2, 100, {5, 5, 5, 5}});
  return scene;
}

// A form stands in for the game's window. Whenever the hand rests, the game draws a frame.
class CameraPanel : public testing::Test {
 protected:
  // The order matters: the panel needs the game's native window, and open() waits through the
  // hand. As frame() uses the panel, nothing may wait before open() has made it.
  void SetUp() override {
    if (zq::test::display_of_this_process().name().empty()) GTEST_SKIP() << "no Xvfb";
    game.dock(0, {20, 20, 1000, 700});
    ASSERT_TRUE(game.show());
    hand.emplace(zq::test::display_of_this_process().name(), [this] { frame(); });
    open(folder.path() / "feeds.txt");
  }

  // Opening again destroys the earlier panel before the new one is built, so the feeds are read
  // afresh from the file.
  void open(const std::filesystem::path& feeds) {
    panel.emplace(PanelHost{game.native(), nullptr, feeds});
    panel->set_visible(true);
    ASSERT_TRUE(hand->until([&] { return panel->last_frame() != nullptr; })) << panel->statistics().failure;
  }

  void frame() {
    forms::wait(5);
    panel->poll();
    // The tick moves on by one while running is true and stands still otherwise.
    scene.tick += running;
    if (panel->wants_scene()) panel->submit(scene, {camera, camera}, false, {available, true});
  }

  // Waits for the window to be viewable before the hand turns to it. The rectangle is looked up
  // anew each time because docking changes the panel's size.
  forms::Rect use(int id) {
    hand->until([&] { return forms::look_at_window(panel->form().native()).viewable; });
    hand->use(panel->form().native());
    return panel->form().at(id).rect;
  }
  void click(int id) {
    const forms::Rect place = use(id);
    hand->click(place.x + 10, place.y + 10);
  }
  // Looks at the middle of the picture until the colour, written as 0xRRGGBB, appears, since a
  // picture follows its scene with a delay.
  bool shows(std::uint32_t colour) {
    const forms::Rect image = use(window::image);
    return hand->until([&] { return hand->pixel(image.x + image.w / 2, image.y + image.h / 2) == colour; });
  }
  // Polls first, so that the text reflects what has happened since the last frame.
  std::string text(int id) { return panel->poll(), panel->form().text(id); }

  // Members are destroyed from the last to the first: the hand goes before the panel its callback
  // uses, the panel before the game's window, and the folder after them.
  zq::test::TemporaryFolder folder;
  forms::Form game{{"Game", 1000, 700}};
  std::optional<CinematicPanel> panel;
  std::optional<zq::test::Hand> hand;
  Scene scene = red_scene();
  Camera camera = test::eye_at({10, 25, 10}, {50, 5, 50});
  bool running = true, available = true;
};

TEST_F(CameraPanel, DocksPausesAndHides) {
  // The game spans 20 to 1020 across, and 12 pixels further on the panel starts at 1032.
  EXPECT_EQ(panel->form().frame(), (forms::Rect{1032, 20, 420, 563}));
  EXPECT_TRUE(shows(0xff0000));
  EXPECT_FALSE(panel->captures_pointer(700, 100));

  click(window::dock);
  // The picture is 24 pixels narrower than the panel, here 360 - 24 = 336.
  ASSERT_TRUE(hand->until([&] { return panel->docked() && panel->last_frame()->width == 336; }));
  EXPECT_EQ(panel->form().frame(), (forms::Rect{652, 28, 360, 523}));
  // Pointer positions count from the game's corner, where the docked panel covers 632 up to but
  // not including 992. On the display that is 20 further.
  EXPECT_TRUE(panel->captures_pointer(632, 8) && !panel->captures_pointer(992, 8));

  click(window::pause);
  ASSERT_TRUE(hand->until([&] { return panel->paused(); }));
  EXPECT_THAT(text(window::status), EndsWith(" - paused"));
  EXPECT_FALSE(panel->wants_scene());
  // With no scene wanted, frame() submits nothing, so the blue must not arrive until the pause
  // ends.
  scene.clear_color = {0, 0, 1, 1};
  EXPECT_TRUE(shows(0xff0000));
  click(window::pause);
  EXPECT_TRUE(shows(0x0000ff));

  // A release passed on in the game's coordinates, 18 right of and 17 below the panel's corner,
  // undocks it without the hand.
  panel->release_pointer(650, 25);
  ASSERT_TRUE(hand->until([&] { return !panel->docked(); }));
  EXPECT_TRUE(shows(0x0000ff));
  panel->set_session_active(false);
  EXPECT_FALSE(panel->visible() || panel->last_frame());
  panel->set_session_active(true);
  click(window::hide);
  EXPECT_TRUE(hand->until([&] { return !panel->visible() && !panel->form().shown(); }));
  // Joined at once, so the panel is not used from two threads at a time.
  std::thread{[&] {
    EXPECT_EQ(test::refusal([&] { panel->toggle(); }), "Camera UI requires its creating thread");
  }}.join();
}

TEST_F(CameraPanel, TurnsOnlyTheFixedCamera) {
  // The drag and the wheel come first while the camera is not fixed. The revision of 1 below shows
  // that they left no trace.
  use(window::image);
  hand->drag(100, 400, 150, 425);
  hand->click(100, 400, 4);
  click(window::fixed);
  ASSERT_TRUE(hand->until([&] { return panel->camera_controls().mode == CloseupCameraMode::fixed; }));
  EXPECT_EQ(panel->camera_controls().revision, 1u);
  hand->drag(100, 400, 150, 425);
  hand->click(100, 400, 4);
  // The wheel was turned last, so once its effect is there the drag has been handled too. Button 4
  // is the wheel turned up.
  ASSERT_TRUE(hand->until([&] { return panel->camera_controls().distance_scale != 1; }));
  // The drag of 50 by 25 pixels turns by 0.008 a pixel, which gives 0.4 and 0.2.
  EXPECT_NEAR(panel->camera_controls().yaw_offset, 0.4, 1e-5);
  EXPECT_NEAR(panel->camera_controls().pitch_offset, 0.2, 1e-5);
  EXPECT_NEAR(panel->camera_controls().distance_scale, std::exp(-0.12), 1e-5);
  // Steps far too large must end at the limits, 1.2 for the pitch and 4 for the distance, and not
  // at infinity.
  panel->adjust_fixed_camera(0, 9, -1e30f);
  panel->poll();
  EXPECT_EQ(std::pair(panel->camera_controls().pitch_offset, panel->camera_controls().distance_scale),
            std::pair(1.2f, 4.0f));
}

TEST_F(CameraPanel, KeepsAViewpointAndSaysWhenItCannot) {
  click(window::save);
  ASSERT_TRUE(hand->until([&] { return text(window::caption) == "Custom POV 1 - LIVE"; }));
  open(folder.path() / "feeds.txt");
  ASSERT_EQ(panel->camera_feeds().entries.size(), 4u);
  const Camera& kept = panel->camera_feeds().entries[3].camera;
  // Compared without a tolerance: the numbers must survive the way through the text file exactly.
  EXPECT_TRUE(kept.eye == camera.eye && kept.ray_direction() == camera.ray_direction());

  available = false;
  click(window::next);
  EXPECT_TRUE(shows(0));
  EXPECT_EQ(text(window::caption), "Coalition commander POV - unavailable / not visible");
  EXPECT_FALSE(panel->save_camera_feed());

  // The path leads through feeds.txt, which is a file and not a folder, so nothing can be stored
  // there. The panel still opens and reports the failure once a feed changes.
  open(folder.path() / "feeds.txt" / "no-folder");
  click(window::enabled);
  EXPECT_TRUE(hand->until([&] { return text(window::status).ends_with("\nCannot save camera viewpoints"); }));
}

TEST_F(CameraPanel, DrawsNoViewTwiceAndOutlivesItsWorker) {
  running = false;
  // At rest means that the panel is ready for a scene and already shows the one of the current
  // tick.
  const auto settled = [&] { return panel->wants_scene() && panel->last_frame()->tick == scene.tick; };
  ASSERT_TRUE(hand->until([&] { return panel->poll(), settled(); }));
  const auto submitted = panel->statistics().submitted_batches;
  frame();
  EXPECT_EQ(panel->statistics().submitted_batches, submitted);

  // The tick has to move again as well, because an unchanged view would not be submitted and the
  // refusal would not come about.
  running = scene.atmosphere = true;  // which the renderer refuses without physical light
  ASSERT_TRUE(hand->until([&] { return text(window::status).starts_with("Camera rendering stopped: Atmosphere"); }));
  EXPECT_THAT(text(window::status), EndsWith("\nMain gameplay is unaffected."));
  EXPECT_FALSE(panel->wants_scene());
}

TEST_F(CameraPanel, WritesASnapshotAlsoUnseen) {
  // The first path is not absolute, and the second names a folder that already exists.
  for (const auto& refused : {std::filesystem::path{"relative"}, folder.path()})
    EXPECT_THAT(test::refusal([&] { panel->save_snapshot(refused); }), HasSubstr("must be a new absolute path"));
  panel->save_snapshot(folder.path() / "seen");
  CinematicStatistics statistics;
  const CinematicPixels unseen =
      CinematicPanel::offscreen_frame({}, scene, {camera, camera}, folder.path() / "unseen", statistics);
  EXPECT_THAT(std::span(unseen.pixels[0]).first(4), testing::ElementsAre(255, 0, 0, 255));
  EXPECT_TRUE(unseen.pixels[1].empty() && !statistics.separate_device);

  // The seen snapshot has the floating panel's picture width, 420 - 24 = 396. The unseen one has
  // 320, yet its panel picture is 420 wide as well.
  for (const auto& [name, width] : {std::pair{"seen", 396u}, {"unseen", 320u}}) {
    // The identities of adapters have more digits than our own reader takes.
    const std::string text = contents(folder.path() / name / "summary.json");
    const auto summary = json::read_json(std::regex_replace(text, std::regex{"[0-9]{18,}"}, "1"));
    ASSERT_TRUE(summary) << text;
    EXPECT_EQ(json::integer_value(json::find(*summary, "width")), width);
    EXPECT_THAT(json::compact_json(*json::find(*summary, "views")), HasSubstr("\"terrain_clearance\":20,"));
    for (const auto& [file, side] : {std::pair{"close-up.png", width}, {"native-panel.png", 420u}}) {
      const std::string bytes = contents(folder.path() / name / file);
      zq::formats::png::Info info;
      EXPECT_TRUE(read_info({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()}, {}, info));
      EXPECT_EQ(info.width, side) << file;
    }
  }
  // Without a panel there is no status line, so the renderer's refusal reaches the caller.
  scene.atmosphere = true;
  EXPECT_THAT(test::refusal([&] { CinematicPanel::offscreen_frame({}, scene, {}, folder.path() / "x", statistics); }),
              StartsWith("Atmosphere"));
}

}  // namespace
}  // namespace kry::render
