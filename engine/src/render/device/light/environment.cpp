/*
 * Turns a scene and a camera into the atmosphere constants of a frame, and holds the textures of a
 * photographed sky. A change of photograph goes through adopt, which checks and uploads both
 * panoramas and notes their peak. Then describe fills the constants, using that peak to choose a
 * pre-exposure, and key reduces them to what the light from the sky depends on. So adopt has to
 * come before describe, and describe before key.
 */
#include "render/device/light/environment.h"

#include <bit>

namespace kry::render::d3d11 {
namespace {

constexpr std::size_t most_panorama_bytes = 192 << 20, most_panorama_pixels = 1 << 24;

// The product is formed in std::size_t, so two large 32-bit sides cannot wrap around. The pixel
// limit is tighter than the width limit: 8192 by 4096 is refused, while 5792 by 2896 still fits.
bool valid_shape(const LinearPanorama& p) {
  const std::size_t pixels = std::size_t{p.width} * p.height;
  return p.height && p.width <= 8192 && p.width == std::size_t{p.height} * 2 && pixels <= most_panorama_pixels &&
         p.pixels.size() == pixels * 4 && p.restore >= 1 && p.restore <= 256;
}

Ref<ID3D11ShaderResourceView> panorama(const LinearPanorama& p, float& peak, bool lighting, const Uploads& uploads) {
  if (!valid_shape(p)) throw std::runtime_error("Invalid linear environment panorama");
  const auto radiance = peak_radiance(p);
  if (!radiance) throw std::runtime_error("Environment panorama must be finite, nonnegative and opaque");
  if (lighting && *radiance > brightest_half)
    throw std::runtime_error("Lighting panorama exceeds the half-float probe range");
  // Raises the caller's peak instead of replacing it, so that after both panoramas it covers the
  // brighter one.
  peak = std::max(peak, *radiance);
  return uploads.image(p.width, p.height, DXGI_FORMAT_R16G16B16A16_FLOAT, p.pixels.data(), p.width * 8, true);
}

Vec3 unit_or(Vec3 v, Vec3 otherwise) { return finite_unit(widen(v)).value_or(otherwise); }
float coordinate(float value) { return bounded(value, -farthest, farthest); }

// Takes the camera by value, because yaw and pitch are bounded in the copy before directions are
// derived from it. Right and up are scaled to half the picture, so a program can add multiples
// from -1 to 1 of them. For an orthographic view the w of origin is the flag that says so, and the
// w of forward carries the half height.
void describe_view(AtmosphereUniform& air, Camera camera) {
  const bool perspective = camera.is_perspective();
  camera.yaw = coordinate(camera.yaw);
  camera.pitch = bounded(camera.pitch, -1.5f, 1.5f, perspective ? 0 : pi / 3);
  const Vec3 forward = unit_or(camera.ray_direction(), {0, 0, 1});
  // Looking straight up or down leaves no horizontal part to build this from, hence the fallback
  // axis.
  const Vec3 right = unit_or({-forward.z, 0, forward.x}, {-1, 0, 0});
  const Vec3 up = unit_or(cross(right, forward), {0, 1, 0});
  const float half_height = perspective ? lens(camera).tangent : bounded(camera.view_height, 1, 65536, 600) / 2;
  const Vec3 origin = perspective ? camera.eye : camera.target;
  air.origin = {coordinate(origin.x), coordinate(origin.y), coordinate(origin.z), flag(perspective)};
  air.right = joined(right * (half_height * lens(camera).aspect), 0);
  air.up = joined(up * half_height, 0);
  air.forward = joined(forward, perspective ? 0 : half_height);
}

void describe_air(AtmosphereUniform& air, const Scene& scene) {
  const Vec3 haze = scene.haze_color;
  air.sun_color = bounded_light(scene.sun_color);
  air.sky_color = bounded_light(scene.sky_color);
  air.ground_color = bounded_light(scene.ground_color);
  air.scatter = {bounded(scene.air_density, 0, 8, 1), bounded(scene.density_falloff, 0, 1, 0.0015f),
                 coordinate(scene.atmosphere_base_height), bounded(scene.haze_density, 0, 0.1f, 0.0007f)};
  air.haze = {bounded(haze.x, 0, 8, 0.72f), bounded(haze.y, 0, 8, 0.8f), bounded(haze.z, 0, 8, 0.9f),
              bounded(scene.haze_anisotropy, 0, 0.95f, 0.76f)};
  air.clouds = {bounded(scene.cloud_cover, 0, 1, 0.4f), bounded(scene.cloud_scale, 1e-6f, 1, 0.0016f),
                bounded(scene.cloud_height, -farthest, farthest, 900), bounded(scene.cloud_drift, -256, 256, 6)};
  air.options = {flag(scene.atmosphere), wrapped_seconds(scene.sky_time),
                 bounded(scene.sun_disk_radius, 0.001f, 0.08f, 0.00465f),
                 bounded(scene.atmosphere_intensity, 0, brightest, 1)};
  // Written anew for each frame, so that values of a photograph since let go do not linger;
  // describe replaces them while one is held.
  air.photographic = {0, 0, 1, 1};
}

}  // namespace

bool Environment::adopt(const std::shared_ptr<const PhotographicEnvironment>& next, const Uploads& uploads) {
  if (next == active) return false;
  // Also the peak that is kept when the photographs are let go.
  float peak = 1;
  Ref<ID3D11ShaderResourceView> visible, lighting;
  if (next) {
    if (!next->visible || !next->lighting ||
        (next->visible->pixels.size() + next->lighting->pixels.size()) * sizeof(std::uint16_t) > most_panorama_bytes)
      throw std::runtime_error("Photographic environment exceeds the resident byte budget");
    visible = panorama(*next->visible, peak, false, uploads);
    lighting = panorama(*next->lighting, peak, true, uploads);
  }
  // Members change only after both uploads have succeeded. If a check above throws, the former
  // photographs, their textures and their peak stay together.
  active = next;
  visible_panorama = std::move(visible);
  lighting_panorama = std::move(lighting);
  panorama_peak = peak;
  return true;
}

void Environment::describe(const Scene& scene, const Camera& camera) {
  describe_view(atmosphere, camera);
  describe_air(atmosphere, scene);
  frame_sun_direction = scene.sun_direction;
  pre_exposure = 1;
  if (active) {
    const float yaw = bounded(active->yaw, -2 * pi, 2 * pi);
    frame_sun_direction = transform_direction(rotation_y(yaw), unit_or(active->sun_direction, {0, 1, 0}));
    atmosphere.sun_color = bounded_light(active->sun_color);
    // A photograph brings its own clouds. Zero cover also lets key leave out the time and the
    // horizontal position.
    atmosphere.clouds.x = 0;
    atmosphere.options.w *= bounded(active->intensity, 0.001f, 16, 1);
    // Counts the halvings that bring the brightest product of intensity and peak into range. A
    // product three times brightest_half gives log2(3) = 1.58, rounded up to 2, so the
    // pre-exposure is 0.25 and the peak lands at three quarters of the limit.
    const float halvings = std::ceil(std::log2(std::max(atmosphere.options.w * panorama_peak, 1.0f) / brightest_half));
    if (halvings > 0) pre_exposure = std::exp2(-halvings);
    atmosphere.photographic = {pre_exposure, yaw, active->visible->restore, active->lighting->restore};
  }
  // Comes after the branch above, since a photograph replaces the scene's sun direction with its
  // own, turned by the yaw.
  atmosphere.sun =
      joined(unit_or(frame_sun_direction, {-0.4f, 0.8f, -0.3f}), bounded(scene.sun_disk_intensity, 0, 256, 20));
}

// Overwrites with fixed values whatever should not make two keys differ: the view axes, the
// projection flag, the sun disk's size and intensity, the haze density and the overall intensity.
// With a photograph the eye's position and the pre-exposure go as well.
AtmosphereUniform Environment::key() const {
  AtmosphereUniform key = atmosphere;
  key.right = key.up = key.forward = unset;
  key.origin.w = key.sun.w = key.scatter.w = key.options.z = 0;
  key.options.w = 1;
  if (active) {
    key.origin = unset;
    key.photographic.x = 1;
  }
  // Without clouds neither the drift over time nor the horizontal place matters. The height of the
  // eye stays in the key of a computed sky.
  if (key.clouds.x <= 0) key.options.y = key.origin.x = key.origin.z = 0;
  return key;
}

// Rounds the panorama's height down to a power of two, then clamps it: 100 gives 64, and 1000
// gives 512, which becomes 256.
std::uint32_t Environment::cube_size() const {
  return active ? std::clamp(std::bit_floor(active->lighting->height), 16u, 256u) : 64;
}

}  // namespace kry::render::d3d11
