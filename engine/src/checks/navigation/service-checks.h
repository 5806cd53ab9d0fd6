// Checks of the services by which screens and extensions drive the program, tried with probes in their place.
#pragma once

namespace zq::app {

class Runtime;

// Both throw at the first thing that is wrong, and put back what they have replaced, whatever happens.
void check_screen_services(Runtime&);  // on the main menu, without a window
void check_launch_services(Runtime&);  // from the skirmish menu into a match, and back

}  // namespace zq::app
