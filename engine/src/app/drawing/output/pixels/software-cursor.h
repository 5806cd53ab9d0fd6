// The game's pointer over a match, as a layer of its own.
#pragma once

namespace zq::app {

class Runtime;

void present_software_cursor(Runtime&);

}  // namespace zq::app
