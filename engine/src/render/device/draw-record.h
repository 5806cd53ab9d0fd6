// The constants of one draw, laid out as shaders/records.hlsl reads them.
#pragma once

#include <array>
#include <cmath>
#include <cstdint>

#include "render/scene/scene.h"

namespace kry::render::d3d11 {

inline constexpr Vec4 unset{0, 0, 0, 1};

struct AtmosphereUniform {
  Vec4 origin = unset;  // w: 1 for a perspective view
  Vec4 right = unset;   // these two reach to the edge of the view
  Vec4 up = unset;
  Vec4 forward = unset;  // w: how far the air begins before the target of an orthographic view
  Vec4 sun = unset;      // towards it; w: brightness of its disk
  Vec4 sun_color = unset, sky_color = unset, ground_color = unset;
  Vec4 scatter = unset;       // density of the air, its falloff, its base height, density of the haze
  Vec4 haze = unset;          // colour, anisotropy
  Vec4 clouds = unset;        // cover, scale, height, drift
  Vec4 options = unset;       // enabled, seconds, radius of the sun, scale of the light
  Vec4 photographic = unset;  // pre-exposure or 0, yaw, scales of the visible and the lighting panorama
};

struct D3D11PointLight {
  Vec4 position_radius = unset, color_intensity = unset;
};

struct D3D11ContactUniform {
  Mat4 world_from_clip{};
  Vec4 options = unset;     // radius, strength, offset along the normal, largest radius in pixels
  Vec4 projection = unset;  // view direction; pixels to the world unit at a distance of 1
};

struct D3D11ShadowRegionUniform {
  Mat4 view{};
  Vec4 bias = unset;    // enabled, constant, for each unit of slope, largest
  Vec4 region = unset;  // view direction; the depth that is covered
};

struct Draw {
  Mat4 view{}, model{};
  Vec4 tint = unset;
  Vec4 light = unset;           // towards the sun
  Vec4 display = unset;         // lighting, brightness, local lights, classic shadow pass
  Vec4 fog_size = unset;        // world size of the visibility grid, 1 when there is one
  Vec4 view_direction = unset;  // the eye and 1, or the direction to it and 0
  Vec4 sun = unset, sky = unset, ground = unset;
  Vec4 physical = unset;  // enabled, exposure, scale of the environment, pre-exposure
  Vec4 base_color = unset;
  Vec4 emission = unset;          // colour, strength
  Vec4 surface = unset;           // metallic, roughness, strengths of the normal map and of the occlusion
  Vec4 uv_transform = unset;      // scale, offset
  Vec4 material_options = unset;  // unlit, repeat, alpha cut-off, has a normal map
  Vec4 alpha_options = unset;     // translucent, 0, terrain, 0
  Vec4 terrain_scales = unset;    // of the three layers; sharpness of slopes
  Vec4 terrain_heights = unset;   // lowest, highest, 1, has normal maps
  Vec4 terrain_roughness = unset, terrain_metallic = unset, terrain_normal = unset;
  Vec4 terrain_occlusion = unset;  // w: has occlusion maps
  AtmosphereUniform atmosphere;
  BuildEffect construction{unset, unset, unset, unset};
  std::array<D3D11PointLight, max_point_lights> local_lights;
  D3D11ContactUniform contact;
  Vec4 vfx_evolution = unset, vfx_profile = unset;
  Mat4 shadow_view{};
  Vec4 shadow_options = unset;  // as the close map's bias
  D3D11ShadowRegionUniform close_shadow;
  std::array<std::uint32_t, 4> instance_options{};  // first record in the instance stream
};
static_assert(sizeof(Draw) == 1568);

struct InstanceUniform {
  Mat4 model;
  Vec4 tint;
};
static_assert(sizeof(InstanceUniform) == 80);

// No number of a scene reaches a program unchecked.
inline float bounded(float value, float low, float high, float otherwise = 0) {
  return std::isfinite(value) ? std::clamp(value, low, high) : otherwise;
}
inline constexpr float farthest = 1e6f, brightest = 4096;
inline Vec4 bounded_light(Vec3 c) {
  return {bounded(c.x, 0, brightest), bounded(c.y, 0, brightest), bounded(c.z, 0, brightest), 0};
}
inline Vec4 joined(Vec3 v, float w) { return {v.x, v.y, v.z, w}; }
inline float flag(bool on) { return on ? 1.0f : 0.0f; }
float wrapped_seconds(float seconds);
Vec4 instance_tint(const Instance& instance, bool physical);

inline bool is_volume(EffectKind kind) { return kind != EffectKind::none && kind <= EffectKind::wisp; }
inline EffectKind volume_kind(const Instance& instance) {
  return instance.material ? instance.material->volume_kind : EffectKind::none;
}
inline bool is_translucent(const Instance& instance) {
  return instance.translucent || (instance.material && instance.material->translucent);
}

// Each sets its own fields, and leaves the others.
void describe_instance(Draw& record, const Instance& instance, bool physical);
void describe_material(Draw& record, const Material& material);

}  // namespace kry::render::d3d11
