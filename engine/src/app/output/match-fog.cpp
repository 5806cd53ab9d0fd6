/*
 * The filtered terrain needs no work here, so a refresh returns at once.
 */
#include "app/output/match-fog.h"

namespace zq::app {

void refresh_filtered_terrain(Runtime&) {}

}  // namespace zq::app
