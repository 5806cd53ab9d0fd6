// The language of the interface.
#pragma once

namespace zq::app {

class Runtime;

void start_language(Runtime&);

}  // namespace zq::app
