// Renderer host: owns the window's renderer, and makes another one when it fails.
#pragma once

#include <SDL3/SDL.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/renderer/driver-walk.h"
#include "app/renderer/function-test.h"
#include "app/renderer/renderer-state.h"
#include "app/renderer/tier-ladder.h"
#include "app/renderer/tier-policy.h"
#include "platform/render-probe.h"

namespace zq::app {

// Faults that a check puts in place of real ones. All empty in ordinary runs.
struct RenderFaultHooks {
  std::function<bool(std::string_view driver)> refuse;
  u32 texture_limit = 0;
  FunctionTestFaults function_test;
};

// What the player wants of the graphics card.
struct TierRequest {
  std::optional<render_policy::HardwareAcceleration> option;  // of the command line
  bool force_capable = false;
  render_policy::HardwareAcceleration setting = render_policy::HardwareAcceleration::full;
};

// What each kind of layer is handed over as, so that the renderer needn't convert it again.
struct LayerFormats {
  SDL_PixelFormat opaque = SDL_PIXELFORMAT_XRGB8888;
  SDL_PixelFormat loading = SDL_PIXELFORMAT_XRGB8888;
  SDL_PixelFormat front_end = SDL_PIXELFORMAT_RGB24;

  bool operator==(const LayerFormats&) const = default;
};
namespace render_policy {
// `driver_named`: the environment chose the driver, and may have done so to get the plainest way.
LayerFormats layer_formats(bool software, bool rgb565_window, bool driver_named);
}  // namespace render_policy

struct RendererDeleter {
  void operator()(SDL_Renderer* renderer) const { SDL_DestroyRenderer(renderer); }
};

inline constexpr std::string_view device_lost_reason = "the graphics device was lost";

struct RendererHost {
  SDL_Window* window = nullptr;
  std::unique_ptr<SDL_Renderer, RendererDeleter> renderer;
  platform::render_probe::AdapterFacts facts;
  std::vector<CreationAttempt> attempts;  // of the walk that made the renderer
  RenderFaultHooks faults;
  LayerFormats formats;
  bool driver_named = false;  // by the environment, at the start
  render_policy::TierInputs tier_inputs;
  render_policy::StartInputs start_inputs;

  renderer_state::RendererState records;
  renderer_state::SentinelLife life;
  std::vector<std::string> framebuffer_drivers;  // that help the software renderer to show its pictures
  u32 stage_frames = 0;                          // presented since the stage or path began
  u64 stage_started_ms = 0;
  u8 paths_begun = 0;  // a bit for each
  bool function_test_ran = false;
  bool device_lost = false;  // told by an event

  // Before anything is made. Without a folder nothing is kept.
  void open_records(const std::filesystem::path& folder);
  void finish_records();  // at a clean end

  // Both throw std::runtime_error when no driver gives a renderer. All textures must be gone before a rebuild.
  void create(SDL_Window* game_window, RenderFaultHooks fault_hooks = {});
  void rebuild(std::string_view reason, const renderer_state::Strike& strike = {});
  void destroy();

  // For a movie that plays before the game: a lost device is remembered, and mended when the movie is over.
  bool take_event(const SDL_Event& event);  // true when it was about the renderer alone
  void service();

  // Tells who is going to draw, once, when the renderer is made.
  void decide_start_tier(const TierRequest& request);
  void take_setting(render_policy::HardwareAcceleration setting);
  render_policy::FunctionTestState test_function();
  render_policy::LadderState start_rung() const { return render_policy::start_rung(start_inputs); }

  // False when the card must not be used for that: a stop would leave no trace.
  bool begin_path(renderer_state::AcceleratedPath path);
  bool step_sentinel(renderer_state::LifeEvent event, renderer_state::AcceleratedPath path = {},
                     std::string_view creating = {});
  void note_presented_frame();
  bool start_stage_open() const;  // frames are still to prove that the renderer works
  void note_failure(const renderer_state::Strike& strike);
  // The player wants another try. What was held against the drivers can be put back.
  std::vector<renderer_state::DriverRecords> clear_records();
  void restore_records(std::vector<renderer_state::DriverRecords> drivers);

  u32 texture_limit() const;  // the longest side, 0 for any
  platform::render_probe::DeviceState device_state() const;

 private:
  void make_renderer(std::string_view failed_driver, bool rebuilding);
  void take_renderer();  // looks at the one that was made
  void leave_imitated_card();
  void begin_stage();
  void sync_record_facts();
};

}  // namespace zq::app
