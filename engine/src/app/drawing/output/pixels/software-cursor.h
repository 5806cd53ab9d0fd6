// The game's pointer as a layer of its own, over a match or a picture of the window's own size.
#pragma once

namespace zq::app {

class Runtime;

void present_software_cursor(Runtime&);

}  // namespace zq::app
