/*
 * Records commands into one Vulkan command buffer and keeps alive what they use: upload memory,
 * descriptor sets and resources. A batch goes round in a fixed order: begin, any recording, end,
 * then reset once the device is done with it, and begin again. Data from the caller is copied into
 * upload memory at once and moved to its target by a recorded copy, so the caller's memory is free
 * again when a write returns.
 */
#include "batch.h"

#include <algorithm>
#include <cstring>

#include "bindings.h"

namespace direct3d11::native {
namespace {

// The least size of an upload buffer, so that many small writes share one allocation.
constexpr std::size_t upload_bytes = 1 << 20;
constexpr std::uint32_t sets_per_pool = 256;

}  // namespace

Batch::Batch(std::shared_ptr<Gpu> gpu) : gpu_(std::move(gpu)) {
  // The pool has no flag for resetting single command buffers, so `commands` can only be recorded
  // anew after reset() has reset the whole pool.
  command_pool_.create(*gpu_, vkCreateCommandPool,
                       VkCommandPoolCreateInfo{.sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
                                               .flags = VK_COMMAND_POOL_CREATE_TRANSIENT_BIT,
                                               .queueFamilyIndex = gpu_->card.queue_family});
  const VkCommandBufferAllocateInfo info{
      .sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO, .commandPool = command_pool_, .commandBufferCount = 1};
  check(vkAllocateCommandBuffers(gpu_->device, &info, &commands));
}

// The new serial makes keep() take each part afresh for this round. The ticket is a new object
// too, not the old one set to 0, because others may still hold the old one to ask about the
// earlier round.
void Batch::begin() {
  serial_ = new_serial();
  ticket = std::make_shared<std::atomic<std::uint64_t>>(0);
  const VkCommandBufferBeginInfo info{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO,
                                      .flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT};
  check(vkBeginCommandBuffer(commands, &info));
}

void Batch::end() {
  // Makes the last writes visible to the processor as well, for copies that are read back after
  // the batch has run.
  barrier();
  check(vkEndCommandBuffer(commands));
}

// Must not be called while the device may still run the commands: this frees the upload buffers
// and lets go of the kept resources. The descriptor pools stay for the next round, only their sets
// are given back. upload_used_ can keep its old value, as upload_room starts at 0 when there is no
// buffer.
void Batch::reset() {
  check(vkResetCommandPool(gpu_->device, command_pool_, 0));
  for (const auto& pool : descriptor_pools_) vkResetDescriptorPool(gpu_->device, pool, 0);
  sets_taken_ = 0;
  uploads_.clear();
  kept_.clear();
}

// Room that stays valid until reset(). It is cut from the last buffer only; what is left in
// earlier ones is given up.
Slice Batch::upload_room(std::size_t size) {
  // Enough for a constant buffer and for the largest texel.
  const std::size_t step = std::max<std::size_t>(gpu_->card.properties.limits.minUniformBufferOffsetAlignment, 16);
  // Rounds up to a multiple of step, which works because Vulkan promises a power of two for the
  // alignment. With step 64 and 100 bytes used, the slice starts at 128.
  std::size_t offset = (upload_used_ + step - 1) & ~(step - 1);
  if (uploads_.empty() || offset + size > uploads_.back()->size) {
    constexpr VkBufferUsageFlags usage = VK_BUFFER_USAGE_TRANSFER_SRC_BIT | VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT;
    // A request above upload_bytes gets a buffer of its own size. The older buffers stay in the
    // list, since recorded commands still read from them.
    uploads_.push_back(std::make_unique<BufferPart>(gpu_, std::max(size, upload_bytes), usage, MemoryUse::upload));
    offset = 0;
  }
  upload_used_ = offset + size;
  const BufferPart& buffer = *uploads_.back();
  return {buffer.handle, static_cast<std::uint32_t>(offset), buffer.memory.bytes() + offset};
}

VkDescriptorSet Batch::descriptor_set(VkDescriptorSetLayout layout) {
  // Sets are taken pool by pool: number 255 comes from pool 0, number 256 from pool 1. After a
  // reset the same pools are filled again from the first.
  const std::size_t pool = sets_taken_ / sets_per_pool;
  if (pool == descriptor_pools_.size()) descriptor_pools_.emplace_back();
  if (!descriptor_pools_[pool]) {
    // Enough for each set of the pool to use all slots of each kind. The constant buffers count
    // twice, since one set holds two groups of constant_slots.
    const VkDescriptorPoolSize sizes[] = {
        {VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC, 2 * constant_slots * sets_per_pool},
        {VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE, resource_slots * sets_per_pool},
        {VK_DESCRIPTOR_TYPE_SAMPLER, sampler_slots * sets_per_pool},
        {VK_DESCRIPTOR_TYPE_STORAGE_IMAGE, output_slots * sets_per_pool},
        {VK_DESCRIPTOR_TYPE_STORAGE_BUFFER, resource_slots * sets_per_pool}};
    descriptor_pools_[pool].create(*gpu_, vkCreateDescriptorPool,
                                   VkDescriptorPoolCreateInfo{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_POOL_CREATE_INFO,
                                                              .maxSets = sets_per_pool,
                                                              .poolSizeCount = std::size(sizes),
                                                              .pPoolSizes = sizes});
  }
  const VkDescriptorSetAllocateInfo info{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_ALLOCATE_INFO,
                                         .descriptorPool = descriptor_pools_[pool],
                                         .descriptorSetCount = 1,
                                         .pSetLayouts = &layout};
  VkDescriptorSet set = VK_NULL_HANDLE;
  check(vkAllocateDescriptorSets(gpu_->device, &info, &set));
  // Counted only after the check, so a failed allocation takes no place in the pool.
  ++sets_taken_;
  return set;
}

// One global barrier over all stages and all memory, so there is no need to track which resource
// was written where.
void Batch::barrier() {
  const VkMemoryBarrier all{
      .sType = VK_STRUCTURE_TYPE_MEMORY_BARRIER,
      .srcAccessMask = VK_ACCESS_MEMORY_WRITE_BIT,
      .dstAccessMask = VK_ACCESS_MEMORY_READ_BIT | VK_ACCESS_MEMORY_WRITE_BIT | VK_ACCESS_HOST_READ_BIT};
  vkCmdPipelineBarrier(commands, VK_PIPELINE_STAGE_ALL_COMMANDS_BIT,
                       VK_PIPELINE_STAGE_ALL_COMMANDS_BIT | VK_PIPELINE_STAGE_HOST_BIT, 0, 1, &all, 0, nullptr, 0,
                       nullptr);
}

// For a new image, before its first use: the old layout UNDEFINED lets the driver throw away what
// the image held. All levels and layers go to GENERAL, the layout that the copy in write() names.
void Batch::initialize(const std::shared_ptr<ImagePart>& image) {
  keep(image);
  const VkImageMemoryBarrier change{.sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER,
                                    .dstAccessMask = VK_ACCESS_MEMORY_READ_BIT | VK_ACCESS_MEMORY_WRITE_BIT,
                                    .oldLayout = VK_IMAGE_LAYOUT_UNDEFINED,
                                    .newLayout = VK_IMAGE_LAYOUT_GENERAL,
                                    .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                                    .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                                    .image = image->handle,
                                    .subresourceRange = {image->aspect, 0, image->levels, 0, image->layers}};
  vkCmdPipelineBarrier(commands, VK_PIPELINE_STAGE_TOP_OF_PIPE_BIT, VK_PIPELINE_STAGE_ALL_COMMANDS_BIT, 0, 0, nullptr,
                       0, nullptr, 1, &change);
}

void Batch::write(const std::shared_ptr<BufferPart>& buffer, VkDeviceSize offset, const void* data, std::size_t size) {
  keep(buffer);
  const Slice slice = upload_room(size);
  std::memcpy(slice.bytes, data, size);
  const VkBufferCopy region{slice.offset, offset, size};
  vkCmdCopyBuffer(commands, slice.buffer, buffer->handle, 1, &region);
}

void Batch::write(const std::shared_ptr<ImagePart>& image, std::uint32_t subresource, const D3D11_BOX* box,
                  const void* pixels, std::size_t pitch) {
  // Direct3D counts through the levels of one layer before the next: with 10 levels, subresource
  // 23 is level 3 of layer 2.
  const std::uint32_t level = subresource % image->levels, layer = subresource / image->levels;
  const VkExtent3D whole = image->extent(level);
  const D3D11_BOX part = box ? *box : D3D11_BOX{0, 0, 0, whole.width, whole.height, 1};
  expect_argument(layer < image->layers && part.right <= whole.width && part.bottom <= whole.height);
  // An empty or reversed box writes nothing and is no error. Past this line left and top are
  // inside the image too, being below right and bottom.
  if (part.left >= part.right || part.top >= part.bottom) return;
  const VkExtent3D extent{part.right - part.left, part.bottom - part.top, 1};
  const std::size_t row_bytes = std::size_t{extent.width} * image->texel_bytes;
  keep(image);
  const Slice slice = upload_room(row_bytes * extent.height);
  // The rows are packed without the caller's padding, because the copy region below gives no row
  // length and Vulkan then takes them as tight. 16 texels of 4 bytes take 64 bytes here, even if
  // pitch is 256.
  for (std::uint32_t row = 0; row < extent.height; ++row)
    std::memcpy(slice.bytes + row * row_bytes, static_cast<const std::byte*>(pixels) + row * pitch, row_bytes);
  const VkBufferImageCopy region{.bufferOffset = slice.offset,
                                 .imageSubresource = {image->aspect, level, layer, 1},
                                 .imageOffset = {static_cast<int>(part.left), static_cast<int>(part.top), 0},
                                 .imageExtent = extent};
  vkCmdCopyBufferToImage(commands, slice.buffer, image->handle, VK_IMAGE_LAYOUT_GENERAL, 1, &region);
}

}  // namespace direct3d11::native
