// What a renderer makes once and never changes: its constant buffers, samplers, and blend and depth states.
#pragma once

#include <array>

#include "render/device/results.h"

namespace kry::render::d3d11 {

// The texture registers of shaders/records.hlsl.
enum TextureSlot : UINT {
  image_slot,
  fog_slot,
  normal_slot,
  orm_slot,
  emissive_slot,
  layer_color_slots,
  layer_normal_slots = layer_color_slots + 3,
  layer_orm_slots = layer_normal_slots + 3,
  visible_panorama_slot = layer_orm_slots + 3,
  lighting_panorama_slot,
  specular_slot,
  diffuse_slot,
  brdf_slot,
  source_environment_slot,
  world_depth_slot,
  broad_shadow_slot,
  close_shadow_slot,
  instance_slot,  // of the vertex stage
};
using PixelImages = std::array<ID3D11ShaderResourceView*, instance_slot>;

struct FixedStates {
  explicit FixedStates(ID3D11Device* device);

  // What all draws have in common. A command list begins without any state.
  void bind(ID3D11DeviceContext* commands) const;

  Ref<ID3D11Buffer> scene_uniforms, filter_uniforms;
  std::array<Ref<ID3D11SamplerState>, 8> samplers;  // by register
  Ref<ID3D11RasterizerState> rasterizer;
  Ref<ID3D11BlendState> opaque_blend, transparent_blend;
  Ref<ID3D11DepthStencilState> scene_depth, transparent_depth, screen_depth;
};

Ref<ID3D11Buffer> constant_buffer(ID3D11Device* device, UINT bytes, const char* step);
void set_viewport(ID3D11DeviceContext* commands, UINT width, UINT height);
void bind_images(ID3D11DeviceContext* commands, const PixelImages& images);

}  // namespace kry::render::d3d11
