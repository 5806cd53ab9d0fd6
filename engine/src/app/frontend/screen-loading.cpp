/*
 * The three calls return at once and change no state.
 */
#include "app/frontend/screen-loading.h"

namespace zq::app {

void load(Runtime&, Screen) {}
void rebuild_surface(Runtime&) {}
void run_frontend_states(Runtime&) {}

}  // namespace zq::app
