// Menu prompts: a line at the foot of the menus tells what the buttons of a gamepad do there.
#pragma once

namespace zq::app {

struct ScreenRegistry;

void register_pad_menu_prompts(ScreenRegistry& registry);

}  // namespace zq::app
