// Moments: where a match's fighting is, which instants of it a film must not miss, and which one ends it.
#pragma once

#include "director/planning/analysis.h"

namespace zq::media::director::planning {

void find_fights(Analysis&);  // the last step of `analyse`

HotCell hot_cell_of(const Analysis&, Point);  // the nearest, for a point off the map

}  // namespace zq::media::director::planning
