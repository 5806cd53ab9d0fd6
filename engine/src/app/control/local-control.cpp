/*
 * Both calls return at once; no control channel is opened here.
 */
#include "app/control/local-control.h"

namespace zq::app {

void start_local_control(Runtime&) {}
void poll_local_control(Runtime&) {}

}  // namespace zq::app
