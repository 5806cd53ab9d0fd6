/*
 * Takes the loading screen's calls and does nothing, so no progress appears.
 */
#include "app/hud/loading-screen.h"

#include "app/runtime/runtime.h"

namespace zq::app {

void begin_loading_screen(Runtime&) {}
void set_load_progress(Runtime&, LoadingBar, u32) {}
void draw_loading_screen(Runtime&) {}

}  // namespace zq::app
