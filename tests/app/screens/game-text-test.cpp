/*
 * Checks how text gets into pictures, from single letters of a game font, with outline letters
 * standing in for those it lacks, up to buttons, lists, labels and a briefing. Every test starts
 * with a runtime of its own, built by the fixture on the content folder. The tests of interface
 * texts share one path: recording is switched on, text is laid on a small picture, the recorded
 * paints are composed into a larger one, and its pixels are then searched by colour. Several tests
 * of screens render the same resources twice with one difference and compare the bytes. The text
 * hooks outlive a single test, so whoever replaces them has to clear them again.
 */
#include "app/screens/text/game-text.h"

#include <gtest/gtest.h>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/modern-fonts.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/text/interface-texts.h"
#include "assets/store/asset-store.h"
#include "data/mods/mod-profile.h"
#include "present/text/underlines.h"
#include "support/places.h"
#include "ui/engine-settings/settings.h"
#include "ui/frontend-renderer/screen-rendering.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/gadgets/gadget-kinds.h"

using namespace zq;
using namespace zq::ui::frontend_renderer;
using Picture = present::world_renderer::Surface;

namespace {

// A font of the game, with letters of 5 x 9 pixels from space to tilde.
formats::fnt::Font plain_font() {
  formats::fnt::Font font;
  font.height = 9;
  // Codes below the space and from 127 up keep an empty glyph, which is what makes them letters
  // that the font lacks. The 45 colours and ink flags of the others are 5 x 9 pixels, all inked,
  // so each letter is a full block and its columns can be counted.
  for (std::size_t i = ' '; i < 127; ++i) {
    font.glyphs[i] = formats::fnt::Glyph{
        .width = 5, .height = 9, .colours = std::vector<u8>(45, 255), .ink = std::vector<u8>(45, 1)};
  }
  return font;
}

// The order of the members matters: the runtime is built on a reference to the assets, and as
// members are destroyed in reverse, it goes before the assets and the temporary folder do.
struct GameTextDrawing : testing::Test {
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  std::unique_ptr<app::Runtime> program;
  formats::fnt::Font font = plain_font();
  std::array<u8, 1024> palette{};

  GameTextDrawing() {
    // The assets are discovered before the runtime is built on them.
    assets.discover("", {});
    app::Options options;
    options.game_dir = test::program_folder() / "Content";
    // The preferences lie in the temporary folder, so settings that one test applies can't reach
    // another test or the user's own file.
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = true;
    program = std::make_unique<app::Runtime>(options, assets, app::Extension{}, nullptr, nullptr, nullptr);
    // Entries of the palette take four bytes, and the letters use colour 255. Its first byte must
    // not be zero, because draw() finds ink by the first byte of a pixel, and the rest of the
    // palette is black.
    palette[255 * 4] = 200;
  }
  // Columns with ink, and where the pen ends.
  std::pair<std::vector<i32>, i32> draw(std::string_view text, i32 right) {
    // The pen starts at column 10 of a black picture 200 pixels wide. The right edge is the last
    // column that may be written, so 199 leaves the whole width free.
    Picture picture{200, 30, std::vector<u8>(200 * 30 * 3)};
    const i32 pen = draw_fnt_game_text(picture, {font, text}, 10, 8, {200, 0, 0}, palette, {0, 0, right, 29});
    std::vector<i32> columns;
    // Going column by column and stopping at the first inked row lists each column once, in rising
    // order, so size() counts the columns and back() is the rightmost.
    for (i32 x = 0; x < 200; ++x)
      for (i32 y = 0; y < 30; ++y)
        if (picture.pixels[static_cast<std::size_t>((y * 200 + x) * 3)]) {
          columns.push_back(x);
          break;
        }
    return {columns, pen};
  }
};

}  // namespace

