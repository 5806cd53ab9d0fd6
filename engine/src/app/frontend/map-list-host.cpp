/*
 * Returns at once and leaves the runtime as it was.
 */
#include "app/frontend/map-list-host.h"

namespace zq::app {

void discover_first_map(Runtime&) {}

}  // namespace zq::app
