// --check-touch-controls: plays a skirmish with fingers, as a phone or as a tablet by the size of the window.
#pragma once

namespace zq::app {

class Runtime;

// Writes its pictures to the working folder. Throws std::runtime_error when a case has failed.
void check_touch_controls(Runtime&);

}  // namespace zq::app
