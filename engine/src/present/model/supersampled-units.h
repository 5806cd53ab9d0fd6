// Supersampled units: drawn at up to 16 times the screen's resolution, for edges without steps.
#pragma once

#include "present/model/textures/rgb-bridge.h"
#include "present/model/unit-drawing.h"

namespace zq::present::model {

struct UnitSupersampling {
  u8 factor = 0;
  bool set = false;
};
UnitSupersampling unit_supersampling_from_factor(u32 factor);  // 1, 2, 4, 8 or 16
// The greatest level up to the setting that such a rectangle has the pixels for.
u32 fitting_supersampling(const Rect32& rect, UnitSupersampling setting);

using SupersampleScratch = SampledRegion;

struct SupersampledUnitPlan {
  Rect32 clip;
  Rect32 unit_rect{0, 0, -1, -1};
  u8 level = 1;
  bool drawn = false, frozen = false;
  ModelRef finer;  // the unit with its finer pictures
  ModelDrawPlan model;
};

// On the main thread.
void plan_unit_supersampled(ModelRenderer& renderer, const RgbBridge& bridge, const ModelRef& ref, const Rect32& clip,
                            bool frozen_default, UnitSupersampling setting, SupersampledUnitPlan& plan);
// On any thread that has its own renderer, band and scratch; without a band on the bridge itself. `bridge_is_open`
// tells the caller whether there is something to end.
void draw_planned_unit(ModelRenderer& renderer, RgbBridge& bridge, BridgeBand* band, SupersampleScratch& scratch,
                       const ModelRef& ref, const SupersampledUnitPlan& plan, bool& bridge_is_open);
void draw_unit_supersampled(ModelRenderer& renderer, RgbBridge& bridge, SupersampleScratch& scratch,
                            const ModelRef& ref, const Rect32& clip, bool frozen_default, UnitSupersampling setting,
                            bool& bridge_is_open);

}  // namespace zq::present::model
