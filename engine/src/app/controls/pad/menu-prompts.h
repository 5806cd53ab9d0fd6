// Menu prompts: a line in the menus tells what the buttons of a gamepad do there.
#pragma once

namespace zq::app {

class Runtime;

void present_menu_prompts(Runtime&);  // over a menu in the window, once a pad was used

}  // namespace zq::app
