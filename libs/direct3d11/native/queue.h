// The queue: batches on their way through the device, and those that are free again. Any thread may use it.
#pragma once

#include "batch.h"

namespace direct3d11::native {

class Queue {
 public:
  explicit Queue(std::shared_ptr<Gpu> gpu);
  ~Queue();  // waits for what was submitted

  std::unique_ptr<Batch> begin_batch();
  void submit(std::unique_ptr<Batch> batch);  // an ended one
  bool has_run(const Ticket& ticket);
  void wait(const Ticket& ticket);  // of a submitted batch

  // Records what a new resource needs. That runs before whatever is submitted next.
  template <class Record>
  void set_up(Record&& record) {
    const std::lock_guard lock(mutex_);
    if (!set_up_) set_up_ = free_batch();
    record(*set_up_);
  }

 private:
  std::unique_ptr<Batch> free_batch();
  void send(std::unique_ptr<Batch> batch);
  std::uint64_t reached() const;
  void wait_for(std::uint64_t number) const;
  void retire();

  std::shared_ptr<Gpu> gpu_;
  VkQueue queue_ = VK_NULL_HANDLE;
  Owned<VkSemaphore, vkDestroySemaphore> counter_;
  std::mutex mutex_;
  std::uint64_t submitted_ = 0;
  std::unique_ptr<Batch> set_up_;
  std::deque<std::unique_ptr<Batch>> running_;
  std::vector<std::unique_ptr<Batch>> free_;
};

}  // namespace direct3d11::native
