/*
 * Plays a headless skirmish up to a given tick on a clock it sets itself, and reduces the match
 * and its pictures to two digests. Each frame's time is worked out from its number, so the speed
 * of the machine does not decide which frame a tick falls in. The match is prepared and its units
 * chosen first, then the clock is started, and frames are drawn until the tick is reached. RunEnd
 * gives the clock and the camera back, even when a frame throws. The world digest leaves out view
 * and pace, so runs at different frame rates can be compared by it.
 */
#include "checks/between-ticks/frame-run.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <memory>
#include <span>
#include <stdexcept>

#include "app/controls/game-code-services.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/program/frame-duties.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/saves/save-match.h"
#include "base/measures.h"
#include "checks/headless/headless-match.h"
#include "platform/processes/job-pool.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;

constexpr i32 sweep_width = 192;  // map pixels

// One number for all the frames so far.
class FramesDigest {
 public:
  void add(const Surface& frame) {
    // The size goes in first, so a picture of 4 by 2 differs from one of 2 by 4 with the same
    // bytes.
    mix(u64{frame.width} << 32 | frame.height);
    for (std::span<const u8> bytes = frame.pixels; !bytes.empty();) {
      const std::size_t size = std::min(bytes.size(), sizeof(u64));
      // The last piece may be shorter than eight bytes; starting from 0 gives its missing bytes a
      // fixed value.
      u64 word = 0;
      std::memcpy(&word, bytes.data(), size);
      mix(word);
      bytes = bytes.subspan(size);
    }
  }
  u64 value() const { return value_; }

 private:
  // The old value enters each step, so the order of words and frames counts as well as their
  // content. The multiplication wraps, as unsigned arithmetic does.
  void mix(u64 word) { value_ = std::rotl((value_ ^ word) * 0x9e3779b97f4a7c15, 29); }

  u64 value_ = 0xcbf29ce484222325;
};

using LogFile = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

LogFile open_log(const std::filesystem::path& path) {
  // An empty path gives a null log, which draw takes as "write no rows". A unique_ptr does not
  // call its deleter on null.
  if (path.empty()) return {nullptr, std::fclose};
  LogFile log{std::fopen(path_to_utf8(path).c_str(), "w"), std::fclose};
  if (!log) throw std::runtime_error("cannot create the frame log " + path_to_utf8(path));
  std::fputs("frame,time_ms,tick,alpha,camera_x,camera_z,zoom,unit_x,unit_z,drawn_x,drawn_z\n", log.get());
  return log;
}

void log_place(std::FILE* log, const std::optional<FixedVec3>& place, const char* end) {
  if (place) {
    std::fprintf(log, "%.4f,%.4f%s", place->x / 65536.0, place->z / 65536.0, end);
  } else {
    // A missing place still writes the comma between its two fields, so the columns after it do
    // not shift.
    std::fprintf(log, ",%s", end);
  }
}

// The first of the local player's units that can move; with `march` all of them set off to the south.
u16 choose_units(Runtime& runtime, bool march) {
  sim::match_runtime::Match& match = *runtime.match;
  const i32 last_z = match.world.height_cells / 2 * tile_side - 64;
  u16 first = 0;
  for (u32 i = 1; i < match.world.unit_count; ++i) {
    const Unit& unit = match.world.units[i];
    const u16 number = static_cast<u16>(i);
    if (!unit.type_index || !lives(unit) || unit.player_id != match.world.local_player ||
        !takes_move_order(match, number)) {
      continue;
    }
    if (!first) first = number;
    // Without a march, the first unit found is all that is needed.
    if (!march) break;
    // The goal lies 400 map units further south, but at most at last_z, 64 short of the edge. On a
    // map 1280 high, a unit at 1000 is sent to 1216 and not to 1400. Fractions are dropped from
    // both coordinates.
    const i32 x = unit.x & ~0xFFFF, z = std::min((unit.z >> 16) + 400, last_z) * 65536;
    issue_ground_move(match, number, {x, match.sample_terrain_height(x, z) * 65536, z}, false);
  }
  return first;
}

