// The program's own checks of its menus, on the fixture game.
#include "checked-program.h"

using testing::HasSubstr;
using MenuChecks = zq::test::CheckedProgram;

TEST_F(MenuChecks, BarsAndListsScroll) {
  EXPECT_TRUE(passes("--check-scroll-bars")) << log;
  // Makes sure that the check really reached the campaign list, and did not pass by skipping it.
  EXPECT_THAT(log, HasSubstr("Campaign list takes the focus"));
}

TEST_F(MenuChecks, EveryControlShowsWhatItDoes) { EXPECT_TRUE(passes("--check-frontend-controls")) << log; }

TEST_F(MenuChecks, AlsoWhereEachSideHasOneCampaign) {
  make_game("--variant few");
  EXPECT_TRUE(passes("--game-dir game --check-frontend-controls")) << log;
}

TEST_F(MenuChecks, AlsoWithAPackOfPictures) {
  // Both commands run in the test's folder, so the name visuals means the same place to the maker
  // and to the program.
  make_game("--visuals visuals");
  EXPECT_TRUE(passes("--visuals-dir visuals --check-frontend-controls")) << log;
}
