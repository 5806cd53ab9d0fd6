// Aiming a perspective camera from its eye.
#pragma once

#include "render/scene/camera.h"
#include "render/scene/terrain.h"

namespace kry::render {

inline constexpr float least_eye_clearance = 6;  // above the ground

inline float heading_of(Vec3 direction) { return std::atan2(direction.x, direction.z); }
inline float elevation_of(Vec3 direction) { return std::atan2(direction.y, std::hypot(direction.x, direction.z)); }

inline Vec3 direction_at(float heading, float elevation) {
  return {std::cos(elevation) * std::sin(heading), std::sin(elevation), std::cos(elevation) * std::cos(heading)};
}

// The target of a map camera lies at height 0, deep in most ground.
inline Vec3 above_ground(Vec3 point, const Terrain* terrain, float clearance) {
  if (const auto ground = terrain ? terrain_height(*terrain, point.x, point.z) : std::nullopt)
    point.y = std::max(point.y, *ground + clearance);
  return point;
}

inline void aim_at_target(Camera& camera, float steepest = pi / 2) {
  camera.yaw = heading_of(camera.target - camera.eye);
  camera.pitch = std::clamp(-elevation_of(camera.target - camera.eye), -steepest, steepest);
}

}  // namespace kry::render
