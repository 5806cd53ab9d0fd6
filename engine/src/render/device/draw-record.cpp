/*
 * Turns an instance and a material into the constants of a draw, replacing numbers that are not
 * finite and clamping the others to ranges the shaders can work with. The two describing functions
 * write separate fields, so one record can take both in either order. A material with terrain
 * layers fills the terrain fields as well. Tint and construction effect are bounded for physical
 * scenes and otherwise pass through as given.
 */
#include "render/device/draw-record.h"

#include <algorithm>
#include <stdexcept>

namespace kry::render::d3d11 {
namespace {

constexpr float least_roughness = 0.045f, widest_uv = 65536;

// A channel that is not finite becomes 1 rather than 0; 1.7 is cut to 1 and -0.2 to 0.
Vec4 bounded_color(Vec4 c) {
  return {bounded(c.x, 0, 1, 1), bounded(c.y, 0, 1, 1), bounded(c.z, 0, 1, 1), bounded(c.w, 0, 1, 1)};
}

BuildEffect bounded_construction(const BuildEffect& effect) {
  const auto color = [](Vec4 c) -> Vec4 {
    // The fourth number has its own range: it may fall to -2, and turns into -1 when it is not
    // finite.
    return {bounded(c.x, 0, 1), bounded(c.y, 0, 1), bounded(c.z, 0, 1), bounded(c.w, -2, 1, -1)};
  };
  const Vec4 p = effect.construction_parameters;
  return {
      {bounded(p.x, 0, 255), bounded(p.y, -farthest, farthest), bounded(p.z, -farthest, farthest), bounded(p.w, 0, 1)},
      color(effect.construction_above),
      color(effect.construction_below),
      color(effect.construction_band)};
}

void describe_layers(Draw& record, const TerrainLayers& layers) {
  if (std::ranges::count(layers.albedo_maps, nullptr))
    throw std::runtime_error("Layered terrain requires all three base-colour maps");
  // A default-made set of layers supplies the fallback for each number that is not finite, layer
  // by layer.
  static const TerrainLayers usual;
  const auto each = [&](auto field, float low, float high) -> Vec3 {
    const auto of = [&](int layer) { return bounded((layers.*field)[layer], low, high, (usual.*field)[layer]); };
    return {of(0), of(1), of(2)};
  };
  const auto any = [](const auto& maps) { return flag(maps[0] || maps[1] || maps[2]); };
  const float low = bounded(layers.min_height, -farthest, farthest);
  const Vec3 tilt = each(&TerrainLayers::normal_strength, 0, 8);
  const auto& normals = layers.normal_maps;
  record.terrain_scales = joined(each(&TerrainLayers::inverse_repeat, 0.00001f, 1),
                                 bounded(layers.slope_sharpness, 1, 16, usual.slope_sharpness));
  // The top is kept above the bottom: with a lowest height of 10, a highest of 4 becomes 10.001,
  // and one that is not finite becomes 266. The limit of `farthest + 1` keeps the clamp's bounds
  // in order even when the bottom lies at `farthest`.
  record.terrain_heights = {low, bounded(layers.max_height, low + 0.001f, farthest + 1, low + 256), 1, any(normals)};
  record.terrain_roughness = joined(each(&TerrainLayers::roughness, least_roughness, 1), 0);
  record.terrain_metallic = joined(each(&TerrainLayers::metallic, 0, 1), 0);
  // A layer without a normal map gets strength 0, whatever its settings say.
  record.terrain_normal = {normals[0] ? tilt.x : 0, normals[1] ? tilt.y : 0, normals[2] ? tilt.z : 0, 0};
  record.terrain_occlusion = joined(each(&TerrainLayers::occlusion_strength, 0, 1), any(layers.orm_maps));
}

}  // namespace

// Wrapping keeps the float small enough to resolve short time steps: 4100 seconds become 4. Zero,
// negative and non-finite times give 0.
float wrapped_seconds(float seconds) { return std::isfinite(seconds) && seconds > 0 ? std::fmod(seconds, 4096.0f) : 0; }

Vec4 instance_tint(const Instance& instance, bool physical) {
  return physical ? bounded_color(instance.tint) : instance.tint;
}

void describe_instance(Draw& record, const Instance& instance, bool physical) {
  const Vec4 evolution = instance.vfx_evolution, profile = instance.vfx_profile;
  record.tint = instance_tint(instance, physical);
  record.vfx_evolution = {bounded(evolution.x, 0, 1), wrapped_seconds(evolution.y), bounded(evolution.z, 0, 1),
                          bounded(evolution.w, 0, 8)};
  record.vfx_profile = {bounded(profile.x, 0.01f, 1, 0.1f), bounded(profile.y, 0, 32), bounded(profile.z, 0, 1),
                        bounded(profile.w, 0, 2048)};
  record.construction = physical ? bounded_construction(instance.build_effect) : instance.build_effect;
  record.alpha_options = {flag(is_translucent(instance)), 0, flag(instance.terrain_surface), 0};
}

void describe_material(Draw& record, const Material& material) {
  const auto uv = [](float value, float otherwise) { return bounded(value, -widest_uv, widest_uv, otherwise); };
  record.base_color = bounded_color(material.base_color);
  record.emission = bounded_light(material.emissive_color);
  // Has to follow the line above, which leaves 0 in `w`. The strength applies to the map, so
  // without one it stays 0.
  record.emission.w = material.emissive_map ? bounded(material.emissive_strength, 0, brightest, 1) : 0;
  record.surface = {bounded(material.metallic, 0, 1), bounded(material.roughness, least_roughness, 1, 0.8f),
                    bounded(material.normal_strength, 0, 8, 1), bounded(material.occlusion_strength, 0, 1, 1)};
  record.uv_transform = {uv(material.uv_scale.x, 1), uv(material.uv_scale.y, 1), uv(material.uv_offset.x, 0),
                         uv(material.uv_offset.y, 0)};
  record.material_options = {flag(material.unlit), flag(material.repeat), bounded(material.alpha_cutoff, 0, 1, 0.01f),
                             flag(material.normal_map != nullptr)};
  // Without layers the terrain fields keep whatever the record already held.
  if (material.terrain_layers) describe_layers(record, *material.terrain_layers);
}

}  // namespace kry::render::d3d11