TEST_F(GameTextDrawing, LeavesOutWhatDoesNotFit) {
  // Three letters of 5 pixels take columns 10 to 24: 15 columns, with the pen at 25.
  auto [columns, pen] = draw("abc", 199);
  EXPECT_EQ(pen, 25);
  EXPECT_EQ(columns.size(), 15u);
  // With 23 as the last column, the third letter would need 20 to 24. It is left out whole instead
  // of being cut, so the ink ends at 19 and the pen stays at 20.
  std::tie(columns, pen) = draw("abc", 23);
  EXPECT_EQ(pen, 20);
  EXPECT_EQ(columns.back(), 19);
  EXPECT_EQ(draw("", 199).second, 10);
}

TEST_F(GameTextDrawing, WritesWithOutlineFontsWhatTheGamesLack) {
  ASSERT_TRUE(app::modern_fonts_open());
  const char* text = "a\xE9z";  // an accent of the game's code page
  // The letters a and z give 10 pixels from the game font. Whatever lies beyond that is the
  // outline letter between them.
  const i32 width = measure_fnt_game_text({font, text});
  EXPECT_GT(width, 10);
  const auto [columns, pen] = draw(text, 199);
  EXPECT_EQ(pen, 10 + width);
  // The blocks of a and z fill 10 columns, so more than 11 means that at least two columns of the
  // middle letter hold ink.
  EXPECT_GT(columns.size(), 11u) << "the middle is not empty";

  // Spans count from the start of the text, not from the pen, and their end is exclusive: the a
  // takes 0 to 5, so the accent starts at 5, and z takes the last 5 pixels. An index behind the
  // last character has no span.
  const auto span = fnt_game_text_character_span({font, text}, 1);
  ASSERT_TRUE(span);
  EXPECT_EQ(span->first, 5);
  EXPECT_EQ(fnt_game_text_character_span({font, text}, 2), (std::pair{width - 5, width}));
  EXPECT_EQ(fnt_game_text_character_span({font, text}, 3), std::nullopt);
}

TEST_F(GameTextDrawing, FontsOfPicturesRepeatOneForWhatTheyLack) {
  const auto picture = [](u16 width, u8 colour) {
    return formats::fnt::Glyph{.width = width,
                               .height = 9,
                               .colours = std::vector<u8>(width * 9u, colour),
                               .ink = std::vector<u8>(width * 9u, 1)};
  };
  // Every code gets the same picture here, so a missing letter can't be told by an empty glyph,
  // only by its picture being the repeated one.
  for (auto& glyph : font.glyphs) glyph = picture(4, 7);
  for (const char letter : {'I', 'a', 'z'}) font.glyphs[static_cast<u8>(letter)] = picture(5, 20);
  const GameTextLine line{font, "a\374z"};
  // Taking the repeated picture for the byte 0xFC would give exactly 14 pixels, so a greater width
  // shows that it was passed over.
  EXPECT_GT(measure_fnt_game_text(line), 5 + 4 + 5) << "an outline letter is wider";
  // One picture of its own at 0x81 is enough for the byte 0xFC to be drawn from the font again: 5
  // + 2 + 5 makes 12.
  font.glyphs[0x81] = picture(2, 20);  // where the game's interface has it
  EXPECT_EQ(measure_fnt_game_text(line), 5 + 2 + 5);
}

// A runtime that ends may only take away hooks that are still its own. Here others were set in the
// meantime, and they have to survive its end.
TEST_F(GameTextDrawing, HooksGoWithTheirProgram) {
  EXPECT_EQ(present::game_text_hooks().context, program.get());
  present::GameTextHooks others;
  others.context = this;
  present::set_game_text_hooks(others);
  program.reset();
  EXPECT_EQ(present::game_text_hooks().context, this);
  // The context is this fixture, which is about to be destroyed, so the hooks must not keep
  // pointing to it.
  present::set_game_text_hooks({});
}

