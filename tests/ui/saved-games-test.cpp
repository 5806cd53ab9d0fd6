// What saved games tell before they are loaded.
#include "ui/frontend/saved-games.h"

#include <gtest/gtest.h>

#include <fstream>

#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "saves/saved-game.h"
#include "support/places.h"

using namespace zq;
using namespace zq::ui::frontend;
namespace persist = zq::data::persist;

namespace {

struct SavedGameList : testing::Test {
  test::TemporaryFolder folder;
  SaveRoots roots{folder / "base", folder.path(), {}};

  // Writes a bank with the Summary account that the list reads. A null title leaves the
  // description out altogether, which is not the same as an empty one. The time is in ticks, 30 to
  // the second: 111630 / 30 is 3721 seconds, or 01:02:01.
  void save(const std::string& name, const SavedRadar& radar, const char* title = "A game") {
    persist::Bank bank;
    persist::bank_open_account(bank, "Summary");
    if (title) persist::bank_set_text(bank, "Description", title);
    persist::bank_set_int(bank, "Players", 3);
    persist::bank_set_int(bank, "Gametype", 2);
    persist::bank_set_int(bank, "Game Time", 111'630);
    write_saved_radar(bank, radar);
    ASSERT_TRUE(persist::bank_write_file(bank, folder / (name + ".SAV"), persist::saved_game_description));
  }
};

}  // namespace

TEST_F(SavedGameList, HoldsWhatCanBeRead) {
  save("good", {2, 3, {1, 2, 3, 4, 5, 6}});
  // A game without a description is left out of the list, as is the broken file below, and neither
  // keeps the good one from being found.
  save("nameless", {}, nullptr);
  std::ofstream{folder / "broken.SAV"} << "not a game";
  const auto games = savegame_build_list(roots);
  ASSERT_EQ(games.size(), 1u);
  EXPECT_EQ(games[0].title, "A game");
  EXPECT_EQ(saved_game_kind_text(games[0]), "Skirmish (3 players)");
  EXPECT_EQ(savegame_format_time(games[0].time), "01:02:01");
  EXPECT_EQ(games[0].radar.width, 2);
  EXPECT_EQ(games[0].radar.height, 3);
  EXPECT_EQ(games[0].radar.pixels, (std::vector<u8>{1, 2, 3, 4, 5, 6}));
}

TEST_F(SavedGameList, PicturesThatEndTooEarlyAreNone) {
  save("short", {400, 300, {1, 2, 3}});
  // The sides multiply to 3,600,000,000, more than a signed 32-bit number holds, so the size has
  // to be worked out in a wider or unsigned type before it is compared with the three bytes
  // present.
  save("wide", {60'000, 60'000, {1, 2, 3}});
  for (const SavedGame& game : savegame_build_list(roots)) EXPECT_TRUE(game.radar.pixels.empty()) << game.file.name;
}
