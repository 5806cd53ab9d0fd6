// Mouse look: the pointer pulls the view along while Control and the right button are held.
#pragma once

namespace zq::app {

class Runtime;

void begin_mouse_look(Runtime&);
void follow_mouse_look(Runtime&);  // nothing while the pointer is free

}  // namespace zq::app
