/*
 * Gives callers an ending step that returns at once, changing nothing.
 */
#include "app/campaign/endgame.h"

namespace zq::app {

void run_pending_ending(Runtime&) {}

}  // namespace zq::app
