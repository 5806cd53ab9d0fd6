/*
 * Picking the unit under the cursor does nothing here; both arguments are ignored.
 */
#include "app/view/pointer.h"

namespace zq::app {

void pick_cursor_unit(Runtime&, bool) {}

}  // namespace zq::app
