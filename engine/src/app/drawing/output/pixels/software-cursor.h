// The game's pointer as a layer of its own, over a match or a picture of the window's own size.
#pragma once

namespace zq::app {

class Runtime;

void present_software_cursor(Runtime&);
void present_stretched_frames_cursor(Runtime&);  // in its own proportions all the same
void present_framed_pictures_cursor(Runtime&);   // whole, where the picture cuts it off, and beside the picture

}  // namespace zq::app