// The view goes to and fro between two columns of the map.
struct Sweep {
  i32 left = 0, right = 0, direction = 0;

  // Begins where the camera stands, moved left if needed to leave room for the whole sweep. With
  // last at 500 and the camera at 400, left becomes 308 and right 500. On a map with less room
  // than that, the sweep is as wide as the map allows. A direction of 0 makes turn do nothing.
  Sweep(Runtime& runtime, bool on) : direction(on ? 1 : 0) {
    const i32 last = std::max(0, runtime.match->world.width_cells / 2 * tile_side - visible_map_size(runtime).width);
    left = std::max(0, std::min(last - sweep_width, match_camera(runtime).position.x));
    right = std::min(left + sweep_width, last);
  }
  void turn(i32 x) {
    if (direction > 0 && x >= right) {
      direction = -1;
    } else if (direction < 0 && x <= left) {
      direction = 1;
    }
  }
};

// Time goes on by itself again, whichever way the run ends.
struct RunEnd {
  Runtime& runtime;
  explicit RunEnd(Runtime& owner) : runtime(owner) {}
  RunEnd(const RunEnd&) = delete;
  RunEnd& operator=(const RunEnd&) = delete;
  ~RunEnd() {
    FrameClock& clock = frame_clock(runtime);
    clock.fixed_time.reset();
    clock.fixed_rate = 0;
    match_camera(runtime).scripted_scroll = 0;
    if (match_camera(runtime).tracking) stop_match_tracking(runtime);
  }
};

struct FrameRun {
  Runtime& runtime;
  u64 start_ns;
  u32 rate;
  // 0 when the player has no unit that can move: nothing is tracked then, and the unit's columns
  // in the log stay empty.
  u16 followed;
  LogFile log;
  FramesDigest digest{};
  Surface picture{};
  u64 frames = 0;
  std::size_t between_ticks = 0;

  u32 tick() const { return match_clock(runtime).timing.tick; }

  void start() {
    FrameClock& clock = frame_clock(runtime);
    clock.fixed_time = start_ns;
    clock.fixed_rate = rate;
    // What earlier frames left in the clock is cleared, and last_clock is set to the run's own
    // beginning. Otherwise the first frame would measure its time from a moment before the run.
    clock.presentation = {};
    clock.ease_anchor.reset();
    match_clock(runtime).timing.last_clock =
        base::game_loop::scaled_clock(static_cast<u32>(start_ns / ns_in_ms), match_clock_scale);
    match_camera(runtime).last_scroll = 0;
    match_models(runtime).presentation.watched = {followed, {}};
    if (runtime.options.follow && followed) begin_match_tracking(runtime, followed);
  }

  void draw(i32 scroll) {
    FrameClock& clock = frame_clock(runtime);
    // Each frame stands in the middle of its interval: at 60 a second, frame 0 comes 8.33 ms after
    // the start and frame 1 at 25 ms. Working from the frame's number keeps rounding errors from
    // adding up.
    clock.fixed_time = start_ns + (2 * frames + 1) * ns_in_second / (2 * u64{rate});
    take_frame_time(runtime);
    runtime.state.view_moved = false;
    present_unit_announcements(runtime);
    match_camera(runtime).scripted_scroll = scroll;
    move_match_camera(runtime);
    step_match_frame(runtime);
    require_match(runtime);
    // Emptied before drawing, so a frame that does not show the unit logs no place instead of the
    // last frame's.
    match_models(runtime).presentation.watched.drawn_at.reset();
    rebuild_surface(runtime);
    compose_match_frame(runtime, picture);
    digest.add(picture);
    // The row and the count below need this frame's tick_alpha, so both come before it is put back
    // to 1.
    if (log) write_row();
    between_ticks += runtime.state.tick_alpha < 1;
    runtime.state.tick_alpha = 1;
    ++frames;
  }

