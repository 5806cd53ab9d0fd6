/*
 * Both profiler calls do nothing here and return at once.
 */
#include "app/console/match-options.h"

namespace zq::app {

void begin_profile_window(Runtime&) {}
void mark_profile(Runtime&, i32) {}

}  // namespace zq::app
