/*
 * Runs a launched game on a clock of its own until the multiplayer screens say that the host was
 * not found, then tells how the game leaves. The clock must be installed before the launch is
 * applied, which the starting call does; each step then moves it and looks for the message. The
 * calls share one static record.
 */
#include "checks/network/host-not-found-check.h"

#include <cstdio>
#include <optional>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/outside/network/starting/launch.h"
#include "app/screens/frontend/runtime-services.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::app {
namespace {

namespace room = ui::frontend_multiplayer;

constexpr u32 step_ms = 33, deadline_ms = 60'000;
constexpr const char* not_found = "Host not found.  Exiting...";

struct Check {
  u32 clock_ms = 0;
  bool wait_began = false;
  std::optional<u32> message_ms;
} check;

}  // namespace

void begin_host_not_found_check() {
  check = {};
  room::multiplayer_host().clock = [] { return check.clock_ms; };
  apply_launch();
}

// Once true it stays true, even after the screens stop waiting.
bool host_wait_began() { return check.wait_began |= room::multiplayer_connect().waiting; }

void step_host_not_found_check(Runtime& runtime) {
  check.clock_ms += step_ms;
  // At 33 ms a step, step 1819 is the first beyond the limit, at 60,027 ms.
  if (check.clock_ms > deadline_ms) throw std::runtime_error("host-not-found check: the game did not leave");
  if (!room::multiplayer_showing() && !host_wait_began()) runtime_services.run_frontend(&runtime);
  // Only the first sight of the message is timed.
  if (check.message_ms || room::multiplayer_message() != not_found) return;
  check.message_ms = check.clock_ms;
  std::printf("host-not-found check: the game list shows \"%s\"\n", not_found);
}

void tell_host_not_found_exit(const char* reason) {
  std::printf("host-not-found check: ");
  if (check.message_ms) std::printf("%u ms later ", check.clock_ms - *check.message_ms);
  const std::string why = reason ? std::string{"the reason \""} + reason + '"' : "no reason";
  std::printf("the game leaves with %s and exit status 0\n", why.c_str());
}

}  // namespace zq::app
