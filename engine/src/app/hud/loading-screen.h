// The picture while a match is loading.
#pragma once

namespace zq::app {

class Runtime;

void draw_loading_screen(Runtime&);

}  // namespace zq::app
