// `--check-director-view`: the director's frames and sounds, and that filming leaves the match as it is.
#include <algorithm>
#include <bit>
#include <cinttypes>
#include <cmath>
#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/radar.h"
#include "app/outside/director/mode.h"
#include "app/outside/director/replays.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/sound/sounds.h"
#include "base/sha256.h"
#include "checks/director/director-checks.h"
#include "checks/reports.h"
#include "checks/skirmish-view.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/sight/visibility-state.h"

namespace zq::app {
namespace {

using media::director::EngineView;
using present::world_renderer::Surface;

// One tick is stepped for each frame here, so the 120 frames are also 120 ticks.
constexpr u32 width = 320, height = 180, frames = 120;
constexpr i32 view_width = 160, view_height = 90;  // at a scale of 2

// A sound as the hook received it, with its resource name copied into a string of its own.
struct HeardSound {
  std::string name;
  DirectorSound sound;
};

// The untyped pointer is the vector given to enter_director_mode, which has to live as long as the
// hook can be called.
void record_heard_sound(void* heard, const DirectorSound& sound) {
  static_cast<std::vector<HeardSound>*>(heard)->push_back({sound.resource, sound});
}

constexpr Requirement expect{"director view check: "};

// The camera pans by a quarter of a map pixel to the right in each frame, and half as fast down.
EngineView pan_view(MapPoint centre, u32 frame) {
  // Counted in quarters of a map pixel and kept from going below zero. At frame 0 the fight's
  // centre lies at the view's right edge and halfway down; by frame 120 the view has moved 30 map
  // pixels right and 15 down.
  const u32 x = static_cast<u32>(std::max(0, 4 * (centre.x - view_width))) + frame;
  const u32 y = static_cast<u32>(std::max(0, 4 * centre.y - 2 * view_height)) + frame / 2;
  // The quarters split into a whole map pixel and a phase in halves: x = 1363 gives left 340,
  // remainder 3 and phase 1. At a scale of 2 a phase step is one pixel of the frame.
  return {static_cast<i32>(x / 4), static_cast<i32>(y / 4), view_width, view_height, 2, x % 4 / 2, y % 4 / 2, 2};
}

// Plays one tick with the frame's view already set and bound, so that what the tick reports meets
// this camera and not the last one.
void step_with_view(Runtime& runtime, const EngineView& view) {
  set_director_view(runtime, view);
  bind_director_view(runtime);
  MatchReplay replay{runtime};
  match_replay_hooks(replay).step(&replay);
}

// Draws the world as it stands, without a step, so the same moment can be drawn from several
// views. It needs director mode, whose presentation gives the size; a pixel takes 3 bytes.
Surface frame_of(Runtime& runtime, const EngineView& view) {
  const DirectorPresentation& size = runtime.director.get()->presentation;
  Surface frame;
  frame.width = size.width;
  frame.height = size.height;
  frame.pixels.resize(std::size_t{size.width} * size.height * 3);
  set_director_view(runtime, view);
  draw_director_frame(runtime, frame.pixels);
  return frame;
}

// Tells whether the frame is the part of the layer that starts inset pixels from its left and top.
// The layer is wider and has its own row length: with a width of 322 and inset 1, the first row
// starts at byte (322 + 1) * 3 = 969. The layer has to be larger than the frame by at least the
// inset.
bool cut_from(const Surface& frame, const Surface& layer, std::size_t inset) {
  for (std::size_t row = 0; row < height; ++row) {
    const u8* line = &frame.pixels[row * width * 3];
    if (!std::equal(line, line + width * 3, &layer.pixels[((row + inset) * layer.width + inset) * 3])) return false;
  }
  return true;
}

Surface check_frames(Runtime& runtime, const EngineView& view) {
  const MatchPictures& pictures = match_pictures(runtime);
  // The layer is a copy, taken after the frame is drawn, while pictures stays a reference. Later
  // draws change the one and not the other, which makes the comparisons below possible.
  const Surface whole = frame_of(runtime, view), layer = pictures.battlefield;
  expect(layer.width == width + 2 && layer.height == height + 2, "the world layer is not the frame and its margin");
  expect(pictures.hud.pixels.empty(), "the interface was drawn");
  expect(cut_from(whole, layer, 0), "the frame is not the corner of the world layer");
  // Looks for two neighbouring bytes that differ.
  expect(std::ranges::adjacent_find(whole.pixels, std::not_equal_to{}) != whole.pixels.end(),
         "the frame is one colour");

  EngineView between = view;
  // Half a map pixel at a scale of 2 is one frame pixel, hence the inset of 1 below.
  between.phase_x = between.phase_y = 1;
  const Surface shifted = frame_of(runtime, between);
  expect(pictures.battlefield.width == layer.width && pictures.battlefield.pixels == layer.pixels,
         "the same corner drew another world layer");
  expect(cut_from(shifted, layer, 1) && shifted.pixels != whole.pixels, "half a map pixel did not shift the frame");

  // At a scale of 6 the view is 53 by 30 map pixels, and the margin grows with the scale, from 2
  // pixels to 6.
  constexpr u32 close = 6;
  frame_of(runtime, {view.left, view.top, width / close, height / close, close, 0, 0, close});
  expect(pictures.battlefield.width == width + close, "a zoom past the player's range did not draw its margin");
  return whole;
}

// Goes through the sounds of the filmed ticks first, then sends one more through the scenario
// hook.
void check_sounds(Runtime& runtime, const DirectorSoundCounts& counts, const std::vector<HeardSound>& heard) {
  expect(counts.point_sounds > 0, "no point sound reached the hooks");
  for (const auto& [name, sound] : heard) {
    expect((sound.placed || sound.unit) && sound.volume == DirectorSound::usual_volume && name.starts_with("sounds/") &&
               sound.tick <= frames,
           "a point sound was not placed: " + name);
  }
  const auto& registry = sounds(runtime).registry;
  // Finds the first entry with a name. The search also ends where the table does, and the test
  // below catches that.
  u16 number = 0;
  while (registry.get(number) && registry.get(number)->name.empty()) ++number;
  const auto* named = registry.get(number);
  expect(named, "the sound table has no named sound");
  // The hook adds to this same vector, so the size has to be noted before the call.
  const std::size_t before = heard.size();
  const auto& hooks = runtime.match->listeners->scenario_hooks;
  hooks.condition_met(hooks.user, named->name.c_str());
  expect(heard.size() == before + 1 && !heard.back().sound.placed && heard.back().name == named->resource,
         "a sound-table sound did not reach the hooks unplaced");
}

// For a snapshot shot.png and the name director-wide this writes shot-director-wide.ppm.
void write_evidence(const Runtime& runtime, const std::string& name, const Surface& picture) {
  write_ppm(std::filesystem::path{runtime.options.snapshot}.replace_extension() += "-" + name + ".ppm", picture);
}

void capture_view_evidence(Runtime& runtime, MapPoint centre) {
  constexpr u32 wide = 1280, high = 720;
  // This changes the match's own sight rules, so it may only run once the filmed world's digest
  // has been taken.
  runtime.match->world.sight_rules &= static_cast<u8>(~sight_flag::hides_ground);
  reset_sight_presentation(runtime, false);
  enter_director_mode(runtime, {wide, high});
  const auto map = match_bounds(runtime);
  // Keeps the view inside the map: a middle of 100 and an extent of 640 would start at -220 and
  // starts at 0. A view larger than the map starts at 0 too.
  const auto edge = [](f64 middle, f64 extent, f64 size) {
    return static_cast<i32>(std::clamp(middle - extent / 2, 0.0, std::max(0.0, size - extent)));
  };
  // The larger ratio keeps the view within the map both ways. A map of 2560 by 2560 gives 0.5 and
  // 0.28, so 0.5 is taken and the view is 2560 by 1440.
  const f64 widest = std::max(f64{wide} / map.width, f64{high} / map.height);
  for (const auto& [name, scale] :
       {std::pair{"director-close", 2.0}, {"director-wide", widest}, {"director-extended", 6.0}}) {
    const f64 across = wide / scale, down = high / scale;
    const EngineView view{edge(centre.x, across, map.width),
                          edge(centre.y, down, map.height),
                          static_cast<i32>(std::lround(across)),
                          static_cast<i32>(std::lround(down)),
                          scale,
                          0,
                          0,
                          static_cast<u32>(std::ceil(scale))};
    write_evidence(runtime, name, frame_of(runtime, view));
  }
  leave_director_mode(runtime);
}

// Repeats the filmed pass from a new skirmish with the same views and number of steps, but draws
// nothing and presents no announcements.
u64 undrawn_world(Runtime& runtime, MapPoint centre) {
  start_director_skirmish(runtime);
  enter_director_mode(runtime, {width, height});
  for (u32 frame = 1; frame <= frames; ++frame) step_with_view(runtime, pan_view(centre, frame));
  const u64 digest = director_world_digest(runtime);
  leave_director_mode(runtime);
  return digest;
}

}  // namespace

void check_director_view(Runtime& runtime) {
  const bool evidence = !runtime.options.snapshot.empty();
  std::vector<HeardSound> heard;
  base::sha256::Hasher pictures;
  const MapPoint centre = start_director_skirmish(runtime);
  enter_director_mode(runtime, {width, height}, {&heard, record_heard_sound});
  for (u32 frame = 1; frame <= frames; ++frame) {
    step_with_view(runtime, pan_view(centre, frame));
    present_director_announcements(runtime);
    update(pictures, frame_of(runtime, pan_view(centre, frame)).pixels);
  }
  // Digest and counts are taken before the checks below, which send a sound of their own and may
  // change the sight rules.
  const u64 world = director_world_digest(runtime);
  const DirectorSoundCounts counts = runtime.director.get()->sounds.counts;

  // Frame 0 has no phase either way, which the first comparison in check_frames relies on.
  const Surface bare = check_frames(runtime, pan_view(centre, 0));
  check_sounds(runtime, counts, heard);
  leave_director_mode(runtime);
  // The same view of the same unstepped world, now with the interface, so a difference comes from
  // the presentation.
  enter_director_mode(runtime, {width, height, true});
  expect(frame_of(runtime, pan_view(centre, 0)).pixels != bare.pixels, "the interface did not show");
  leave_director_mode(runtime);
  if (evidence) {
    capture_view_evidence(runtime, centre);
    write_evidence(runtime, "director-check", bare);
  }
  leave_for_main_menu(runtime);

  const u64 undrawn = undrawn_world(runtime, centre);
  if (evidence) {
    rebuild_surface(runtime);
    write_evidence(runtime, "headless", frontend_view(runtime).frame);
  }
  // The digests agree only if drawing, sounds and announcements left no trace in the simulation.
  expect(world == undrawn, "the director's drawn pass reached another world than its undrawn one");
  std::printf("director view: %016" PRIx64 " %s\n", world, base::sha256::digest_text(finish(pictures)).c_str());
  std::printf("director view: %" PRIu64 " point sounds; %" PRIu64
              " unit announcements asked for by %d players, %" PRIu64 " queued, %" PRIu64 " played\n",
              counts.point_sounds, counts.announcements_asked, std::popcount(counts.players),
              counts.announcements_queued, counts.announcements_played);
  std::fflush(stdout);
}

}  // namespace zq::app