TEST_F(GameTextDrawing, InterfaceTextsAreWrittenAgainWhereTheyAreShownLarge) {
  static constexpr u8 ground = 60;
  const auto plain = [](u32 width, u32 height) {
    return Picture{width, height, std::vector<u8>(std::size_t{width} * height * 3, ground)};
  };
  // Left, top, right and bottom of what isn't ground.
  const auto ink = [](const Picture& picture) {
    // The box starts inside out, with its left and top at the picture's size and its right and
    // bottom at 0, so the first pixel found sets all four. A picture of bare ground keeps a right
    // edge of 0, which the check of the covered text below relies on.
    std::array<u32, 4> box{picture.width, picture.height, 0, 0};
    for (u32 i = 0; i < picture.width * picture.height; ++i) {
      if (picture.pixels[i * 3] == ground) continue;
      const u32 x = i % picture.width, y = i / picture.width;
      box = {std::min(box[0], x), std::min(box[1], y), std::max(box[2], x), std::max(box[3], y)};
    }
    return box;
  };
  app::InterfaceTexts& texts = program->interface_texts.make();
  texts.recording = true;
  Picture small = plain(120, 40);
  const auto layers = present::modern_text("Ready", present::TextFace::large_bold, 1, 100, true);
  ASSERT_TRUE(layers);
  present::lay_text(present::rgb_canvas(small.pixels, 120, 40, {}), *layers, 20, 25, {220, 210, 200});
  ASSERT_EQ(texts.paints.size(), 1u);
  const auto written = ink(small);
  ASSERT_GT(written[2], written[0] + 20);

  Picture bare = small, large = plain(360, 120), covered = plain(360, 120);
  // Removing a text brings back the ground that lay under it, byte for byte, also below the soft
  // edges of its letters.
  remove_interface_text(texts, bare);
  EXPECT_EQ(bare.pixels, plain(120, 40).pixels);
  compose_interface_text(texts, large, small);
  const auto composed = ink(large);
  // The large picture has three times the size, so a left edge at column 20 should come out near
  // 60. The 6 pixels allowed are two of the small picture, as letters drawn at a larger size
  // aren't exact multiples.
  for (std::size_t i = 0; i < 4; ++i) EXPECT_NEAR(composed[i], written[i] * 3, 6) << i;

  // Covers columns 40 to 119 of each row. In the large picture column 40 becomes 120, so the text
  // may show only to the left of that.
  for (u32 y = 0; y < 40; ++y) std::fill_n(&small.pixels[(y * 120 + 40) * 3], 80 * 3, u8{1});
  compose_interface_text(texts, covered, small);
  EXPECT_LT(ink(covered)[2], 120u) << "what was drawn over the text stays over it";

  // A cover with the text's own colours here and there.
  std::ranges::fill(small.pixels, u8{90});
  const app::InterfaceTextPaint& paint = texts.paints[0];
  // Every fifth pixel of the text's box gets the very colour that was painted there, counted row
  // by row. Such scattered matches must not pass for text that still shows: composing writes
  // nothing, and removing leaves the cover as it is.
  for (i32 i = 0; i < paint.box.width * paint.box.height; i += 5) {
    const auto [red, green, blue] = paint.painted[static_cast<std::size_t>(i)];
    const i32 x = paint.box.x + i % paint.box.width, y = paint.box.y + i / paint.box.width;
    std::ranges::copy(std::array{red, green, blue}, &small.pixels[static_cast<std::size_t>(y * 120 + x) * 3]);
  }
  const std::vector<u8> cover = small.pixels;
  Picture under = plain(360, 120);
  compose_interface_text(texts, under, small);
  EXPECT_EQ(ink(under)[2], 0u) << "a covered text shows nowhere";
  remove_interface_text(texts, small);
  EXPECT_EQ(small.pixels, cover);

  // Recording is still on while the large text is written, so composing has to keep its own
  // writing out of the list.
  EXPECT_EQ(texts.paints.size(), 1u) << "composing isn't recorded";
}

