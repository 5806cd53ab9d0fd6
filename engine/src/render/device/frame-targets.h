// The targets of a frame: what the scene is drawn into on its way to the caller's texture, and with how many samples.
#pragma once

#include "render/device/results.h"

namespace kry::render::d3d11 {

inline constexpr const char* no_samples_text = "Direct3D sample request and quality cap must be positive";

// The most samples, up to `request` and `cap`, that the device has for both formats. Throws std::invalid_argument.
std::uint32_t supported_sample_count(ID3D11Device* device, std::uint32_t request, std::uint32_t cap, DXGI_FORMAT color,
                                     DXGI_FORMAT depth);
// The most samples that a frame of this size may take of the adapter's memory.
std::uint32_t affordable_sample_count(std::uint64_t budget, std::uint32_t width, std::uint32_t height);

struct FrameTargets {
  Ref<ID3D11Texture2D> target;       // the caller's
  Ref<ID3D11Texture2D> radiance;     // only on the physical path
  Ref<ID3D11Texture2D> multisample;  // only with more than one sample
  Ref<ID3D11Texture2D> depth;
  Ref<ID3D11RenderTargetView> target_view, radiance_view, multisample_view;
  Ref<ID3D11ShaderResourceView> radiance_image;
  Ref<ID3D11DepthStencilView> depth_view;
  DXGI_FORMAT color_format = DXGI_FORMAT_UNKNOWN;
  std::uint32_t samples = 0, width = 0, height = 0;

  const Ref<ID3D11RenderTargetView>& scene_view() const {
    return multisample ? multisample_view : radiance ? radiance_view : target_view;
  }
};

// Makes `targets` anew unless they fit. Answers how many textures that took.
unsigned prepare_frame(FrameTargets& targets, ID3D11Device* device, ID3D11Texture2D* texture, DXGI_FORMAT color_format,
                       std::uint32_t samples, bool physical);

// A depth that is drawn in one pass and read in a later one.
struct DepthImage {
  Ref<ID3D11Texture2D> texture;
  Ref<ID3D11DepthStencilView> target;
  Ref<ID3D11ShaderResourceView> image;
  std::uint32_t width = 0, height = 0;
};
struct DepthImageSteps {
  const char *texture, *target, *image;
};
void fit_depth_image(DepthImage& depth, ID3D11Device* device, std::uint32_t width, std::uint32_t height,
                     const DepthImageSteps& steps);

}  // namespace kry::render::d3d11
