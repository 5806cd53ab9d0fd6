/*
 * Starting a session changes nothing about the display, so the call returns at once.
 */
#include "app/output/session-display.h"

namespace zq::app {

void start_session_display(Runtime&) {}

}  // namespace zq::app