// Letters keep their proportions where a picture is stretched to a wide window, and so does the line below one.
TEST_F(GameTextDrawing, AKeysUnderlineStaysBelowItsLetter) {
  app::InterfaceTexts& texts = program->interface_texts.make();
  texts.recording = true;
  // The picture grows 4 times in width but only 2 times in height. Letters follow the height, so a
  // letter 10 pixels wide becomes about 20 wide, not 40, and a line stretched with the picture
  // would be twice too long.
  constexpr i32 width = 120, height = 40, wider = 4, higher = 2;
  Picture small{width, height, std::vector<u8>(width * height * 3, 60)};
  const i32 middle = width / 2;
  const auto size = present::modern_text("No", present::TextFace::large_bold, 1, 100, true);
  const auto letter = present::modern_text("N", present::TextFace::large_bold, 1, 100, true);
  ASSERT_TRUE(size && letter);
  const i32 pen = middle - size->advance / 2, row = 27;
  // The anchor holds for as long as this object lives, so it has to exist before the text is laid.
  // It ties the text to its middle, column 60, which stays the middle when the picture is
  // stretched.
  const present::TextAnchorScope anchor{present::TextAlignment::centre, middle, pen, "No"};
  const present::TextCanvas canvas = present::rgb_canvas(small.pixels, width, height, {});
  present::lay_text(canvas, *present::modern_text("No", present::TextFace::large_bold, 1, 100, true), pen, 25,
                    {220, 210, 200});
  const Rect32 line{pen, row, pen + letter->advance - 1, row};
  // The line's red value of 1 sets it apart from the ground at 60 and from the letters at 220, and
  // the search in the large picture tells them apart by this.
  for (i32 x = line.left; x <= line.right; ++x) small.pixels[static_cast<std::size_t>((row * width + x) * 3)] = 1;
  present::tell_underline(canvas, line, "");

  Picture large{width * wider, height * higher, std::vector<u8>(width * height * wider * higher * 3, 60)};
  compose_interface_text(texts, large, small);
  // Both spans start with left beyond right, so something that was never drawn fails the checks
  // below.
  std::array<i32, 2> letters{width * wider, 0}, underline = letters;
  for (i32 y = 0; y < height * higher; ++y) {
    for (i32 x = 0; x < width * wider; ++x) {
      const u8 red = large.pixels[static_cast<std::size_t>((y * width * wider + x) * 3)];
      auto* span = red == 1 ? &underline : red > 100 ? &letters : nullptr;
      if (span) *span = {std::min((*span)[0], x), std::max((*span)[1], x)};
    }
  }
  EXPECT_NEAR(underline[0], letters[0], 3);
  EXPECT_NEAR(underline[1] - underline[0], letter->advance * higher, 3);
}

// A dialog of the colour that the menu below it has, and with words in nearly the same place.
TEST_F(GameTextDrawing, CoveredWordsDontShowBetweenThoseThatCoverThem) {
  app::InterfaceTexts& texts = program->interface_texts.make();
  const auto shown = [&](bool covered_words, i32 below, bool told) {
    // The record starts afresh on each call, so two calls differ only in what their arguments say.
    texts = {};
    texts.recording = true;
    Picture small{200, 40, std::vector<u8>(200 * 40 * 3, 60)}, large{400, 80, std::vector<u8>(400 * 80 * 3, 60)};
    const auto write = [&](const char* words, i32 y) {
      const auto layers = present::modern_text(words, present::TextFace::large_bold, 1, 100, true);
      present::lay_text(present::rgb_canvas(small.pixels, 200, 40, {}), *layers, 10, y, {220, 210, 200});
    };
    if (covered_words) write("Options and more", below);
    // The count is taken before the dialog's words are written, so the cover applies to the menu's
    // words alone and not to those that lie on top of it.
    if (told) cover_interface_text(texts, texts.paints.size(), {0, 0, 199, 39});
    // The cover has the colour of the ground, so the pixels don't show that anything was covered,
    // only that the old letters are gone.
    std::ranges::fill(small.pixels, u8{60});
    write("Orders for what lies", 22);
    compose_interface_text(texts, large, small);
    return large.pixels;
  };
  EXPECT_EQ(shown(true, 24, false), shown(false, 24, false));
  for (i32 below = 12; below < 36; ++below) EXPECT_TRUE(shown(true, below, true) == shown(false, below, true)) << below;
}

