// The metal view's main camera: over the map, tilted towards the horizon, or on the ground.
#pragma once

#include <optional>

#include "app/match/view/camera/match-camera.h"
#include "render/scene/camera.h"

namespace zq::app {

inline constexpr f32 map_pitch = kry::render::pi / 3;  // of the map view that is not tilted
inline constexpr f32 eye_clearance = 6;                // the least height of an eye over the ground

// Where the player left the map for the ground view.
struct SavedMapView {
  kry::render::Camera camera;
  bool map_tilted = false;
  MapPoint position;
  f32 zoom = 1, target_zoom = 1;
  bool anchored = false, tracking = false;
  u16 tracked_unit = 0;
};

struct MainCamera {
  kry::render::Camera camera;
  kry::render::Mat4 view_projection{};  // of `camera`: call `changed` after every change
  f32 battlefield_angle = map_pitch;    // the lowest pitch that the player allows over the map
  bool map_tilted = false;
  std::optional<SavedMapView> saved_map_view;        // while the ground view is on
  bool follow_action = false;                        // the combat cameras move the ground camera
  std::optional<kry::render::Vec2> last_pick_point;  // that was traced

  bool on_ground() const { return camera.is_perspective() && !map_tilted; }
  void changed() { view_projection = camera.view_projection(); }
  // As `Camera::project`, without building the matrix.
  std::optional<kry::render::Vec2> project(kry::render::Vec3 point) const;
};

void hold_map_view(Runtime&, const SavedMapView& saved);  // the match's camera goes back to that place and zoom
void restore_map_view(Runtime&, MainCamera& view);        // ends the ground view, if it is on
f32 battlefield_aspect(const ui::display_layout::MatchLayout&);
FinePoint map_view_centre(Runtime&);  // of the match's camera, in pixels of the map

}  // namespace zq::app
