// The native check: that a start without a window reached its first screen.
#pragma once

namespace zq::app {

class Runtime;

void report_native_check(Runtime&);

}  // namespace zq::app
