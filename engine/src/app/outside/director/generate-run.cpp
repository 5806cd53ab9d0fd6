// `--generate-script`: replays a recording, has its film planned, and writes the script or a bundle.
#include <cinttypes>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/outside/control/local-control.h"
#include "app/outside/director/mode.h"
#include "app/outside/director/replays.h"
#include "app/outside/director/reports.h"
#include "app/outside/director/runs.h"
#include "app/outside/director/script-files.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "base/text-paths.h"
#include "base/utf8.h"
#include "director/film/bundle.h"
#include "director/film/shot-compiler.h"
#include "director/planning/recorder.h"
#include "director/planning/schedule.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace director = media::director;
namespace fs = std::filesystem;
namespace zqscript = formats::zqscript;
using base::path_to_utf8;
using std::to_string;

constexpr u32 least_frame = 16;     // pixels a side
// At 1800 ticks a minute, as `judge` words it, this is ten minutes.
constexpr u32 overtime = 18'000;    // ticks that a replay may run past the end that it states
constexpr u32 least_usable = 1800;  // ticks before a failure

// Without a given resolution the planner's defaults stand. Otherwise each side is checked alone:
// 1920 by 1080 meets the rule of even numbers, 1921 by 1080 does not, and the message names both
// sides.
director::PlannerSettings sized_settings(const Options& options) {
  director::PlannerSettings settings;
  if (!options.resolution_given) return settings;
  settings.width = static_cast<u32>(options.resolution_width);
  settings.height = static_cast<u32>(options.resolution_height);
  for (const u32 side : {settings.width, settings.height}) {
    if (side % 2 == 0 && side >= least_frame && side <= largest_director_frame) continue;
    throw std::runtime_error("a director script's frames are an even number of pixels from " + to_string(least_frame) +
                             " to " + to_string(largest_director_frame) + " a side, not " + to_string(settings.width) +
                             "x" + to_string(settings.height));
  }
  return settings;
}

// The recorder hears the match for as long as this lives.
struct Listening {
  Runtime& runtime;
  Listening(Runtime& owner, director::TimelineRecorder& recorder) : runtime(owner) {
    *local_control_downstream_hooks(runtime) = recorder.event_hooks();
  }
  Listening(const Listening&) = delete;
  ~Listening() {
    // The match can end while it is being recorded, and then there are no hooks left to clear.
    // Otherwise they are emptied, so that nothing calls into a recorder that is gone.
    if (runtime.match) *local_control_downstream_hooks(runtime) = {};
  }
};

// Only what the film will show is worth planning for.
bool viewer_sees(void* user, u16 unit) {
  // `user` is the match that `record` passes along with this function; another pointer there would
  // be misread.
  auto& match = *static_cast<sim::match_runtime::Match*>(user);
  return unit_visible(match, match.world.viewing_player, match.world.units[unit]);
}

director::ReplayVerdict record(Runtime& runtime, const OpenReplay& replay, director::TimelineRecorder& recorder) {
  const Listening listening{runtime, recorder};
  // A replay that states 20,000 ticks is stopped at 38,000 at the latest. One that states no
  // length gets the general limit.
  const u32 limit = replay.info.value ? director::planning::later(replay.info.value, overtime) : longest_replay;
  RecordingStatus status = replay_status(runtime, replay.hooks);
  // Tick 0 would read as no failure.
  u32 failed_tick = status.errors ? std::max(match_tick(runtime), 1u) : 0;
  // The step is the last condition, so it is not taken once the recording has finished or the
  // limit is reached. A step that does not move ends the loop before the recorder is called, so
  // the recorder sees completed ticks.
  while (!status.finished && match_tick(runtime) < limit && step_replay(runtime, replay.hooks) == ReplayStep::moved) {
    recorder.after_tick(runtime.match->world, {runtime.match.get(), viewer_sees});
    status = replay_status(runtime, replay.hooks);
    // The first failure is kept, and later errors do not move it, because the script ends at that
    // tick.
    if (status.errors && !failed_tick) failed_tick = match_tick(runtime);
  }
  // The caller goes on to read the world, so a match that is gone has to be caught here.
  if (!runtime.match) throw std::runtime_error("the replay's match ended before the recording did");
  return {status.finished,
          status.clean,
          status.paced,
          replay.info.units_differ,
          status.errors,
          failed_tick,
          status.last_error ? status.last_error : ""};
}

// A replay that stopped early is refused outright. A failure is refused too if it came too soon;
// later it is a warning, and the film covers what went before.
void judge(const director::ReplayVerdict& verdict, const std::string& name, u32 first_tick, u32 last_tick) {
  if (!verdict.finished)
    throw std::runtime_error("the replay of " + name + " did not finish; it stopped on tick " + to_string(last_tick));
  if (verdict.failed_tick) {
    const std::string failed = " failed on tick " + to_string(verdict.failed_tick);
    const char* cause = verdict.last_error.c_str();
    // Starting from tick 0, a failure on tick 1799 throws and one on tick 1800 warns. The sum is
    // made in 64 bits so that it cannot wrap.
    if (verdict.failed_tick < u64{first_tick} + least_usable)
      throw std::runtime_error(with_cause("the replay of " + name + failed + ", less than a minute in", cause));
    director_warning(with_cause("the replay" + failed + "; the script ends there", cause));
  }
  if (!verdict.paced) director_warning("the recording's periodic records did not come at the spacing it states");
}

