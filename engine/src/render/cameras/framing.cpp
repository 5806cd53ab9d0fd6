/*
 * Measures how large a subject appears to a camera and what gets in its way.
 * `measure_combat_framing` uses a `Viewer` for sizes on the screen, from a projected box where the
 * subject has one and from its sphere otherwise. It then checks the two ways of being hidden apart
 * from each other: by the ground, with a ray through the terrain, and by other subjects on the
 * line from the eye. Nearer subjects that merely crowd the picture are counted separately, against
 * the subject's own fraction, which must therefore be known first.
 */
#include "render/cameras/framing.h"

#include "render/cameras/aiming.h"
#include "render/cameras/projected-box.h"
#include "render/scene/ray-hits.h"
#include "render/scene/terrain.h"

namespace kry::render {
namespace {

constexpr float same_place = 0.01f;

bool on_screen(Vec2 point) { return std::abs(point.x) <= 1 && std::abs(point.y) <= 1; }

struct Extent {
  float fraction = 0;
  bool whole = false;
};

// Holds a reference to the camera, which must outlive it. The projector and the view volume are
// built once and serve every subject measured.
class Viewer {
 public:
  explicit Viewer(const Camera& camera)
      : camera(camera), forward(camera.ray_direction()), boxes_(camera), volume_(camera) {}

  float depth_of(const CombatSubject& subject) const { return dot(subject.centre - camera.eye, forward); }
  Extent extent(const CombatSubject& subject) const {
    return has_box(subject) ? of_box(boxes_.project_box(subject)) : of_sphere(subject);
  }

  // Nothing for one that is out of view.
  std::optional<Extent> extent_in_foreground(const CombatSubject& subject) const {
    if (has_box(subject)) {
      const ProjectedBox box = boxes_.project_box(subject);
      return box.overlaps ? std::optional{of_box(box)} : std::nullopt;
    }
    const float depth = depth_of(subject), radius = clamped_radius(subject.radius);
    // The sphere is dropped when even its far side lies before the near plane. One that reaches
    // back as far as the eye's depth has no sensible projected size and counts as engulfing.
    if (depth + radius <= camera.perspective_near || !volume_.sphere_visible(subject.centre, radius))
      return std::nullopt;
    return radius < depth ? of_sphere(subject) : Extent{engulfing_fraction, false};
  }

  const Camera& camera;
  const Vec3 forward;

 private:
  static Extent of_box(const ProjectedBox& box) {
    if (box.eye_inside) return {engulfing_fraction, false};
    // Screen coordinates run from -1 to 1, so the height is halved: bounds from -0.5 to 0.3 give
    // 0.4. Without overlap the bounds may still be infinite, hence the 0.
    return {box.overlaps ? (box.maximum.y - box.minimum.y) / 2 : 0, box.inside};
  }

  Extent of_sphere(const CombatSubject& subject) const {
    const float radius = clamped_radius(subject.radius);
    const auto centre = camera.project(subject.centre);
    // `reach` is in units of half the view's height, so it is divided by the aspect for the width.
    const auto fits = [&](float reach) {
      return centre && std::abs(centre->x) + reach / std::max(camera.aspect, 0.01f) <= 1 &&
             std::abs(centre->y) + reach <= 1;
    };
    if (!camera.is_perspective()) {
      // Half the view's height is one screen unit, so this number serves as both the fraction and
      // the reach. A radius of 12 in a view 240 high gives 0.1.
      const float fraction = 2 * radius / std::max(camera.view_height, 1.0f);
      return {fraction, fits(fraction)};
    }
    const float depth = depth_of(subject), tangent = std::tan(camera.fov / 2);
    if (depth <= 0) return {};
    // Size is taken at the depth of the centre, but the fit at the near side, which is stricter.
    // With radius 10, depth 50 and tangent 0.5 the fraction is 0.4 and the reach 0.5.
    return {radius / (depth * tangent), depth > radius && fits(radius / (tangent * (depth - radius)))};
  }

