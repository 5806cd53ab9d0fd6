// Quitting: how the program is told to end.
#pragma once

#include <string>

namespace zq::app {

class Runtime;

// After this frame. A message is shown before it goes.
void quit_application(Runtime&, const std::string& message);

}  // namespace zq::app
