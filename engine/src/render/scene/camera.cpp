// The renderer's camera.
#include "render/scene/camera.h"

#include <algorithm>
#include <limits>

namespace kry::render {
namespace {

// About 86 degrees. At a right angle `forward` would be parallel to the y axis, and the cross
// product in `basis` would have no direction.
constexpr float steepest_pitch = 1.5f;
// Above zero, so that an orthographic view looks down and its centre line meets the horizontal
// plane.
constexpr float flattest_orthographic_pitch = 0.15f;
constexpr float narrowest_fov = 0.08726646f, widest_fov = 2.9670596f;  // 5 and 170 degrees
constexpr float least_view_height = 32, greatest_view_height = 65536;
constexpr float least_aspect = 0.01f;
constexpr float zoom_rate = 0.12f, most_zoom_steps = 10;
constexpr float least_slope = 0.00001f;  // a flatter view never meets the horizontal plane
constexpr double greatest_float = std::numeric_limits<float>::max();

bool positive(float value) { return std::isfinite(value) && value > 0; }

float limited_pitch(const Camera& camera, float pitch) {
  return std::clamp(pitch, camera.is_perspective() ? -steepest_pitch : flattest_orthographic_pitch, steepest_pitch);
}

float effective_fov(const Camera& camera) {
  return std::isfinite(camera.fov) ? std::clamp(camera.fov, narrowest_fov, widest_fov) : Camera{}.fov;
}

// `std::max` answers its first argument when the second is not a number.
float effective_height(const Camera& camera) { return std::max(1.0f, camera.view_height); }
float effective_aspect(const Camera& camera) { return std::max(least_aspect, camera.aspect); }

// Row `r` computes dot(axis, p - origin) * factor + offset.
void set_row(Mat4& m, unsigned r, Vec3 axis, Vec3 origin, float factor, float offset = 0) {
  // The matrix is stored by columns: a row's entries lie four apart.
  m[r] = axis.x * factor;
  m[r + 4] = axis.y * factor;
  m[r + 8] = axis.z * factor;
  m[r + 12] = offset - dot(axis, origin) * factor;
}

}  // namespace

CameraBasis basis(const Camera& camera) {
  const float yaw = std::isfinite(camera.yaw) ? camera.yaw : 0;
  // A perspective pitch that is not finite becomes level. An orthographic one is clamped if
  // infinite, but NaN passes through into the basis, which is why `zoom_at` and `pan_at` test for
  // it.
  const float pitch = camera.is_perspective() && !std::isfinite(camera.pitch) ? 0 : limited_pitch(camera, camera.pitch);
  const Vec3 forward{std::cos(pitch) * std::sin(yaw), -std::sin(pitch), std::cos(pitch) * std::cos(yaw)};
  // With yaw and pitch 0, `forward` is +z, `right` is -x and `up` is +y.
  const Vec3 right = normalize(cross(forward, {0, 1, 0}));
  return {right, normalize(cross(right, forward)), forward};
}

Lens lens(const Camera& camera) {
  const float aspect = std::isfinite(camera.aspect) ? std::clamp(camera.aspect, least_aspect, 100.0f) : 1;
  const float near = std::isfinite(camera.perspective_near) ? std::clamp(camera.perspective_near, 0.01f, 1e6f) : 1;
  // Keeps `far` at least 1 beyond `near`, or a ten-thousandth of `near` where that is more, since
  // `view_projection` divides by the difference. A `near` of 1e6 puts `far` at least 100 beyond
  // it.
  const float far = std::isfinite(camera.perspective_far)
                        ? std::clamp(camera.perspective_far, near + std::max(0.0001f * near, 1.0f), 1e7f)
                        : std::max(near + 1, Camera{}.perspective_far);
  return {std::tan(effective_fov(camera) * 0.5f), aspect, near, far};
}

Mat4 Camera::view_projection() const {
  const auto [right, up, forward] = basis(*this);
  Mat4 m = identity();
  if (is_perspective()) {
    const Lens optics = lens(*this);
    // With near 1 and far 101 the factor is 1.01. Depth 1 gives 1.01 - 1.01 = 0, and depth 101
    // gives 102.01 - 1.01 = 101, which is 1 after division by the fourth row's depth.
    const float depth_factor = optics.far / (optics.far - optics.near);
    set_row(m, 0, right, eye, 1 / (optics.tangent * optics.aspect));
    set_row(m, 1, up, eye, 1 / optics.tangent);
    set_row(m, 2, forward, eye, depth_factor, -optics.near * depth_factor);
    set_row(m, 3, forward, eye, 1);
    return m;
  }
  const float height = effective_height(*this), depth = std::max(1.0f, far - near);
  // At height 600 and aspect 4/3 the view is 800 wide, so a point 400 to the right of the target
  // lands at x = 1.
  set_row(m, 0, right, target, 2 / (height * effective_aspect(*this)));
  set_row(m, 1, up, target, 2 / height);
  set_row(m, 2, forward, target, 1 / depth, -near / depth);
  return m;
}

Vec3 Camera::ray_origin(float x, float y) const {
  if (is_perspective()) return eye;
  const auto [right, up, forward] = basis(*this);
  // Orthographic rays are parallel and differ in origin alone; they start on the near plane.
  return target + right * (x * view_height * aspect * 0.5f) + up * (y * view_height * 0.5f) + forward * near;
}

Vec3 Camera::ray_direction() const { return basis(*this).forward; }

Vec3 Camera::ray_direction(float x, float y) const {
  const auto [right, up, forward] = basis(*this);
  if (projection == orthographic_projection) return forward;
  const Lens optics = lens(*this);
  // The offsets are those of a plane at depth 1, the inverse of the scaling in `view_projection`,
  // so the ray passes through the points that project to (x, y).
  return normalize(forward + right * (x * optics.tangent * optics.aspect) + up * (y * optics.tangent));
}

Vec3 Camera::eye_position() const { return ray_origin(0, 0); }

std::optional<Vec2> Camera::project(Vec3 point) const {
  if (is_perspective()) {
    // Depth is tested before the matrix is used, because a point behind the eye has a negative
    // fourth coordinate and would come out mirrored.
    if (!finite(point) || !finite(eye)) return std::nullopt;
    const Lens optics = lens(*this);
    const float depth = dot(ray_direction(), point - eye);
    if (depth < optics.near || depth > optics.far) return std::nullopt;
  }
  const Vec3 screen = transform_point(view_projection(), point);
  // The perspective range was tested above, so this slack just forgives rounding in the matrix at
  // the two ends.
  const float slack = is_perspective() ? 0.000001f : 0;
  if (!finite(screen) || screen.z < -slack || screen.z > 1 + slack) return std::nullopt;
  return Vec2{screen.x, screen.y};
}

bool Camera::sphere_visible(Vec3 center, float radius) const {
  return ViewVolume(*this).sphere_visible(center, radius);
}

void Camera::orbit(float yaw_delta, float pitch_delta) {
  // `remainder` keeps yaw between -pi and pi: 3 + 1 = 4 becomes about -2.28. A delta that is not
  // finite leaves its own angle alone.
  if (std::isfinite(yaw_delta)) yaw = std::remainder(yaw + yaw_delta, 2 * pi);
  if (std::isfinite(pitch_delta)) pitch = limited_pitch(*this, pitch + pitch_delta);
}

void Camera::zoom(float steps) {
  if (!std::isfinite(steps)) return;
  // Steps multiply, so one in and one out cancel unless a limit is met. One step closer takes a
  // height of 600 to about 532.
  const float factor = std::exp(-zoom_rate * std::clamp(steps, -most_zoom_steps, most_zoom_steps));
  if (is_perspective())
    fov = std::clamp(effective_fov(*this) * factor, narrowest_fov, widest_fov);
  else
    view_height = std::clamp(view_height * factor, least_view_height, greatest_view_height);
}

void Camera::reset() {
  // Target, eye, projection, aspect and depth range are kept; a perspective camera is levelled.
  const Camera fresh;
  yaw = fresh.yaw;
  pitch = is_perspective() ? 0 : fresh.pitch;
  if (is_perspective())
    fov = fresh.fov;
  else
    view_height = fresh.view_height;
}

// Not called by the engine.
bool Camera::zoom_at(Vec3 anchor, float new_height) {
  if (projection != orthographic_projection || !finite(anchor) || !finite(target)) return false;
  if (!positive(view_height) || !positive(new_height)) return false;
  const Vec3 forward = ray_direction();
  if (!finite(forward) || std::abs(forward.y) < least_slope) return false;
  // The target moves towards the anchor so that their distance shrinks with the view: going from
  // 600 to 300 covers half the offset. Heights are raised to 1 as in `view_projection`, or the
  // anchor would drift.
  const Vec3 shift = (anchor - target) * (1 - std::max(new_height, 1.0f) / effective_height(*this));
  // Sliding along the view direction changes nothing on an orthographic screen, so it is used to
  // bring the target back to its old height.
  const Vec3 moved = shift - forward * (shift.y / forward.y) + target;
  if (!finite(Vec2{moved.x, moved.z})) return false;
  target = {moved.x, target.y, moved.z};
  view_height = new_height;
  return true;
}

bool Camera::pan_at(Vec3 anchor, Vec2 screen) {
  if (projection != orthographic_projection || !finite(anchor) || !finite(target) || !finite(screen)) return false;
  if (!positive(view_height) || !positive(aspect) || !positive(far - near)) return false;
  if (!finite(Vec2{yaw, pitch}) || std::abs(std::sin(pitch)) < least_slope) return false;
  const CameraBasis frame = basis(*this);
  // Worked out in double, so that small movements survive far from the world's origin.
  const Vec3d right = widen(frame.right), up = widen(frame.up), forward = widen(frame.forward);
  const double height = effective_height(*this), width = effective_aspect(*this) * height;
  if (width > greatest_float) return false;
  const Vec3d offset = widen(anchor) - widen(target);
  // How far the anchor lies from the target on the screen, less how far it should. With height
  // 600, an anchor 100 up and `screen.y` 0.5, the target moves 100 - 150 = -50 along `up`.
  const Vec3d shift =
      up * (dot(up, offset) - screen.y * height * 0.5) + right * (dot(right, offset) - screen.x * width * 0.5);
  const Vec3d moved = widen(target) + shift - forward * (shift.y / forward.y);
  // Written as a negation so that NaN fails too; the bound keeps the narrowing to float in range.
  if (!(std::abs(moved.x) <= greatest_float && std::abs(moved.z) <= greatest_float)) return false;
  target = {static_cast<float>(moved.x), target.y, static_cast<float>(moved.z)};
  return true;
}

ViewVolume::ViewVolume(const Camera& camera)
    : perspective_(camera.is_perspective()),
      basis_(basis(camera)),
      origin_(perspective_ ? camera.eye : camera.target),
      near_(camera.near),
      far_(camera.far),
      half_{effective_aspect(camera) * effective_height(camera) * 0.5f, effective_height(camera) * 0.5f} {
  if (!perspective_) return;
  const Lens optics = lens(camera);
  near_ = optics.near;
  far_ = optics.far;
  half_ = {optics.aspect * optics.tangent, optics.tangent};
  // The side planes lean outwards, so a sphere reaches them from further off than its radius. With
  // a half extent of 1 at depth 1, that is sqrt(2) times the radius.
  slant_ = {std::sqrt(half_.x * half_.x + 1), std::sqrt(half_.y * half_.y + 1)};
}

bool ViewVolume::sphere_visible(Vec3 center, float radius) const {
  if (!finite(center) || !finite(origin_) || !std::isfinite(radius) || radius < 0) return false;
  const Vec3 offset = center - origin_;
  const float depth = dot(basis_.forward, offset);
  // A sphere that straddles the near or far end counts as inside.
  if (!(near_ <= depth + radius && far_ >= depth - radius)) return false;
  const float spread = perspective_ ? depth : 1;
  // Sides are tested separately, so a sphere just outside a corner may still pass: the test can
  // keep too much.
  return std::abs(dot(basis_.right, offset)) <= half_.x * spread + slant_.x * radius &&
         std::abs(dot(basis_.up, offset)) <= half_.y * spread + slant_.y * radius;
}

}  // namespace kry::render
