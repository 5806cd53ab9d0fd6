// The wording of exits and the frame of a match's options.
#include <gtest/gtest.h>

#include "support/places.h"
#include "ui/campaign/score-drawing.h"
#include "ui/frontend/exit-wording.h"
#include "ui/frontend/options-frame.h"
#include "ui/services/token-line.h"

using namespace zq;
using namespace zq::ui::frontend;

TEST(ExitWording, NamesWhereThePlayerGoes) {
  // Knows one sentence and returns other texts unchanged. The lookup has to come before the name
  // is put in, since the sentence is known only with {place} in it.
  const auto german = [](const std::string& text) {
    return text == "Surrender this battle and return to {place}?" ? "Aufgeben und zu {place}?" : text;
  };
  EXPECT_EQ(exit_to_menu_question({"Lobby", ""}, german), "Aufgeben und zu Lobby?");
  // A name this long gives way to the main menu. That is a different sentence, which the
  // translator doesn't know, so it stays English.
  EXPECT_EQ(exit_to_menu_question({"A long name", ""}, german), "Surrender this battle and return to main menu?");
  EXPECT_EQ(exit_to_system_question({"", "Leave?"}), "Leave?");
  // With the third member set, the fixed wording wins over the question given.
  EXPECT_EQ(exit_to_system_question({"", "Leave?", true}), "Exit the Battle");
  EXPECT_FALSE(network_exit_menu({"", "", true}).main_menu);
  EXPECT_FALSE(network_exit_menu({"Lobby", ""}).exit_game);
}

TEST(OptionsFrame, APageComesIntoTheMiddleBesideTheTabs) {
  Panel frame, page;
  // The page ends up 10 pixels right of the frame's 128, at 138, and the total width is 128 + 130
  // + 20 = 278. Its height of 300 is centred in 352, which leaves 26 above it.
  frame.controls[0].width = 128, frame.controls[0].height = 352;
  page.controls[0].width = 130, page.controls[0].height = 300;
  panel_append(page, ControlType::button, "UNDO");
  // The frame is extended first and the page merged into it afterwards; by then the PANEL control
  // is inactive.
  options_extend_panel_for_game(frame);
  options_merge_realtime_panel(frame, page);
  EXPECT_EQ(frame.controls[0].width, 278);
  EXPECT_EQ(panel_control(frame, "UNDO")->x, 138);
  EXPECT_EQ(panel_control(frame, "UNDO")->y, 26);
  EXPECT_FALSE(panel_control(frame, "PANEL")->active);
}

TEST(OptionsFrame, TheLightCrossesOnceAndArrivesOnce) {
  OptionsLightbar bar{.target = 128, .running = true};
  std::string steps;
  // One letter for each step: the crossing is told at the seventh and the end at the thirteenth.
  // The steps after that must stay silent, or a caller would act on them twice.
  for (i32 frame = 0; frame < 16; ++frame) {
    const LightbarStep step = options_lightbar_step(bar);
    steps += step.crossing ? 'x' : step.finished ? 'f' : '.';
  }
  EXPECT_EQ(steps, "......x.....f...");
}

TEST(TextLines, BeginAfterTheirEnds) {
  const std::string_view text{"ab\ncd\0e", 7};
  for (const auto& [line, offset] : {std::pair{0, 0u}, {1, 3u}, {2, 6u}, {3, 7u}}) {
    EXPECT_EQ(ui::services::text_line_offset(text, line), offset);
  }
}

TEST(ScoreBars, HaveTheColoursOfTheInterface) {
  ui::frontend_renderer::PaletteBytes palette{};
  std::array<u8, 256> interface_colours{};
  // Palette entries take four bytes, and the first of them is set to the entry's own index. The
  // interface colours shift an index by 100, so a drawn pixel less 100 tells which interface
  // colour was used.
  for (std::size_t i = 0; i < 256; ++i) palette[i * 4] = u8(i), interface_colours[i] = u8(i + 100);
  ui::campaign::ScoreLayout rows(1);
  rows[0].bars[0] = {.value = 5, .max = 10, .shown = 5, .active = true};
  ui::frontend_renderer::Surface frame{640, 480, std::vector<u8>(640 * 480 * 3)};
  const formats::fnt::Font no_letters;
  draw_score_rows(frame, rows, {no_letters, palette, interface_colours, {}});
  const Rect32 bar = ui::campaign::score_place(0, 0);
  // Reads the first byte of a pixel in the tenth row of the bar. The four places compared are the
  // two edges and a point 5 pixels inside each.
  const auto colour = [&](i32 x) { return frame.pixels[std::size_t((bar.top + 9) * 640 + x) * 3] - 100; };
  EXPECT_EQ((std::array{colour(bar.left), colour(bar.left + 5), colour(bar.right - 5), colour(bar.right)}),
            (std::array{0, 4, 8, 17}));
}
