/*
 * Compiles the renderer's programs from the one shared text and keeps the Direct3D objects made of
 * them. The constructor builds the classic pair, the tone pair and the plain scene layout at once;
 * the others wait for their first request. A scene request turns the flags of a Shading into a
 * slot, and an empty slot is filled by compiling with macros made from those flags. A failure
 * throws before the slot is assigned, so a later request tries again. The layout for the cached
 * blend is made inside scene_vertex, so that call has to come before scene_layout.
 */
#include "render/device/shaders/shader-variants.h"

#include <cstddef>
#include <vector>

#include "render/device/draw-record.h"
#include "render/device/shaders/shader-text.h"
#include "render/scene/loading-phase.h"

namespace kry::render::d3d11 {
namespace {

constexpr const char *vertex_profile = "vs_5_0", *pixel_profile = "ps_5_0", *compute_profile = "cs_5_0";

Ref<ID3DBlob> compile(const char* entry, const char* profile, std::initializer_list<Macro> macros) {
  // Held in a local so that the phase lasts until the compile has returned or thrown.
  const LoadingPhase phase(entry);
  return compile_text("battlefield", entry, profile, macros);
}

}  // namespace

Ref<ID3DBlob> compile_text(const char* source_name, const char* entry, const char* profile,
                           std::initializer_list<Macro> macros, const char* failure) {
  std::vector<std::string> values;
  // The definitions keep pointers to the characters of these strings. Without the reserve a
  // growing vector would move its strings, and short ones hold their characters inside themselves,
  // so the earlier pointers would dangle.
  values.reserve(macros.size());
  std::vector<D3D_SHADER_MACRO> definitions;
  for (const Macro& macro : macros)
    definitions.push_back({macro.name, values.emplace_back(std::to_string(macro.value)).c_str()});
  // D3DCompile takes no count of macros: it reads pairs until it meets one of nulls.
  definitions.push_back({nullptr, nullptr});

  const std::string_view text = shader_text();
  Ref<ID3DBlob> code, errors;
  // No include handler is given, so the text must be complete in itself; an #include in a shader
  // would fail here.
  if (FAILED(D3DCompile(text.data(), text.size(), source_name, definitions.data(), nullptr, entry, profile,
                        D3DCOMPILE_ENABLE_STRICTNESS | D3DCOMPILE_IEEE_STRICTNESS, 0, code.put(), errors.put()))) {
    if (!errors) throw std::runtime_error(failure);
    throw std::runtime_error(
        std::string(static_cast<const char*>(errors->GetBufferPointer()), errors->GetBufferSize()));
  }
  // The observer hears only of compiles that succeeded. The span points into the blob, so an
  // observer that wants the bytes for later must copy them.
  if (ShaderVariants::code_observer)
    ShaderVariants::code_observer({static_cast<const std::byte*>(code->GetBufferPointer()), code->GetBufferSize()});
  return code;
}

ShaderVariants::ShaderVariants(ID3D11Device* device) : device_(device) {
  constexpr const char *classic = "battlefield-classic", *tone = "battlefield-tone";
  constexpr const char* tone_failure = "Direct3D tone shader compilation failed";
  // This blob outlives the making of the shader because the scene layout below is checked against
  // its input signature.
  const Ref<ID3DBlob> vertex_code = compile_text(classic, "vertex_main", vertex_profile, {});
  classic_vertex_ = vertex_shader(vertex_code, "Create vertex shader");
  classic_pixel_ =
      pixel_shader(compile_text(classic, "pixel_main", pixel_profile,
                                {{"KRY_PHYSICAL_PATH", 0}, {"KRY_LAYERED_TERRAIN", 0}, {"KRY_ENVIRONMENT_PATH", 0}}),
                   "Create pixel shader");
  tone_vertex_ =
      vertex_shader(compile_text(tone, "tone_vertex", vertex_profile, {}, tone_failure), "Create tone vertex shader");
  tone_pixel_ =
      pixel_shader(compile_text(tone, "tone_pixel", pixel_profile, {}, tone_failure), "Create tone pixel shader");
  scene_layout_ = layout(vertex_code, false, "Create scene vertex layout");
}

// The order of the tests decides. Instancing comes first, and its programs have layered terrain
// switched off whatever `layered` says. Other draws with shadows or lighting share the one classic
// program, and only the rest choose among the unlit variants.
ID3D11VertexShader* ShaderVariants::scene_vertex(const Shading& s) {
  if (s.instanced) {
    // Two flags give the indices 0 to 3: lighting without shadows is slot 2, both together are
    // slot 3.
    auto& slot = instanced_vertex_[s.lighting * 2 + s.shadows];
    if (!slot)
      slot = vertex_shader(compile("vertex_main", vertex_profile,
                                   {{"KRY_SHADING_PATH", s.lighting},
                                    {"KRY_VERTEX_SHADOW_PATH", s.shadows},
                                    {"KRY_LAYERED_TERRAIN", 0},
                                    {"KRY_INSTANCED_PATH", 1}}),
                           "Create instanced vertex shader");
    return slot.get();
  }
  if (s.shadows || s.lighting) return classic_vertex_.get();
  // Three flags give the indices 0 to 7: layered ground with a cached blend is 1 + 4 = slot 5. The
  // same three flags must reach the macros below, or two different programs would share a slot.
  auto& slot = unlit_vertex_[s.layered + s.vertex_blend * 2 + s.cached * 4];
  if (slot) return slot.get();
  const Ref<ID3DBlob> code = compile("vertex_main", vertex_profile,
                                     {{"KRY_SHADING_PATH", 0},
                                      {"KRY_VERTEX_SHADOW_PATH", 0},
                                      {"KRY_LAYERED_TERRAIN", s.layered},
                                      {"KRY_VERTEX_TERRAIN_BLEND", s.vertex_blend},
                                      {"KRY_CACHED_TERRAIN_BLEND", s.cached}});
  // One layout serves slots 4 to 7, made from whichever of them is compiled first. It comes before
  // the slot is filled: if it fails, the slot stays empty and the next request makes both, instead
  // of returning a program that has no layout.
  if (s.cached && !cached_blend_layout_)
    cached_blend_layout_ = layout(code, true, "Create cached terrain blend layout");
  slot = vertex_shader(code, "Create unlit vertex shader");
  return slot.get();
}

// Physical shading has its own table of variants. Without it the only choice is whether shadows
// are received, so the two classic programs are enough; the one with shadows waits until it is
// asked for.
ID3D11PixelShader* ShaderVariants::scene_pixel(const Shading& s) {
  if (s.physical) return material_pixel(s);
  if (!s.shadows) return classic_pixel_.get();
  if (!classic_shadow_pixel_)
    classic_shadow_pixel_ = pixel_shader(compile("pixel_main", pixel_profile,
                                                 {{"KRY_PHYSICAL_PATH", 0},
                                                  {"KRY_LAYERED_TERRAIN", 0},
                                                  {"KRY_ENVIRONMENT_PATH", 0},
                                                  {"KRY_PHOTOGRAPHIC_PATH", 0},
                                                  {"KRY_SHADOW_PATH", 1}}),
                                         "Create classic shadow pixel shader");
  return classic_shadow_pixel_.get();
}

ID3D11PixelShader* ShaderVariants::material_pixel(const Shading& s) {
  // Effects that are not volumes count as kind 0, so they share the program of an ordinary
  // surface.
  const int kind = is_volume(s.volume) ? static_cast<int>(s.volume) : 0;
  // Each flag has its own bit, and the kind has the three bits from 8 to 32, so it must not exceed
  // 7 or it would run into the bit for shadows. Layered, photographic, shadowed and lit with kind
  // 0 is 1 + 4 + 64 + 128 = 197; everything set gives 1023, the last slot. A new flag needs a bit
  // here, a macro below and a table twice as large.
  auto& slot = material_pixel_[s.layered + s.environment * 2 + s.photographic * 4 + kind * 8 + s.shadows * 64 +
                               s.lighting * 128 + s.vertex_blend * 256 + s.background * 512];
  if (slot) return slot.get();
  // This goes to compile_text directly, not through `compile`, because it has its own phase name,
  // source name and failure text. The phase also covers the creation of the shader.
  const LoadingPhase phase(std::string("d3d.material-shader.") + (s.layered ? "terrain" : "object") +
                           (s.lighting ? ".lit" : ".unlit"));
  slot = pixel_shader(compile_text("battlefield-material", "pixel_main", pixel_profile,
                                   {{"KRY_PHYSICAL_PATH", 1},
                                    {"KRY_LAYERED_TERRAIN", s.layered},
                                    {"KRY_ENVIRONMENT_PATH", s.environment},
                                    {"KRY_PHOTOGRAPHIC_PATH", s.photographic},
                                    {"KRY_VOLUME_KIND", kind},
                                    {"KRY_SHADOW_PATH", s.shadows},
                                    {"KRY_SHADING_PATH", s.lighting},
                                    {"KRY_VERTEX_TERRAIN_BLEND", s.vertex_blend},
                                    {"KRY_BACKGROUND_PATH", s.background}},
                                   "Direct3D material shader compilation failed"),
                      "Create material pixel shader");
  return slot.get();
}

ID3D11InputLayout* ShaderVariants::scene_layout(const Shading& s) const {
  return (s.cached ? cached_blend_layout_ : scene_layout_).get();
}

ID3D11PixelShader* ShaderVariants::depth_pixel() {
  if (!depth_pixel_)
    depth_pixel_ = pixel_shader(compile("depth_pixel", pixel_profile,
                                        {{"KRY_PHYSICAL_PATH", 1},
                                         {"KRY_LAYERED_TERRAIN", 0},
                                         {"KRY_ENVIRONMENT_PATH", 0},
                                         {"KRY_PHOTOGRAPHIC_PATH", 0}}),
                                "Create opaque depth shader");
  return depth_pixel_.get();
}

ID3D11PixelShader* ShaderVariants::sky_pixel(bool photographic) {
  // The bool is both the index and the macro's value: slot 0 is compiled with 0, slot 1 with 1.
  auto& slot = sky_pixel_[photographic];
  if (!slot)
    slot = pixel_shader(compile("sky_pixel", pixel_profile, {{"KRY_PHOTOGRAPHIC_PATH", photographic}}),
                        "Create sky pixel shader");
  return slot.get();
}

ID3D11PixelShader* ShaderVariants::environment_pixel(bool photographic) {
  auto& slot = environment_pixel_[photographic];
  if (!slot)
    slot = pixel_shader(compile("environment_pixel", pixel_profile, {{"KRY_PHOTOGRAPHIC_PATH", photographic}}),
                        "Create environment pixel shader");
  return slot.get();
}

ID3D11ComputeShader* ShaderVariants::filter_environment() {
  if (!filter_environment_) filter_environment_ = compute_shader("filter_environment", "Create environment filter");
  return filter_environment_.get();
}

ID3D11ComputeShader* ShaderVariants::integrate_environment() {
  if (!integrate_environment_)
    integrate_environment_ = compute_shader("integrate_environment", "Create environment integrator");
  return integrate_environment_.get();
}

Ref<ID3D11VertexShader> ShaderVariants::vertex_shader(const Ref<ID3DBlob>& code, const char* step) const {
  Ref<ID3D11VertexShader> shader;
  // The blob is needed only during this call, so callers may pass a temporary one.
  require(device_->CreateVertexShader(code->GetBufferPointer(), code->GetBufferSize(), nullptr, shader.put()), step);
  return shader;
}

Ref<ID3D11PixelShader> ShaderVariants::pixel_shader(const Ref<ID3DBlob>& code, const char* step) const {
  Ref<ID3D11PixelShader> shader;
  require(device_->CreatePixelShader(code->GetBufferPointer(), code->GetBufferSize(), nullptr, shader.put()), step);
  return shader;
}

// Unlike its two neighbours it compiles the entry itself, as the compute programs take no macros
// and nothing else needs their code.
Ref<ID3D11ComputeShader> ShaderVariants::compute_shader(const char* entry, const char* step) const {
  const Ref<ID3DBlob> code = compile(entry, compute_profile, {});
  Ref<ID3D11ComputeShader> shader;
  require(device_->CreateComputeShader(code->GetBufferPointer(), code->GetBufferSize(), nullptr, shader.put()), step);
  return shader;
}

Ref<ID3D11InputLayout> ShaderVariants::layout(const Ref<ID3DBlob>& code, bool cached, const char* step) const {
  constexpr auto each_vertex = D3D11_INPUT_PER_VERTEX_DATA;
  // The offsets come from Vertex itself, so its fields may move, but a change of a field's type
  // needs a new format here. The last element reads from input slot 1, a separate stream of three
  // floats per vertex, which is what Uploads::terrain_blend makes.
  constexpr D3D11_INPUT_ELEMENT_DESC elements[] = {
      {"POSITION", 0, DXGI_FORMAT_R32G32B32_FLOAT, 0, offsetof(Vertex, position), each_vertex, 0},
      {"NORMAL", 0, DXGI_FORMAT_R32G32B32_FLOAT, 0, offsetof(Vertex, normal), each_vertex, 0},
      {"COLOR", 0, DXGI_FORMAT_R32G32B32A32_FLOAT, 0, offsetof(Vertex, color), each_vertex, 0},
      {"TEXCOORD", 0, DXGI_FORMAT_R32G32_FLOAT, 0, offsetof(Vertex, uv), each_vertex, 0},
      {"TEXCOORD", 1, DXGI_FORMAT_R32G32B32_FLOAT, 1, 0, each_vertex, 0}};  // the cached blend
  Ref<ID3D11InputLayout> made;
  require(
      device_->CreateInputLayout(elements, cached ? 5 : 4, code->GetBufferPointer(), code->GetBufferSize(), made.put()),
      step);
  return made;
}

}  // namespace kry::render::d3d11
