// Building in hand: where it goes that a finger or a pad holds, neither of which is exact to a plot.
#pragma once

#include <optional>

#include "app/controls/touch/touch-state.h"

namespace zq::app {

struct PendingBuildSite;

// The same building, ordered before and surely meant there.
std::optional<PendingBuildSite> planned_site_meant(Runtime&, FramePoint at);
// Metal or a vent near by; none when the building needs neither, or there is none around.
std::optional<PendingBuildSite> deposit_site_meant(Runtime&, FramePoint at);
// One of these, or free ground beside what stands there; none when the plain site is free.
std::optional<PendingBuildSite> settled_site(Runtime&, FramePoint at);

FramePoint middle_shown(Runtime&, const PendingBuildSite& site);

// Where the building that a finger drags or a pad points with will go from there; none when it stays.
std::optional<PendingBuildSite> site_in_hand(Runtime&, FramePoint at);

}  // namespace zq::app
