// The program's own checks of network play.
#include "app/front-end/checked-program.h"
#include "support/free-port.h"

namespace zq::test {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

struct NetworkChecks : CheckedProgram {
  // Passing is not enough: the log also has to show that both machines agreed, that the toggles
  // arrived and that nothing was refused or went wrong. cheats is the line expected about +atm,
  // which depends on the variant.
  void expect_loopback(const std::string& variant, const char* cheats) {
    EXPECT_TRUE(passes("--net-loopback-check 900 --dplay-port " + std::to_string(free_port()) + " " + variant)) << log;
    EXPECT_THAT(log, AllOf(HasSubstr("after 900 ticks both machines agree"), HasSubstr(cheats),
                           HasSubstr("console network session check: share toggles reached the peer"),
                           Not(HasSubstr("simulation error")), Not(HasSubstr("refused:"))));
  }
};

TEST_F(NetworkChecks, TwoPlayersInOneProcess) { expect_loopback("", "+atm ran"); }
TEST_F(NetworkChecks, WithAWatcher) { expect_loopback("--net-loopback-watcher", "+atm ran"); }
// The one variant in which +atm has to be turned down; in the two above it runs.
TEST_F(NetworkChecks, WithAComputerOnTheGuestsMachine) {
  expect_loopback("--net-loopback-computer", "+atm was refused");
}

TEST_F(NetworkChecks, EveryMultiplayerScreenWorks) {
  EXPECT_TRUE(passes("--check-multiplayer-menu")) << log;
  // The number is part of the expected text, so it has to be raised when the check visits another
  // screen.
  EXPECT_THAT(log, HasSubstr("multiplayer menu check: 12 screens"));
}

TEST_F(NetworkChecks, ALaunchedGameGivesUpOnAHostThatIsNotThere) {
  EXPECT_TRUE(passes("--check-host-not-found -n1:127.0.0.1 --dplay-port 19")) << log;
  EXPECT_THAT(log, AllOf(HasSubstr("the game list shows \"Host not found.  Exiting...\""),
                         HasSubstr(" ms later the game leaves with no reason and exit status 0")));
}

TEST_F(NetworkChecks, TheConsoleKnowsItsNetworkCommandsInASkirmish) {
  // Offline the commands still have to be known, but without effect.
  EXPECT_TRUE(passes("--headless-check --check-navigation")) << log;
  EXPECT_THAT(log, HasSubstr("console network check: share toggles and +compression idle offline"));
}

}  // namespace
}  // namespace zq::test
