// The last stage of the interpolation check: how evenly a runner and the ground move from frame to frame.
//
// The runner's place is found without knowing how units are drawn: it is drawn once selected and once not, and its
// box is where the two pictures differ.
#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/motion/unit-poses.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "base/measures.h"
#include "checks/between-ticks/interpolation-check.h"
#include "checks/headless/headless-match.h"
#include "checks/match-units.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::app::interpolation_check {
namespace {

using present::world_renderer::Surface;

constexpr i32 border = 64;
// One series is 4 * 30 = 120 frames: 120 places on the path and 119 steps between them.
constexpr u32 frames_a_tick = 4, series_ticks = 30;

constexpr i32 whole(i32 fixed) { return fixed >> 16; }

// The sides are inclusive. It starts inside out, so that the first pixel sets all four sides and a
// box that met no pixel still has right < left.
struct Box {
  i32 left = INT_MAX, top = INT_MAX, right = INT_MIN, bottom = INT_MIN;
  bool operator==(const Box&) const = default;
  bool empty() const { return right < left; }
  f64 centre() const { return (left + right) * 0.5; }
};

struct Series {
  std::vector<i32> runner_steps, runner_off_path, ground_steps, ground_off_path;  // pixels
};

struct Runner {
  Runtime& runtime;
  u16 number = 0;
  MapPoint still_camera;

  Unit& unit() const { return runtime.match->world.units[number]; }
  FixedVec3 place() const { return {unit().x, unit().y, unit().z}; }
};

// Draws with the runner selected or not, whatever it is.
void draw_selected(const Runner& runner, f32 alpha, bool selected) {
  // The flags belong to the simulated unit, so they are put back after the drawing. Otherwise the
  // changed selection would stay in the world for the ticks that follow.
  const u32 flags = runner.unit().state_flags;
  runner.unit().state_flags = selected ? flags | unit_state::selected : flags & ~static_cast<u32>(unit_state::selected);
  draw(runner.runtime, alpha);
  runner.unit().state_flags = flags;
}

Box measure(const Runner& runner, f32 alpha) {
  // This refers to the surface that is drawn on again below, so the first picture has to be copied
  // before the second drawing replaces it.
  const Surface& picture = match_pictures(runner.runtime).battlefield;
  draw_selected(runner, alpha, true);
  const std::vector<u8> selected = picture.pixels;
  draw_selected(runner, alpha, false);
  Box box;
  // A width of 0 would be a divisor below, and pictures of two sizes cannot be compared byte by
  // byte. Both give an empty box.
  if (!picture.width || selected.size() != picture.pixels.size()) return box;
  for (std::size_t pixel = 0; pixel < selected.size() / 3; ++pixel) {
    if (std::equal(&selected[pixel * 3], &selected[pixel * 3] + 3, &picture.pixels[pixel * 3])) continue;
    const i32 x = static_cast<i32>(pixel % picture.width), y = static_cast<i32>(pixel / picture.width);
    box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
  }
  return box;
}

// A fast unit beside the commander, or the commander where the game has none.
Runner send_runner(Runtime& runtime) {
  const World& world = runtime.match->world;
  const i32 last_x = world.width_cells / 2 * tile_side - border, last_z = world.height_cells / 2 * tile_side - border;
  const auto units = player_units(world, world.players[world.local_player]);
  const auto commander = std::ranges::find_if(units, [](const Unit& unit) { return unit.type_index != 0; });
  if (commander == units.end()) fail("found no local commander");
  const i32 x = std::max(std::min(whole(commander->x) - 260, last_x), border),
            z = std::min(whole(commander->z) + 170, last_z);
  const u16 made = add_runner(runtime, on_ground(*runtime.match, x, z));
  Runner runner{runtime, made ? made : commander->index, {}};
  // The goal keeps the runner's z, so the run goes along x, the axis on which the series measure
  // their steps.
  const i32 goal = std::max(std::min(whole(runner.unit().x) + 600, last_x), border);
  issue_ground_move(*runtime.match, runner.number, on_ground(*runtime.match, goal, whole(runner.unit().z)), false);
  return runner;
}

// Steps the match until one tick moves the unit at least 2 whole pixels in x and leaves its
// heading alone. From x 100 to 102 is enough; from 100 to 101, or with a turn, it waits on, for
// 150 ticks at most.
void await_straight_line(const Runner& runner) {
  constexpr u32 patience = 150;
  for (u32 tick = 0; tick < patience; ++tick) {
    const u16 heading = runner.unit().heading;
    const i32 x = whole(runner.unit().x);
    step_match_or_report(runner.runtime);
    if (std::abs(whole(runner.unit().x) - x) >= 2 && runner.unit().heading == heading) return;
  }
  fail("the runner did not set off in a straight line");
}

void check_half_tick(const Runner& runner) {
  constexpr i32 tolerance = 4;  // quarters of a pixel
  // This has to be measured before the step: it is the place from which the next tick's frames
  // must set out.
  const Box before = measure(runner, 1);
  if (before.empty()) fail("the runner's selection box was not drawn");
  step_match_or_report(runner.runtime);
  const Box none = measure(runner, 0), half = measure(runner, 0.5f), all = measure(runner, 1);
  if (none != before) fail("the runner at none of a tick is not where the tick before drew it");
  if (all == before) fail("the runner did not move in the tick");
  // Four times the distance between the half-way centre and the mean of the end centres, which
  // keeps it a whole number. With 100..120 before, 110..130 after and 105..125 between it is 460 -
  // 220 - 240 = 0; with 106..126 between it is 4, which still passes.
  const i32 across = 2 * (half.left + half.right) - (before.left + before.right) - (all.left + all.right);
  const i32 down = 2 * (half.top + half.bottom) - (before.top + before.bottom) - (all.top + all.bottom);
  if (std::abs(across) > tolerance || std::abs(down) > tolerance)
    fail("the runner at half a tick is not half way between its places");
  std::printf(
      "interpolation: runner %u at 0, 1/2 and 1 of a tick: box centres x %.1f %.1f %.1f (the tick before %.1f)\n",
      runner.number, none.centre(), half.centre(), all.centre(), before.centre());
}

// By how many pixels the ground went to the left since the picture before.
i32 ground_shift(const Surface& now, const std::vector<u8>& before) {
  // Tries the offsets up to 8 pixels each way and keeps the one with the least difference in
  // colour, so a longer shift cannot be found. As edge is larger than reach, the shifted reads
  // stay inside the picture.
  constexpr i32 reach = 8, edge = 24, every = 4;
  const i32 width = static_cast<i32>(now.width), height = static_cast<i32>(now.height);
  const auto offset = [width](i32 x, i32 y) {
    return static_cast<std::size_t>(y) * static_cast<std::size_t>(width) * 3 + static_cast<std::size_t>(x) * 3;
  };
  u64 least = UINT64_MAX;
  i32 best = 0;
  for (i32 dy = -reach; dy <= reach; ++dy) {
    for (i32 dx = -reach; dx <= reach; ++dx) {
      u64 difference = 0;
      for (i32 y = edge; y < height - edge; y += every)
        for (i32 x = edge; x < width - edge; x += every)
          for (std::size_t c = 0; c < 3; ++c)
            difference += static_cast<u64>(std::abs(before[offset(x, y) + c] - now.pixels[offset(x - dx, y - dy) + c]));
      if (difference >= least) continue;
      least = difference;
      // What was at x before is now at x - dx, so a positive dx means left. The vertical shift is
      // searched too but not returned.
      best = dx;
    }
  }
  return best;
}

// Runs the match on and measures each frame twice: the runner from the still camera, then the
// ground under the tracking one. A recorder serves for one series, since record() moves the result
// out, and the runner it refers to must outlive it.
class SeriesRecorder {
 public:
  SeriesRecorder(const Runner& runner, bool between, const char* name)
      : runner_(runner), between_(between), evidence_(runner.runtime, name) {}

