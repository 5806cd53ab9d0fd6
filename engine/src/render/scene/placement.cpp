// How an instance stands before a camera.
#include "render/scene/placement.h"

#include <algorithm>
#include <limits>

namespace kry::render {
namespace {

constexpr double largest_float = std::numeric_limits<float>::max();
constexpr double tan_30_degrees = 0.5773502692;

// Works on its own copy of the camera, so replacing a pitch that is not finite leaves the caller's
// camera alone.
CameraBasis billboard_basis(Camera camera) {
  if (!std::isfinite(camera.pitch)) camera.pitch = camera.is_perspective() ? 0 : Camera{}.pitch;
  return basis(camera);
}

// Each part is replaced by itself, so one bad coordinate does not lose the other two.
Vec3 finite_position(const Mat4& model) {
  const auto or_zero = [](float value) { return std::isfinite(value) ? value : 0; };
  return {or_zero(model[12]), or_zero(model[13]), or_zero(model[14])};
}

// The direction of a beam's width: across its axis and, unless the two run together, across the view.
Vec3d beam_side(Vec3d axis, Vec3d view, const CameraBasis& frame) {
  // Gives nothing when axis and view are nearly parallel, as their cross product then has almost
  // no length.
  if (const auto side = direction_of(cross(axis, view))) return *side;
  // For a unit axis this double cross product is the candidate less its share along the axis. It
  // fails only for a candidate that runs along the axis or is not finite, and then the next is
  // tried.
  for (const Vec3 candidate : {frame.right, frame.up, Vec3{1, 0, 0}})
    if (const auto side = direction_of(cross(cross(axis, widen(candidate)), axis))) return *side;
  return {0, 1, 0};
}

// The x column keeps its direction and length, because it is the beam itself. Of the y and z
// columns only the lengths survive; their directions are made anew from the view.
Mat4 beam_model(const Mat4& model, const Camera& camera, const CameraBasis& frame) {
  const Vec3 position = finite_position(model);
  const Vec3 along = finite(column(model, 0)) ? column(model, 0) : Vec3{};
  // A beam without length still needs a direction to build the other two axes, so it borrows the
  // camera's. The x column itself stays as short as it was.
  const Vec3d axis = direction_of(widen(along)).value_or(widen(frame.forward));
  // One direction serves the whole picture without perspective. With it, the view runs from the
  // eye to the point half the x axis beyond the position, the middle of the beam.
  Vec3d view = widen(frame.forward);
  if (camera.is_perspective())
    view = direction_of(widen(position) + widen(along) * 0.5 - widen(camera.eye)).value_or(view);
  const Vec3d side = beam_side(axis, view, frame);
  const Vec3 face = finite_unit(cross(axis, side)).value_or(frame.up);
  return from_columns(along, narrow(side) * axis_scale(column(model, 1)), face * axis_scale(column(model, 2)),
                      position);
}

// NaN fails these comparisons, and a finite last distance bounds the middle one as well.
bool rising(const std::array<float, 3>& distances) {
  return distances[0] == 0 && distances[1] > 0 && distances[2] > distances[1] && std::isfinite(distances[2]);
}

bool well_formed(const Mesh* mesh) {
  return mesh && !mesh->vertices.empty() && !mesh->indices.empty() && mesh->indices.size() % 3 == 0 &&
         finite(mesh->bounds_center) && std::isfinite(mesh->bounds_radius) && mesh->bounds_radius >= 0;
}

bool usable(const Mesh* mesh, const Mat4& model) {
  return well_formed(mesh) && finite_transformed_bounds(*mesh, model);
}

// Levels may be missing from the coarse end only.
bool usable_as_set(const MeshLods& lods, const Mat4& model) {
  const auto& [fine, middle, coarse] = lods.meshes;
  if (!usable(fine.get(), model)) return false;
  // The finest level alone is a valid set; the finest and coarsest without the middle one are not.
  if (!middle) return !coarse;
  return usable(middle.get(), model) && (!coarse || usable(coarse.get(), model));
}

// A given centre is taken as a world position and is not moved by `model`; level 0 is then not
// looked at.
std::optional<Vec3> lod_anchor(const Instance& instance, const Mat4& model) {
  const Mesh* fine = instance.lods->meshes[0].get();
  if (!instance.lod_center && !well_formed(fine)) return std::nullopt;
  const Vec3 anchor = instance.lod_center ? *instance.lod_center : transform_point(model, fine->bounds_center);
  return finite(anchor) ? std::optional{anchor} : std::nullopt;
}

// 0 when the camera gives no measure.
double equivalent_distance(const Camera& camera, Vec3 point) {
  // A 60 degree lens shows a height of 2 * d * tan(30°) at distance d. Solved for d, a view 100
  // high counts as about 86.6, and the point's own position plays no part.
  if (camera.projection == orthographic_projection)
    return std::isfinite(camera.view_height) && camera.view_height > 0
               ? std::max(camera.view_height, 1.0f) / (2 * tan_30_degrees)
               : 0;
  if (!camera.is_perspective() || !finite(camera.eye) || !finite(Vec2{camera.yaw, camera.pitch})) return 0;
  if (!(camera.fov > 0 && camera.fov < pi)) return 0;
  const Lens optics = lens(camera);
  // Depth is measured along the central ray, so turning a point towards the edge of the picture
  // adds nothing by itself. At depth 200 a lens tangent of half tan(30°) gives 100: things look
  // twice as large, so the level is as fine as at half the depth.
  const double depth = dot(widen(camera.ray_direction()), widen(point) - widen(camera.eye));
  return depth > optics.near ? depth * optics.tangent / tan_30_degrees : 0;
}

}  // namespace

// The length is taken in double and capped, since a finite axis may be longer than a float can
// hold.
float axis_scale(Vec3 axis) {
  return finite(axis) ? static_cast<float>(std::min(length(widen(axis)), largest_float)) : 1;
}

// The root of greatest row sum times greatest column sum bounds the stretch from above without
// finding it exactly. Scaling by (2, 3, 1) gives 3; a turn of 45 degrees about z gives about 1.41,
// though it stretches nothing.
double greatest_stretch(const Mat4& model) {
  double row_sum = 0, column_sum = 0;
  const auto size = [&](unsigned index) { return std::abs(double{model[index]}); };
  for (unsigned k = 0; k < 3; ++k) {
    row_sum = std::max(row_sum, size(k) + size(k + 4) + size(k + 8));
    column_sum = std::max(column_sum, size(4 * k) + size(4 * k + 1) + size(4 * k + 2));
  }
  return std::sqrt(row_sum * column_sum);
}

bool finite_transformed_bounds(const Mesh& mesh, const Mat4& model) {
  const double radius = mesh.bounds_radius * greatest_stretch(model);
  return finite(transform_point(model, mesh.bounds_center)) && std::isfinite(radius) && radius <= largest_float;
}

Mat4 instance_model(const Instance& instance, const Camera& camera) {
  const Mat4& model = instance.model;
  if (instance.billboard != billboard_facing && instance.billboard != billboard_beam) return model;
  const CameraBasis frame = billboard_basis(camera);
  if (instance.billboard == billboard_beam) return beam_model(model, camera, frame);
  // Only the axis lengths and the position of the model survive; any turn or mirroring it held is
  // lost. The z column points back against the view.
  return from_columns(frame.right * axis_scale(column(model, 0)), frame.up * axis_scale(column(model, 1)),
                      -frame.forward * axis_scale(column(model, 2)), finite_position(model));
}

// A camera without a measure gives distance 0 and so the finest level. With distances 0, 50 and
// 100, a point at 50 gets level 1 and one at 100 gets level 2.
unsigned select_mesh_lod(const std::array<float, 3>& distances, const Camera& camera, Vec3 point) {
  if (!rising(distances) || !finite(point)) return 0;
  const double distance = equivalent_distance(camera, point);
  return distance >= distances[2] ? 2 : distance >= distances[1] ? 1 : 0;
}

std::shared_ptr<const Mesh> instance_mesh(const Instance& instance, const Camera& camera) {
  if (!instance.lods || !rising(instance.lods->distances)) return instance.mesh;
  const MeshLods& lods = *instance.lods;
  const Mat4 model = instance_model(instance, camera);
  // A strict set is checked as a whole before a level is picked, so a broken level sends the
  // instance to its own mesh at every distance.
  if (!finite_affine(model) || (lods.strict && !usable_as_set(lods, model))) return instance.mesh;
  const auto anchor = lod_anchor(instance, model);
  if (!anchor) return instance.mesh;
  const auto& chosen = lods.meshes[select_mesh_lod(lods.distances, camera, *anchor)];
  // In a strict set the chosen level may be null, which is passed on so that nothing is drawn.
  // Otherwise an unusable level falls back to the instance's own mesh.
  return lods.strict || usable(chosen.get(), model) ? chosen : instance.mesh;
}

}  // namespace kry::render
