// Screens of high resolution: the pack of pictures, the panels that fit, and what is drawn over them.
#include <gtest/gtest.h>

#include <fstream>

#include "data/languages.h"
#include "formats/pictures/png.h"
#include "panel-fixture.h"
#include "support/places.h"
#include "ui/presentation/panels/panel-layouts.h"
#include "ui/presentation/panels/presentation-menu.h"
#include "ui/presentation/panels/presentation-panel.h"
#include "ui/presentation/presentation-frame.h"
#include "ui/presentation/presentation-pack.h"

using namespace zq;
using namespace zq::ui::frontend_renderer;
using test::gadget;
using ui::gui_layout::Layout;
namespace kinds = ui::gui_layout::kinds;
namespace png = formats::png;

namespace {

// The temporary folder plays the pack directory, and `message` receives the reason the loaders
// give for a refusal. GoogleTest makes a new fixture for each test, so files written by one test
// are not there in the next.
struct Pack : testing::Test {
  test::TemporaryFolder folder;
  std::string message;

  // Binary mode and an explicit size let null bytes and picture data through unchanged. Opening
  // the stream empties an existing file, so a test can write the same name again for its next
  // case.
  void write(const char* name, std::string_view bytes) {
    std::ofstream{folder / name, std::ios::binary}.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  }
  // Fills the four channels with 90 and then sets every fourth byte, from index 3 on, to the
  // opacity. The ASSERT only leaves this helper: if encoding fails, the calling test goes on
  // without the file.
  void write_picture(const char* name, u32 width, u32 height, u8 opacity) {
    std::vector<u8> pixels(std::size_t{width} * height * 4, 90), file;
    for (std::size_t i = 3; i < pixels.size(); i += 4) pixels[i] = opacity;
    png::Image image;
    image.width = width, image.height = height, image.bit_depth = 8, image.color_type = png::ColorType::rgba;
    image.pixels = pixels;
    ASSERT_TRUE(png::write(image, file));
    write(name, {reinterpret_cast<const char*>(file.data()), file.size()});
  }
  // Turns a load into one text that can be compared. The EXPECT_NE holds the loader to its
  // contract: either a picture and no message, or a message and no picture.
  std::string picture(const char* name, const PresentationPictureLimits& limits = {}) {
    const auto loaded = load_presentation_picture(folder.path(), name, message, limits);
    EXPECT_NE(loaded.has_value(), !message.empty());
    return loaded ? "loaded" : message;
  }
};

// The header is at index 0, the six buttons at 1 to 6 and the label at 7, and the tests below
// reach gadgets by these indexes. The buttons share one place, so one found elsewhere has been
// moved.
Layout single_player() {
  Layout layout{gadget(kinds::panel_header, "SINGLE.GUI", 0, 0, 640, 480)};
  for (const char* name : {"NewCamp", "AnyMsn", "Skirmish", "Options", "LoadGame", "PrevMenu"}) {
    layout.push_back(gadget(kinds::button, name, 300, 100));
  }
  layout.push_back(gadget(kinds::label, "Title", 10, 10));
  return layout;
}

Layout any_mission() {
  Layout layout{gadget(kinds::panel_header, "NEWGAME.GUI", 0, 0, 640, 480)};
  for (const char* name : {"PrevMenu", "Start", "Side0", "Side1", "Difficulty", "Arm", "Core"})
    layout.push_back(gadget(kinds::button, name, 300, 100));
  for (const char* name : {"Campaign", "Missions"}) layout.push_back(gadget(kinds::list_box, name, 120, 300, 384, 60));
  for (const char* name : {"CampaignKnob", "MissionsKnob"}) layout.push_back(gadget(kinds::scroll_bar, name, 506, 299));
  return layout;
}

// Eight buttons for the match come first, then six gadgets for each row, with the row's number at
// the end of the name, as in Player3. Allies is added last, so taking off the last gadget leaves
// the last row incomplete.
Layout skirmish(int rows) {
  Layout layout{gadget(kinds::panel_header, "SKIRMISH.GUI", 0, 0, 640, 480)};
  for (const char* name :
       {"Start", "PrevMenu", "SelectMap", "StartLocation", "CommanderDeath", "Mapping", "LineOfSight", "Difficulty"}) {
    layout.push_back(gadget(kinds::button, name, 300, 100));
  }
  for (int row = 0; row < rows; ++row) {
    const auto add = [&](u8 kind, std::string name) {
      layout.push_back(gadget(kind, (name + std::to_string(row)).c_str(), 0, 0));
    };
    for (const char* name : {"Player", "Side", "Metal", "Energy"}) add(kinds::button, name);
    for (const char* name : {"Color", "Allies"}) add(kinds::hot_surface, name);
  }
  return layout;
}

}  // namespace

