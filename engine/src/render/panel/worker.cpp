/*
 * Draws scenes through a pair of cameras on a thread of its own and hands back the pixels.
 * `enqueue` leaves a job in a single slot, `run` wakes and `do_next_job` draws it, and the frame
 * goes into a second single slot that `deliver` empties. One mutex guards both slots, the
 * statistics and the generation number, and it is let go while a picture is drawn. `invalidate`
 * raises the generation, by which a picture already under way is known to be out of date.
 */
#include "render/panel/worker.h"

#include <utility>

#include "render/panel/camera-device.h"

namespace kry::render {
namespace {

std::vector<std::uint8_t> black_picture(PictureSize size) {
  std::vector<std::uint8_t> pixels(std::size_t{4} * size.width * size.height);
  for (std::size_t alpha = 3; alpha < pixels.size(); alpha += 4) pixels[alpha] = 255;
  return pixels;
}

// Takes the job, so that its scene is let go here and not under the lock.
std::shared_ptr<const CinematicPixels> draw(CameraDevice& device, CameraWorker::Job job, DrawingTimes& times) {
  CinematicPixels frame{job.size.width,   job.size.height, job.scene.tick,         {},
                        job.major_strike, job.cameras,     job.scene.terrain_mesh, job.scene.terrain};
  // The second view's pixels stay empty when it is not asked for, whereas the first is filled with
  // opaque black.
  for (std::size_t view = 0; view < job.cameras.size(); ++view)
    if (job.render_views[view]) frame.pixels[view] = device.draw(job.scene, job.cameras[view], job.size, times);
  if (!job.render_views[0]) frame.pixels[0] = black_picture(job.size);
  return std::make_shared<const CinematicPixels>(std::move(frame));
}

}  // namespace

Scene detail::cinematic_worker_scene(Scene scene) {
  scene.shadow_map_size = std::min(scene.shadow_map_size, 512u);
  scene.sample_count = 2;
  scene.sample_limit = std::min(scene.sample_limit, 2u);
  scene.ambient_contact = false;
  scene.draw_observer = nullptr;
  scene.draw_observer_context = nullptr;
  return scene;
}

// `thread_` is the last member, so the mutex, the condition and the slots exist before `run` can
// touch them.
CameraWorker::CameraWorker(void* host_device, bool keep_to_its_adapter)
    : thread_([this, keep_to_its_adapter, host = direct3d11::Ref{static_cast<ID3D11Device*>(host_device)}] {
        run(host.get(), keep_to_its_adapter);
      }) {}

CameraWorker::~CameraWorker() {
  {
    // Set under the lock, or the worker could test `stop_`, miss the wake-up and then sleep for
    // good, leaving `join` waiting.
    const std::lock_guard lock{mutex_};
    stop_ = true;
  }
  wake_.notify_all();
  thread_.join();
}

bool CameraWorker::ready() const {
  const std::lock_guard lock{mutex_};
  return statistics_.failure.empty() && !job_;
}

void CameraWorker::enqueue(Job job) {
  for (Camera& camera : job.cameras) camera.aspect = job.size.aspect();
  job.scene = detail::cinematic_worker_scene(std::move(job.scene));
  {
    const std::lock_guard lock{mutex_};
    statistics_.replaced_batches += job_.has_value();
    ++statistics_.submitted_batches;
    job_ = std::move(job);
    enqueued_at_ = PanelClock::now();
  }
  // `await` sleeps on the same condition as the worker, so waking just one thread might wake the
  // wrong one.
  wake_.notify_all();
}

void CameraWorker::invalidate() {
  const std::lock_guard lock{mutex_};
  job_.reset();
  pending_frame_.reset();
  ++generation_;
}

std::shared_ptr<const CinematicPixels> CameraWorker::deliver() {
  const std::lock_guard lock{mutex_};
  return std::exchange(pending_frame_, nullptr);
}

bool CameraWorker::await(std::chrono::seconds limit) {
  std::unique_lock lock{mutex_};
  return wake_.wait_for(lock, limit, [this] { return pending_frame_ || !statistics_.failure.empty(); });
}

CinematicStatistics CameraWorker::statistics() const {
  const std::lock_guard lock{mutex_};
  return statistics_;
}

bool CameraWorker::await_job(std::unique_lock<std::mutex>& lock) {
  wake_.wait(lock, [this] { return stop_ || job_; });
  return !stop_;
}

void CameraWorker::run(void* host_device, bool keep_to_its_adapter) {
  // The lock ends with this statement, so the device is made without it and callers are not held
  // up. The job stays in its slot and can still be replaced.
  if (std::unique_lock lock{mutex_}; !await_job(lock)) return;
  try {
    CameraDevice device{static_cast<ID3D11Device*>(host_device), keep_to_its_adapter};
    std::unique_lock lock{mutex_};
    statistics_.display_device = device.display_identity();
    statistics_.render_device = device.render_identity();
    statistics_.separate_device = device.display_identity() != device.render_identity();
    statistics_.adapter_name = device.name();
    while (await_job(lock)) do_next_job(device, lock);
  } catch (const std::exception& error) {
    // The `lock` of the try block is gone by now, so taking the mutex again cannot deadlock.
    const std::lock_guard lock{mutex_};
    statistics_.failure = error.what();
    job_.reset();
    wake_.notify_all();
  }
}

void CameraWorker::do_next_job(CameraDevice& device, std::unique_lock<std::mutex>& lock) {
  // Emptying the slot makes `ready` true while this job is drawn. The generation and the time are
  // copied before unlocking, because `enqueue` and `invalidate` may change them meanwhile.
  Job job = *std::exchange(job_, std::nullopt);
  const std::uint64_t generation = generation_;
  const auto enqueued_at = enqueued_at_, started = PanelClock::now();
  lock.unlock();
  DrawingTimes times;
  auto frame = draw(device, std::move(job), times);
  lock.lock();

  const bool stale = stop_ || generation != generation_;
  // Adds one either for this frame, if stale, or for an undelivered older one that it replaces
  // below.
  statistics_.discarded_batches += stale || pending_frame_;
  if (stale) return;
  const auto now = PanelClock::now();
  ++statistics_.completed_batches;
  statistics_.major_strike_batches += frame->major_strike;
  statistics_.encode_ms = times.encode_ms;
  statistics_.transfer_ms = times.transfer_ms;
  statistics_.convert_ms = times.convert_ms;
  // A job that waits 5 ms and takes 20 ms to draw gives 20 here and 25 for the latency.
  statistics_.queued_readback_ms = milliseconds_between(started, now);
  statistics_.frame_latency_ms = milliseconds_between(enqueued_at, now);
  pending_frame_ = std::move(frame);
  wake_.notify_all();
}

}  // namespace kry::render
