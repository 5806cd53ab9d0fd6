/*
 * Turns the planned shots into a script that can be rendered frame by frame. Shots are first
 * thinned out until each has a frame of its own, then copied with their cameras; springs and
 * transitions are kept only where the frame rate and the length of the shot allow them.
 */
#include "director/planning/script-output.h"

#include "director/film/frame-clock.h"

namespace zq::media::director::planning {
namespace {

namespace zqscript = formats::zqscript;

// Shots that would begin on one frame become one; those that would have no frame go.
std::vector<PlannedShot> shots_with_frames(std::span<const PlannedShot> planned, u32 end_tick,
                                           const FrameClock* clock) {
  std::vector<PlannedShot> shots;
  // Without a clock each tick counts as its own frame.
  const auto frame = [clock](u32 tick) { return clock ? first_frame_of_tick(*clock, tick) : tick; };
  std::optional<u32> last_tick;
  for (const PlannedShot& shot : planned) {
    // Drops shots past the end and those not later than the one before. An empty `last_tick`
    // compares less than any tick, so the first shot passes.
    if (shot.tick >= end_tick || shot.tick <= last_tick) continue;
    last_tick = shot.tick;
    if (shots.empty() || frame(shot.tick) > frame(shots.back().tick)) {
      shots.push_back(shot);
      continue;
    }
    // The earlier shot keeps its tick and takes over where the later one was going.
    PlannedShot& last = shots.back();
    last.end = shot.end;
    last.spring = shot.spring;
    // A later shot without a start only continued the earlier one, whose start and transition
    // therefore remain.
    if (!shot.start) continue;
    last.start = shot.start;
    last.transition = shot.transition;
  }
  while (shots.size() > 1 && frame(shots.back().tick) >= frame(end_tick)) shots.pop_back();
  return shots;
}

// At most the frame rate over 4 pi, with pi as 355 / 113.
bool spring_fits(Decimal spring, Rational framerate) {
  const Rational frequency = rational_of(spring);
  // Multiplied out to stay in whole numbers. At 60 frames a second 4.77 fits, as 677340 is at most
  // 678000, and 4.78 does not.
  return frequency.num * framerate.den * 4 * 355 <= 113 * framerate.num * frequency.den;
}

// Trailing zeros are dropped: 1500 gives 1.5, not 1.500.
Decimal seconds_of(u32 milliseconds) {
  Decimal seconds{milliseconds, 3};
  while (seconds.places > 0 && seconds.units % 10 == 0) seconds = {seconds.units / 10, seconds.places - 1};
  return seconds;
}

}  // namespace

zqscript::Script script_of(std::span<const PlannedShot> planned, u32 end_tick, const PlannerSettings& settings) {
  zqscript::Script script;
  script.demo = settings.demo;
  script.tickrate = settings.tickrate;
  script.framerate = settings.framerate;
  script.width = settings.width;
  script.height = settings.height;
  script.end_tick = end_tick;

  const FrameClock clock{planned.empty() ? 0 : planned.front().tick, rational_of(settings.tickrate),
                         rational_of(settings.framerate)};
  // With a rate of zero or less no frames can be counted, so the shots go out without springs or
  // transitions.
  const bool clock_runs = clock.tickrate.num > 0 && clock.framerate.num > 0;
  const std::vector<PlannedShot> shots = shots_with_frames(planned, end_tick, clock_runs ? &clock : nullptr);
  for (std::size_t i = 0; i < shots.size(); ++i) {
    const PlannedShot& plan = shots[i];
    zqscript::Shot& shot = script.shots.emplace_back();
    shot.tick = plan.tick;
    if (plan.start) shot.camera_start = camera_of(*plan.start);
    shot.camera_end = camera_of(plan.end);
    if (!clock_runs) continue;
    // A spring too quick for the frame rate is left out, and the shot keeps its cameras.
    if (plan.spring && spring_fits(*plan.spring, clock.framerate)) {
      shot.spring = true;
      shot.frequency = *plan.spring;
      shot.damping_ratio = tuning::spring_damping;
    }
    // A transition needs a picture before it and a start view of its own, so the first shot has
    // none.
    if (i == 0 || !plan.transition || !plan.start) continue;
    const Decimal duration = seconds_of(plan.transition->milliseconds);
    const u64 frames = frames_of_seconds(clock, duration);
    const u64 end = first_frame_of_tick(clock, i + 1 < shots.size() ? shots[i + 1].tick : end_tick);
    // It must end by the time the next shot begins: a shot of 20 frames takes a transition of 20,
    // not of 21.
    if (frames >= 1 && frames <= end - first_frame_of_tick(clock, plan.tick))
      shot.transition = {plan.transition->kind, duration};
  }
  return script;
}

}  // namespace zq::media::director::planning
