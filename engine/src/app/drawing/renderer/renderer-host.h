// Renderer host: owns the window's renderer, and makes another one when it fails.
#pragma once

#include <SDL3/SDL.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/drawing/renderer/acceleration-facts.h"
#include "app/drawing/renderer/driver-walk.h"
#include "app/drawing/renderer/function-test.h"
#include "app/drawing/renderer/records/renderer-state.h"
#include "app/drawing/renderer/tiers/tier-ladder.h"
#include "app/drawing/renderer/tiers/tier-policy.h"
#include "platform/graphics/render-probe.h"

namespace zq::app {

// Faults that a check puts in place of real ones. All empty in ordinary runs.
struct RenderFaultHooks {
  std::function<bool(std::string_view driver)> refuse;
  std::function<platform::render_probe::DeviceState()> device_state;
  std::optional<bool> rgb565_window;
  u32 texture_limit = 0;
  FunctionTestFaults function_test;
  std::optional<u64> machine_memory;
  std::optional<bool> crash_evidence;
  std::string record_driver;  // that the records speak of, whichever one runs
  std::string adapter_name;
};

// What the player wants of the graphics card.
struct TierRequest {
  std::optional<render_policy::HardwareAcceleration> option;  // of the command line
  bool force_capable = false;
  bool records_on_disk = false;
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
  bool driver_named = false;         // by the environment, at the start
  bool adapter_read_forced = false;  // in spite of that
  render_policy::TierInputs tier_inputs;
  render_policy::StartInputs start_inputs;

  renderer_state::RendererState records;
  renderer_state::LeftoverOutcome leftovers;  // of the run before
  std::vector<std::string> records_log;
  std::vector<std::string> skipped_drivers;  // at the start, for what the records hold against them
  bool records_ignored = false;              // no other driver would start
  renderer_state::SentinelLife life;
  std::vector<std::string> framebuffer_drivers;  // that help the software renderer to show its pictures
  u32 stage_frames = 0;                          // presented since the stage or path began
  u64 stage_started_ns = 0;
  std::function<u64()> stage_clock;  // of a check
  u8 paths_begun = 0;                // a bit for each
  bool function_test_ran = false;
  bool device_lost = false;  // told by an event

  // Both throw std::runtime_error when no driver gives a renderer. All textures must be gone before either.
  // Without a place no records are kept; with an empty one they last for the run.
  void create(SDL_Window* game_window, RenderFaultHooks fault_hooks = {},
              const std::optional<std::filesystem::path>& records_place = {});
  void rebuild(std::string_view reason, const renderer_state::Strike& strike = {});
  void destroy();
  void finish_records();  // at a clean end

  // For a movie that plays before the game: a lost device is remembered, and mended when the movie is over.
  bool take_event(const SDL_Event& event);  // true when it was about the renderer alone
  void service();

  // Tells who is going to draw, once, when the renderer is made.
  void decide_start_tier(const TierRequest& request);
  void take_request(const TierRequest& request);
  render_policy::FunctionTestState test_function();
  render_policy::LadderState start_rung() const { return render_policy::start_rung(start_inputs); }

  // False when the card must not be used for that: a stop would leave no trace.
  bool begin_path(renderer_state::AcceleratedPath path);
  void end_path_stage();
  void note_first_accelerated_frame() { step_sentinel(renderer_state::LifeEvent::first_accelerated_frame); }
  void note_presented_frame(u8 paths_drawn = 0);
  bool start_stage_open() const;  // frames are still to prove that the renderer works
  void note_running_failure(const renderer_state::Strike& strike);
  std::string record_driver() const;
  RecordFacts record_facts() const;

  // The player wants another try. What was held against the drivers can be put back, until it is kept so.
  void clear_records();
  void keep_cleared_records() { records.confirm_clear(); }
  void restore_records();

  SDL_PixelFormat opaque_format() const;
  u64 machine_memory() const;
  u32 texture_limit() const;  // the longest side, 0 for any
  platform::render_probe::DeviceState device_state() const;

 private:
  void make_renderer(std::string_view failed_driver, bool rebuilding);
  void take_renderer();  // looks at the one that was made
  bool rgb565_window() const;

  void open_records(const std::filesystem::path& folder);
  bool step_sentinel(renderer_state::LifeEvent event, renderer_state::AcceleratedPath path = {},
                     std::string_view creating = {});
  renderer_state::Sentinel sentinel_of(renderer_state::SentinelStage stage, const std::string& driver) const;
  u64 stage_now_ns() const;
  void begin_stage();
  void sync_record_facts();
};

}  // namespace zq::app
