// What the buttons of the front end's screens do.
#pragma once

namespace zq::app {

class Runtime;

// Carries out what the selected gadget stands for.
void activate(Runtime&);

}  // namespace zq::app
