/*
 * Times a skirmish and then a campaign mission, each first with a still view and then with one
 * that sweeps sideways. For each frame the scene drops waiting input, moves the view if asked,
 * steps the simulation and draws. The time spent gathers in the frame clock's profile, which is
 * cleared when a scene begins and printed as means per frame when it ends. The skirmish must be
 * left before the mission starts, because both use the runtime's one match.
 */
#include "checks/benchmark/benchmark-scenes.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <string>

#include "app/controls/game-code-services.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/panel-control.h"
#include "app/drawing/metal/statistics.h"
#include "app/drawing/output/render.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-entry.h"
#include "checks/campaign/headless-campaign.h"
#include "checks/headless/headless-match.h"
#include "platform/forms/loop.h"

namespace zq::app {
namespace {

using frame_pacing::steady_now_ns;

constexpr i32 sweep_step = 6;  // map units a frame

// The step is reversed before it is taken, so the view turns at the edge instead of sticking
// there. With right at 100 and x at 98, a step of 6 would reach 104, so it becomes -6 and x goes
// to 92. On a map no wider than the view, right is 0 and the clamp holds x at 0.
void sweep(Runtime& runtime, i32& step) {
  MatchCamera& camera = match_camera(runtime);
  const i32 right = std::max(0, shown_map_size(runtime).width - visible_map_size(runtime).width);
  const i64 next = i64{camera.position.x} + step;
  if (next < 0 || next > right) step = -step;
  camera.position.x = std::clamp(camera.position.x + step, 0, right);
}

// After a fault the match stands still, and the scene goes on drawing it.
void step(Runtime& runtime) {
  MatchClock& clock = match_clock(runtime);
  if (clock.held || clock.paused) return;
  const u64 began = steady_now_ns();
  try {
    step_match_simulation(runtime);
  } catch (const std::exception& error) {
    clock.held = true;
    std::fprintf(stderr, "benchmark tick stopped: %s\n", error.what());
  }
  // A tick that threw is timed as well, since the catch falls through to here.
  frame_clock(runtime).profile.simulation += steady_now_ns() - began;
}

// A player's hand must not disturb the measurement. The window of the combat cameras lives on.
void drop_events(Runtime& runtime) {
  for (SDL_Event event; SDL_PollEvent(&event);) {
  }
  platform::forms::pump();
  poll_cinematic_panel(runtime);
}

void print(const Runtime& runtime, const FrameProfile& profile, const std::string& scene, u64 frames, u64 total_ns) {
  // Turns a sum of nanoseconds into milliseconds a frame: 500,000,000 ns over 100 frames are 5.00
  // ms. Zero frames give 0 instead of a division by zero.
  const auto mean = [frames](u64 ns) { return frames ? static_cast<f64>(ns) / 1e6 / static_cast<f64>(frames) : 0.0; };
  const f64 frame = mean(total_ns);
  std::printf(
      "benchmark %-18.*s %zu frames @ %dx%d: %.2f ms/frame (%.1f fps) | sim %.2f | world %.2f (fog %.2f) | hud %.2f | "
      "upload %.2f | present %.2f\n",
      static_cast<int>(scene.size()), scene.data(), static_cast<std::size_t>(frames), runtime.layout.canvas_width,
      runtime.layout.canvas_height, frame, frame > 0 ? 1000 / frame : 0, mean(profile.simulation),
      mean(profile.render) - mean(profile.hud), mean(profile.fog), mean(profile.hud), mean(profile.upload),
      mean(profile.present));
  std::fflush(stdout);
}

// The scene's name goes between the stem and the extension: a snapshot of out/a.ppm and "campaign
// static" give out/a-campaign-static.ppm.
void write_picture(Runtime& runtime, std::string scene) {
  std::filesystem::path path = runtime.options.snapshot;
  if (path.empty()) return;
  std::ranges::replace(scene, ' ', '-');
  path.replace_extension();
  path += "-" + scene + ".ppm";
  write_shown_match(runtime, path);
}

void benchmark_scene(Runtime& runtime, const std::string& name, u64 frames, bool scrolling) {
  if (runtime.state.screen != Screen::match || !runtime.match || shown_map_size(runtime).width <= 0)
    throw std::runtime_error("benchmark scene requires an active match");
  // The reference is to the frame clock's own profile, not to a copy, so print sees what the loop
  // below adds.
  FrameProfile& profile = frame_clock(runtime).profile = {};
  u64 total = 0;
  i32 direction = sweep_step;
  for (u64 frame = 0; frame < frames; ++frame) {
    const u64 began = steady_now_ns();
    drop_events(runtime);
    if (scrolling) sweep(runtime, direction);
    step(runtime);
    render(runtime);
    total += steady_now_ns() - began;
  }
  print(runtime, profile, name, frames, total);
  report_metal_statistics(runtime);
  write_picture(runtime, name);
}

}  // namespace

void run_benchmark(Runtime& runtime, u64 frames) {
  prepare_headless_match(runtime);
  benchmark_scene(runtime, "skirmish static", frames, false);
  benchmark_scene(runtime, "skirmish scrolling", frames, true);
  leave_match(runtime);
  start_first_campaign_mission(runtime);
  benchmark_scene(runtime, "campaign static", frames, false);
  benchmark_scene(runtime, "campaign scrolling", frames, true);
  print_memory_status();
}

}  // namespace zq::app
