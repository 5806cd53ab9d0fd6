/*
 * Checks how gadget text becomes typed fields and how a skin is laid out in tiles. The number in
 * id decides which set of fields a gadget gets, and numbers or names outside their range are cut
 * to fit. Captions pass through a translator, for which a small German word list stands in. The
 * tile test needs no parsing, only sizes.
 */
#include "formats/gui-layout.h"

#include <gtest/gtest.h>

#include <cstring>

namespace zq::ui::gui_layout {
namespace {

// Views the characters without copying them, so the text must outlive the span.
std::span<const u8> bytes(std::string_view text) { return {reinterpret_cast<const u8*>(text.data()), text.size()}; }

// Matches the whole text, capitals included. Null means that no translation is known, and the
// caption then stays as it was.
const char* german(void*, const char* text) {
  constexpr const char* words[][2] = {
      {"Cancel", "Abbrechen"}, {"Easy", "Leicht"}, {"Hard", "Schwer"}, {"No|Yes", "0|1"}};
  for (const auto& [english, translated] : words)
    if (std::strcmp(text, english) == 0) return translated;
  return nullptr;
}

}  // namespace

TEST(GuiLayout, ReadsEachKindOfGadget) {
  const auto layout = parse(bytes(R"(
[GADGET0] { [COMMON] { id=0; name=Options.gui; width=640; height=480; }
  totalgadgets=3; panel=back; crdefault=OK; escdefault=CANCEL; defaultfocus=OK; [VERSION] { major=1; minor=2; revision=3; } }
[GADGET1] { [common] { id=1; assoc=4; name=A_NAME_OF_20_LETTERS; xpos=-5; width=99999; attribs=2; active=1; help=Cancel; }
  status=1; text=Cancel; quickkey=c; grayedout=0; stages=0; }
[GADGET2] { [common] { id=1; } text=On|Off; quickkey=27; }
[GADGET3] { [common] { id=3; } maxchars=500; text=me; }
[GADGET4] { [common] { id=8; } filename=art; }
[GADGET5] { [common] { id=12; } text=not read; }
[GADGET6] { [common] { id=1; name=A_UNIT_OF_20_LETTERS; commonattribs=4; } })"),
                            {nullptr, german});
  ASSERT_TRUE(layout);
  ASSERT_EQ(layout.value->size(), 7u);
  const auto& panel = std::get<PanelFields>((*layout.value)[0].fields);
  EXPECT_EQ(panel.totalgadgets, 3);
  EXPECT_EQ(panel.escdefault, "CANCEL");
  EXPECT_EQ(panel.version_revision, 3);
  const Gadget& cancel = (*layout.value)[1];
  // Names keep 15 characters; the last gadget, with commonattribs=4, keeps all 20.
  EXPECT_EQ(cancel.common.name, "A_NAME_OF_20_LE");
  EXPECT_EQ(cancel.common.xpos, -5);
  // 99999 is held at the largest signed 16-bit value.
  EXPECT_EQ(cancel.common.width, 32767);
  EXPECT_EQ(cancel.common.help, "Abbrechen");
  const auto& button = std::get<ButtonFields>(cancel.fields);
  // The caption is kept as written beside its translation.
  EXPECT_EQ(button.raw_text, "Cancel");
  EXPECT_EQ(button.text, "Abbrechen");
  EXPECT_EQ(button.quickkey, 'c');
  // A quick key may be a letter or a number: c gives its character code and 27 stays 27.
  EXPECT_EQ(std::get<ButtonFields>((*layout.value)[2].fields).quickkey, 27);
  EXPECT_EQ(std::get<ButtonFields>((*layout.value)[2].fields).text, "On|Off");
  EXPECT_EQ(std::get<TextBoxFields>((*layout.value)[3].fields).maxchars, 128);
  EXPECT_EQ(std::get<FileResourceFields>((*layout.value)[4].fields).filename, "art");
  EXPECT_TRUE(std::holds_alternative<CommonOnlyFields>((*layout.value)[5].fields));
  EXPECT_EQ((*layout.value)[6].common.name, "A_UNIT_OF_20_LETTERS");

  EXPECT_FALSE(parse(bytes("[GADGET0] { id=0; }"))) << "no common section";
  EXPECT_FALSE(parse(bytes("[GADGET0] {")));
}

TEST(GuiLayout, TranslatesEachStageOfAButton) {
  const auto shown = [](const std::string& captions) {
    const auto layout =
        parse(bytes("[GADGET0] { [common] { id=1; } stages=3; text=" + captions + "; }"), {nullptr, german});
    return std::get<ButtonFields>(layout.value->front().fields).text;
  };
  // Captions unknown as a whole are looked up piece by piece between the bars. Medium has no
  // translation and stays, and empty pieces keep their place.
  EXPECT_EQ(shown("Easy|Medium|Hard"), "Leicht|Medium|Schwer");
  EXPECT_EQ(shown("No|Yes"), "0|1") << "known as a whole";
  EXPECT_EQ(shown("|Easy|"), "|Leicht|");
}

TEST(GuiLayout, SkinTilesEndAtTheEdges) {
  const auto frames = [](i32 width, i32 height) {
    std::string text;
    for (const SkinTile& tile : skin_tiles(width, height, 10, 10)) {
      text += std::to_string(tile.frame) + "@" + std::to_string(tile.x) + "," + std::to_string(tile.y) + " ";
    }
    return text;
  };
  // The last column starts at 25 - 10 = 15 and the last row at 12 - 10 = 2, overlapping the tiles
  // before them. Frames count three to a row, so the bottom row begins at 6.
  EXPECT_EQ(frames(25, 12), "0@0,0 1@10,0 2@15,0 6@0,2 7@10,2 8@15,2 ");
  EXPECT_EQ(frames(20, 20), "0@0,0 2@10,0 3@0,10 5@10,10 ") << "a last row that just fits is no bottom row";
  EXPECT_EQ(frames(0, 20), "");
}

}  // namespace zq::ui::gui_layout
