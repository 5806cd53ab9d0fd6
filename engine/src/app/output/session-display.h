// The display as the program found it, put back when it ends.
#pragma once

namespace zq::app {

class Runtime;

void start_session_display(Runtime&);

}  // namespace zq::app
