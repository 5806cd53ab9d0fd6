/*
 * Sets no watch and leaves every lifecycle event to the caller.
 */
#include "app/touch/lifecycle.h"

namespace zq::app {

void install_lifecycle_watch(Runtime&) {}
void remove_lifecycle_watch(Runtime&) {}
bool take_lifecycle_event(Runtime&, const SDL_Event&) { return false; }

}  // namespace zq::app
