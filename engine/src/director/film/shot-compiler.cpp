/*
 * Turns a script's shots, given in ticks and seconds, into shots counted in frames, and gathers
 * errors and warnings on the way. `compile_shots` first sets up the clock, the output and the end
 * of the film, then sends each shot through a `ShotCompiler`. An error does not stop the loop, so
 * one run reports the faults of all shots. The list reaches the caller only when there are no
 * errors.
 */
#include "director/film/shot-compiler.h"

#include <optional>

namespace zq::media::director {
namespace {

using formats::zqscript::Script;
using formats::zqscript::Shot;
using std::to_string;

constexpr u64 most_frames = u64{1} << 31;
constexpr f64 spring_limit = 0.5;  // beyond it one step for each frame is too coarse

std::string shot_path(u64 index) { return "director.shots[" + to_string(index) + "]"; }

// Only warns: the compiled shot keeps the view as the script gives it.
void warn_about_camera(View view, const std::string& path, const ShotList& list, CompileMessages& messages) {
  if (view.height < smallest_view_height) {
    messages.warnings.push_back(path + ".position.y: the view height is below the smallest, " +
                                to_string(smallest_view_height) + " map pixels; it is raised to that");
  } else if (view.height > fit_height(list.bounds, list.output)) {
    messages.warnings.push_back(path +
                                ".position.y: the view height is above the height at which the whole map fits the "
                                "output; it is lowered to that");
  }
  // The height is clamped as well, so the centre is judged by the size that the view will really
  // have.
  const View kept = clamp_view(view, list.bounds, list.output);
  if (kept.x != view.x || kept.z != view.z) {
    messages.warnings.push_back(
        path + ".position: the view reaches past the map's edge; its centre is moved to keep it on the map");
  }
}

// Needs at least one shot, which `compile_shots` has made sure of. Whenever it answers nothing it
// has also added an error, and its caller relies on that.
std::optional<u64> count_frames(const Script& script, const ShotList& list, CompileMessages& messages) {
  const std::string path = script.end_tick ? "director.endTick: " : "director: ";
  const u32 last = script.shots.back().tick;
  if (list.end_tick <= last) {
    const std::string cause = script.end_tick ? "" : "the recording ends at tick " + to_string(list.end_tick) + ", so ";
    messages.errors.push_back(path + cause + "the video ends before the last shot's tick, " + to_string(last));
    return {};
  }
  // The end tick is not shown, so the number of its first frame is the count of the frames before
  // it.
  const u64 frames = first_frame_of_tick(list.clock, list.end_tick);
  if (frames <= most_frames) return frames;
  messages.errors.push_back(path + "the video has " + to_string(frames) + " frames, more than " +
                            to_string(most_frames));
  return {};
}

// Serves one shot. The index must be set first, because messages are built from it, and
// `take_transition` must run before `take_frames`, which compares the two lengths.
struct ShotCompiler {
  const ShotList& list;
  CompileMessages& messages;
  const Shot& source;
  CompiledShot shot;

  void fail(const std::string& text) { messages.errors.push_back(shot_path(shot.index) + text); }

  void take_cameras() {
    // Without a starting camera the shot goes on from where the camera is, which the first shot
    // cannot do.
    shot.continues = !source.camera_start;
    if (source.camera_start) {
      shot.start = view_of_camera(*source.camera_start);
      warn_about_camera(shot.start, shot_path(shot.index) + ".cameraStart", list, messages);
    } else if (shot.index == 0) {
      fail(".cameraStart: the first shot needs a starting camera");
    }
    shot.end = view_of_camera(source.camera_end);
    warn_about_camera(shot.end, shot_path(shot.index) + ".cameraEnd", list, messages);
  }

