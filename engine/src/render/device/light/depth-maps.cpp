// The depth images that a frame needs before its colours: the sun's shadow maps, and the opaque world from the camera.
#include <vector>

#include "render/device/renderer-state.h"
#include "render/scene/placement.h"

namespace kry::render {

using namespace d3d11;

namespace {

constexpr std::uint32_t least_shadow_map = 256, most_broad_map = 4096, most_close_map = 2048;
constexpr DepthImageSteps shadow_steps{"Create directional shadow depth", "Create directional shadow target",
                                       "Create directional shadow image"};
constexpr DepthImageSteps world_steps{"Create opaque world depth", "Create opaque depth target",
                                      "Create opaque depth image"};
constexpr Vec4 classic_shadow_bias{1, 0.0003f, 0, 0.0003f};
constexpr float widest_contact = 96;  // pixels

bool shows_volume(const Instance& instance) {
  return is_volume(volume_kind(instance)) && instance.vfx_profile.w > 0 && instance.vfx_evolution.w > 0;
}

std::vector<ShadowCaster> shadow_casters(const Scene& scene, const Camera& camera) {
  std::vector<ShadowCaster> casters;
  const auto add = [&](const Instance& instance) {
    if (is_translucent(instance) || is_volume(volume_kind(instance))) return;
    const auto mesh = instance_mesh(instance, camera);
    if (mesh && !mesh->vertices.empty()) casters.push_back({mesh.get(), instance_model(instance, camera)});
  };
  add(terrain_instance(scene));
  for (const Instance& instance : scene.instances) add(instance);
  return casters;
}

}  // namespace

bool Renderer::Impl::prepare_world_depth(const Scene& scene, const Camera& camera, std::uint32_t width,
                                         std::uint32_t height) {
  // Cleared first, so each early return leaves no contact data from the previous frame.
  contact = {};
  if (!scene.physical) return false;
  const float distance = bounded(scene.ambient_contact_distance, 0.05f, 16, 6);
  const float strength = bounded(scene.ambient_contact_strength, 0, 1, 0.85f);
  // The height of the view at distance one, or the whole height without perspective. Thus rows /
  // extent is pixels per unit: 1080 rows over a height of 600 give 1.8, and a distance of 6 covers
  // 10.8 pixels.
  const float extent = camera.is_perspective() ? 2 * lens(camera).tangent : bounded(camera.view_height, 1, 65536, 600);
  const auto rows = static_cast<float>(height);
  const bool covers_a_pixel = camera.is_perspective() || distance * rows / extent >= 1;
  const bool occludes = scene.lighting && scene.ambient_contact && strength > 0 && covers_a_pixel;
  // A visible volume needs the world's depth even where contact occlusion is off; the strength
  // passed on is then 0.
  if (!occludes && std::ranges::none_of(scene.instances, shows_volume)) return false;
  const auto world_from_clip = inverse(camera.view_projection());
  if (!world_from_clip) return false;

  // The third option is capped for distances below 2: a distance of 6 gives about 0.0083, while
  // 0.05 would give 1 and is held at 0.025.
  contact = {*world_from_clip,
             {distance, occludes ? strength : 0, std::min(0.05f / distance, 0.025f), widest_contact},
             joined(camera.ray_direction(), rows / extent)};
  fit_depth_image(world_depth, device.get(), width, height, world_steps);
  return true;
}

void Renderer::Impl::prepare_shadows(const Scene& scene, const Camera& camera) {
  // Both are reset before the first return, so a frame without shadows does not keep the last
  // frame's region.
  shadow_options = {};
  close_shadow_region = {};
  if (!scene.cast_shadows) return;
  const Camera& broad = broad_shadow_camera =
      fit_broad_shadow(camera, environment.frame_sun_direction, environment.active != nullptr);
  const std::uint32_t size = std::clamp(scene.shadow_map_size, least_shadow_map, most_broad_map);
  fit_depth_image(broad_shadow_depth, device.get(), size, size, shadow_steps);
  // The first argument is the world size of one texel, so the bias follows both the fitted view
  // and the map's resolution.
  shadow_options = scene.physical
                       ? metric_shadow_bias(broad.view_height / static_cast<float>(size), broad.far - broad.near)
                       : classic_shadow_bias;
  if (!scene.physical || !camera.is_perspective()) return;
  // A broad map of 4096 gets a close map of 2048, while one of 256 gets 256.
  const std::uint32_t close_size = std::min(size, most_close_map);
  close_shadow_region = d3d11::close_shadow_region(camera, broad, close_size, shadow_casters(scene, camera));
  // Without a region the old close image may stay allocated; the region, not the image, tells
  // whether there is a close shadow.
  if (close_shadow_region.exists())
    fit_depth_image(close_shadow_depth, device.get(), close_size, close_size, shadow_steps);
}

}  // namespace kry::render
