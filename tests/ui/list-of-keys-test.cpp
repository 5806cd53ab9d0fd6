// The list of keys in the program's other languages.
#include <gtest/gtest.h>

#include "assets/store/asset-store.h"
#include "support/catalogue.h"
#include "ui/dialogs/help-for-hands.h"

namespace zq::ui {

TEST(ListOfKeys, IsThereInGerman) {
  const data::languages::InterfaceText texts = test::program_catalogue();
  const test::TemporaryFolder empty;
  const AssetStore no_game{empty.path(), 100};
  for (i32 page = 0; page < 3; ++page) {
    const auto lines = frontend_dialogs::help_lines(no_game, page);
    EXPECT_EQ(lines.size(), 17u);
    for (const auto& line : lines) EXPECT_TRUE(texts.find(line.description, "de")) << line.description;
  }
  const auto pad = frontend_dialogs::help_for_pads({.scheme = pad_controls::Scheme::sticks, .no_grips = true},
                                                   pad_controls::GlyphStyle::xbox);
  EXPECT_EQ(pad.size(), 28u) << "each has a button";
  for (const auto& lines : {pad, frontend_dialogs::help_for_fingers()}) {
    for (const auto& line : lines) EXPECT_TRUE(texts.find(line.description, "de")) << line.description;
  }
  for (const auto& line : pad) {  // buttons that have words for names; "View + D-pad up" has two of them
    for (const char* name : {"D-pad up", "D-pad right", "D-pad down", "D-pad left", "View", "Menu"}) {
      if (line.key.find(name) != line.key.npos) {
        EXPECT_TRUE(texts.find(name, "de")) << line.key;
      }
    }
  }
}

}  // namespace zq::ui
