// The one-letter switches for network play.
#include "app/outside/network/starting/launch-switches.h"

#include <gtest/gtest.h>

#include "app/core/options/options.h"

using namespace zq::app;

TEST(LaunchSwitches, FallBackWhereAValueMakesNoSense) {
  // The expected text lists timeout, send error, packet rate, kind, address and game name. A
  // timeout of 29 falls back to 30 and an error of 101 to 0, while 300 and 100 stand; a rate of -5
  // still counts as given but becomes -1.
  const std::pair<const char*, const char*> cases[] = {
      {"-t29 -e101", "30 0 none 0  "},      {"-t 300 -e100 -p 10", "300 100 10 0  "},
      {"-p-5 -n9", "30 0 -1 0  "},          {"-n1:10.0.0.2 -hEvening", "30 0 none 1 10.0.0.2 Evening"},
      {"-n2:10.0.0.2 -h", "30 0 none 2  "}, {"-n -hEvening", "30 0 none 0  "},
  };
  for (const auto& [line, expected] : cases) {
    netgame::launch::LaunchSwitches s;
    const command_line::SwitchHandler handler = launch_switch_handler(&s);
    command_line::Switches others;
    ASSERT_EQ(parse(line, others, &handler), command_line::ParseResult::parsed) << line;
    using std::to_string;
    EXPECT_EQ(to_string(s.player_timeout) + " " + to_string(s.send_error) + " " +
                  (s.rate_given ? to_string(s.packet_rate) : "none") + " " + to_string(s.block.kind) + " " +
                  s.block.address + " " + s.block.game_name,
              expected)
        << line;
    // Hosting goes with a game name: -h without one doesn't host, and the name after a bare -n is
    // dropped.
    EXPECT_EQ(s.block.hosts, !s.block.game_name.empty()) << line;
  }
}
