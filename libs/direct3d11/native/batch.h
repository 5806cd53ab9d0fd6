// A batch: the commands between two submissions, with all that they need until they have run.
#pragma once

#include <deque>
#include <vector>

#include "resources.h"

namespace direct3d11::native {

// The number that the device's counter has once a batch has run; 0 until the batch is submitted.
using Ticket = std::shared_ptr<std::atomic<std::uint64_t>>;

struct Slice {
  VkBuffer buffer = VK_NULL_HANDLE;
  std::uint32_t offset = 0;
  std::byte* bytes = nullptr;
};

class Batch {
 public:
  explicit Batch(std::shared_ptr<Gpu> gpu);

  void begin();
  void end();
  void reset();  // once it has run

  template <class Kind>
  void keep(const std::shared_ptr<Kind>& part) {
    if (part->last_batch.load(std::memory_order_relaxed) == serial_) return;
    part->last_batch.store(serial_, std::memory_order_relaxed);
    kept_.push_back(part);
  }
  Slice upload_room(std::size_t size);
  VkDescriptorSet descriptor_set(VkDescriptorSetLayout layout);

  // What follows sees all that was written before.
  void barrier();
  void initialize(const std::shared_ptr<ImagePart>& image);
  // These two leave the barrier to the caller.
  void write(const std::shared_ptr<BufferPart>& buffer, VkDeviceSize offset, const void* data, std::size_t size);
  void write(const std::shared_ptr<ImagePart>& image, std::uint32_t subresource, const D3D11_BOX* box,
             const void* pixels, std::size_t pitch);

  VkCommandBuffer commands = VK_NULL_HANDLE;
  Ticket ticket;

 private:
  std::shared_ptr<Gpu> gpu_;
  std::uint64_t serial_ = 0;
  Owned<VkCommandPool, vkDestroyCommandPool> command_pool_;
  std::deque<Owned<VkDescriptorPool, vkDestroyDescriptorPool>> descriptor_pools_;
  std::size_t sets_taken_ = 0;
  std::vector<std::unique_ptr<BufferPart>> uploads_;
  std::size_t upload_used_ = 0;  // of the last
  std::vector<std::shared_ptr<Part>> kept_;
};

}  // namespace direct3d11::native
