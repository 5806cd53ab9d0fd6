// Draw planning: in which order the features and units on the screen are painted.
#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq::present::world_renderer {

struct FeatureDrawSite {
  i32 x = 0, y = 0;  // plots of 16 map pixels
  i8 height = 0;     // from its definition
};
struct UnitDrawSite {
  i32 y = 0;           // map pixels, 16.16
  u32 draw_class = 0;  // lower two bits 1: stands among the features
};

struct BattlefieldDraw {
  enum Kind : u8 { feature, unit };
  Kind kind = feature;
  u32 index = 0;  // into the sites
  bool operator==(const BattlefieldDraw&) const = default;
};
// From the first list to the last.
struct BattlefieldDrawPlan {
  std::vector<u32> flat_features;
  std::vector<BattlefieldDraw> interleaved;
  std::vector<u32> other_units;
};

// `view_top`: the map pixel at the upper edge of the view.
void plan_battlefield_draws(std::span<const FeatureDrawSite> features, std::span<const UnitDrawSite> units,
                            i32 view_top, BattlefieldDrawPlan& plan);
bool feature_stands(i8 height);
i32 unit_draw_row(i32 y, i32 view_top);

}  // namespace zq::present::world_renderer