director::Timeline timeline_of(Runtime& runtime, OpenReplay& replay, const std::string& name,
                               const director::PlannerSettings& settings, const Stopwatch& time) {
  watch_whole_map(runtime, settings.width, settings.height);
  // A recording is seen from the seat of whoever made it, who is mostly one of the sides.
  const u8 viewer = replay.info.viewer;
  // The first test guards the array index, as the viewer's number may lie outside the players.
  // Whoever owns no units when the replay opens counts as an onlooker.
  const bool viewer_plays = viewer < player_count && runtime.match->world.players[viewer].units_owned > 0;
  director::TimelineRecorder recorder;
  // A viewer who plays is recorded as `nobody`, and an onlooker's number is passed on as it is.
  recorder.begin(runtime.match->world, viewer_plays ? director::nobody : viewer, selected_map(runtime).name);
  const u32 first_tick = match_tick(runtime);
  director_line("replaying %s from tick %u to plan a %ux%u script", name.c_str(), first_tick, settings.width,
                settings.height);

  const director::ReplayVerdict verdict = record(runtime, replay, recorder);
  const u32 last_tick = match_tick(runtime);
  judge(verdict, name, first_tick, last_tick);
  // The order matters from here: the recorder's finish and the digest both need the match, so they
  // come before the replay is torn down. The timeline taken afterwards no longer needs it.
  recorder.finish(runtime.match->world, verdict);
  const u64 world = director_world_digest(runtime);
  replay.tear_down();
  director::Timeline timeline = recorder.take();
  director_line("replayed ticks %u to %u (world %016" PRIx64 "; %s, %u errors) in %.1f s; %zu events, %zu samples",
                first_tick, last_tick, world, verdict.clean ? "clean" : "not clean", verdict.errors, time.seconds(),
                timeline.events.size(), timeline.samples.size());
  return timeline;
}

// No script is written that could not be rendered.
director::ShotList prove(const zqscript::Script& planned, const director::Timeline& timeline) {
  zqscript::Script script;
  // The plan is encoded and read back, and what was read is compiled. Anything lost on the way
  // thus shows up here and not when the script is rendered.
  if (zqscript::DecodeReport report; !decode_script(encode_script(planned), script, report)) {
    throw std::logic_error("the planned script does not read back: " +
                           (report.errors.empty() ? "" : diagnostic_text("plan", report.errors.front())));
  }
  director::ShotList shots;
  director::CompileMessages messages;
  // The map's size comes from the timeline, because the match has been torn down by now.
  const director::MapBounds map{timeline.header.map_width, timeline.header.map_height};
  if (!compile_shots(script, map, timeline.end_tick, shots, messages))
    throw std::logic_error("the planned script does not compile: " + messages.errors.front());
  for (const std::string& warning : messages.warnings) director_warning("the planned script: " + warning);
  return shots;
}

int generate_script(Runtime& runtime) {
  const Stopwatch time;
  Options& options = runtime.options;
  options.mute = true;
  const fs::path& source = options.generate_script;
  // Without an output path, the script goes beside the recording under the same name with the
  // script extension.
  const fs::path output =
      options.output.empty() ? fs::path{source}.replace_extension(script_extension) : options.output;
  const bool bundled = names_bundle(output, "--generate-script writes");
  // Settled before the recording is read, so a wrong size fails at once and not after a whole
  // replay.
  director::PlannerSettings settings = sized_settings(options);
  const std::vector<u8> recording = read_bounded(source, largest_recording, "recording");
  const std::string name = path_to_utf8(source.filename());
  // In a bundle the recording lies with the script, so its file name is enough. A script on its
  // own needs a key worked out from both paths.
  settings.demo = bundled ? name : script_recording_key(source, output);
  // The key is written into the script as text, so it is refused here, before the replay is run.
  if (!base::well_formed_utf8(settings.demo))
    throw std::runtime_error("a script cannot name this recording, as its path is not UTF-8: " + settings.demo);

  OpenReplay replay{runtime};
  replay.open_recording(name, recording);
  const director::Timeline timeline = timeline_of(runtime, replay, name, settings, time);
  const director::Plan plan = plan_script(timeline, settings);
  for (const std::string& note : plan.notes) director_line("%s", note.c_str());
  const director::ShotList shots = prove(plan.script, timeline);

  const std::string text = write_script(plan.script, zqscript::DocumentForm::yaml);
  const std::vector<u8> script{text.begin(), text.end()};
  const std::string script_name = path_to_utf8(output.filename().replace_extension(script_extension));
  // The one write comes after planning and proving, so a failure in either leaves whatever was at
  // the output path untouched.
  write_whole_file(output, bundled ? write_bundle(script_name, script, name, recording) : script);
  director_line("wrote %s: %zu shots, ticks %u to %u, %" PRIu64 " frames, in %.1f s", path_to_utf8(output).c_str(),
                plan.script.shots.size(), shots.clock.first_tick, shots.end_tick, shots.frame_count, time.seconds());
  // True becomes exit code 1: the file has been written by then, but a failed teardown still makes
  // the run count as failed.
  return replay.teardown_failed;
}

}  // namespace

int run_generate_script(Runtime& runtime) {
  try {
    return generate_script(runtime);
  } catch (const std::exception& error) {
    director_error(error.what());
    return 1;
  }
}

}  // namespace zq::app
