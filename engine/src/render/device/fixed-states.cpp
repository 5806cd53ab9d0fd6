/*
 * Creates the fixed pipeline objects of a renderer once, passing each result to `require` with the
 * name of its step. Binding then sets what draws share: rasterizer, triangle lists, the scene
 * constants and the samplers. Blend and depth states are made here but left for each draw to
 * choose, as are shaders, targets and viewport. The free functions below cover the small jobs that
 * passes repeat.
 */
#include "render/device/fixed-states.h"

#include <limits>

#include "render/device/draw-record.h"

namespace kry::render::d3d11 {
namespace {

constexpr auto clamp = D3D11_TEXTURE_ADDRESS_CLAMP, wrap = D3D11_TEXTURE_ADDRESS_WRAP;
constexpr auto never = D3D11_COMPARISON_NEVER, less_or_equal = D3D11_COMPARISON_LESS_EQUAL;

// The position in this table is the sampler's register in the pixel shader, so a new order changes
// what the shaders sample with. There must be an entry for each element of `samplers`.
constexpr struct {
  D3D11_FILTER filter;
  D3D11_TEXTURE_ADDRESS_MODE across, down;
  UINT anisotropy;
  D3D11_COMPARISON_FUNC comparison;
  const char* step;
} sampler_kinds[] = {
    {D3D11_FILTER_MIN_MAG_MIP_LINEAR, clamp, clamp, 0, never, "Create scene sampler"},
    {D3D11_FILTER_MIN_MAG_MIP_POINT, clamp, clamp, 0, never, "Create visibility sampler"},
    {D3D11_FILTER_MIN_MAG_MIP_LINEAR, wrap, wrap, 0, never, "Create repeat sampler"},
    {D3D11_FILTER_ANISOTROPIC, wrap, wrap, 8, never, "Create terrain sampler"},
    {D3D11_FILTER_MIN_MAG_MIP_LINEAR, wrap, clamp, 1, never, "Create panorama sampler"},
    {D3D11_FILTER_MIN_MAG_MIP_POINT, wrap, wrap, 0, never, "Create point repeat sampler"},
    {D3D11_FILTER_COMPARISON_MIN_MAG_LINEAR_MIP_POINT, clamp, clamp, 1, less_or_equal,
     "Create linear shadow comparison sampler"},
    {D3D11_FILTER_COMPARISON_MIN_MAG_MIP_POINT, clamp, clamp, 1, less_or_equal,
     "Create point shadow comparison sampler"},
};

Ref<ID3D11BlendState> blend_state(ID3D11Device* device, bool blends, const char* step) {
  D3D11_BLEND_DESC description{};
  // Colour is weighted by the source's alpha, but alpha itself adds up as coverage: 0.5 over 0.5
  // gives 0.5 + 0.5 * 0.5 = 0.75. The factors have no effect when `blends` is false.
  description.RenderTarget[0] = {
      blends,          D3D11_BLEND_SRC_ALPHA,     D3D11_BLEND_INV_SRC_ALPHA, D3D11_BLEND_OP_ADD,
      D3D11_BLEND_ONE, D3D11_BLEND_INV_SRC_ALPHA, D3D11_BLEND_OP_ADD,        D3D11_COLOR_WRITE_ENABLE_ALL};
  Ref<ID3D11BlendState> state;
  require(device->CreateBlendState(&description, state.put()), step);
  return state;
}

Ref<ID3D11DepthStencilState> depth_state(ID3D11Device* device, bool tests, bool writes, const char* step) {
  D3D11_DEPTH_STENCIL_DESC description{};
  // Direct3D 11 also skips depth writes when the test is off. The zeroed rest of the description
  // leaves the stencil disabled.
  description.DepthEnable = tests;
  description.DepthWriteMask = writes ? D3D11_DEPTH_WRITE_MASK_ALL : D3D11_DEPTH_WRITE_MASK_ZERO;
  description.DepthFunc = less_or_equal;
  Ref<ID3D11DepthStencilState> state;
  require(device->CreateDepthStencilState(&description, state.put()), step);
  return state;
}

}  // namespace

FixedStates::FixedStates(ID3D11Device* device)
    : scene_uniforms(constant_buffer(device, sizeof(Draw), "Create scene uniforms")),
      filter_uniforms(constant_buffer(device, sizeof(Vec4), "Create environment filter uniforms")) {
  for (std::size_t slot = 0; slot < samplers.size(); ++slot) {
    const auto& kind = sampler_kinds[slot];
    // `down` serves the third axis too. The range from 0 to the largest float leaves all mip
    // levels open to sampling.
    const D3D11_SAMPLER_DESC description{
        kind.filter,     kind.across,     kind.down, kind.down, 0,
        kind.anisotropy, kind.comparison, {},        0,         std::numeric_limits<float>::max()};
    require(device->CreateSamplerState(&description, samplers[slot].put()), kind.step);
  }
  D3D11_RASTERIZER_DESC raster{};
  raster.FillMode = D3D11_FILL_SOLID;
  // Nothing is culled, so triangles show from both sides whatever their winding.
  raster.CullMode = D3D11_CULL_NONE;
  // Clipping by depth has to be asked for, since the zeroed description would turn it off.
  raster.DepthClipEnable = raster.MultisampleEnable = TRUE;
  require(device->CreateRasterizerState(&raster, rasterizer.put()), "Create scene rasterizer");
  opaque_blend = blend_state(device, false, "Create opaque blending");
  transparent_blend = blend_state(device, true, "Create transparent blending");
  scene_depth = depth_state(device, true, true, "Create scene depth state");
  // Tests without writing: opaque surfaces hide transparent ones, but transparent ones do not hide
  // each other.
  transparent_depth = depth_state(device, true, false, "Create transparent depth state");
  screen_depth = depth_state(device, false, false, "Create screen depth state");
}

void FixedStates::bind(ID3D11DeviceContext* commands) const {
  commands->RSSetState(rasterizer.get());
  commands->IASetPrimitiveTopology(D3D11_PRIMITIVE_TOPOLOGY_TRIANGLELIST);
  // Both stages share one buffer, so a single update reaches the vertex and the pixel shader.
  commands->VSSetConstantBuffers(0, 1, scene_uniforms.address());
  commands->PSSetConstantBuffers(0, 1, scene_uniforms.address());
  for (UINT slot = 0; slot < samplers.size(); ++slot) commands->PSSetSamplers(slot, 1, samplers[slot].address());
}

Ref<ID3D11Buffer> constant_buffer(ID3D11Device* device, UINT bytes, const char* step) {
  // Default usage without processor access means that the buffer is filled by `UpdateSubresource`
  // and cannot be mapped. It starts without defined contents.
  const D3D11_BUFFER_DESC description{bytes, D3D11_USAGE_DEFAULT, D3D11_BIND_CONSTANT_BUFFER, 0, 0, 0};
  Ref<ID3D11Buffer> buffer;
  require(device->CreateBuffer(&description, nullptr, buffer.put()), step);
  return buffer;
}

void set_viewport(ID3D11DeviceContext* commands, UINT width, UINT height) {
  const D3D11_VIEWPORT viewport{0, 0, static_cast<float>(width), static_cast<float>(height), 0, 1};
  commands->RSSetViewports(1, &viewport);
}

void bind_images(ID3D11DeviceContext* commands, const PixelImages& images) {
  // Sets all pixel slots at once, so null entries unbind what was there; an empty array clears the
  // whole range.
  commands->PSSetShaderResources(0, static_cast<UINT>(images.size()), images.data());
}

}  // namespace kry::render::d3d11
