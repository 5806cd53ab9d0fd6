// The thread that draws the pictures of the combat cameras. The game hands it scenes and never waits for it.
#pragma once

#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

#include "render/cameras/camera-pair.h"
#include "render/panel/pacing.h"
#include "render/scene/scene.h"

namespace kry::render {

struct CinematicPixels {
  std::uint32_t width = 0, height = 0;
  std::uint64_t tick = 0;
  std::array<std::vector<std::uint8_t>, 2> pixels{};  // of each view: R, G, B, A, rows from the top
  bool major_strike = false;
  CameraPair cameras{};

  // The ground of the scene that was drawn.
  std::shared_ptr<const Mesh> terrain_mesh{};
  std::shared_ptr<const Terrain> terrain{};
};

// A batch is one scene with its cameras.
struct CinematicStatistics {
  std::uint64_t display_device = 0, render_device = 0;  // identities of the adapters
  std::uint64_t submitted_batches = 0, completed_batches = 0, major_strike_batches = 0, presented_batches = 0;
  std::uint64_t replaced_batches = 0;   // by the next, before they were begun
  std::uint64_t discarded_batches = 0;  // out of date when they were begun, finished or wanted
  bool separate_device = false;

  // Of the last picture.
  double gpu_ms = 0;  // not measured
  double queued_readback_ms = 0, encode_ms = 0, transfer_ms = 0, convert_ms = 0, frame_latency_ms = 0;

  double displayed_fps = 0, frame_interval_ms = 0, maximum_frame_interval_ms = 0;
  std::string adapter_name;
  std::string failure;  // that has ended the worker
};

class CameraDevice;

class CameraWorker {
 public:
  struct Job {
    Scene scene;
    CameraPair cameras;
    bool major_strike = false;
    PictureSize size{};
    std::array<bool, 2> render_views{true, false};
  };

  // `host_device` is the game's ID3D11Device, or null. The worker's own is made when the first job comes.
  CameraWorker(void* host_device, bool keep_to_its_adapter);
  ~CameraWorker();  // waits for the picture under way

  bool ready() const;                                // it has not failed, and no job waits
  void enqueue(Job job);                             // in place of one that waits
  void invalidate();                                 // nothing that was asked for so far will be delivered
  std::shared_ptr<const CinematicPixels> deliver();  // the newest finished picture, once
  bool await(std::chrono::seconds limit);            // a picture or a failure
  CinematicStatistics statistics() const;

 private:
  void run(void* host_device, bool keep_to_its_adapter);
  bool await_job(std::unique_lock<std::mutex>& lock);  // false: stop
  void do_next_job(CameraDevice& device, std::unique_lock<std::mutex>& lock);

  mutable std::mutex mutex_;  // guards all below
  std::condition_variable wake_;
  bool stop_ = false;
  std::uint64_t generation_ = 0;
  std::optional<Job> job_;
  PanelClock::time_point enqueued_at_;
  std::shared_ptr<const CinematicPixels> pending_frame_;
  CinematicStatistics statistics_;
  std::thread thread_;
};

namespace detail {
Scene cinematic_worker_scene(Scene scene);  // made cheaper to draw
}

}  // namespace kry::render
