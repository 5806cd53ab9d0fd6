// The Vulkan device, which lives as long as anything that was made on it.
#pragma once

#include <memory>

#include "memory.h"

namespace direct3d11::native {

class Gpu {
 public:
  explicit Gpu(const Card& card);
  Gpu(const Gpu&) = delete;
  Gpu& operator=(const Gpu&) = delete;
  ~Gpu();

  const Card& card;
  VkDevice device = VK_NULL_HANDLE;
  std::unique_ptr<MemoryBlocks> memory;
};

// Owns one Vulkan object of a device that outlives it.
template <class Handle, void (*destroy)(VkDevice, Handle, const VkAllocationCallbacks*)>
class Owned {
 public:
  Owned() = default;
  Owned(const Owned&) = delete;
  Owned& operator=(const Owned&) = delete;
  ~Owned() {
    if (handle_) destroy(device_, handle_, nullptr);
  }

  template <class Create, class Info>
  void create(const Gpu& gpu, Create make, const Info& info) {
    Handle made = VK_NULL_HANDLE;
    check(make(gpu.device, &info, nullptr, &made));
    device_ = gpu.device;
    handle_ = made;
  }
  operator Handle() const { return handle_; }

 private:
  VkDevice device_ = VK_NULL_HANDLE;
  Handle handle_ = VK_NULL_HANDLE;
};

// The Vulkan side of an interface object. Batches hold it until they have run, so releasing an object never waits.
struct Part {
  explicit Part(std::shared_ptr<Gpu> on) : gpu(std::move(on)) {}

  const std::shared_ptr<Gpu> gpu;
  std::atomic<std::uint64_t> last_batch{0};  // that holds it
};

std::uint64_t new_serial();  // never 0, never the same twice

}  // namespace direct3d11::native
