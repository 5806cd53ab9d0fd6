// The scale at which the battlefield is drawn, and the part of a map pixel by which the view glides.
#pragma once

#include <optional>

#include "base/numbers.h"

namespace zq::app {

namespace render_policy {
enum class SceneBudget : u8 { none, four_million, eight_million };  // pixels of the drawn scene
}

enum class ScalingKind : u8 { at_zoom, fixed, reduced, magnified };

struct WorldScaling {
  f32 draw_scale = 1;
  i32 scene_width = 0, scene_height = 0;
  bool rescaled = false;  // drawn at another scale than the zoom
  ScalingKind kind = ScalingKind::at_zoom;

  // The view can stand between two pixels of the map.
  bool glides() const { return kind == ScalingKind::reduced || kind == ScalingKind::magnified; }
};

WorldScaling world_scaling(f32 zoom, i32 width, i32 height, std::optional<f32> fixed_scale);
f32 accelerated_draw_scale(f32 zoom, i32 width, i32 height, render_policy::SceneBudget budget);
WorldScaling accelerated_world_scaling(f32 zoom, i32 width, i32 height, render_policy::SceneBudget budget,
                                       bool magnify);

// A length of the drawn scene as it shows.
f64 world_display_scale(const WorldScaling& scaling, f32 zoom, f64 value);

struct SceneSize {
  i32 width = 0, height = 0;
};
SceneSize largest_magnified_scene(i32 width, i32 height);

// For the area filter, in 65536ths.
i64 area_scale(f32 zoom, f32 draw_scale);
i64 area_phase(f64 offset, f32 draw_scale, u32 area);

struct MagnifiedSpan {
  u32 count = 0;   // source pixels
  f64 offset = 0;  // of the first, in display pixels: 0 or less
  f64 extent = 0;  // display pixels that they cover
};
MagnifiedSpan magnified_span(u32 display_pixels, f32 magnification, u32 source_units, f64 phase);

// The view may stand up to a whole pixel beyond the camera, but not beyond the map.
f64 most_view_offset(i32 camera, i32 camera_limit);
f64 view_offset_at(f64 position, i32 whole, f64 most);
// After a step of `delta` map pixels, in which the camera moved by `moved` whole ones; `fraction` is what was left of
// the steps before it.
f64 scrolled_view_offset(f64 offset, f64 delta, f64 fraction, i32 moved, f64 most);

}  // namespace zq::app
