// Feature plans: where a feature of the map is drawn, and with which of its pictures.
#pragma once

#include <array>

#include "sim/match-runtime/legacy-records.h"

namespace zq {
struct WorldView;
}

namespace zq::present::model {

struct FeatureLayer {
  enum Kind : u8 { body, shadow };
  Kind kind = body;
  u8 mode = 0, second_mode = 0;  // from the flags of the definition; 2 and 0: the feature's own moving picture
  bool operator==(const FeatureLayer&) const = default;
};
struct FeatureDrawPlan {
  i32 x = 0, y = 0;  // on the classic screen, whose battlefield begins at (128, 32)
  bool empty = true;
  u32 layer_count = 0;
  std::array<FeatureLayer, 2> layers;
};
FeatureDrawPlan plan_feature_draw(const WorldView& view, i32 column, i32 row);  // of a plot

}  // namespace zq::present::model