// A line with words in another colour is written once for each colour, from edge to edge of its words.
TEST_F(GameTextDrawing, ABoxBehindWordsHidesNoneBesideThem) {
  app::InterfaceTexts& texts = program->interface_texts.make();
  texts.recording = true;
  Picture small{120, 40, std::vector<u8>(120 * 40 * 3, 60)}, large{240, 80, std::vector<u8>(240 * 80 * 3, 60)};
  present::TextStyle style;
  style.background = true;
  const auto layers = present::modern_text_styled("Ready", present::TextFace::large_bold, 1, 100, style);
  ASSERT_TRUE(layers);
  present::TextCanvas canvas = present::rgb_canvas(small.pixels, 120, 40, {});
  const i32 middle = 20 + layers->advance / 2;
  // The same text is laid twice at the same place, and the clip decides which half is seen: red up
  // to the column before the middle, green from the middle on. Both edges of a clip belong to it,
  // hence the - 1.
  canvas.clip.right = middle - 1;
  present::lay_text(canvas, *layers, 20, 25, {200, 0, 0});
  canvas.clip = {middle, 0, 119, 39};
  present::lay_text(canvas, *layers, 20, 25, {0, 200, 0});
  compose_interface_text(texts, large, small);
  // If the box behind one half were composed over the other, one of the two colours would be
  // missing. The ground at 60 stays below the limit of 150 and isn't counted.
  for (const std::size_t channel : {0u, 1u}) {
    i32 bright = 0;
    for (std::size_t i = channel; i < large.pixels.size(); i += 3) bright += large.pixels[i] > 150;
    EXPECT_GT(bright, 50) << channel;
  }
}

// Letters have whole pixels, so a text doesn't grow exactly as its picture does.
TEST_F(GameTextDrawing, LargeTextsAreWrittenToTheirEnd) {
  using present::TextFace;
  const std::string line = "Leave it empty to start a game, or to look for one";
  app::InterfaceTexts& texts = program->interface_texts.make();
  const i32 size = present::face_pixel_size(app::face_base_size(TextFace::large_bold), 1, 100);
  for (const u32 tenths : {12u, 14u, 16u, 18u, 22u}) {
    texts = {};
    texts.recording = true;
    Picture small{400, 40, std::vector<u8>(400 * 40 * 3)};
    // The factor is given in tenths of the small picture's 400 x 40, so 12 means 1.2 times and 480
    // x 48 pixels.
    const u32 width = 40 * tenths, height = 4 * tenths;
    Picture large{width, height, std::vector<u8>(std::size_t{width} * height * 3)};
    const auto layers = present::modern_text(line, TextFace::large_bold, 1, 100, true);
    const present::TextCanvas canvas = present::rgb_canvas(small.pixels, 400, 40, {});
    present::lay_text(canvas, *layers, 10, 25, {220, 210, 0});
    const i32 behind = 10 + layers->advance;
    // The anchor is made after the line was laid, so it concerns the caret alone: its place is
    // behind the line, wherever the larger line ends. Scaling its old column would let the two
    // drift apart.
    const present::TextAnchorScope anchor{present::TextAlignment::behind, 10, behind, line};
    present::lay_text(canvas, *present::modern_text("|", TextFace::large_bold, 1, 100, true), behind, 25, {0, 0, 255});
    compose_interface_text(texts, large, small);
    i32 end = 0, caret = 0;
    for (u32 i = 0; i < width * height; ++i) {
      const auto x = static_cast<i32>(i % width);
      // The line has no blue and the caret nothing but blue, so the first and third bytes of a
      // pixel tell them apart.
      if (large.pixels[i * 3] > 100) end = std::max(end, x);
      if (large.pixels[i * 3 + 2] > 100) caret = std::max(caret, x);
    }
    // Adding 5 before dividing by 10 rounds to the nearest whole size: 16 pixels at 1.6 times are
    // 25.6, and (256 + 5) / 10 gives 26.
    const auto whole =
        app::modern_text_mask(line, TextFace::large_bold, static_cast<i32>(size * tenths + 5) / 10, true);
    // The pen at 10 becomes 10 * tenths / 10, which is tenths itself, and the line ends one
    // advance further on.
    EXPECT_NEAR(end, static_cast<i32>(tenths) + whole->advance, 3) << tenths;
    EXPECT_NEAR(caret, end + static_cast<i32>(tenths) / 2, 3) << tenths;
  }
}