TEST_F(Pack, ManifestsSayWhyTheyAreRefused) {
  // An empty message marks a manifest that is accepted. The first shows that comments and capitals
  // in keys are allowed, and that the pictures named need not exist when the manifest is opened.
  // Keys that differ only in case are duplicates. The length of 30 takes in 29 characters and the
  // null after them, which a plain literal would lose.
  const struct {
    std::string_view text, message;
  } cases[] = {
      {"// pictures\n[presentation] { version=1; Main-Menu=menu.png; briefing-core-25=a/b.png; }", ""},
      {"[presentation] { version=2; }", "presentation manifest requires one [presentation] block with version=1"},
      {"main-menu=menu.png;", "presentation manifest requires one [presentation] block with version=1"},
      {"[presentation] { version=1;", "presentation manifest has incomplete structure"},
      {"[presentation] { version=1; main-menu }", "presentation manifest has incomplete properties"},
      {"[presentation] { version=1; [more] { a=1; } }", "presentation manifest has unsupported structure"},
      {"[presentation] { version=1; skirmish=a.png; SKIRMISH=b.png; }",
       "presentation manifest contains a duplicate binding"},
      {"[presentation] { version=1; briefing-arm-26=a.png; }", "presentation manifest contains an unsupported binding"},
      {std::string_view{"[presentation] { version=1; }\0", 30}, "presentation manifest contains a null byte"},
      {"", "presentation file is empty, unreadable or exceeds its byte limit"},
  };
  for (const auto& c : cases) {
    write("presentation.tdf", c.text);
    const auto pack = PresentationPack::open(folder.path(), message);
    EXPECT_EQ(message, c.message) << c.text;
    EXPECT_EQ(pack.has_value(), c.message.empty()) << c.text;
  }
  // A missing directory has a message of its own, different from that for an empty manifest.
  EXPECT_FALSE(PresentationPack::open(folder / "nowhere", message));
  EXPECT_EQ(message, "presentation pack directory is unavailable");
}

TEST_F(Pack, PicturesComeOnlyFromThePack) {
  test::TemporaryFolder elsewhere;
  write_picture("good.png", 8, 6, 255);
  // One step below 255 is already refused, so a plate has to be fully opaque.
  write_picture("clear.png", 8, 6, 254);
  write("text.png", "no picture");
  std::filesystem::copy(folder / "good.png", elsewhere / "other.png");
  // The link itself lies in the pack but its target does not, so looking at the name alone would
  // let it through.
  std::filesystem::create_symlink(elsewhere / "other.png", folder / "link.png");
  std::filesystem::create_directory(folder / "sub");
  std::filesystem::copy(folder / "good.png", folder / "sub/inner.png");

  const std::string outside = "picture is missing, not a regular file, or outside the presentation pack",
                    relative = "picture paths must be relative to the presentation pack",
                    steps = "picture paths cannot contain parent or current-directory steps";
  // A backslash separates folders too, so the second name finds sub/inner.png. The name with a
  // parent step leads to good.png, which loads under its plain name: it is the step that is
  // refused, not the file. A directory gets the same answer as a picture outside.
  const struct {
    std::string name, answer;
  } cases[] = {{"good.png", "loaded"},
               {"sub\\inner.png", "loaded"},
               {"link.png", outside},
               {"sub", outside},
               {elsewhere / "other.png", relative},
               {"C:good.png", relative},
               {"sub/../good.png", steps},
               {"text.png", "presentation picture has an invalid PNG header"},
               {"clear.png", "version 1 presentation plates must be opaque"}};
  for (const auto& c : cases) EXPECT_EQ(picture(c.name.c_str()), c.answer) << c.name;
  // The picture is 8 pixels wide, one more than this limit allows.
  EXPECT_EQ(picture("good.png", {.max_side = 7}), "presentation picture requires bounded 8-bit RGB or RGBA pixels");
  // Here the limit itself is refused, although the picture would fit into it.
  EXPECT_EQ(picture("good.png", {.max_side = 9000}),
            "presentation picture limits must be positive and within established bounds");

  std::ifstream stream{folder / "good.png", std::ios::binary};
  std::string file{std::istreambuf_iterator<char>{stream}, {}};
  // This is where the chunk's type starts. The type takes four bytes, so image + 8 lies four bytes
  // into the compressed data: one file ends there, the other has bits of that byte flipped. The
  // PNG header stays whole in both, so they get past the check that stops text.png.
  const std::size_t image = file.find("IDAT");
  write("cut.png", file.substr(0, image + 8));
  file[image + 8] ^= 0x55;
  write("damaged.png", file);
  for (const char* name : {"cut.png", "damaged.png"}) {
    EXPECT_EQ(picture(name), "presentation picture could not be decoded completely") << name;
  }
}

