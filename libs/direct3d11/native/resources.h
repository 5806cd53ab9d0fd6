// Buffers, images, views and samplers as Vulkan holds them.
#pragma once

#include "gpu.h"

namespace direct3d11::native {

struct BufferPart : Part {
  BufferPart(std::shared_ptr<Gpu> on, VkDeviceSize bytes, VkBufferUsageFlags usage, MemoryUse use);

  VkDeviceSize size;
  MemoryBlocks::Piece memory;
  Owned<VkBuffer, vkDestroyBuffer> handle;
};

// After its first command it stays in the general layout.
struct ImagePart : Part {
  ImagePart(std::shared_ptr<Gpu> on, const D3D11_TEXTURE2D_DESC& description);
  VkExtent3D extent(std::uint32_t level) const;

  std::uint32_t width, height, levels, layers, texel_bytes;
  VkFormat format;
  VkSampleCountFlagBits samples;
  VkImageAspectFlags aspect;
  MemoryBlocks::Piece memory;
  Owned<VkImage, vkDestroyImage> handle;
};

// Of an image or of a structured buffer.
struct ViewPart : Part {
  ViewPart(std::shared_ptr<ImagePart> of, VkImageViewType type, const VkImageSubresourceRange& part);
  ViewPart(std::shared_ptr<BufferPart> of, VkDeviceSize offset, VkDeviceSize size);

  std::shared_ptr<ImagePart> image;
  VkImageSubresourceRange range{};
  Owned<VkImageView, vkDestroyImageView> handle;
  std::shared_ptr<BufferPart> buffer;
  VkDescriptorBufferInfo records{VK_NULL_HANDLE, 0, VK_WHOLE_SIZE};
};

struct SamplerPart : Part {
  SamplerPart(std::shared_ptr<Gpu> on, const D3D11_SAMPLER_DESC& description);

  Owned<VkSampler, vkDestroySampler> handle;
};

VkCompareOp comparison_of(D3D11_COMPARISON_FUNC function);
bool supports_samples(const Card& card, VkFormat format, std::uint32_t samples);

}  // namespace direct3d11::native
