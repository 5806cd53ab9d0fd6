/*
 * Does nothing: the call returns at once and draws no pointer.
 */
#include "app/view/game-cursors.h"

namespace zq::app {

void tick_and_draw_cursor(Runtime&) {}

}  // namespace zq::app
