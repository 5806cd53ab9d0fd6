// The list of keys in the program's other languages.
#include <gtest/gtest.h>

#include "assets/store/asset-store.h"
#include "support/catalogue.h"
#include "ui/dialogs/help-lines.h"

namespace zq::ui {

// The store looks into an empty folder, so the lines come without any file of the game. Each
// description is itself the key for its translation; a changed English text needs its German entry
// changed too.
TEST(ListOfKeys, IsThereInGerman) {
  const data::languages::InterfaceText texts = test::program_catalogue();
  const test::TemporaryFolder empty;
  const AssetStore no_game{empty.path(), 100};
  std::vector<std::size_t> pages;
  for (i32 page = 0; page < 3; ++page) {
    const auto lines = frontend_dialogs::help_lines(no_game, page);
    pages.push_back(lines.size());
    for (const auto& line : lines) EXPECT_TRUE(texts.find(line.description, "de")) << line.description;
  }
  // A line added or removed changes these counts.
  EXPECT_EQ(pages, (std::vector<std::size_t>{17, 17, 7}));
}

}  // namespace zq::ui
