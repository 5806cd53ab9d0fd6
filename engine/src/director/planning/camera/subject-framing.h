// Subject framing: the view in which each kind of subject is shown.
#pragma once

#include "director/planning/subjects.h"

namespace zq::media::director::planning {

constexpr i64 high_height = 1400;      // the most for all but barrages and overviews
constexpr i64 hot_spot_height = 1000;  // the most for one that is not wide

struct FramingWish {
  i64 height = 0;     // the least for a commander; 0 for the usual
  bool wide = false;  // a hot spot may take in the far guns that fire into it
  bool live = true;   // else a commander may be one that isn't there now
};

// Nothing when it can't be seen at that tick.
std::optional<Framing> frame_subject(const Analysis&, const SubjectKey&, u32 tick, FramingWish wish = {});

}  // namespace zq::media::director::planning
