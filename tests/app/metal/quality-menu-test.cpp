/*
 * Checks the graphics quality menu against a preferences file in a temporary folder and against
 * the quality preset that the whole process shares. The tests click or refresh the menu's form and
 * then look where a pick must show: in the checked entries, in quality_preset() and in the saved
 * file. An environment variable overrides the pick, so the fixture clears it and puts the preset
 * back around each test. The last test starts the game itself on a virtual display, works it with
 * keys and clicks, and looks at the libraries it has mapped.
 */
#include "app/drawing/metal/quality-menu.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "render/scene/quality.h"
#include "support/catalogue.h"
#include "support/files-below.h"
#include "support/hand.h"
#include "support/places.h"
#include "support/programs/started-program.h"
#include "support/virtual-display.h"

namespace zq::app {
namespace {

namespace preferences = platform::preferences;
using kry::render::quality_preset;
using kry::render::QualityPreset;
using testing::StartsWith;

class QualityMenuTest : public testing::Test {
 protected:
  // Variable and preset outlive a test, so they are reset beforehand too, in case something else
  // in the process has set them.
  void SetUp() override { TearDown(); }
  void TearDown() override {
    unsetenv("KRY_GRAPHICS_PRESET");
    kry::render::select_quality_preset(QualityPreset::standard);
  }

  test::TemporaryFolder folder;
  std::filesystem::path file = folder / "graphics-quality.prefs";
};

TEST_F(QualityMenuTest, APickHoldsAtOnceAndAtTheNextStart) {
  // "Ultra" names no preset, so the menu opens on standard. The entry "other" must survive the
  // save.
  preferences::save(file, {{"other", "kept"}, {"quality_preset", "Ultra"}});
  const auto menu = QualityMenu::open(file);
  EXPECT_TRUE(menu->form().at(QualityMenu::standard_id).checked);
  menu->form().click(QualityMenu::low_id);
  EXPECT_EQ(quality_preset(), QualityPreset::low);
  EXPECT_FALSE(menu->form().at(QualityMenu::standard_id).checked);
  // A second click on the checked entry must leave it checked, not toggle it off.
  menu->form().click(QualityMenu::low_id);
  EXPECT_TRUE(menu->form().at(QualityMenu::low_id).checked);
  EXPECT_EQ(preferences::load(file), (preferences::Map{{"format", "1"}, {"other", "kept"}, {"quality_preset", "low"}}));

  // Back to standard, as in a new process, so that the low preset below can come from nothing but
  // the file.
  kry::render::select_quality_preset(QualityPreset::standard);
  kry::render::report_sample_count(8, 4);
  EXPECT_EQ(QualityMenu::open(file)->form().text(QualityMenu::samples_id), "Native MSAA: 8 requested, 4 active");
  EXPECT_EQ(quality_preset(), QualityPreset::low);
}

TEST_F(QualityMenuTest, TheEnvironmentOverridesItWithTheExactWord) {
  const auto menu = QualityMenu::open(file);
  for (const char* word : {"", "High", "high "}) {
    setenv("KRY_GRAPHICS_PRESET", word, 1);
    EXPECT_EQ(quality_preset(), QualityPreset::standard) << word;
  }
  setenv("KRY_GRAPHICS_PRESET", "high", 1);
  menu->refresh();
  EXPECT_FALSE(menu->form().click(QualityMenu::low_id));
  EXPECT_TRUE(menu->form().at(QualityMenu::high_id).checked);
  EXPECT_EQ(quality_preset(), QualityPreset::high);
  EXPECT_FALSE(std::filesystem::exists(file));
}

TEST_F(QualityMenuTest, SpeaksTheLanguageThatIsChosenAfterItWasMade) {
  const auto menu = QualityMenu::open(file);
  const data::languages::InterfaceText catalogue = test::program_catalogue();
  data::languages::set_interface_language(&catalogue, *data::languages::find_by_tag("de"));
  menu->refresh();
  // The language setting points at the local catalogue, so it is cleared before the catalogue goes
  // away. The label is read afterwards and still shows what refresh() stored.
  data::languages::set_interface_language(nullptr, data::languages::english());
  EXPECT_EQ(menu->form().text(QualityMenu::low_id), "Niedrig");
}

TEST_F(QualityMenuTest, AFileThatIsNotOursIsLeftAlone) {
  // Another format number makes open() return null without a message, whereas the unreadable file
  // below is reported on stderr.
  preferences::save(file, {{"format", "2"}, {"quality_preset", "low"}});
  testing::internal::CaptureStderr();
  EXPECT_FALSE(QualityMenu::open(file));
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  EXPECT_EQ(quality_preset(), QualityPreset::standard);

  std::ofstream(file) << "\x01 no preferences";
  testing::internal::CaptureStderr();
  EXPECT_FALSE(QualityMenu::open(file));
  EXPECT_THAT(testing::internal::GetCapturedStderr(), StartsWith("Graphics quality settings: "));
}

TEST_F(QualityMenuTest, APickThatCannotBeSavedHoldsForThisRun) {
  const auto menu = QualityMenu::open(file);
  // A directory that is not empty now sits at the file's path, so the file can neither be opened
  // for writing there nor be renamed over it.
  std::filesystem::create_directories(file / "in the way");
  testing::internal::CaptureStderr();
  menu->form().click(QualityMenu::high_id);
  EXPECT_THAT(testing::internal::GetCapturedStderr(), StartsWith("Graphics quality settings: "));
  EXPECT_EQ(quality_preset(), QualityPreset::high);
}

TEST_F(QualityMenuTest, ThePlayerReachesItFromAMainMenuThatHasLoadedNoVulkanDriver) {
  const test::VirtualDisplay display;
  ASSERT_NE(display.name(), "");
  test::StartedProgram game({"HalveksBrunmark", "--skip-intro"}, folder.path(),
                            {"DISPLAY=" + display.name(), "SDL_VIDEODRIVER=x11", "SDL_AUDIODRIVER=dummy"});
  test::Hand hand(display.name());
  hand.await("Brunmark");
  ASSERT_TRUE(hand.until([&] {
    // The key is sent again on each try, since the game may not yet be listening when the first
    // one arrives.
    if (hand.find("Window menu")) return true;
    hand.key("Control_L+Alt_L+m");
    return false;
  })) << game.output();
  hand.await("Window menu");
  hand.click(100, 28);
  hand.await("Graphics Quality");
  if (const char* pictures = std::getenv("ZQ_PICTURES")) hand.snapshot(std::filesystem::path(pictures) / "quality.ppm");
  hand.click(22, 82);
  EXPECT_TRUE(hand.until([&] {
    for (const auto& path : test::files_below(folder.path()))
      if (path.filename() == file.filename()) return preferences::load(path)["quality_preset"] == "high";
    return false;
  })) << game.output();

  std::ifstream maps("/proc/" + std::to_string(game.id()) + "/maps");
  const std::string loaded{std::istreambuf_iterator<char>(maps), {}};
  // Finding SDL shows that the map was really read. An empty text would also lack the driver and
  // pass the next check for nothing. The underscore matches drivers such as libvulkan_radeon, not
  // the loader libvulkan.so.
  EXPECT_THAT(loaded, testing::HasSubstr("libSDL"));
  EXPECT_EQ(loaded.find("libvulkan_"), std::string::npos);
}

}  // namespace
}  // namespace zq::app
