// The check of "--check-host-not-found": a launched game waits for a host that is not there, says so, and leaves.
#pragma once

namespace zq::app {

class Runtime;

void begin_host_not_found_check();  // the screens go by a clock of its own from here on
void step_host_not_found_check(Runtime&);
bool host_wait_began();
void tell_host_not_found_exit(const char* reason);  // which may be missing

}  // namespace zq::app
