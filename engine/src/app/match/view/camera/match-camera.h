// Match camera: which piece of the map the battlefield shows, at what scale, and whom it follows.
//
// The canvas has the window's pixels, the map its own. At zoom 1 they are as large as each other.
// In director mode nothing here moves it.
#pragma once

#include <optional>

#include "base/numbers.h"
#include "present/world/viewport.h"
#include "ui/hud/edge-scrolling.h"

namespace zq {
struct FixedVec3;
struct WorldView;
}  // namespace zq

namespace zq::ui::display_layout {
struct MatchLayout;
}

namespace zq::app {

class Runtime;

struct MapPoint {
  i32 x = 0, y = 0;
  bool operator==(const MapPoint&) const = default;
};
struct MapSize {
  i32 width = 0, height = 0;
};
struct FinePoint {
  f64 x = 0, y = 0;
};

// Keeps a point of the map under a point of the screen while the zoom eases.
struct ZoomAnchor {
  bool active = false;
  MapPoint map;
  MapPoint screen;     // from the battlefield's corner
  FinePoint fraction;  // of the map pixel
};

struct ViewOffset {
  bool valid = false;
  MapPoint camera;  // the offset belongs to it
  FinePoint part;   // of a map pixel, 0 to 1
};

struct MatchCamera {
  static constexpr f32 greatest_zoom = 4;

  MapPoint position;  // may stray beyond the map; `view_camera` doesn't
  f32 zoom = 1, target_zoom = 1;
  ZoomAnchor anchor;
  std::optional<u64> last_zoom_step;  // nanoseconds

  f64 scroll_remainder = 0;  // of a map pixel
  u64 last_scroll = 0;       // nanoseconds, 0 for none yet
  i32 scripted_scroll = 0;   // -1 to the left, 1 to the right: runs without a player scroll by themselves
  ui::hud::EdgeScrollIntent edge;
  MapPoint edge_began_at;
  ViewOffset offset;

  bool tracking = false;
  u16 tracked_unit = 0;

  MapPoint shake;        // of this tick, see view-shake.h
  u32 shake_random = 1;  // only the picture depends on it
};

MatchCamera& match_camera(Runtime&);

// The battlefield's place and size.
MapPoint battlefield_corner(const ui::display_layout::MatchLayout&);
MapSize battlefield_size(const ui::display_layout::MatchLayout&);  // on the canvas
MapSize visible_map_size(Runtime&);
MapSize shown_map_size(Runtime&);  // the part of the map that the view may show
f32 least_match_zoom(Runtime&);

MapPoint view_camera(Runtime&);
FinePoint most_view_offsets(Runtime&, MapPoint camera);
FinePoint view_offset(Runtime&);
// For whoever draws the match from `camera`: the offset to draw it by. Without `keep` there is none.
FinePoint settle_view_offset(Runtime&, MapPoint camera, bool keep);
present::world_renderer::BattlefieldViewport live_viewport(Runtime&, MapPoint camera);

void set_camera(Runtime&, MapPoint camera);
void scroll_match_view(Runtime&, i32 dx, i32 dy, f64 distance);  // canvas pixels
void place_match_view(Runtime&, f64 x, f64 y);
void center_camera_on(Runtime&, const FixedVec3& place);  // as high as it is drawn
void center_camera_on_unit(Runtime&, u16 unit);
// After the layout has changed, with as much of the map as was shown before: the same place stays in the middle.
void keep_camera_centre(Runtime&, MapSize before);
// Writes the view into the match's records, where the rules of the pointer read it.
void bind_match_view(Runtime&);
void bind_view(WorldView& view, MapPoint corner, MapSize visible);

void anchor_match_zoom(Runtime&, MapPoint at);  // a point of the canvas
void apply_zoom_anchor(Runtime&);               // to the zoom as it is now
void handle_match_zoom(Runtime&, f32 power, f32 x, f32 y);
void step_match_zoom(Runtime&);
void zoom_about_centre(Runtime&, f32 zoom);

void pan_match_camera(Runtime&);
void reset_edge_scroll(Runtime&);

bool match_unit_present(Runtime&, u16 unit);
void begin_match_tracking(Runtime&, u16 unit);
void stop_match_tracking(Runtime&);
void follow_match_camera_unit(Runtime&);
void cycle_match_tracking(Runtime&, bool backward);

}  // namespace zq::app
