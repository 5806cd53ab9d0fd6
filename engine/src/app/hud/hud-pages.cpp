/*
 * Accepts the request to open a page and changes nothing.
 */
#include "app/hud/hud-pages.h"

namespace zq::app {

void apply_match_hud_for_selection(Runtime&) {}

}  // namespace zq::app
