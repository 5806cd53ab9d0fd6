// The renderer's camera: an orthographic one that orbits a target, or a perspective one with an eye.
// Screen points run from -1 (left, bottom) to 1 (right, top), depth from 0 (near) to 1 (far).
#pragma once

#include <cstdint>
#include <optional>

#include "render/scene/math.h"

namespace kry::render {

// Values of `Camera::projection`.
inline constexpr std::uint8_t orthographic_projection = 0;
inline constexpr std::uint8_t perspective_projection = 1;

struct Camera {
  Vec3 target{};
  float yaw = pi;           // 0 looks along +z, more turns towards +x
  float pitch = pi / 3;     // positive looks down
  float view_height = 600;  // world height of the orthographic view
  float aspect = 4.0f / 3;
  float near = -65536, far = 65536;  // orthographic: from `target` along the view
  std::uint8_t projection = orthographic_projection;
  Vec3 eye{};
  float fov = pi / 3;  // vertical
  float perspective_near = 1, perspective_far = 65536;

  bool operator==(const Camera&) const = default;
  bool is_perspective() const { return projection == perspective_projection; }

  Mat4 view_projection() const;
  Vec3 ray_origin(float x, float y) const;
  Vec3 ray_direction() const;
  Vec3 ray_direction(float x, float y) const;
  Vec3 eye_position() const;

  // Nothing for a point outside the range of depth. Builds the matrix anew: for many points, keep `view_projection`.
  std::optional<Vec2> project(Vec3 point) const;
  bool sphere_visible(Vec3 center, float radius) const;

  void orbit(float yaw_delta, float pitch_delta);
  void zoom(float steps);  // positive goes closer
  void reset();

  // Orthographic only; both move the target in the horizontal plane, and change nothing when they answer false.
  bool zoom_at(Vec3 anchor, float new_height);  // `anchor` keeps its place on the screen
  bool pan_at(Vec3 anchor, Vec2 screen);        // `anchor` comes to lie at `screen`
};

struct CameraBasis {
  Vec3 right, up, forward;
};
CameraBasis basis(const Camera& camera);

// The perspective values as they take effect.
struct Lens {
  float tangent;  // of half the vertical field of view
  float aspect, near, far;
};
Lens lens(const Camera& camera);

// What a camera sees, worked out once for the testing of many spheres.
class ViewVolume {
 public:
  explicit ViewVolume(const Camera& camera);
  bool sphere_visible(Vec3 center, float radius) const;

 private:
  bool perspective_;
  CameraBasis basis_;
  Vec3 origin_;
  float near_, far_;
  Vec2 half_;         // half the extent of the view; in perspective, at a depth of 1
  Vec2 slant_{1, 1};  // how much wider than its radius a sphere reaches across a side of the view
};

}  // namespace kry::render