  BoxProjector boxes_;
  ViewVolume volume_;
};

// Subjects with the same nonzero id, or centres within 0.01, count as the same thing, so a subject
// does not obstruct itself. Id 0 is shared by scenery and proves nothing.
bool is_another(const CombatSubject& other, const CombatSubject& subject) {
  return finite(other.centre) && (!subject.id || other.id != subject.id) &&
         length(other.centre - subject.centre) > same_place;
}

void measure_foreground(CombatFraming& framing, const Viewer& viewer, const CombatSubject& subject,
                        std::span<const CombatSubject> subjects) {
  constexpr float rounding = 0x1p-20f, larger = 1.05f, least_intrusion = 0.16f, intruding_share = 0.6f;
  const float own_depth = viewer.depth_of(subject);
  for (const CombatSubject& other : subjects) {
    if (!is_another(other, subject)) continue;
    const float depth = viewer.depth_of(other);
    // The margin grows with the depths, so rounding does not make one of two equally distant
    // subjects the nearer. A NaN depth is skipped as well.
    if (!(depth < own_depth - rounding * std::max({std::abs(own_depth), std::abs(depth), 1.0f}))) continue;
    const auto extent = viewer.extent_in_foreground(other);
    if (!extent) continue;
    framing.largest_nearer_fraction = std::max(framing.largest_nearer_fraction, extent->fraction);
    // For a subject of 0.2, another counts as larger above 0.21 and as intruding from 0.16 if it
    // is cut off. For one of 0.4 the second limit rises to 0.24. One subject can count in both.
    framing.larger_nearer += extent->fraction > larger * framing.fraction;
    framing.partial_nearer +=
        !extent->whole && extent->fraction >= std::max(least_intrusion, intruding_share * framing.fraction);
  }
  framing.clear = !framing.larger_nearer && !framing.partial_nearer;
}

bool ground_leaves_sight(const Terrain& terrain, Vec3 eye, Vec3 centre) {
  constexpr float slack = 0.5f;
  // An eye or centre outside the terrain has no height beneath it and is reported as out of sight.
  if (!terrain_height(terrain, eye.x, eye.z) || !terrain_height(terrain, centre.x, centre.z)) return false;
  const float distance = length(centre - eye);
  if (distance <= slack) return true;
  Camera probe{.target = centre,
               .projection = perspective_projection,
               .eye = eye,
               .perspective_near = 0.01f,
               .perspective_far = distance};
  aim_at_target(probe);
  const auto hit = pick_terrain(terrain, probe, 0, 0);
  // Ground met in the last half unit does not hide the centre, which may rest on it: at a distance
  // of 100 a hit at 99.6 passes and one at 99.4 blocks.
  return !hit || length(*hit - eye) >= distance - slack;
}

std::uint32_t count_occluders(Vec3 eye, const CombatSubject& subject, std::span<const CombatSubject> subjects) {
  const float distance = length(subject.centre - eye);
  // This also keeps the division below from a zero or NaN distance.
  if (!(distance > 0)) return 0;
  const Vec3 direction = (subject.centre - eye) / distance;
  // Spheres count as occluders up to a quarter radius before the centre: distance 100 and radius
  // 12 give 97. For boxes the limit is where the ray enters the subject's own box.
  const float sphere_reach = distance - clamped_radius(subject.radius) / 4;
  const double reach =
      has_box(subject) ? box_entry(eye, direction, subject, distance).value_or(distance) : sphere_reach;
  return static_cast<std::uint32_t>(std::ranges::count_if(subjects, [&](const CombatSubject& other) {
    if (!is_another(other, subject)) return false;
    if (has_box(other)) return box_entry(eye, direction, other, distance).value_or(reach) < reach;
    // `along` is the point of the ray nearest to the other centre. It may be slightly negative, as
    // a sphere centred behind the eye can still hold it; the distance is then taken from the eye
    // itself.
    const float radius = clamped_radius(other.radius), along = dot(other.centre - eye, direction);
    return along > -radius && along < sphere_reach &&
           length(other.centre - (eye + direction * std::max(along, 0.0f))) < radius;
  }));
}

}  // namespace

CombatFraming measure_combat_framing(const Camera& camera, const CombatSubject& subject, const Camera& reference,
                                     const Terrain* terrain, std::span<const CombatSubject> subjects) {
  const Viewer viewer{camera};
  CombatFraming framing;
  if (const auto centre = camera.project(subject.centre)) {
    framing.ndc = *centre;
    framing.centre_in_view = on_screen(*centre);
  }
  const Extent extent = viewer.extent(subject);
  framing.fraction = extent.fraction;
  framing.fully_visible = extent.whole;
  // Other projections skip this, so the counts stay 0 and `clear` stays true.
  if (camera.is_perspective()) measure_foreground(framing, viewer, subject, subjects);
  framing.reference_fraction = Viewer{reference}.extent(subject).fraction;

  const Vec3 eye = camera.eye_position(), apart = subject.centre - eye;
  if (const float distance = length(apart); distance > 0) framing.alignment = dot(apart, viewer.forward) / distance;
  framing.horizontal_distance = std::hypot(apart.x, apart.z);
  // Without ground below the eye the clearance stays 0 and `at_ground_height` false, so a
  // clearance of 0 alone does not mean that the eye touches the ground.
  if (const auto ground = terrain ? terrain_height(*terrain, camera.eye.x, camera.eye.z) : std::nullopt) {
    framing.eye_clearance = camera.eye.y - *ground;
    framing.at_ground_height = std::abs(framing.eye_clearance - least_eye_clearance) <= 0.01f;
  }
  framing.line_of_sight = !terrain || ground_leaves_sight(*terrain, camera.eye, subject.centre);
  framing.occluders = count_occluders(eye, subject, subjects);
  framing.unobstructed = !framing.occluders && framing.clear;
  return framing;
}

}  // namespace kry::render
