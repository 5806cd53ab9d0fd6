// Check of the frame statistics: the console switches them, and the panel is drawn as it should be.
#pragma once

#include <functional>
#include <string>

namespace zq::app {

class Runtime;

// `command` types a line into the console of the match that runs. Throws with what is wrong.
void check_console_stats(Runtime& runtime, const std::function<void(const std::string&)>& command);

}  // namespace zq::app
