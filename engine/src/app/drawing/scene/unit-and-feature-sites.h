// Sites: which features and units a frame shows, in what order, and how each of them is painted.
#pragma once

#include <vector>

#include "app/drawing/scene/feature-draws.h"
#include "present/model/supersampled-units.h"
#include "present/world/draw-planning.h"
#include "present/world/viewport.h"

namespace zq::app {

struct MatchModels;

// What of the map a frame shows, and how.
struct SceneView {
  present::world_renderer::BattlefieldViewport on_scene;  // the map on the picture that is being painted
  i32 visible_width = 0, visible_height = 0;              // map pixels
  i32 margin = 0;  // beyond the view, in map pixels: what stands there may reach in
  present::model::UnitSupersampling supersampling;
  bool highlight_tracked = false;  // the unit that the camera follows, by another colour of its frame
  u16 tracked_unit = 0;
  u8 highlight = 0;
  const Runtime* metal = nullptr;  // when its metal view draws the list, which has a camera of its own

  bool near(const FixedVec3& position) const;
};

// The lists of one frame. They keep their room for the next.
struct SceneSites {
  std::vector<FeatureDraw*> features;
  std::vector<present::world_renderer::FeatureDrawSite> feature_sites;
  std::vector<u16> units;
  std::vector<present::world_renderer::UnitDrawSite> unit_sites;
  present::world_renderer::BattlefieldDrawPlan plan;
};
void collect_sites(Runtime&, MatchModels& models, const SceneView& view, SceneSites& sites);

void draw_feature(Runtime&, MatchModels& models, const SceneView& view, FeatureDraw& feature);
void draw_unit(Runtime&, MatchModels& models, const SceneView& view, u16 unit);

}  // namespace zq::app
