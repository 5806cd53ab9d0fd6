// `--render-script`: reads a script or a bundle, opens what it plays, and has it filmed.
#include <cinttypes>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/outside/director/filming.h"
#include "app/outside/director/mode.h"
#include "app/outside/director/replays.h"
#include "app/outside/director/reports.h"
#include "app/outside/director/runs.h"
#include "app/outside/director/script-files.h"
#include "app/screens/frontend/screen-loading.h"
#include "base/sha256.h"
#include "base/text-paths.h"
#include "director/film/bundle.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace zqscript = formats::zqscript;
using base::path_to_utf8;
using std::to_string;

// What the script plays.
struct Source {
  std::string name;  // as the script has it
  // A recording is played from these bytes. A stage is opened by its path, and its bytes serve for
  // the digest alone.
  std::vector<u8> bytes;
  fs::path stage;  // empty for a recording
};

// The first is the run's failure, which is printed last.
[[noreturn]] void fail_with(const std::vector<std::string>& errors, const std::string& otherwise) {
  // Starts at 1 because the first error travels in the exception, which run_render_script prints
  // after these. With no errors at all, the fallback text is thrown.
  for (std::size_t i = 1; i < errors.size(); ++i) director_error(errors[i]);
  throw std::runtime_error(errors.empty() ? otherwise : errors.front());
}

// The digest covers the raw text, not the parsed script. Warnings are printed even when the
// reading fails, ahead of the errors.
void take_script(DirectorRender& render, const std::string& label, std::span<const u8> text) {
  render.script_name = label;
  render.script_sha256 = base::sha256::digest_of(text);
  zqscript::DecodeReport report;
  const bool read = read_script(text, render.script, report);
  for (const zqscript::Diagnostic& warning : report.warnings) director_warning(diagnostic_text(label, warning));
  if (read) return;
  std::vector<std::string> errors;
  for (const zqscript::Diagnostic& error : report.errors) errors.push_back(diagnostic_text(label, error));
  fail_with(errors, label + ": not a director script");
}

// The script has to be read first, since its demo names the entry to take from the archive. The
// empty stage path in the result marks a recording for open_source.
Source read_bundled(DirectorRender& render, const fs::path& path) {
  const std::vector<u8> archive = read_bounded(path, formats::zip::largest_archive, "bundle");
  const Bundle bundle = read_bundle(archive);
  take_script(render, bundle.script_name, bundle.script);
  if (!render.script.stage.empty())
    throw std::runtime_error(render.script_name + ": a bundle carries a recording, not a stage");
  return {render.script.demo, read_bundle_entry(archive, bundle, render.script.demo), {}};
}

// Names in the script are relative to the script's own folder: films/a.zqscript with the demo
// b.dat reads films/b.dat. An absolute name replaces the folder, as the path operator does.
Source read_loose(DirectorRender& render, const fs::path& path) {
  take_script(render, path_to_utf8(path.filename()),
              read_bounded(path, zqscript::max_document_bytes, "director script"));
  const zqscript::Script& script = render.script;
  const bool staged = !script.stage.empty();
  // A missing end tick and an end tick of 0 are refused alike. open_stage fills in no replay.info,
  // so the length of a stage has to come from the script.
  if (staged && !script.end_tick.value_or(0))
    throw std::runtime_error(render.script_name + ": a script that plays a stage ends at director.endTick");
  const std::string& name = staged ? script.stage : script.demo;
  const fs::path file = path.parent_path() / base::path_from_utf8(name);
  return {name, read_bounded(file, largest_recording, staged ? "stage" : "recording"), staged ? file : fs::path{}};
}

void open_source(OpenReplay& replay, const Source& source) {
  source.stage.empty() ? replay.open_recording(source.name, source.bytes)
                       : replay.open_stage(path_to_utf8(source.stage));
}

// Plays it to its end, and opens it anew.
u32 find_end(Runtime& runtime, OpenReplay& replay, const Source& source, const zqscript::Script& script) {
  director_line("replaying %s to find its end", source.name.c_str());
  // Needed though nothing is drawn: step_replay binds the director's view and throws when none is
  // set.
  watch_whole_map(runtime, script.width, script.height);
  while (!replay_status(runtime, replay.hooks).finished) {
    const u32 tick = match_tick(runtime);
    // Tested before each step, so a replay that never reports its end stops here with an error
    // instead of running on.
    if (tick >= longest_replay) throw std::runtime_error("the replay did not finish by tick " + to_string(tick));
    if (step_replay(runtime, replay.hooks) != ReplayStep::moved)
      throw std::runtime_error("the replay ended on tick " + to_string(tick) + " before it finished");
  }
  // Read before closing, because match_tick answers 0 once the match is gone.
  const u32 last = match_tick(runtime);
  replay.close();
  load(runtime, Screen::main_menu);
  // Filming needs the replay from its start again, and this run has used it up.
  open_source(replay, source);
  // The end is one past the last tick: a replay that finishes on tick 900 gives 901.
  return last + 1;
}

void compile(DirectorRender& render, media::director::MapBounds bounds, u32 replay_end) {
  const std::string label = render.script_name + ": ";
  media::director::CompileMessages messages;
  const bool compiled = compile_shots(render.script, bounds, replay_end, render.shots, messages);
  for (const std::string& warning : messages.warnings) director_warning(label + warning);
  // Labelled before fail_with, which prints or throws them as they stand.
  for (std::string& error : messages.errors) error.insert(0, label);
  if (!compiled) fail_with(messages.errors, label + "the shots do not compile");
}

