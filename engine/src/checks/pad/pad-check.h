// --check-pad-controls: plays a skirmish with two gamepads that exist only in software.
#pragma once

namespace zq::app {

class Runtime;

// Writes its pictures to the working folder. Throws std::runtime_error when a case has failed.
void check_pad_controls(Runtime&);

}  // namespace zq::app