  Series record() {
    for (u32 tick = 0; tick < series_ticks; ++tick) {
      const FixedVec3 before = runner_.place();
      step_match_or_report(runner_.runtime);
      const FixedVec3 after = runner_.place();
      for (u32 k = 1; k <= frames_a_tick; ++k) {
        // With between_ the frames show 1/4, 1/2, 3/4 and 1 of the tick, without it four times the
        // whole tick. The even place advances in quarters either way, so both series are held
        // against the same path.
        const f32 alpha = between_ ? static_cast<f32>(k) / frames_a_tick : 1;
        const FixedVec3 even = blend_point(before, after, k * (whole_tick / frames_a_tick));
        measure_runner(alpha, even);
        measure_ground(alpha, even, k == 1 ? &before : nullptr);
      }
    }
    rest();
    return std::move(series_);
  }

 private:
  void rest() {
    stop_match_tracking(runner_.runtime);
    set_camera(runner_.runtime, runner_.still_camera);
  }

  void measure_runner(f32 alpha, const FixedVec3& even) {
    Runtime& runtime = runner_.runtime;
    rest();
    const Box box = measure(runner_, alpha);
    if (box.empty()) fail("the runner left the still camera's view");
    const i32 centre = (box.left + box.right) / 2;
    const i32 path = project_match_point(live_viewport(runtime, runner_.still_camera), even).x;
    // The box centre need not lie on the projected place, so the first frame's distance becomes
    // the baseline. Centre 210 on path 205 makes it 5; then centre 212 on path 208 is 212 - 208 -
    // 5 = -1 off. The empty list marks the first frame, so the push must follow both tests.
    if (series_.runner_off_path.empty()) baseline_ = centre - path;
    if (!series_.runner_off_path.empty()) series_.runner_steps.push_back(centre - last_centre_);
    series_.runner_off_path.push_back(centre - path - baseline_);
    last_centre_ = centre;
  }

