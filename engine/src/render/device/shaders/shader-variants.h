// The renderer's programs. A variant is compiled when a draw first needs it, and then kept.
#pragma once

#include <array>
#include <initializer_list>
#include <span>

#include "render/device/results.h"
#include "render/scene/scene.h"

namespace kry::render::d3d11 {

// What a draw of the scene needs of its two programs.
struct Shading {
  bool physical = false, layered = false, environment = false, photographic = false;
  bool shadows = false, lighting = false;
  bool vertex_blend = false, cached = false, instanced = false;
  bool background = false;  // the sky may show through it, in hidden cells
  EffectKind volume = EffectKind::none;
};

struct Macro {
  const char* name;
  int value;
};

// Throws the compiler's text, or `failure` when it has none.
Ref<ID3DBlob> compile_text(const char* source_name, const char* entry, const char* profile,
                           std::initializer_list<Macro> macros,
                           const char* failure = "Direct3D shader compilation failed");

class ShaderVariants {
 public:
  explicit ShaderVariants(ID3D11Device* device);

  ID3D11VertexShader* scene_vertex(const Shading& shading);
  ID3D11PixelShader* scene_pixel(const Shading& shading);
  ID3D11InputLayout* scene_layout(const Shading& shading) const;  // after `scene_vertex`
  ID3D11PixelShader* depth_pixel();

  ID3D11VertexShader* tone_vertex() const { return tone_vertex_.get(); }
  ID3D11PixelShader* tone_pixel() const { return tone_pixel_.get(); }
  ID3D11PixelShader* sky_pixel(bool photographic);
  ID3D11PixelShader* environment_pixel(bool photographic);
  ID3D11ComputeShader* filter_environment();
  ID3D11ComputeShader* integrate_environment();

  // For checks of the code: told of each program that any renderer compiles. Set it while none is at work.
  static inline void (*code_observer)(std::span<const std::byte> code) = nullptr;

 private:
  ID3D11PixelShader* material_pixel(const Shading& shading);
  Ref<ID3D11VertexShader> vertex_shader(const Ref<ID3DBlob>& code, const char* step) const;
  Ref<ID3D11PixelShader> pixel_shader(const Ref<ID3DBlob>& code, const char* step) const;
  Ref<ID3D11ComputeShader> compute_shader(const char* entry, const char* step) const;
  Ref<ID3D11InputLayout> layout(const Ref<ID3DBlob>& code, bool cached, const char* step) const;

  ID3D11Device* device_;
  Ref<ID3D11VertexShader> classic_vertex_, tone_vertex_;
  Ref<ID3D11PixelShader> classic_pixel_, classic_shadow_pixel_, tone_pixel_, depth_pixel_;
  Ref<ID3D11InputLayout> scene_layout_, cached_blend_layout_;
  std::array<Ref<ID3D11VertexShader>, 8> unlit_vertex_;
  std::array<Ref<ID3D11VertexShader>, 4> instanced_vertex_;
  std::array<Ref<ID3D11PixelShader>, 1024> material_pixel_;
  std::array<Ref<ID3D11PixelShader>, 2> sky_pixel_, environment_pixel_;
  Ref<ID3D11ComputeShader> filter_environment_, integrate_environment_;
};

}  // namespace kry::render::d3d11
