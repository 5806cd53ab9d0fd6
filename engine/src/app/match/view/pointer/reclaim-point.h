// Reclaim point: where builders go for the feature that was clicked.
#pragma once

#include <optional>

#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

class Runtime;

// The middle of the feature under `point`, so that all go to the same place; none when nothing there can be reclaimed.
std::optional<FixedVec3> feature_reclaim_point(const Runtime&, const FixedVec3& point);

}  // namespace zq::app