// Checks the chunk range and each still against the compiled shots, and writes to render only
// after all of them have passed. Both ends of a range count as drawn: with 8 chunks and no option
// it is 0 to 7.
void choose_frames(DirectorRender& render, const Options& options) {
  const auto video_has = [](u64 count, const char* things) {
    // Numbering starts at 0, so 240 frames read as "0 to 239".
    return ": the video has " + to_string(count) + " " + things + ", 0 to " + to_string(count - 1);
  };
  const ChunkRange range = options.chunks.value_or(ChunkRange{0, render.chunks() - 1});
  if (range.last >= render.chunks()) {
    throw std::runtime_error("--chunks " + to_string(range.first) + "-" + to_string(range.last) +
                             video_has(render.chunks(), "chunks"));
  }
  for (const u64 frame : options.stills) {
    const std::string option = "--stills " + to_string(frame);
    if (frame >= render.shots.frame_count)
      throw std::runtime_error(option + video_has(render.shots.frame_count, "frames"));
    // A still has to lie in a chunk that is drawn. With --chunks 0-3, a frame that belongs to
    // chunk 5 is refused even though the video has it.
    const u32 chunk = chunk_of_frame(render.shots.clock, render.shots.chunks, frame);
    if (chunk < range.first || chunk > range.last) {
      throw std::runtime_error(option + ": the frame is in chunk " + to_string(chunk) +
                               ", which the render does not draw");
    }
  }
  render.first_chunk = range.first;
  render.last_chunk = range.last;
  render.stills = options.stills;
}

// The PRIu64 pieces give the right printf letters for u64 on each platform. The temporary strings
// behind c_str() live until the call is over.
void announce(const DirectorRender& render) {
  director_line("rendering %s: %ux%u, %s frames a second, ticks %u to %u, %" PRIu64
                " frames in %u chunks; chunks %u to %u to %s%s",
                render.script_name.c_str(), render.script.width, render.script.height,
                decimal_text(render.script.framerate).c_str(), render.shots.clock.first_tick, render.shots.end_tick,
                render.shots.frame_count, render.chunks(), render.first_chunk, render.last_chunk,
                path_to_utf8(render.paths.directory).c_str(), render.encoder.enabled ? "" : " (encoding off)");
}

// Sounds that failed are listed first, as warnings. The last two %s both become empty when there
// was no error, so the line then ends after the error count.
void sum_up(const DirectorRender& render, const FilmedFrames& filmed, f64 seconds) {
  for (const std::string& error : filmed.sound_errors) director_warning("a sound could not be played: " + error);
  director_line("rendered %" PRIu64 " frames with %" PRIu64 " sounds (%" PRIu64 " at points, %" PRIu64
                " unit announcements) in %.1f s; the replay stood at tick %u (world %016" PRIx64 "), %s, %u errors%s%s",
                filmed.frames, filmed.sounds, filmed.counts.point_sounds, filmed.counts.announcements_played, seconds,
                filmed.status.tick, filmed.world_digest, filmed.status.finished ? "finished" : "not finished",
                filmed.status.errors, filmed.last_error.empty() ? "" : "; last error: ", filmed.last_error.c_str());
  if (render.whole()) director_line("sound %s", base::sha256::digest_text(filmed.pcm_digest).c_str());
}

// Reads the files and settles the settings before opening the replay, so that faults in them show
// before any tick is played. After that the order is fixed: the map's bounds need an open match,
// the compiled shots need the bounds, and the choice of frames needs the shots.
int render_script(Runtime& runtime) {
  const Stopwatch time;
  Options& options = runtime.options;
  const fs::path& path = options.render_script;
  DirectorRender render;
  // Mutes the program before anything is opened, while render.silent keeps what the user had asked
  // for.
  render.silent = std::exchange(options.mute, true);
  const Source source =
      names_bundle(path, "--render-script reads") ? read_bundled(render, path) : read_loose(render, path);
  render.recording_name = source.name;
  render.recording_sha256 = base::sha256::digest_of(source.bytes);
  // Without an output option, films/a.zqscript goes to the folder films/a, with a as the name.
  render.paths = {options.output.empty() ? path.parent_path() / path.stem() : options.output,
                  path_to_utf8(path.stem())};
  render.encoder = encoder_settings_from_environment();
  // Tries the encoder before the replay is opened, so that an exception from it costs no
  // replaying.
  if (render.encoder.enabled) run_encoder(encoder_probe_arguments());

  // From here on its destructor ends the match when something below throws.
  OpenReplay replay{runtime};
  open_source(replay, source);
  // The extra run through the replay is made only when neither the recording nor the script gives
  // an end. When only the script does, replay_end is 0.
  const bool end_known = replay.info.value || render.script.end_tick;
  const u32 replay_end = end_known ? replay.info.value : find_end(runtime, replay, source, render.script);
  compile(render, match_bounds(runtime), replay_end);
  choose_frames(render, options);
  announce(render);
  const FilmedFrames filmed = render_director_frames(runtime, render, replay.hooks);
  // Called here and not left to the destructor, so that a failure still reaches the exit status.
  // The destructor's second call then finds nothing left to do.
  replay.tear_down();
  sum_up(render, filmed, time.seconds());
  // A failed teardown converts to 1, a good one to 0.
  return replay.teardown_failed;
}

}  // namespace

int run_render_script(Runtime& runtime) {
  try {
    return render_script(runtime);
  } catch (const std::exception& error) {
    director_error(error.what());
    return 1;
  }
}

}  // namespace zq::app