TEST_F(Pack, SavedGamesKeepTheirNamesInAllLanguages) {
  write_picture("plate.png", 8, 6, 255);
  write("presentation.tdf", "[presentation] { version=1; load-game=plate.png; }");
  const auto panel = PresentationPanel::open(folder.path(), PresentationPanelKind::load_game, message);
  ASSERT_TRUE(panel) << message;
  ScreenResources screen;
  // The text box has to stay at index 2, where its text is set below.
  screen.layout = {
      gadget(kinds::panel_header, "LOADGAME.GUI", 80, 60, 480, 360), gadget(kinds::list_box, "GAMES", 20, 60, 200, 160),
      gadget(kinds::text_box, "GAMENAME", 20, 240, 200, 20), gadget(kinds::hot_surface, "RADAR", 300, 60, 120, 120),
      gadget(kinds::scroll_bar, "SLIDER", 220, 60)};
  for (const char* name : {"LOAD", "CANCEL", "DELETE"}) screen.layout.push_back(gadget(kinds::button, name, 300, 300));
  std::get<ui::gui_layout::TextBoxFields>(screen.layout[2].fields).text = "Core";
  const std::string name = "Core";
  // Draws the list with its single row. A selection of 1 lies beyond that row, so the second call
  // differs from the first in its input.
  const auto draw = [&](u64 selected) {
    const ListPresentation games{.gadget = "GAMES", .rows = {&name, 1}, .first = 0, .selected = selected};
    return panel->draw({screen, {}, {&games, 1}}, {640, 480}).pixels;
  };
  const auto shown = draw(0);
  draw(1);  // or the picture is kept
  // Only the exact text Core is translated; null is returned for the rest. A game that a player
  // has named with such a word must still be shown as typed, so the picture may not change.
  data::languages::set_translation_hooks(
      {nullptr, [](void*, const char* text) { return text == std::string_view{"Core"} ? "Dominion" : nullptr; },
       nullptr});
  EXPECT_TRUE(draw(0) == shown);
  // The hooks outlive the test unless they are taken away. The check above is an EXPECT and not an
  // ASSERT, so this line is reached even when it fails.
  data::languages::set_translation_hooks({});
}

TEST(PresentationPanels, OnlyThoseTheyKnowAreShown) {
  using enum PresentationPanelKind;
  // The enumerators brought in above have the same names as the builders, so the :: is needed to
  // call the function, while the bare name is the kind of panel.
  Layout panel = ::single_player();
  ASSERT_TRUE(place_presentation_panel(panel, single_player));
  EXPECT_EQ(panel[1].common.xpos, 24);
  EXPECT_EQ(panel[3].common.ypos, 224) << "buttons go where the panel shows them";

  // Placing twice must give the same as placing once.
  const Layout placed = panel;
  EXPECT_TRUE(place_presentation_panel(panel, single_player));
  EXPECT_EQ(panel, placed);
  panel.push_back(gadget(kinds::button, "Extra", 0, 0));
  EXPECT_FALSE(place_presentation_panel(panel, single_player)) << "a mod's own button would be lost";
  // The extra button becomes a second NewCamp, so each name is known but one of them occurs twice.
  panel.back() = panel[1];
  EXPECT_FALSE(place_presentation_panel(panel, single_player)) << "twice";
  // Takes off the copy and then AnyMsn at index 2, which leaves five of the six buttons.
  panel.pop_back(), panel.erase(panel.begin() + 2);
  EXPECT_FALSE(place_presentation_panel(panel, single_player)) << "one is missing";

  Layout missions = ::any_mission();
  const Layout own = missions;
  EXPECT_TRUE(place_presentation_panel(missions, any_mission));
  EXPECT_EQ(missions, own) << "only the single player's buttons are moved";

  for (const int rows : {0, 4, 10}) {
    Layout players = ::skirmish(rows);
    EXPECT_TRUE(place_presentation_panel(players, skirmish)) << rows;
    if (!rows) continue;
    // Removes Allies of the last row, for instance Allies3 when there are 4 rows. A panel without
    // rows has none to break, so it is left out here.
    players.pop_back();
    EXPECT_FALSE(place_presentation_panel(players, skirmish)) << "half a row";
  }
}

TEST(PresentationFrames, WhatIsDrawnOverTheSmallPictureComesOverTheLargeOne) {
  PresentationFrame frame;
  EXPECT_THROW(frame.reset({320, 240, std::vector<u8>(320 * 240 * 3)}), std::runtime_error);
  frame.reset({1280, 960, std::vector<u8>(1280 * 960 * 3, 70)});
  // The small picture that screens draw on. Composing it untouched must give back the large one
  // byte for byte, since only what differs from it is carried over.
  auto overlay = frame.logical();
  ASSERT_EQ(overlay.width, 640u);
  EXPECT_EQ(frame.compose(overlay).pixels, std::vector<u8>(1280 * 960 * 3, 70));

  // The green byte of the pixel at 20, 10. At twice the size it covers x 40 to 41 and y 20 to 21,
  // which makes the four changed pixels; the one looked at by itself is their lower right corner.
  overlay.pixels[(10 * 640 + 20) * 3 + 1] = 200;
  const auto& composed = frame.compose(overlay);
  int changed = 0;
  for (u32 y = 0; y < 960; ++y) {
    for (u32 x = 0; x < 1280; ++x) changed += composed.pixels[(y * 1280 + x) * 3 + 1] == 200;
  }
  EXPECT_EQ(changed, 4);
  EXPECT_EQ(composed.pixels[(21 * 1280 + 41) * 3 + 1], 200);

  // One byte less than width x height x 3 is enough for compose to throw.
  overlay.pixels.pop_back();
  EXPECT_THROW(frame.compose(overlay), std::runtime_error);
}
