// The box of a subject as a camera sees it.
#pragma once

#include <limits>

#include "render/cameras/combat-subjects.h"
#include "render/scene/camera.h"

namespace kry::render {

struct ProjectedBox {
  static constexpr float unbounded = std::numeric_limits<float>::infinity();
  Vec2 minimum{unbounded, unbounded}, maximum{-unbounded, -unbounded};  // on the screen
  bool inside = false;                                                  // all of it is in view
  bool overlaps = false;                                                // its bounds meet the screen
  bool eye_inside = false;
};

// Made once for a camera, asked for many boxes.
class BoxProjector {
 public:
  explicit BoxProjector(const Camera& camera);
  ProjectedBox project_box(const CombatSubject& subject) const;

 private:
  struct Plane {
    Vec3d normal;  // points into the view
    double offset;
  };
  bool outside_view(const CombatSubject& subject) const;

  std::optional<Vec3> eye_;
  Mat4 matrix_;
  std::array<Plane, 6> planes_;
};

// How far along the ray it enters the box, 0 from inside; nothing when it doesn't within `farthest`.
std::optional<double> box_entry(Vec3 origin, Vec3 direction, const CombatSubject& subject, double farthest);

}  // namespace kry::render
