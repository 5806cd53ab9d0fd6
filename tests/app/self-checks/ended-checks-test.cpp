// A self-check that is ended from outside stops there, as failed.
#include <gmock/gmock.h>
#include <signal.h>

#include "support/hand.h"
#include "support/places.h"
#include "support/programs/started-program.h"
#include "support/virtual-display.h"

namespace zq::test {
namespace {

using testing::HasSubstr;

class EndedCheck : public testing::Test {
 protected:
  // The rest of this check takes a minute.
  void start() {
    const std::vector<std::string> words{"HalveksBrunmark", "--preferences-file", "p.conf",
                                         "--mute",          "--skip-intro",       "--check-match-dialogs"};
    game_.emplace(words, home_.path(), std::vector<std::string>{"DISPLAY=" + display_.name()});
    ASSERT_TRUE(hand_.until([&] { return exists(home_ / "local/reports/native-match-help.ppm"); })) << game_->output();
  }

  TemporaryFolder home_;
  VirtualDisplay display_;
  Hand hand_{display_.name()};
  std::optional<StartedProgram> game_;
};

TEST_F(EndedCheck, StopsWhenItsWindowIsClosed) {
  start();
  hand_.await("Brunmark");
  hand_.close();
  EXPECT_EQ(game_->finish(), 1);
  EXPECT_THAT(game_->output(), testing::AnyOf(HasSubstr("the window was closed before the check was done"),
                                              HasSubstr("loading cancelled")));
}

TEST_F(EndedCheck, StopsAtASignal) {
  start();
  game_->signal(SIGTERM);
  EXPECT_EQ(game_->finish(), 128 + SIGTERM);
}

}  // namespace
}  // namespace zq::test
