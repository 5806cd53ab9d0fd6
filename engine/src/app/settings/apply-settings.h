// The engine's settings: read at the start, and put into effect.
#pragma once

namespace zq::app {

class Runtime;

void load_engine_settings(Runtime&);

}  // namespace zq::app
