/*
 * Fights the same small battle several times to show that frames drawn between ticks neither
 * change the match nor spoil the frames of whole ticks. The reference run keeps a digest of the
 * picture and a hash of the world for each tick. Later runs start the battle afresh, draw extra
 * frames and compare with it, which works only if the fight unfolds alike each time. A further
 * pass checks that units and their pieces are drawn exactly half way between two ticks. The first
 * mismatch throws through fail and ends the check.
 */
#include "checks/between-ticks/interpolation-check.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <vector>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/render.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/frontend/screen-loading.h"
#include "base/sha256.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/headless/headless-match.h"
#include "checks/skirmish-view.h"
#include "saves/saved-state-hash.h"
#include "sim/match-runtime/digests/trace.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/unit-instance.h"

namespace zq::app {
namespace interpolation_check {
namespace {

// half_a_tick has to be the same share of a tick as the 0.5 that check_half_ticks draws with,
// since places and angles are compared for equality.
constexpr u32 fight_ticks = 150, frames_between = 3, half_a_tick = whole_tick / 2;
constexpr f32 quarters[frames_between] = {0.25f, 0.5f, 0.75f};
constexpr u64 army = 10;

// Digests whatever was drawn last, so it belongs directly after the draw that it is to judge.
base::sha256::Digest frame_digest(Runtime& runtime) {
  return base::sha256::digest_of(match_pictures(runtime).battlefield.pixels);
}

// The camera and the clock's timing are part of the hash, so a frame that moved the view or
// disturbed the clock is found out too.
u64 world_digest(Runtime& runtime) {
  const MapPoint camera = match_camera(runtime).position;
  return sim::trace::match_state_hash(*runtime.match, match_clock(runtime).timing, camera.x, camera.y, nullptr);
}

void timed_draw(Runtime& runtime, f32 alpha, u64& sum) {
  const ProfileSpan span{sum};
  draw(runtime, alpha);
}

// The fight as it goes and looks when nobody draws between its ticks.
struct Reference {
  // Entry 0 of both lists belongs to the state after the fight's first tick.
  std::vector<base::sha256::Digest> frames;
  std::vector<u64> worlds;
};

Reference play_reference(Runtime& runtime) {
  Reference reference;
  // Nothing has to be left here, unlike in reset_fight: this is the first fight of the check.
  prepare_fight(runtime);
  for (u32 tick = 0; tick < fight_ticks; ++tick) {
    step_match_or_report(runtime);
    draw(runtime, 1);
    reference.frames.push_back(frame_digest(runtime));
    reference.worlds.push_back(world_digest(runtime));
  }
  return reference;
}

struct Times {
  u64 between = 0, whole = 0;  // nanoseconds
  std::size_t moving_units = 0;
};

Times check_mixed_frames(Runtime& runtime, const Reference& reference) {
  Times times;
  reset_fight(runtime);
  for (u32 tick = 0; tick < fight_ticks; ++tick) {
    const std::string number = std::to_string(tick + 1);
    step_match_or_report(runtime);
    // The partial frames come before the whole one, so anything they leave behind in the drawing
    // would show in the picture compared below.
    for (const f32 alpha : quarters) timed_draw(runtime, alpha, times.between);
    // A unit counts once for each tick in which it moves, so the sum can exceed the number of
    // units.
    times.moving_units += static_cast<std::size_t>(std::ranges::count_if(
        match_models(runtime).motions, [](const UnitMotion& motion) { return motion.observed && motion.moving; }));
    timed_draw(runtime, 1, times.whole);
    if (frame_digest(runtime) != reference.frames[tick])
      fail("the frame of tick " + number + " drawn after frames between ticks is not the frame drawn without them");
    if (world_digest(runtime) != reference.worlds[tick])
      fail("frames between ticks changed the world by tick " + number);
  }
  // If nothing moved, frames between ticks would have had no motion to blend, and the comparisons
  // above would prove little.
  if (!times.moving_units) fail("no unit moved between two ticks of the fight");
  return times;
}

// Here no whole frame is drawn until the last tick. State that a whole frame would renew on each
// tick can therefore build up, and would show in the final picture or in the world's hash.
void check_frames_between_alone(Runtime& runtime, const Reference& reference) {
  reset_fight(runtime);
  for (u32 tick = 0; tick < fight_ticks; ++tick) {
    step_match_or_report(runtime);
    for (const f32 alpha : quarters) draw(runtime, alpha);
    if (world_digest(runtime) != reference.worlds[tick])
      fail("frames between ticks alone changed the world by tick " + std::to_string(tick + 1));
  }
  draw(runtime, 1);
  if (frame_digest(runtime) != reference.frames.back())
    fail("the last tick drawn whole after frames between ticks alone is not its frame");
}

// True when a piece of the unit turned.
bool check_pieces(const UnitMotion& motion, u32 slot) {
  constexpr i32 least_turn = 4;
  bool turned = false;
  const std::size_t count =
      std::min({motion.shown->instance.pieces.size(), motion.previous.pieces.size(), motion.current.pieces.size()});
  for (std::size_t i = 0; i < count; ++i) {
    const u16 from = motion.previous.pieces[i].turn.y, to = motion.current.pieces[i].turn.y,
              shown = motion.shown->instance.pieces[i].turn.y;
    // The cast to i16 takes the short way round the circle: from 65530 to 4 is a turn of 10, not
    // of -65526. Smaller turns are passed over because half of a turn of 1 rounds to one of its
    // ends and would look like a jump.
    if (std::abs(static_cast<i16>(to - from)) < least_turn) continue;
    if (shown != blend_angle(from, to, half_a_tick))
      fail("a piece of unit " + std::to_string(slot) + " is not drawn half way round");
    if (shown == from || shown == to) fail("a turning piece of unit " + std::to_string(slot) + " jumps");
    turned = true;
  }
  return turned;
}

// Compares the pieces in the match with the unblended pose kept for drawing. If a blended pose had
// been written into the match, the two would differ. A missing instance or another number of
// pieces fails as well.
void check_own_pieces(Runtime& runtime, const UnitMotion& motion, u16 slot) {
  const auto* instance = runtime.match->instance(slot);
  bool same = instance && instance->model.pieces.size() == motion.current.pieces.size();
  for (std::size_t i = 0; same && i < motion.current.pieces.size(); ++i) {
    const auto& own = instance->model.pieces[i];
    const PiecePose& seen = motion.current.pieces[i];
    same = own.move.x == seen.move.x && own.turn.y == seen.turn.y;
  }
  if (!same) fail("drawing unit " + std::to_string(slot) + " between ticks moved its own pieces");
}

struct Seen {
  // Gathered over many ticks, since a single tick need not show all three.
  bool moved = false, turned = false, shot = false;
  bool all() const { return moved && turned && shot; }
};

void check_half_way(Runtime& runtime, Seen& seen) {
  const MatchModels& models = match_models(runtime);
  for (std::size_t slot = 1; slot < models.motions.size(); ++slot) {
    const UnitMotion& motion = models.motions[slot];
    // A shown pose can be left from an earlier frame, blended for another moment, so only units
    // drawn in the current frame are judged.
    if (!motion.observed || !motion.moving || !motion.shown || motion.shown->frame != models.presentation.frame)
      continue;
    const FixedVec3 half = blend_point(motion.previous.position, motion.current.position, half_a_tick);
    if (motion.shown->unit.x != half.x || motion.shown->unit.z != half.z)
      fail("unit " + std::to_string(slot) + " is not drawn half way between its places");
    seen.moved |= half.x != motion.current.position.x || half.z != motion.current.position.z;
    seen.turned |= check_pieces(motion, static_cast<u32>(slot));
    check_own_pieces(runtime, motion, static_cast<u16>(slot));
  }
  const World& world = runtime.match->world;
  for (i32 i = 0; i < world.projectile_count; ++i) {
    const Projectile& shot = world.projectiles[i];
    const ShotPose own = shot_pose(shot),
                   shown = presented_shot(models.flight, static_cast<std::size_t>(i), shot, half_a_tick);
    // For shots it is enough that one is shown away from its own place; the exact point is not
    // compared.
    seen.shot |= shown.position.x != own.position.x || shown.position.z != own.position.z;
  }
}

// Goes on with the battle that the previous check left at its last tick, so there is no reference
// to compare with. It stops as soon as a movement, a turn and a shot have been seen.
void check_half_ticks(Runtime& runtime) {
  Seen seen;
  for (u32 tick = 0; tick < fight_ticks && !seen.all(); ++tick) {
    step_match_or_report(runtime);
    draw(runtime, 0.5f);
    check_half_way(runtime, seen);
  }
  if (!seen.turned) fail("no piece turned in the fight");
  if (!seen.shot) fail("no projectile showed between two ticks");
}

// Each partial picture gets a whole one with the same number in the other series, so the two can
// be viewed as pairs. The 30 ticks give 120 pictures in each series.
void keep_evidence(Runtime& runtime) {
  if (runtime.options.snapshot.empty()) return;
  Evidence between{runtime, "fight-between-ticks"}, whole{runtime, "fight-whole-ticks"};
  for (u32 tick = 0; tick < 30; ++tick) {
    step_match_or_report(runtime);
    for (const f32 alpha : {0.25f, 0.5f, 0.75f, 1.0f}) {
      draw(runtime, alpha);
      between.keep();
      draw(runtime, 1);
      whole.keep();
    }
  }
}

}  // namespace

void fail(const std::string& message) { throw std::runtime_error("interpolation check: " + message); }

void prepare_fight(Runtime& runtime) {
  start_skirmish_view(runtime);
  spawn_combat_armies(runtime, army);
}

// The old match has to go first: a comparison by tick number holds only when each fight begins
// from the same start.
void reset_fight(Runtime& runtime) {
  leave_for_main_menu(runtime);
  prepare_fight(runtime);
}

void draw(Runtime& runtime, f32 alpha) {
  struct Alpha {
    f32& shown;
    Alpha(f32& place, f32 value) : shown(place) { shown = value; }
    Alpha(const Alpha&) = delete;
    Alpha& operator=(const Alpha&) = delete;
    // Runs on every way out, a throw from the renderer included, so a share of a tick does not
    // stay behind for later drawing.
    ~Alpha() { shown = 1; }
  };
  const Alpha kept{runtime.state.tick_alpha, alpha};
  render_match_surface(runtime);
}

// Names pictures after the snapshot, the series and a running number: out/a.ppm,
// "fight-whole-ticks" and 7 give out/a-fight-whole-ticks-0007.ppm. Without a snapshot path nothing
// is composed, and the number stays as it is.
void Evidence::keep() {
  std::filesystem::path path = runtime_.options.snapshot;
  if (path.empty()) return;
  char number[16];
  std::snprintf(number, sizeof number, "-%04u.ppm", number_++);
  path.replace_extension();
  path += "-" + series_ + number;
  present::world_renderer::Surface picture;
  compose_match_frame(runtime_, picture);
  write_ppm(path, picture);
}

}  // namespace interpolation_check

void check_interpolation(Runtime& runtime) {
  using namespace interpolation_check;
  const Reference reference = play_reference(runtime);
  const Times times = check_mixed_frames(runtime, reference);
  check_frames_between_alone(runtime, reference);
  check_half_ticks(runtime);
  keep_evidence(runtime);
  // The passes before this have carried the battle on, so the runner's check gets a fresh one.
  reset_fight(runtime);
  check_runner(runtime);

  // 150 ticks with 3 frames each make 450, the divisor for the time between ticks; the whole
  // frames are divided by 150.
  constexpr u32 between = fight_ticks * frames_between;
  std::printf("interpolation: a frame between ticks took %.2f ms, a whole tick's %.2f ms\n",
              static_cast<f64>(times.between) / 1e6 / between, static_cast<f64>(times.whole) / 1e6 / fight_ticks);
  std::printf(
      "interpolation: %llu frames between ticks drew %zu moving units with the world and every whole tick's frame as "
      "without them\n",
      static_cast<unsigned long long>(between), times.moving_units);
  std::fflush(stdout);
  leave_for_main_menu(runtime);
}

}  // namespace zq::app
