// Choosing a game folder in the system's own dialog.
#pragma once

namespace zq::app {

class Runtime;

void tell_found_install(Runtime&);

}  // namespace zq::app
