// The checks of the console's network commands: in a match of one machine, and between two.
#pragma once

#include <functional>

namespace zq::app {

class Runtime;

// Advances and flushes this machine, with `both` the other too; then both receive.
using SessionPump = std::function<void(bool both)>;

// Each throws at the first thing that is wrong, and prints a line when all is well.
void check_console_network_commands(Runtime&, const std::function<void(const char* line)>& type);
void check_console_network_session(Runtime&, Runtime& peer, const SessionPump& pump);
void check_console_session_cheats(Runtime&, Runtime& peer, const SessionPump& pump);

}  // namespace zq::app
