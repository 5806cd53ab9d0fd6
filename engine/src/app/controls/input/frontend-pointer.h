// The pointer on the screens of the front end.
#pragma once

#include <cstddef>

union SDL_Event;

namespace zq::app {

class Runtime;

void take_frontend_pointer(Runtime&, const SDL_Event&);  // motion, press and release
void turn_wheel(Runtime&, const SDL_Event&);

bool frontend_gadget_pressable(Runtime&, std::size_t index);
void click_selected_frontend_gadget(Runtime&);
void press_frontend_button(Runtime&, std::size_t index, bool right = false);  // as a click with that button would

}  // namespace zq::app