  void write_row() const {
    const MapPoint camera = match_camera(runtime).position;
    const f64 time = static_cast<f64>(*frame_clock(runtime).fixed_time) / ns_in_ms;
    std::fprintf(log.get(), "%llu,%.3f,%u,%.4f,%d,%d,%.4f,", static_cast<unsigned long long>(frames), time, tick(),
                 static_cast<f64>(runtime.state.tick_alpha), camera.x, camera.y,
                 static_cast<f64>(match_camera(runtime).zoom));
    std::optional<FixedVec3> place;
    const Unit& unit = runtime.match->world.units[followed];
    if (followed) place = FixedVec3{unit.x, unit.y, unit.z};
    log_place(log.get(), place, ",");
    log_place(log.get(), match_models(runtime).presentation.watched.drawn_at, "\n");
  }

  FrameRunSummary summary() const { return {frames, between_ticks, frame_run_digest(runtime), digest.value()}; }
};

void print(Runtime& runtime, u32 rate, const FrameRunSummary& run) {
  // The calling thread is counted beside the pool's own; without a pool it is the only one.
  const platform::job_pool::Pool* pool = draw_pool(runtime);
  std::printf(
      "frame run: %u frames a second, %llu frames, %u ticks, %zu frames between ticks, world digest %016llx, frames "
      "digest %016llx, drawing threads %u, drawing bands %d\n",
      rate, static_cast<unsigned long long>(run.frames), match_clock(runtime).timing.tick, run.frames_between_ticks,
      static_cast<unsigned long long>(run.world_digest), static_cast<unsigned long long>(run.frames_digest),
      pool ? pool->started() + 1 : 1, static_cast<i32>(match_models(runtime).bands.most_bands));
  std::fflush(stdout);
}

}  // namespace

// Blanks the camera's position and the pace counter while the digest is taken, then puts both
// back, so the run could go on undisturbed.
u64 frame_run_digest(Runtime& runtime) {
  MapPoint& camera = match_camera(runtime).position;
  i16& pace = match_clock(runtime).timing.pace_counter;
  const MapPoint kept_camera = std::exchange(camera, {});
  const i16 kept_pace = std::exchange(pace, i16{0});
  const u64 digest = match_world_digest(runtime);
  camera = kept_camera;
  pace = kept_pace;
  return digest;
}

FrameRunSummary run_headless_frames(Runtime& runtime, u64 ticks, u32 frames_a_second) {
  const Options& options = runtime.options;
  prepare_headless_match(runtime);
  const u16 followed = choose_units(runtime, options.march);
  // Made before the run, so the clock and camera are also released when the log cannot be opened.
  const RunEnd end{runtime};
  FrameRun run{runtime, options.frame_clock.value_or(0) * ns_in_ms, frames_a_second, followed,
               open_log(options.frame_log)};
  run.start();
  Sweep sweep{runtime, options.scroll_camera};
  // A bound against an endless loop: twice the frames that one tick more than asked would need,
  // plus one. If a second had 30 ticks, 300 ticks at 60 frames a second would give 2 * 602 + 1 =
  // 1205.
  const u64 last_frame = 2 * ((ticks + 1) * frames_a_second / ticks_a_second) + 1;
  while (run.tick() < ticks) {
    if (run.frames > last_frame) throw std::runtime_error("the frame run's match clock stopped stepping");
    run.draw(sweep.direction);
    // Looks at where the camera really came to rest after the frame, not at where the scroll meant
    // to take it.
    sweep.turn(match_camera(runtime).position.x);
  }
  const FrameRunSummary summary = run.summary();
  print(runtime, frames_a_second, summary);
  write_match_snapshot(runtime);
  print_memory_status();
  return summary;
}

}  // namespace zq::app
