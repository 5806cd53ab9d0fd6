// Frame target: the texture that the scene is rendered into, and the way of its picture into the game's window.
#pragma once

#include <chrono>
#include <memory>

#include "app/drawing/accelerated/overlay-layer.h"

namespace kry::render {
class Renderer;
}

namespace zq::app {

// A picture that is read back shows one frame late: the device is never waited for unless that is asked.
struct FrameTarget {
  SDL_Renderer* compositor = nullptr;
  bool compositor_is_d3d11 = false;  // the scene is rendered straight into its texture
  bool nearest_upscale = false;
  i32 frame_width = 0, frame_height = 0;  // in the window
  i32 scene_width = 0, scene_height = 0;  // as rendered

  struct OnDevice;
  std::shared_ptr<OnDevice> on_device;
  void* render_target = nullptr;  // the ID3D11Texture2D of it that the renderer is given
  SDL_Texture* scene_texture = nullptr;
  ScaledWorldCounts overlay_counts;
  OverlayLayer overlay;  // what the processor paints over the scene

  bool transfer_pending = false, frame_uploaded = false, presented = false;
  u64 completed_frames = 0, busy_presents = 0;
  std::chrono::steady_clock::time_point queued_at;
  f64 transfer_ms = 0;
};

// All but `release_target` throw std::runtime_error.
void prepare_target(FrameTarget& target, kry::render::Renderer& renderer, i32 width, i32 height);
void queue_native_frame(FrameTarget& target);
bool upload_native_frame(FrameTarget& target, bool wait);  // false: the device is still drawing
void release_target(FrameTarget& target, kry::render::Renderer* renderer);

}  // namespace zq::app