TEST_F(GameTextDrawing, ButtonsAndListsMayAskForOutlineLetters) {
  auto settings = app::engine_settings(*program);
  // This is a reference, not a copy, so it shows the resources of whichever screen is loaded last.
  const ScreenResources& menu = app::frontend_view(*program).resources;
  const auto drawn = [&](bool modern) {
    ButtonPresentation button;
    button.gadget = "SINGLE";
    button.modern_text = modern;
    const std::string rows[] = {"first", "second"};
    const ListPresentation list{"Missions", rows, 0, {}, modern};
    Picture picture;
    render_screen_into(picture, menu, {&button, 1}, {&list, 1});
    return picture.pixels;
  };
  for (const app::Screen screen : {app::Screen::main_menu, app::Screen::any_mission}) {
    app::load(*program, screen);
    for (const bool wanted : {false, true}) {
      settings.modern_fonts = wanted;
      app::apply_engine_settings(*program, settings);
      // Asking for outline letters changes the picture only while the setting allows them. With
      // the setting off, both pictures have to be the same.
      EXPECT_EQ(drawn(true) != drawn(false), wanted) << static_cast<int>(screen);
    }
  }
}

TEST_F(GameTextDrawing, ARowThatIsTooLongForItsListEndsWithAWholeLetter) {
  app::load(*program, app::Screen::any_mission);
  const ScreenResources& menu = app::frontend_view(*program).resources;
  const auto list = std::ranges::find(menu.layout, "Missions", [](const auto& gadget) { return gadget.common.name; });
  ASSERT_NE(list, menu.layout.end());
  const auto drawn = [&](const std::string& row) {
    const ListPresentation rows{"Missions", {&row, 1}, 0, {}};
    Picture picture;
    render_screen_into(picture, menu, {}, {&rows, 1});
    return picture.pixels;
  };
  std::string shown = "W";
  while (measure_fnt_game_text({menu.font, "W" + shown}) <= list->common.width - 2) shown += "W";
  EXPECT_TRUE(drawn(std::string(200, 'W')) == drawn(shown)) << shown;
  // One letter less has to look different, or the check above would also pass for a list that
  // draws no rows.
  EXPECT_FALSE(drawn(shown) == drawn(shown.substr(1)));
}

TEST_F(GameTextDrawing, ALineOfALabelEndsWithAWholeLetter) {
  const auto profile = std::make_shared<data::mod_profile::ModProfile>();
  profile->ui.text_rendering.on = profile->ui.text_rendering.unicode = true;
  program->options.mod_profile = profile;
  load_profile_layers(*program);
  // The copy is taken after the profile's layers are loaded, so that it holds the label font that
  // goes with them, and changing its layout leaves the program's own alone.
  ScreenResources menu = app::frontend_view(*program).resources;
  ui::gui_layout::Gadget label;
  label.common.id = ui::gui_layout::kinds::label;
  label.common.active = 1;
  label.common.height = 100;
  const std::string letter = "\u3042", line = letter + letter + letter;
  // One pixel less than four letters need, so three fit and the fourth has to go to the next line.
  label.common.width = static_cast<i16>(measure_fnt_game_text({menu.label_font, line + letter}) - 1);
  const auto drawn = [&](const std::string& text) {
    label.fields.emplace<ui::gui_layout::LabelFields>().text = text;
    menu.layout = {menu.layout.front(), label};
    Picture picture;
    render_screen_into(picture, menu, {}, {});
    return picture.pixels;
  };
  // Six letters without a break must look just like three, a break and three more.
  EXPECT_TRUE(drawn(line + line) == drawn(line + "\r" + line));
}

