/*
 * Turns an orthographic view from above into a tilted perspective one when the view is low enough,
 * and pans either kind. The view height sets how flat the pitch may be; from there
 * battlefield_camera tries ever steeper pitches until the eye stands clear and enough ground
 * shows, and otherwise keeps the view from above. Nothing is remembered between calls.
 */
#include "render/cameras/battlefield-camera.h"

#include "render/scene/ray-hits.h"
#include "render/scene/terrain.h"

namespace kry::render {
namespace {

constexpr float steepest = pi / 3, nearly_steepest = steepest - 0.00001f, degree = 0.017453292f;
constexpr float clearance = 6;

// Far out only the view from above is of use.
float lowest_pitch_at(float view_height) {
  constexpr float untilted_from = 900, level_at = 320;
  if (!std::isfinite(view_height) || view_height <= 0) return steepest;
  // Eased at both ends: a view height of 610 gives 0.5, and so half of `steepest`; 320 and less
  // give 0.
  const float close = std::clamp((untilted_from - view_height) / (untilted_from - level_at), 0.0f, 1.0f);
  return steepest * (1 - close * close * (3 - 2 * close));
}

bool shows_ground(const Camera& camera, const Terrain& terrain) {
  constexpr float low = -0.45f, aside = 0.35f;
  int hits = 0;
  for (const float x : {-aside, 0.0f, aside}) hits += pick_terrain(terrain, camera, x, low).has_value();
  // One of the three rays may miss, for instance past the map's edge.
  return hits >= 2;
}

std::optional<Camera> tilted(Camera camera, const Terrain& terrain, float ground, float pitch) {
  constexpr float slack = 0.01f;
  // From there the lens shows as much of the target as the view from above.
  const float distance = std::max(camera.view_height, 1.0f) / (2 * std::tan(camera.fov / 2));
  camera.projection = perspective_projection;
  camera.pitch = pitch;
  camera.target.y = ground + clearance;
  const Vec3 back{-std::cos(pitch) * std::sin(camera.yaw), std::sin(pitch), -std::cos(pitch) * std::cos(camera.yaw)};
  const Vec3 wanted = camera.target + back * distance;
  const auto eye = terrain_safe_eye(terrain, wanted, clearance);
  // Pitch and yaw are already fixed, so an eye pushed aside or raised would no longer look at the
  // target.
  if (!eye || std::abs(eye->x - wanted.x) >= slack || std::abs(eye->z - wanted.z) >= slack || eye->y > wanted.y + slack)
    return std::nullopt;
  camera.eye = *eye;
  camera.perspective_near = 0.5f;
  camera.perspective_far = 65536;
  return shows_ground(camera, terrain) ? std::optional{camera} : std::nullopt;
}

}  // namespace

Camera battlefield_camera(const Camera& base, const Terrain& terrain, float angle) {
  Camera above = base;
  above.projection = orthographic_projection;
  above.pitch = steepest;
  const float allowed = std::isfinite(angle) ? std::clamp(angle, 0.0f, steepest) : steepest;
  float pitch = std::max(allowed, lowest_pitch_at(base.view_height));
  if (pitch >= nearly_steepest) return above;
  const auto ground = terrain_height(terrain, base.target.x, base.target.z);
  if (!ground) return above;
  // Each try starts again from `above`, about sixty at most.
  for (; pitch < nearly_steepest; pitch += degree)
    if (const auto camera = tilted(above, terrain, *ground, pitch)) return *camera;
  return above;
}

bool pan_battlefield_camera(Camera& camera, Vec3 anchor, Vec2 screen) {
  if (!camera.is_perspective()) return camera.pan_at(anchor, screen);
  if (!finite(anchor) || !finite(screen)) return false;
  const Vec3d ray = widen(camera.ray_direction(screen.x, screen.y)), way = widen(anchor) - widen(camera.eye);
  if (!std::isfinite(ray.y) || std::abs(ray.y) < 1e-6) return false;
  // How far along the ray the plane at the anchor's height lies: 100 down with a ray.y of -0.5
  // gives 200. Negative means behind the eye.
  const double along = way.y / ray.y;
  if (!std::isfinite(along) || along <= camera.perspective_near) return false;
  const Vec3 shift = narrow({way.x - ray.x * along, 0, way.z - ray.z * along});
  if (!finite(shift)) return false;
  // Moving both by the same amount keeps direction and distance.
  camera.target += shift;
  camera.eye += shift;
  return true;
}

}  // namespace kry::render
