// The control channel: other programs on this machine that steer this one.
#pragma once

namespace zq::app {

class Runtime;

void start_local_control(Runtime&);
void poll_local_control(Runtime&);

}  // namespace zq::app