  void take_motion() {
    if (!source.spring) return;
    shot.spring = true;
    shot.frequency = number_of(source.frequency);
    shot.damping_ratio = number_of(source.damping_ratio);
    const Rational rate = list.clock.framerate;
    // The spring's angle in one frame, in radians: at 60 frames a second a frequency of 2 gives
    // about 0.21 and passes, while 5 gives about 0.52 and fails.
    const f64 step = full_turn * shot.frequency / (static_cast<f64>(rate.num) / static_cast<f64>(rate.den));
    // Written as a negation so that a step that is not a number fails too.
    if (!(step <= spring_limit)) {
      fail(
          ".motion.spring.frequency: the spring moves too far in one frame; 2 pi times the frequency, divided by the "
          "frame rate, must be at most 0.5");
    }
    // With a step of 0.21, a damping ratio of 2 gives 0.42 and passes, and 3 gives 0.63 and fails.
    if (!(step * shot.damping_ratio <= spring_limit)) {
      fail(
          ".motion.spring.dampingRatio: the spring is damped too hard for one frame; the damping ratio times 2 pi "
          "times the frequency, divided by the frame rate, must be at most 0.5");
    }
  }

  void take_transition() {
    if (!source.transition) return;
    shot.transition = source.transition->kind;
    if (shot.index == 0) return fail(".transition: the first shot has no shot before it to take over from");
    shot.transition_frames = frames_of_seconds(list.clock, source.transition->duration);
    // Zero frames would stand for a cut, so a transition that rounds to nothing is an error
    // instead of silently vanishing.
    if (shot.transition_frames == 0) fail(".transition.duration: shorter than half a frame, so no frame shows it");
  }

  // `end` is the first frame of the next shot, or the film's frame count for the last one. It is
  // empty when that count failed; the error is already reported then, and the lengths go
  // unchecked.
  void take_frames(std::optional<u64> end) {
    shot.tick = source.tick;
    shot.first_frame = first_frame_of_tick(list.clock, source.tick);
    if (!end) return;
    // Shots whose ticks fall on the same frame end here, which also keeps the unsigned subtraction
    // below from wrapping.
    if (*end <= shot.first_frame) return fail(": no frame shows this shot");
    shot.frame_count = *end - shot.first_frame;
    // A transition may fill its shot completely, but not outlast it.
    if (shot.frame_count < shot.transition_frames) {
      fail(".transition.duration: " + to_string(shot.transition_frames) + " frames, longer than the shot's " +
           to_string(shot.frame_count));
    }
  }
};

}  // namespace

bool compile_shots(const Script& script, MapBounds bounds, u32 recording_end, ShotList& compiled,
                   CompileMessages& messages) {
  // Both results are cleared first, so nothing from an earlier call remains after a failure.
  compiled = {};
  messages = {};
  if (script.shots.empty()) {
    messages.errors.push_back("director.shots: the script has no shot");
    return false;
  }
  ShotList list;
  list.clock = {script.shots.front().tick, rational_of(script.tickrate), rational_of(script.framerate)};
  list.chunks = {script.chunk_mode, rational_of(script.chunk_length)};
  list.output = {script.width, script.height};
  list.bounds = bounds;
  list.end_tick = script.end_tick.value_or(recording_end);
  // A failure here does not end the work: the shots are still checked, so that their faults are
  // reported as well.
  const std::optional<u64> frames = count_frames(script, list, messages);

  for (std::size_t i = 0; i < script.shots.size(); ++i) {
    ShotCompiler compiler{list, messages, script.shots[i], {}};
    compiler.shot.index = i;
    compiler.take_cameras();
    compiler.take_motion();
    compiler.take_transition();
    compiler.take_frames(i + 1 < script.shots.size() ? first_frame_of_tick(list.clock, script.shots[i + 1].tick)
                                                     : frames);
    list.shots.push_back(compiler.shot);
  }
  if (!messages.errors.empty()) return false;
  // There is a value here, because a missing count has added an error and so has already left
  // above. Warnings alone do not stop a list.
  list.frame_count = *frames;
  compiled = std::move(list);
  return true;
}

}  // namespace zq::media::director
