// The game's old one-letter switches for network play: -e, -h, -n, -p and -t.
#pragma once

#include <string_view>

#include "app/core/options/old-switches.h"
#include "ui/multiplayer/launch-block.h"

namespace zq::app::netgame::launch {

struct LaunchSwitches {
  i32 player_timeout = 30;  // seconds
  i32 send_error = 0;       // percent
  bool netsetup = false;
  bool rate_given = false;
  i32 packet_rate = 0;  // a second
  ui::frontend_multiplayer::LaunchBlock block;
};

command_line::SwitchHandler launch_switch_handler(LaunchSwitches* switches);

void set_host_game(LaunchSwitches& switches, bool hosts, const char* name);  // the name may be null
void set_connection_address(LaunchSwitches& switches, std::string_view address);
void set_connection_type(LaunchSwitches& switches, i32 kind);
inline void enable_netsetup(LaunchSwitches& switches) { switches.netsetup = true; }

}  // namespace zq::app::netgame::launch