  void measure_ground(f32 alpha, const FixedVec3& even, const FixedVec3* tick_began) {
    Runtime& runtime = runner_.runtime;
    begin_match_tracking(runtime, runner_.number);
    if (tick_began) center_camera_on(runtime, {tick_began->x, 0, tick_began->z});
    runtime.state.tick_alpha = alpha;
    place_tracking_camera(runtime);
    draw_selected(runner_, alpha, true);
    const MatchPictures& pictures = match_pictures(runtime);
    if (MapPoint{pictures.terrain.x, pictures.terrain.y} != view_camera(runtime))
      fail("a frame tracking the runner was drawn from another camera than the pointer's");
    if (!kept_.empty()) {
      const i32 shift = ground_shift(pictures.battlefield, kept_);
      series_.ground_steps.push_back(shift);
      // The ground should go left by as much as the runner goes right. If the even x goes from 300
      // to 302 and the ground shifts by 3, it is 3 + 300 - 302 = 1 off.
      series_.ground_off_path.push_back(shift + last_even_ - whole(even.x));
    }
    last_even_ = whole(even.x);
    kept_ = pictures.battlefield.pixels;
    evidence_.keep();
  }

  const Runner& runner_;
  bool between_;
  Evidence evidence_;
  Series series_;
  std::vector<u8> kept_;
  i32 baseline_ = 0, last_centre_ = 0, last_even_ = 0;
};

void print(const char* title, const std::vector<i32>& values) {
  i32 least = values.empty() ? 0 : INT_MAX, most = 0;
  std::string list;
  for (const i32 value : values) {
    least = std::min(least, std::abs(value));
    most = std::max(most, std::abs(value));
    list += (list.empty() ? "" : " ") + std::to_string(value);
  }
  std::printf("interpolation: %s: %u frames, %u still, %d to %d pixels: %s\n", title, static_cast<u32>(values.size()),
              static_cast<u32>(std::ranges::count(values, 0)), least, most, list.c_str());
}

// Two pixels either way pass and three do not. The values come from places rounded to whole
// pixels, so a small difference is no unevenness.
bool even(const std::vector<i32>& off_path) {
  return std::ranges::all_of(off_path, [](i32 pixels) { return std::abs(pixels) < 3; });
}

}  // namespace

void check_runner(Runtime& runtime) {
  Runner runner = send_runner(runtime);
  await_straight_line(runner);
  center_camera_on_unit(runtime, runner.number);
  runner.still_camera = match_camera(runtime).position;
  check_half_tick(runner);
  // The whole ticks are recorded first and the other series follows in the same run. With the
  // half-tick check the runner has to keep running for 1 + 30 + 30 = 61 ticks.
  const Series whole_ticks = SeriesRecorder{runner, false, "whole-ticks"}.record(),
               between_ticks = SeriesRecorder{runner, true, "between-ticks"}.record();

  const struct {
    const char* title;
    std::vector<i32> Series::*values;
  } lists[] = {{"runner's steps", &Series::runner_steps},
               {"runner off the even path", &Series::runner_off_path},
               {"ground's steps under the tracking camera", &Series::ground_steps},
               {"ground off the even path", &Series::ground_off_path}};
  for (const auto& list : lists) {
    print((std::string{list.title} + ", whole ticks").c_str(), whole_ticks.*list.values);
    print((std::string{list.title} + ", between ticks").c_str(), between_ticks.*list.values);
  }
  // The figures are out before anything is judged, so they can be read when fail() throws.
  std::fflush(stdout);

  // Tests the measuring itself: on whole ticks three frames in four repeat the one before, about
  // 90 of the 119 steps. With fewer than 59 still steps the series would not show the difference
  // that the next two tests rely on.
  const auto still = static_cast<std::size_t>(std::ranges::count(whole_ticks.runner_steps, 0));
  if (still < whole_ticks.runner_steps.size() / 2) fail("whole ticks alone moved the runner on most frames");
  if (!even(between_ticks.runner_off_path)) fail("frames between ticks did not move the runner along the even path");
  if (!even(between_ticks.ground_off_path))
    fail("frames between ticks did not move the ground under the tracking camera evenly");
}

}  // namespace zq::app::interpolation_check
