/*
 * Settles how many samples a frame can have and creates the textures it is drawn into. One
 * function asks the device what both formats support, another derives a limit from a memory
 * budget. The textures are kept while the request stays the same; otherwise a new set is built
 * aside and moved in at the end, so the old one stays intact until all steps are through.
 */
#include "render/device/frame-targets.h"

#include <algorithm>

namespace kry::render::d3d11 {
namespace {

constexpr std::uint32_t most_samples = 16;

bool supports(ID3D11Device* device, DXGI_FORMAT format, UINT uses) {
  UINT support = 0;
  // All requested uses must be present, not just one of them.
  return SUCCEEDED(device->CheckFormatSupport(format, &support)) && (support & uses) == uses;
}

bool has_samples(ID3D11Device* device, DXGI_FORMAT format, UINT samples) {
  UINT levels = 0;
  // The call can succeed and still report zero quality levels, which means that this sample count
  // is not available.
  return SUCCEEDED(device->CheckMultisampleQualityLevels(format, samples, &levels)) && levels > 0;
}

Ref<ID3D11Texture2D> new_texture(ID3D11Device* device, UINT width, UINT height, DXGI_FORMAT format, UINT samples,
                                 UINT binding, const char* step) {
  // One mip level and one slice. Quality 0 is valid for any sample count that reports at least one
  // level.
  const D3D11_TEXTURE2D_DESC description{width, height, 1, 1, format, {samples, 0}, D3D11_USAGE_DEFAULT, binding, 0, 0};
  Ref<ID3D11Texture2D> texture;
  require(device->CreateTexture2D(&description, nullptr, texture.put()), step);
  return texture;
}

}  // namespace

// Throws for a missing device, a zero request or cap, and formats that cannot be drawn to at all.
// A colour format that merely lacks multisampling gives 1.
std::uint32_t supported_sample_count(ID3D11Device* device, std::uint32_t request, std::uint32_t cap, DXGI_FORMAT color,
                                     DXGI_FORMAT depth) {
  if (!device) throw std::invalid_argument("A Direct3D device is required for sample negotiation");
  if (request == 0 || cap == 0) throw std::invalid_argument(no_samples_text);
  if (!supports(device, color, D3D11_FORMAT_SUPPORT_RENDER_TARGET))
    throw std::invalid_argument("The color format cannot be a Direct3D render target");
  if (!supports(device, depth, D3D11_FORMAT_SUPPORT_DEPTH_STENCIL))
    throw std::invalid_argument("The depth format cannot be a Direct3D depth target");
  if (!supports(device, color,
                D3D11_FORMAT_SUPPORT_MULTISAMPLE_RENDERTARGET | D3D11_FORMAT_SUPPORT_MULTISAMPLE_RESOLVE))
    return 1;
  // Tries 16, 8, 4 and 2 and takes the first that fits: a request of 6 with a cap of 8 gives 4.
  // Colour and depth must both support it, because they are bound together.
  for (std::uint32_t samples = most_samples; samples > 1; samples /= 2)
    if (samples <= std::min(request, cap) && has_samples(device, color, samples) && has_samples(device, depth, samples))
      return samples;
  return 1;
}

std::uint32_t affordable_sample_count(std::uint64_t budget, std::uint32_t width, std::uint32_t height) {
  constexpr std::uint64_t least_allowance = 16 << 20, most_allowance = 256 << 20, bytes_per_sample = 16;
  // An eighth of the budget, but at least 16 MiB and at most 256 MiB. With 2 GiB that is 256 MiB;
  // at 1920 by 1080 a sample takes 33,177,600 bytes, so 8 fit.
  const std::uint64_t allowance = std::clamp(budget / 8, least_allowance, most_allowance);
  return static_cast<std::uint32_t>(
      std::clamp<std::uint64_t>(allowance / (bytes_per_sample * width * height), 1, most_samples));
}

// Returns the number of colour textures in the new set, or 0 when the old one was kept.
unsigned prepare_frame(FrameTargets& targets, ID3D11Device* device, ID3D11Texture2D* texture, DXGI_FORMAT color_format,
                       std::uint32_t samples, bool physical) {
  if (targets.target.get() == texture && targets.color_format == color_format && targets.samples == samples) return 0;
  D3D11_TEXTURE2D_DESC description;
  texture->GetDesc(&description);
  FrameTargets made;
  made.target = Ref(texture);
  made.color_format = color_format;
  made.samples = samples;
  const UINT width = made.width = description.Width, height = made.height = description.Height;
  require(device->CreateRenderTargetView(texture, nullptr, made.target_view.put()), "Create render target view");
  if (physical) {
    // Has a single sample whatever `samples` says, since it receives the resolved colours and is
    // then read as an image by the tone pass.
    made.radiance = new_texture(device, width, height, color_format, 1,
                                D3D11_BIND_RENDER_TARGET | D3D11_BIND_SHADER_RESOURCE, "Create linear radiance target");
    require(device->CreateRenderTargetView(made.radiance.get(), nullptr, made.radiance_view.put()),
            "Create radiance target view");
    require(device->CreateShaderResourceView(made.radiance.get(), nullptr, made.radiance_image.put()),
            "Create radiance image view");
  }
  if (samples > 1) {
    made.multisample = new_texture(device, width, height, color_format, samples, D3D11_BIND_RENDER_TARGET,
                                   "Create multisample color target");
    require(device->CreateRenderTargetView(made.multisample.get(), nullptr, made.multisample_view.put()),
            "Create multisample color view");
  }
  // Shares the sample count of the texture it is bound with, as Direct3D requires.
  made.depth = new_texture(device, width, height, DXGI_FORMAT_D32_FLOAT, samples, D3D11_BIND_DEPTH_STENCIL,
                           "Create depth buffer");
  require(device->CreateDepthStencilView(made.depth.get(), nullptr, made.depth_view.put()), "Create depth view");
  targets = std::move(made);
  // Both conditions add 0 or 1: a physical frame with four samples gives 3.
  return 1 + physical + (samples > 1);
}

void fit_depth_image(DepthImage& depth, ID3D11Device* device, std::uint32_t width, std::uint32_t height,
                     const DepthImageSteps& steps) {
  // With an unchanged size the texture and its contents are kept; clearing is left to the pass
  // that draws into it.
  if (depth.texture && depth.width == width && depth.height == height) return;
  DepthImage made;
  made.width = width;
  made.height = height;
  // Typeless, because one texture is seen in two ways: as depth while it is drawn and as a plain
  // float when a shader reads it.
  made.texture = new_texture(device, width, height, DXGI_FORMAT_R32_TYPELESS, 1,
                             D3D11_BIND_DEPTH_STENCIL | D3D11_BIND_SHADER_RESOURCE, steps.texture);
  D3D11_DEPTH_STENCIL_VIEW_DESC target{};
  target.Format = DXGI_FORMAT_D32_FLOAT;
  target.ViewDimension = D3D11_DSV_DIMENSION_TEXTURE2D;
  require(device->CreateDepthStencilView(made.texture.get(), &target, made.target.put()), steps.target);
  D3D11_SHADER_RESOURCE_VIEW_DESC image{};
  image.Format = DXGI_FORMAT_R32_FLOAT;
  image.ViewDimension = D3D11_SRV_DIMENSION_TEXTURE2D;
  image.Texture2D = {0, 1};
  require(device->CreateShaderResourceView(made.texture.get(), &image, made.image.put()), steps.image);
  depth = std::move(made);
}

}  // namespace kry::render::d3d11
