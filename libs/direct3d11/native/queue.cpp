/*
 * Sends batches to one Vulkan queue and takes them back for reuse once the device is done. Each
 * submission gets the next number, written to the batch's ticket and signalled on a timeline
 * semaphore, so one comparison tells whether it has run. A batch goes from free_ to its recorder,
 * through submit into running_, and back by retire. free_batch, send and retire expect mutex_ to
 * be held.
 */
#include "queue.h"

namespace direct3d11::native {
namespace {

// A caller that never waits is held back here, a few frames ahead, before it has used up the memory.
constexpr std::size_t most_running = 16;

}  // namespace

Queue::Queue(std::shared_ptr<Gpu> gpu) : gpu_(std::move(gpu)) {
  vkGetDeviceQueue(gpu_->device, gpu_->card.queue_family, 0, &queue_);
  const VkSemaphoreTypeCreateInfo type{.sType = VK_STRUCTURE_TYPE_SEMAPHORE_TYPE_CREATE_INFO,
                                       .semaphoreType = VK_SEMAPHORE_TYPE_TIMELINE};
  counter_.create(*gpu_, vkCreateSemaphore,
                  VkSemaphoreCreateInfo{.sType = VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO, .pNext = &type});
}

// Batches and the semaphore must not be destroyed while the device still uses them.
Queue::~Queue() { vkQueueWaitIdle(queue_); }

std::unique_ptr<Batch> Queue::begin_batch() {
  const std::lock_guard lock(mutex_);
  return free_batch();
}

void Queue::submit(std::unique_ptr<Batch> batch) {
  const std::lock_guard lock(mutex_);
  // The set-up batch goes first under the same lock, so no other thread's batch can slip in
  // between the two.
  if (auto first = std::move(set_up_)) {
    first->end();
    send(std::move(first));
  }
  send(std::move(batch));
}

// Zero marks a batch not yet submitted; without that test it would count as run, since the counter
// starts at 0.
bool Queue::has_run(const Ticket& ticket) { return *ticket != 0 && *ticket <= reached(); }

void Queue::wait(const Ticket& ticket) { wait_for(*ticket); }

std::unique_ptr<Batch> Queue::free_batch() {
  retire();
  if (free_.empty()) free_.push_back(std::make_unique<Batch>(gpu_));
  auto batch = std::move(free_.back());
  free_.pop_back();
  batch->begin();
  return batch;
}

void Queue::send(std::unique_ptr<Batch> batch) {
  if (running_.size() >= most_running) {
    wait_for(*running_.front()->ticket);
    retire();
  }
  const std::uint64_t number = submitted_ + 1;
  const VkSemaphore counter = counter_;
  const VkTimelineSemaphoreSubmitInfo values{.sType = VK_STRUCTURE_TYPE_TIMELINE_SEMAPHORE_SUBMIT_INFO,
                                             .signalSemaphoreValueCount = 1,
                                             .pSignalSemaphoreValues = &number};
  const VkSubmitInfo info{.sType = VK_STRUCTURE_TYPE_SUBMIT_INFO,
                          .pNext = &values,
                          .commandBufferCount = 1,
                          .pCommandBuffers = &batch->commands,
                          .signalSemaphoreCount = 1,
                          .pSignalSemaphores = &counter};
  check(vkQueueSubmit(queue_, 1, &info, VK_NULL_HANDLE));
  *batch->ticket = submitted_ = number;
  running_.push_back(std::move(batch));
}

std::uint64_t Queue::reached() const {
  std::uint64_t number = 0;
  check(vkGetSemaphoreCounterValue(gpu_->device, counter_, &number));
  return number;
}

void Queue::wait_for(std::uint64_t number) const {
  const VkSemaphore counter = counter_;
  const VkSemaphoreWaitInfo info{
      .sType = VK_STRUCTURE_TYPE_SEMAPHORE_WAIT_INFO, .semaphoreCount = 1, .pSemaphores = &counter, .pValues = &number};
  check(vkWaitSemaphores(gpu_->device, &info, UINT64_MAX));
}

void Queue::retire() {
  if (running_.empty()) return;
  // Numbers rise along running_, so the first unfinished batch ends the walk: with tickets 4, 5, 6
  // and the counter at 5, only 6 stays.
  for (const std::uint64_t done = reached(); !running_.empty() && *running_.front()->ticket <= done;) {
    running_.front()->reset();
    free_.push_back(std::move(running_.front()));
    running_.pop_front();
  }
}

}  // namespace direct3d11::native
