// Formats: Vulkan's name and the size of each that the layer knows.
#pragma once

#include <vulkan/vulkan.h>

#include "direct3d11.h"

namespace direct3d11::native {

// The defaults are the answer for an unknown format, so callers test for 0 bytes or
// VK_FORMAT_UNDEFINED.
struct Format {
  VkFormat vulkan = VK_FORMAT_UNDEFINED;
  // Of one texel or one vertex element: 100 x 50 texels of 4 bytes take 20,000 bytes.
  std::uint32_t bytes = 0;
};

// A new format needs just a case here with the right size, because staging buffers are sized from
// it.
constexpr Format format_of(DXGI_FORMAT format) {
  switch (format) {
    case DXGI_FORMAT_R32G32B32A32_FLOAT:
      return {VK_FORMAT_R32G32B32A32_SFLOAT, 16};
    case DXGI_FORMAT_R32G32B32_FLOAT:
      return {VK_FORMAT_R32G32B32_SFLOAT, 12};
    case DXGI_FORMAT_R16G16B16A16_FLOAT:
      return {VK_FORMAT_R16G16B16A16_SFLOAT, 8};
    case DXGI_FORMAT_R32G32_FLOAT:
      return {VK_FORMAT_R32G32_SFLOAT, 8};
    case DXGI_FORMAT_R8G8B8A8_UNORM:
      return {VK_FORMAT_R8G8B8A8_UNORM, 4};
    case DXGI_FORMAT_R8G8B8A8_UNORM_SRGB:
      return {VK_FORMAT_R8G8B8A8_SRGB, 4};
    case DXGI_FORMAT_B8G8R8A8_UNORM:
      return {VK_FORMAT_B8G8R8A8_UNORM, 4};
    case DXGI_FORMAT_R16G16_FLOAT:
      return {VK_FORMAT_R16G16_SFLOAT, 4};
    case DXGI_FORMAT_R32_TYPELESS:  // only ever a depth that programs read too
    case DXGI_FORMAT_D32_FLOAT:
      return {VK_FORMAT_D32_SFLOAT, 4};
    case DXGI_FORMAT_R32_FLOAT:
      return {VK_FORMAT_R32_SFLOAT, 4};
    case DXGI_FORMAT_R8_UNORM:
      return {VK_FORMAT_R8_UNORM, 1};
    // Not an error at this point: each caller decides how to refuse it.
    default:
      return {};
  }
}

}  // namespace direct3d11::native
