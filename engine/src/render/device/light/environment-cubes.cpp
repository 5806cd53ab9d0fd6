// Light from the sky: drawn into a cube, then filtered for each roughness. Only a changed sky is encoded again.
#include <bit>
#include <cstring>

#include "render/device/light/environment-samples.h"
#include "render/device/renderer-state.h"
#include "render/scene/loading-phase.h"

namespace kry::render {

using namespace d3d11;

namespace {

constexpr UINT faces = 6, diffuse_size = 16, brdf_size = 64, group_side = 8;
constexpr DXGI_FORMAT cube_format = DXGI_FORMAT_R16G16B16A16_FLOAT;
constexpr UINT filtered_output = 0, brdf_output = 1;  // registers

// Makes one of two kinds of cube. A render target gets one view per face, to be drawn into;
// otherwise each mip level gets one unordered access view over all six faces, for a compute
// program to fill.
Cube cube(ID3D11Device* device, UINT size, bool render_target, bool mipped) {
  Cube made;
  made.size = size;
  // The full chain down to one texel: a size of 128 gives 8 levels, 128 to 1.
  made.levels = mipped ? std::bit_width(size) : 1;
  D3D11_TEXTURE2D_DESC description{size,
                                   size,
                                   made.levels,
                                   faces,
                                   cube_format,
                                   {1, 0},
                                   D3D11_USAGE_DEFAULT,
                                   D3D11_BIND_SHADER_RESOURCE,
                                   0,
                                   D3D11_RESOURCE_MISC_TEXTURECUBE};
  description.BindFlags |= render_target ? D3D11_BIND_RENDER_TARGET : D3D11_BIND_UNORDERED_ACCESS;
  // GenerateMips works only on a texture made with this flag, which in turn needs both the render
  // target and the shader resource binding.
  if (render_target && mipped) description.MiscFlags |= D3D11_RESOURCE_MISC_GENERATE_MIPS;
  require(device->CreateTexture2D(&description, nullptr, made.texture.put()), "Create environment cube");

  D3D11_SHADER_RESOURCE_VIEW_DESC image{};
  image.Format = cube_format;
  image.ViewDimension = D3D11_SRV_DIMENSION_TEXTURECUBE;
  image.TextureCube = {0, made.levels};
  require(device->CreateShaderResourceView(made.texture.get(), &image, made.image.put()),
          "Create environment cube view");
  for (UINT face = 0; render_target && face < faces; ++face) {
    D3D11_RENDER_TARGET_VIEW_DESC view{cube_format, D3D11_RTV_DIMENSION_TEXTURE2DARRAY, {}};
    view.Texture2DArray = {0, face, 1};
    require(device->CreateRenderTargetView(made.texture.get(), &view, made.faces.emplace_back().put()),
            "Create environment face view");
  }
  for (UINT level = 0; !render_target && level < made.levels; ++level) {
    D3D11_UNORDERED_ACCESS_VIEW_DESC view{cube_format, D3D11_UAV_DIMENSION_TEXTURE2DARRAY, {}};
    view.Texture2DArray = {level, 0, faces};
    require(device->CreateUnorderedAccessView(made.texture.get(), &view, made.outputs.emplace_back().put()),
            "Create environment filter view");
  }
  return made;
}

BrdfTable new_brdf_table(ID3D11Device* device) {
  const D3D11_TEXTURE2D_DESC description{brdf_size,
                                         brdf_size,
                                         1,
                                         1,
                                         DXGI_FORMAT_R16G16_FLOAT,
                                         {1, 0},
                                         D3D11_USAGE_DEFAULT,
                                         D3D11_BIND_SHADER_RESOURCE | D3D11_BIND_UNORDERED_ACCESS,
                                         0,
                                         0};
  BrdfTable table;
  require(device->CreateTexture2D(&description, nullptr, table.texture.put()), "Create environment BRDF table");
  require(device->CreateShaderResourceView(table.texture.get(), nullptr, table.image.put()), "Create BRDF table view");
  require(device->CreateUnorderedAccessView(table.texture.get(), nullptr, table.output.put()),
          "Create BRDF table output");
  return table;
}

// Makes what the encoding draws into. The cubes are made anew when the size changes; the BRDF
// table and the sample buffer do not depend on it and are made once.
void fit_cubes(Renderer::Impl& r, UINT size) {
  ID3D11Device* device = r.device.get();
  if (r.source_cube.size != size) {
    r.environment_ready = false;
    // If a creation below throws, the source cube stays empty and the next call starts over
    // instead of using an incomplete set.
    r.source_cube = {};  // made last: it stands for all three
    r.specular_cube = cube(device, size, false, true);
    r.diffuse_cube = cube(device, diffuse_size, false, false);
    r.source_cube = cube(device, size, true, true);
  }
  if (!r.brdf_table.texture) r.brdf_table = new_brdf_table(device);
  if (!r.environment_samples)
    r.environment_samples = constant_buffer(device, sizeof(detail::EnvironmentSamples), "Create environment samples");
}

// Replaces the whole buffer. Direct3D keeps updates in order with draws and dispatches, so one
// buffer can serve every face and level in turn.
void set_filter_options(Renderer::Impl& r, Vec4 options) {
  r.commands->UpdateSubresource(r.states.filter_uniforms.get(), 0, nullptr, &options, 0, 0);
}

// Draws the sky into the top level of each face and derives the smaller levels from it.
// filter_cubes reads the result, so this has to run first.
void draw_faces(Renderer::Impl& r, const Draw& record) {
  const auto& lighting = r.environment.lighting_panorama;
  PixelImages images{};
  // The white image fills the slot when there is no panorama.
  images[lighting_panorama_slot] = lighting ? lighting.get() : r.uploads.white_image();
  r.commands->PSSetConstantBuffers(1, 1, r.states.filter_uniforms.address());
  set_viewport(r.commands.get(), r.source_cube.size, r.source_cube.size);
  for (UINT face = 0; face < faces; ++face) {
    set_filter_options(r, {0, 0, static_cast<float>(face), 0});
    r.commands->OMSetRenderTargets(1, r.source_cube.faces[face].address(), nullptr);
    r.draw_screen(r.shaders.environment_pixel(r.environment.active != nullptr), record, images);
  }
  // The cube is read as an image next, and Direct3D does not allow that while one of its faces is
  // still bound as a target.
  r.commands->OMSetRenderTargets(0, nullptr, nullptr);
  r.commands->GenerateMips(r.source_cube.image.get());
}

void dispatch(Renderer::Impl& r, UINT slot, const Ref<ID3D11UnorderedAccessView>& output, UINT side, UINT layers) {
  // Rounded up so that small levels are still covered: a side of 64 takes 8 groups, and a side of
  // 4 takes (4 + 7) / 8 = 1 rather than none.
  const UINT groups = (side + group_side - 1) / group_side;
  ID3D11UnorderedAccessView* const none = nullptr;
  r.commands->CSSetUnorderedAccessViews(slot, 1, output.address(), nullptr);
  r.commands->Dispatch(groups, groups, layers);
  // The output is released at once, because a texture cannot be read as an image while it is bound
  // for unordered access.
  r.commands->CSSetUnorderedAccessViews(slot, 1, &none, nullptr);
}

// Fills all six faces of one level. The samples are prepared on the processor for this roughness
// and for the size and levels of the source cube, so that cube must already be fitted.
void filter_level(Renderer::Impl& r, const Cube& into, UINT level, float roughness, bool diffuse) {
  const auto samples =
      detail::prepared_environment_samples(roughness, diffuse, r.source_cube.size, r.source_cube.levels);
  set_filter_options(r, {roughness, flag(diffuse), 0, 0});
  r.commands->UpdateSubresource(r.environment_samples.get(), 0, nullptr, &samples, 0, 0);
  dispatch(r, filtered_output, into.outputs[level], std::max(into.size >> level, 1u), faces);
}

void filter_cubes(Renderer::Impl& r) {
  r.commands->CSSetShader(r.shaders.filter_environment(), nullptr, 0);
  r.commands->CSSetConstantBuffers(1, 1, r.states.filter_uniforms.address());
  r.commands->CSSetConstantBuffers(2, 1, r.environment_samples.address());
  r.commands->CSSetShaderResources(source_environment_slot, 1, r.source_cube.image.address());
  r.commands->CSSetSamplers(0, 1, r.states.samplers[0].address());
  const UINT levels = r.specular_cube.levels;
  // Roughness runs evenly from 0 at the largest level to 1 at the smallest. With 8 levels, level 1
  // stands for 1 / 7, about 0.14. The division needs at least two levels, that is a cube size of 2
  // or more.
  for (UINT level = 0; level < levels; ++level)
    filter_level(r, r.specular_cube, level, static_cast<float>(level) / static_cast<float>(levels - 1), false);
  filter_level(r, r.diffuse_cube, 0, 1, true);
  // The table does not depend on the sky, so a changed sky does not integrate it again.
  if (!r.brdf_ready) {
    r.commands->CSSetShader(r.shaders.integrate_environment(), nullptr, 0);
    dispatch(r, brdf_output, r.brdf_table.output, brdf_size, 1);
  }
  // The source cube becomes a render target again at the next encoding, so it must not stay bound
  // as an input.
  ID3D11ShaderResourceView* const none = nullptr;
  r.commands->CSSetShaderResources(source_environment_slot, 1, &none);
  r.commands->CSSetShader(nullptr, nullptr, 0);
}

}  // namespace

// Answers whether new encoding commands were recorded. The key they belong to is left in
// pending_key; prepared_key and environment_ready are not set here, and until they are, the next
// call encodes again.
bool Renderer::Impl::prepare_environment(const Scene& scene, const Camera& camera) {
  if (environment.adopt(scene.photographic_environment, uploads)) environment_ready = false;
  // Runs even when no cube is needed, since prepare_shadows also reads the state of the
  // environment.
  environment.describe(scene, camera);
  if (!scene.physical || !scene.atmosphere || !scene.lighting) return false;
  const AtmosphereUniform key = environment.key();
  const UINT size = environment.cube_size();
  // The keys are compared byte by byte, so the smallest change of a value encodes the sky again.
  if (environment_ready && size == source_cube.size && std::memcmp(&key, &prepared_key, sizeof key) == 0) return false;

  const LoadingPhase phase("d3d.environment.encode");
  pending_key = key;
  fit_cubes(*this, size);
  Draw record = frame_parameters(scene, camera);
  // The sky is drawn from the very values that were compared, so the key describes exactly what
  // the cube holds.
  record.atmosphere = key;
  draw_faces(*this, record);
  filter_cubes(*this);
  return true;
}

}  // namespace kry::render
