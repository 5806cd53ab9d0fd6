/*
 * Loading settings does nothing, and each key event is answered as not handled.
 */
#include "app/view/view-rules.h"

namespace zq::app {

void load_view_settings(Runtime&) {}
bool handle_view_rule_key(Runtime&, const SDL_Event&) { return false; }

}  // namespace zq::app
