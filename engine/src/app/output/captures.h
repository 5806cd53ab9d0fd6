// Pictures and films of the running game, written to files.
#pragma once

namespace zq::app {

class Runtime;

void capture_screenshot(Runtime&);  // of a match, to the player's folder
void capture_film_frame(Runtime&);

}  // namespace zq::app
