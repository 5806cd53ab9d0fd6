// Clicks of the program itself on its menus, for checks and runs without a window.
#pragma once

#include <string_view>

namespace zq::app {

class Runtime;

// Throws when there is no such button, or when it does not take the click.
void exercise_click(Runtime&, std::string_view name);

}  // namespace zq::app
