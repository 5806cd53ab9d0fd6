/*
 * Creates the Vulkan buffers, images, views and samplers that Direct3D descriptions ask for.
 * Buffers and images take the same path: make the handle, ask what memory it needs, take a piece
 * from gpu->memory, and bind the two. A view shares ownership of its image or buffer, which
 * therefore lives at least as long as the view. Images and views throw Failure when their
 * arguments exceed the device's limits or the resource.
 */
#include "resources.h"

#include <algorithm>

#include "formats.h"

namespace direct3d11::native {
namespace {

// Every image may be copied from and to, whatever its bind flags.
constexpr VkImageUsageFlags copied = VK_IMAGE_USAGE_TRANSFER_SRC_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT;

VkImageUsageFlags usage_of(UINT bind) {
  VkImageUsageFlags usage = copied;
  if (bind & D3D11_BIND_SHADER_RESOURCE) usage |= VK_IMAGE_USAGE_SAMPLED_BIT;
  if (bind & D3D11_BIND_RENDER_TARGET) usage |= VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT;
  if (bind & D3D11_BIND_DEPTH_STENCIL) usage |= VK_IMAGE_USAGE_DEPTH_STENCIL_ATTACHMENT_BIT;
  if (bind & D3D11_BIND_UNORDERED_ACCESS) usage |= VK_IMAGE_USAGE_STORAGE_BIT;
  return usage;
}

// All zero when there can be no such image.
VkImageFormatProperties limits_of(const Card& card, VkFormat format, VkImageUsageFlags usage,
                                  VkImageCreateFlags flags) {
  VkImageFormatProperties limits{};
  // Limits depend on usage and flags, so these must be the ones the image will be created with. On
  // failure the zeros make the callers' size and sample tests fail.
  const VkResult result = vkGetPhysicalDeviceImageFormatProperties(card.handle, format, VK_IMAGE_TYPE_2D,
                                                                   VK_IMAGE_TILING_OPTIMAL, usage, flags, &limits);
  return result == VK_SUCCESS ? limits : VkImageFormatProperties{};
}

VkSamplerAddressMode address_of(D3D11_TEXTURE_ADDRESS_MODE mode) {
  return mode == D3D11_TEXTURE_ADDRESS_WRAP ? VK_SAMPLER_ADDRESS_MODE_REPEAT : VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
}

}  // namespace

BufferPart::BufferPart(std::shared_ptr<Gpu> on, VkDeviceSize bytes, VkBufferUsageFlags usage, MemoryUse use)
    : Part(std::move(on)), size(bytes) {
  handle.create(*gpu, vkCreateBuffer,
                VkBufferCreateInfo{.sType = VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO, .size = size, .usage = usage});
  VkMemoryRequirements needs;
  vkGetBufferMemoryRequirements(gpu->device, handle, &needs);
  // A piece may start inside a larger allocation, hence the offset below. `handle` is declared
  // after `memory`, so the buffer is destroyed before its piece is.
  gpu->memory->take(needs, use, memory);
  check(vkBindBufferMemory(gpu->device, handle, memory.memory(), memory.offset()));
}

// Members are initialized in declaration order, so `aspect` can read `format`. The sample count
// needs no table: Vulkan's flag for 4 samples is 4. MipLevels must be a real count here, because
// Vulkan wants at least one level.
ImagePart::ImagePart(std::shared_ptr<Gpu> on, const D3D11_TEXTURE2D_DESC& description)
    : Part(std::move(on)),
      width(description.Width),
      height(description.Height),
      levels(description.MipLevels),
      layers(description.ArraySize),
      texel_bytes(format_of(description.Format).bytes),
      format(format_of(description.Format).vulkan),
      samples(static_cast<VkSampleCountFlagBits>(description.SampleDesc.Count)),
      aspect(format == VK_FORMAT_D32_SFLOAT ? VK_IMAGE_ASPECT_DEPTH_BIT : VK_IMAGE_ASPECT_COLOR_BIT) {
  const bool cube = description.MiscFlags & D3D11_RESOURCE_MISC_TEXTURECUBE;
  const VkImageCreateInfo info{.sType = VK_STRUCTURE_TYPE_IMAGE_CREATE_INFO,
                               .flags = cube ? VkImageCreateFlags{VK_IMAGE_CREATE_CUBE_COMPATIBLE_BIT} : 0,
                               .imageType = VK_IMAGE_TYPE_2D,
                               .format = format,
                               .extent = extent(0),
                               .mipLevels = levels,
                               .arrayLayers = layers,
                               .samples = samples,
                               .usage = usage_of(description.BindFlags)};
  const VkImageFormatProperties limits = limits_of(gpu->card, format, info.usage, info.flags);
  // sampleCounts is a mask: with 1 and 4 samples allowed it is 5, and 5 & 2 rejects two samples.
  expect_argument(width <= limits.maxExtent.width && height <= limits.maxExtent.height &&
                  layers <= limits.maxArrayLayers && (limits.sampleCounts & samples));
  handle.create(*gpu, vkCreateImage, info);
  VkMemoryRequirements needs;
  vkGetImageMemoryRequirements(gpu->device, handle, &needs);
  gpu->memory->take(needs, MemoryUse::image, memory);
  check(vkBindImageMemory(gpu->device, handle, memory.memory(), memory.offset()));
}

VkExtent3D ImagePart::extent(std::uint32_t level) const {
  // Each level halves the size, rounding down but never below 1: level 7 of 256 x 64 is 2 x 1.
  return {std::max(width >> level, 1u), std::max(height >> level, 1u), 1};
}

ViewPart::ViewPart(std::shared_ptr<ImagePart> of, VkImageViewType type, const VkImageSubresourceRange& part)
    : Part(of->gpu), image(std::move(of)), range(part) {
  // This must come first, as it keeps the subtractions below from wrapping. Counts are then cut to
  // what is left: in an image of 10 levels, base level 3 and a count of UINT32_MAX give 7.
  expect_argument(range.baseMipLevel < image->levels && range.baseArrayLayer < image->layers);
  range.aspectMask = image->aspect;
  range.levelCount = std::min(range.levelCount, image->levels - range.baseMipLevel);
  range.layerCount = std::min(range.layerCount, image->layers - range.baseArrayLayer);
  handle.create(*gpu, vkCreateImageView,
                VkImageViewCreateInfo{.sType = VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO,
                                      .image = image->handle,
                                      .viewType = type,
                                      .format = image->format,
                                      .subresourceRange = range});
}

// A structured buffer is described by `records` alone, so no image view is made and `handle` stays
// empty.
ViewPart::ViewPart(std::shared_ptr<BufferPart> of, VkDeviceSize offset, VkDeviceSize size)
    : Part(of->gpu), buffer(std::move(of)), records{buffer->handle, offset, size} {
  expect_argument(size > 0 && offset + size <= buffer->size);
}

SamplerPart::SamplerPart(std::shared_ptr<Gpu> on, const D3D11_SAMPLER_DESC& description) : Part(std::move(on)) {
  // Direct3D packs a filter into bits. D3D11_FILTER_ANISOTROPIC, 0x55, has the three linear bits
  // and the anisotropic one, so without device support it becomes plain linear filtering.
  constexpr unsigned linear_levels = 1, linear_larger = 4, linear_smaller = 0x10, anisotropic = 0x40, compares = 0x80;
  const unsigned filter = description.Filter;
  const float anisotropy =
      std::clamp(static_cast<float>(description.MaxAnisotropy), 1.0f, gpu->card.properties.limits.maxSamplerAnisotropy);
  // An open-ended MaxLOD such as the largest float is cut to 1000, the value of VK_LOD_CLAMP_NONE.
  handle.create(*gpu, vkCreateSampler,
                VkSamplerCreateInfo{.sType = VK_STRUCTURE_TYPE_SAMPLER_CREATE_INFO,
                                    .magFilter = filter & linear_larger ? VK_FILTER_LINEAR : VK_FILTER_NEAREST,
                                    .minFilter = filter & linear_smaller ? VK_FILTER_LINEAR : VK_FILTER_NEAREST,
                                    .mipmapMode = filter & linear_levels ? VK_SAMPLER_MIPMAP_MODE_LINEAR
                                                                         : VK_SAMPLER_MIPMAP_MODE_NEAREST,
                                    .addressModeU = address_of(description.AddressU),
                                    .addressModeV = address_of(description.AddressV),
                                    .addressModeW = address_of(description.AddressW),
                                    .mipLodBias = description.MipLODBias,
                                    .anisotropyEnable = (filter & anisotropic) && gpu->card.anisotropy,
                                    .maxAnisotropy = anisotropy,
                                    .compareEnable = (filter & compares) != 0,
                                    .compareOp = comparison_of(description.ComparisonFunc),
                                    .minLod = description.MinLOD,
                                    .maxLod = std::min(description.MaxLOD, VK_LOD_CLAMP_NONE)});
}

// The two lists have one order; Direct3D's begins at 1.
VkCompareOp comparison_of(D3D11_COMPARISON_FUNC function) {
  // D3D11_COMPARISON_LESS, 2, becomes VK_COMPARE_OP_LESS, 1. Signed arithmetic lets an unset 0
  // become -1 and then 0, which is VK_COMPARE_OP_NEVER.
  return static_cast<VkCompareOp>(std::max(static_cast<int>(function) - 1, 0));
}

bool supports_samples(const Card& card, VkFormat format, std::uint32_t samples) {
  const UINT bind = format == VK_FORMAT_D32_SFLOAT ? D3D11_BIND_DEPTH_STENCIL : D3D11_BIND_RENDER_TARGET;
  // The power-of-two test keeps out mixed counts: 6 would otherwise match the mask bits of 2 or 4.
  // Zero passes it but fails the mask.
  return format != VK_FORMAT_UNDEFINED && (samples & (samples - 1)) == 0 &&
         (limits_of(card, format, usage_of(bind), 0).sampleCounts & samples);
}

}  // namespace direct3d11::native
