// What all programs share: the switches of the variants, the constant records and the registers.
// The files of this folder are joined into one text, in the order of device/shaders/shader-text.cpp.

#ifndef KRY_PHYSICAL_PATH
#define KRY_PHYSICAL_PATH 1
#endif
#ifndef KRY_LAYERED_TERRAIN
#define KRY_LAYERED_TERRAIN 1
#endif
#ifndef KRY_ENVIRONMENT_PATH
#define KRY_ENVIRONMENT_PATH 1
#endif
// -1: decided at run time
#ifndef KRY_PHOTOGRAPHIC_PATH
#define KRY_PHOTOGRAPHIC_PATH -1
#endif
#ifndef KRY_SHADOW_PATH
#define KRY_SHADOW_PATH 0
#endif
#ifndef KRY_SHADING_PATH
#define KRY_SHADING_PATH 1
#endif
#ifndef KRY_VERTEX_SHADOW_PATH
#define KRY_VERTEX_SHADOW_PATH 1
#endif
#ifndef KRY_VERTEX_TERRAIN_BLEND
#define KRY_VERTEX_TERRAIN_BLEND 0
#endif
#ifndef KRY_INSTANCED_PATH
#define KRY_INSTANCED_PATH 0
#endif
#ifndef KRY_CACHED_TERRAIN_BLEND
#define KRY_CACHED_TERRAIN_BLEND 0
#endif
#ifndef KRY_VOLUME_KIND
#define KRY_VOLUME_KIND 0
#endif
#ifndef KRY_ENVIRONMENT_REFERENCE_SAMPLES
#define KRY_ENVIRONMENT_REFERENCE_SAMPLES 0
#endif
// 0: the draw never shows the background in hidden cells, so the whole sky is left out of its program.
#ifndef KRY_BACKGROUND_PATH
#define KRY_BACKGROUND_PATH 1
#endif

// device/draw-record.h has the same records, and says what their components mean.
struct AtmosphereUniform {
  float4 origin, right, up, forward;
  float4 sun, sun_color, sky_color, ground_color;
  float4 scatter, haze, clouds, options, photographic;
};
struct D3D11PointLight {
  float4 position_radius, color_intensity;
};
struct D3D11ContactUniform {
  float4x4 world_from_clip;
  float4 options, projection;
};
struct D3D11ShadowRegionUniform {
  float4x4 view;
  float4 bias, region;
};
struct InstanceUniform {
  float4x4 model;
  float4 tint;
};

cbuffer Draw : register(b0) {
  float4x4 view;
  float4x4 model;
  float4 tint, light, display, fog_size, view_direction, sun, sky, ground, physical;
  float4 base_color, emission, surface, uv_transform, material_options, alpha_options;
  float4 terrain_scales, terrain_heights, terrain_roughness, terrain_metallic, terrain_normal, terrain_occlusion;
  AtmosphereUniform atmosphere;
  float4 construction_parameters, construction_above, construction_below, construction_band;
  D3D11PointLight local_lights[16];
  D3D11ContactUniform contact;
  float4 vfx_evolution, vfx_profile;
  float4x4 shadow_view;
  float4 shadow_options;
  D3D11ShadowRegionUniform close_shadow;
  uint4 instance_options;
};
cbuffer Filter : register(b1) {
  float4 filter_options;  // roughness, diffuse, face
};
cbuffer EnvironmentSamples : register(b2) {
  float4 prepared_filter_samples[128];
  float4 prepared_brdf_samples[256];
};

Texture2D<float4> image : register(t0);
Texture2D<float4> fog : register(t1);
Texture2D<float4> normal_map : register(t2);
Texture2D<float4> orm_map : register(t3);
Texture2D<float4> emissive_map : register(t4);
Texture2D<float4> terrain_rock : register(t5);
Texture2D<float4> terrain_dust : register(t6);
Texture2D<float4> terrain_gravel : register(t7);
Texture2D<float4> terrain_rock_normal : register(t8);
Texture2D<float4> terrain_dust_normal : register(t9);
Texture2D<float4> terrain_gravel_normal : register(t10);
Texture2D<float4> terrain_rock_orm : register(t11);
Texture2D<float4> terrain_dust_orm : register(t12);
Texture2D<float4> terrain_gravel_orm : register(t13);
Texture2D<float4> visible_panorama : register(t14);
Texture2D<float4> lighting_panorama : register(t15);
TextureCube<float4> specular_environment : register(t16);
TextureCube<float4> diffuse_environment : register(t17);
Texture2D<float4> environment_brdf : register(t18);
TextureCube<float4> source_environment : register(t19);
Texture2D<float> world_depth : register(t20);
Texture2D<float> broad_shadow_map : register(t21);
Texture2D<float> close_shadow_map : register(t22);
StructuredBuffer<InstanceUniform> instance_data : register(t23);
RWTexture2DArray<float4> filtered_environment : register(u0);
RWTexture2D<float2> integrated_brdf : register(u1);

SamplerState linear_sample : register(s0);
SamplerState point_sample : register(s1);
SamplerState repeat_sample : register(s2);
SamplerState terrain_repeat_sample : register(s3);
SamplerState panorama_sample : register(s4);
SamplerState point_repeat_sample : register(s5);
SamplerComparisonState shadow_linear_compare : register(s6);
SamplerComparisonState shadow_point_compare : register(s7);

struct Vertex {
  float3 position : POSITION;
  float3 normal : NORMAL;
  float4 color : COLOR0;
  float2 uv : TEXCOORD0;
#if KRY_CACHED_TERRAIN_BLEND
  float3 terrain_blend : TEXCOORD1;
#endif
};
struct Pixel {
  float4 position : SV_POSITION;
  float3 normal : NORMAL;
  float4 color : COLOR0;
  float2 uv : TEXCOORD0;
  float2 world : TEXCOORD1;
  float3 world_position : TEXCOORD2;
  float4 shadow : TEXCOORD3;
  nointerpolation float3 broad_shadow_lengths : TEXCOORD4;
  float3 terrain_blend : TEXCOORD5;
};
struct TonePixel {
  float4 position : SV_POSITION;
  float2 uv : TEXCOORD0;
};
