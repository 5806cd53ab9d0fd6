/*
 * Clicks into the started game on a virtual display and reads from its input trace how many clicks
 * in a row it counted.
 */
#include <gmock/gmock.h>

#include "support/hand.h"
#include "support/places.h"
#include "support/programs/started-program.h"
#include "support/virtual-display.h"

namespace zq::test {

TEST(DoubleClicks, AreMadeInOnePlace) {
  const TemporaryFolder home;
  const VirtualDisplay display;
  Hand hand{display.name()};
  StartedProgram game{{"HalveksBrunmark", "--preferences-file", "p.conf", "--mute", "--skip-intro", "--trace-input"},
                      home.path(),
                      {"DISPLAY=" + display.name(), "SDL_MOUSE_DOUBLE_CLICK_TIME=60000",
                       "SDL_MOUSE_FOCUS_CLICKTHROUGH=1"}};  // the last for another game
  const auto told = [&](const std::string& x, const std::string& clicks) {
    return testing::Matches(testing::ContainsRegex("x=" + x + " y=[0-9]+ button=1 clicks=" + clicks))(game.output());
  };
  hand.await("Brunmark");
  // Clicks again and again until the trace shows it, as the game may not listen yet when await
  // returns.
  const auto listens = [&] {
    hand.click(300, 200);
    return told("300", "1");
  };
  ASSERT_TRUE(hand.until(listens)) << game.output();
  // The new place must start the count anew, although with a double-click time of 60000 the clicks
  // at 300 are still recent.
  hand.click(312, 200);
  hand.click(312, 200);
  EXPECT_TRUE(hand.until([&] { return told("312", "2"); })) << game.output();
  EXPECT_TRUE(told("312", "1"));
}

}  // namespace zq::test
