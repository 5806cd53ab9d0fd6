// A self-check that a signal ends stops there, as failed.
#include <gtest/gtest.h>
#include <signal.h>

#include "support/hand.h"
#include "support/places.h"
#include "support/programs/started-program.h"
#include "support/virtual-display.h"

namespace zq::test {
namespace {

TEST(EndedCheck, StopsAtASignal) {
  const TemporaryFolder home;
  const VirtualDisplay display;
  Hand hand{display.name()};
  // The rest of this check takes a minute.
  StartedProgram game{
      {"HalveksBrunmark", "--preferences-file", "p.conf", "--mute", "--skip-intro", "--check-match-dialogs"},
      home.path(),
      {"DISPLAY=" + display.name()}};
  ASSERT_TRUE(hand.until([&] { return exists(home / "local/reports/native-match-help.ppm"); })) << game.output();
  game.signal(SIGTERM);
  EXPECT_EQ(game.finish(), 128 + SIGTERM);
}

}  // namespace
}  // namespace zq::test
