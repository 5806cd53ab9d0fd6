// View glide: the view's way to a place that the player should see. Whoever moves the view meanwhile ends it.
#pragma once

#include <optional>

#include "app/match/view/camera/match-camera.h"

namespace zq::app {

struct ViewGlide {
  MapPoint from, to, now;
  u64 began = 0;  // nanoseconds
};

// None where the view shows the place, or follows a unit.
std::optional<ViewGlide> view_glide_to(Runtime&, const FixedVec3& place, u64 now);
void step_view_glide(Runtime&, std::optional<ViewGlide>& glide, u64 now);  // without a glide it does nothing

}  // namespace zq::app
