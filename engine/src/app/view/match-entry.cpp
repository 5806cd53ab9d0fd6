/*
 * Does nothing: both calls return at once and change no state.
 */
#include "app/view/match-entry.h"

namespace zq::app {

void enter_match_view(Runtime&) {}
void leave_match(Runtime&) {}

}  // namespace zq::app
