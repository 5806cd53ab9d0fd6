#include "app/hud/loading-screen.h"

namespace zq::app {

void draw_loading_screen(Runtime&) {}

}  // namespace zq::app
