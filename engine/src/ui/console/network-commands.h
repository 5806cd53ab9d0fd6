// The console's commands for matches between machines.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "netgame/match/link-switches.h"

namespace zq::ui::console {
struct Console;
}

namespace zq::netgame::console {

struct ConsoleNetworkHooks {
  match::LinkSwitches* link = nullptr;
  std::function<void()> reset_traffic;
  std::function<bool()> page_available;
  std::function<void(const std::string& user, const std::string& text)> page_send;
  std::function<std::string(std::string_view argument)> team_deal;  // missing: there is no "+autoteam"
  std::function<bool(bool yes)> vote;
};

// `hooks` is the `ready_user` of the console's host: `ConsoleNetworkHooks` that outlive the console.
void register_console_commands(void* hooks, ui::console::Console& console);

}  // namespace zq::netgame::console
