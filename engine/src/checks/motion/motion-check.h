// Motion check: plays a reviewed skirmish tick by tick, proves that the drawn meshes keep clear of each other, and
// plays it again undrawn to show that drawing changes nothing.
#pragma once

namespace zq::app {

class Runtime;

void check_continuous_motion(Runtime&);  // prints nothing; it fails by throwing

}  // namespace zq::app
