// Quit question: a gamepad's button that would end the program asks first, as a thumb slips more easily than a mouse.
#pragma once

namespace zq::app {

class Runtime;

// True when the button that A would press is the main menu's Quit, and the question is open now.
bool ask_before_quitting(Runtime&);

}  // namespace zq::app