TEST_F(GameTextDrawing, TheLinesOfABriefingFitItsPanelInLargeLetters) {
  program->options.visuals_dir = test::program_folder() / "fixture-visuals";
  start_presentation_pack(*program);
  auto settings = app::engine_settings(*program);
  // The text size is applied before the briefing is shown, as its lines are broken when it opens.
  settings.text_size = 100;
  app::apply_engine_settings(*program, settings);
  discover_campaigns(*program, true);
  show_mission_briefing(*program);
  const app::BriefingState& briefing = campaign_state(*program).briefing;
  ASSERT_GT(briefing.pager.lines.size(), 10u);
  const present::TextFace face = fnt_font_face(*briefing.text_font);
  const i32 size = present::face_pixel_size(app::face_base_size(face), 1, 100);
  // Letter sizes are rounded to whole pixels and so can grow faster than the panel. At 105 percent
  // a size of 16 becomes (1680 + 50) / 100 = 17, which is 6 percent more in a panel only 5 percent
  // wider, so the lines need some room to spare.
  for (const i32 percent : {100, 105, 150, 240}) {  // of the smallest window
    const i32 room = widget(*program, "TextRegion")->common.width * percent / 100;
    for (const auto& line : briefing.pager.lines) {
      const auto drawn = app::modern_text_mask(line.text, face, (size * percent + 50) / 100, true);
      // A line without a mask has nothing to draw and counts as 0 wide.
      EXPECT_LE(drawn ? drawn->advance : 0, room) << percent << ": " << line.text;
    }
  }
}

TEST_F(GameTextDrawing, APressedButtonMayHaveAPictureOfOneFrame) {
  ScreenResources menu = app::frontend_view(*program).resources;
  // Cuts each sequence to its first frame, in a copy of the resources. The pressed and greyed
  // states then have no further frame to take and must do with that one.
  for (auto& sequence : menu.sprites.sequences) sequence.frames.resize(1);
  for (auto& sequence : menu.shared_sprites.sequences) sequence.frames.resize(1);
  for (const auto condition : {ButtonCondition::pressed, ButtonCondition::greyed}) {
    ButtonPresentation button;
    button.gadget = "SINGLE";
    button.condition = condition;
    Picture picture;
    EXPECT_NO_THROW(render_screen_into(picture, menu, {&button, 1}, {}));
  }
}

TEST_F(GameTextDrawing, TheGlowOfTheFocusStaysOnItsPanel) {
  ScreenResources menu = app::frontend_view(*program).resources;
  const auto single = std::ranges::find(menu.layout, "SINGLE", [](const auto& gadget) { return gadget.common.name; });
  auto& panel = menu.layout.front().common;
  // Ends the panel in the middle of the button: with the panel at 0 and a button of 60 pixels at
  // 100, the width becomes 130. The glow then has a part to either side of the edge.
  panel.width = static_cast<i16>(single->common.xpos + single->common.width / 2 - panel.xpos);
  ButtonPresentation button;
  button.gadget = "SINGLE";
  Picture plain, glowing;
  render_screen_into(plain, menu, {&button, 1}, {});
  button.focused = true;
  render_screen_into(glowing, menu, {&button, 1}, {});
  u32 inside = 0, outside = 0;
  for (std::size_t i = 0; i < plain.pixels.size(); ++i) {
    if (plain.pixels[i] == glowing.pixels[i]) continue;
    // Three bytes make a pixel, so i / 3 is its number and the remainder by the width its column.
    ++(static_cast<i32>(i / 3 % plain.width) < panel.xpos + panel.width ? inside : outside);
  }
  // Shows that the focus draws something at all; without this, a missing glow would pass the next
  // check.
  EXPECT_GT(inside, 0u);
  EXPECT_EQ(outside, 0u);
}
