// `--check-director-render`: a short film is rendered whole and from its second chunk, and the files are compared.
#include <algorithm>
#include <chrono>
#include <cinttypes>
#include <cstdio>
#include <sstream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/outside/director/filming.h"
#include "app/outside/director/mode.h"
#include "app/outside/director/replays.h"
#include "audio/offline/mix.h"
#include "base/sha256.h"
#include "checks/director/director-checks.h"
#include "checks/reports.h"
#include "checks/skirmish-view.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace sha256 = base::sha256;
using Bytes = std::vector<u8>;

// These belong together: 60 ticks fill 120 frames, which at the script's 60 frames a second last
// two seconds, and 96'000 samples over two seconds are 48'000 a second. Change one and the others
// have to follow.
constexpr u32 film_width = 320, film_height = 180, chunk_ticks = 60, chunk_frames = 120, chunk_samples = 96'000;
constexpr std::size_t header_bytes = sizeof(audio::offline_mix::WaveHeader);

// What one render leaves for the comparisons: where its files lie, and what the renderer reported.
// The files are read again later, so the folder has to outlive the pass.
struct Pass {
  DirectorPaths paths;
  FilmedFrames filmed;
};

constexpr Requirement expect_render{"director render check: "};

Bytes read_check_file(const fs::path& path) {
  std::ifstream file{path, std::ios::binary};
  return {std::istreambuf_iterator<char>{file}, {}};
}

// Writes two shots that meet ten ticks into the second chunk. From tick 100 they start at 100 and
// 170 and end at 220, while the chunks part at 160, so a render of the second chunk alone has to
// begin in the middle of a spring move and still draw the dissolve.
Bytes check_script(u32 tick, MapPoint at) {
  std::ostringstream text;
  const auto camera = [&](const char* key, i32 dx, const char* view_height, i32 dz) {
    // The map's y becomes the script's z, since y is the camera's height there. The height comes
    // as text and reaches the script exactly as written, as in 300.5.
    text << "      " << key << ": { position: { x: " << at.x + dx << ", y: " << view_height << ", z: " << at.y + dz
         << " } }\n";
  };
  text << "zqscript: 1\ninput:\n  demo: skirmish.rec\noutput:\n  resolution: { width: " << film_width
       << ", height: " << film_height << " }\n  framerate: 60\n  chunking: { mode: ticks, length: " << chunk_ticks
       << " }\ndirector:\n  shots:\n";
  text << "    - tick: " << tick << "\n";
  camera("cameraStart", -120, "480", 0);
  camera("cameraEnd", 0, "300.5", 0);
  text << "      motion: { spring: { frequency: 1.5, dampingRatio: 1 } }\n    - tick: " << tick + 70 << "\n";
  camera("cameraStart", 40, "270", -20);
  camera("cameraEnd", -40, "360", 20);
  text << "      transition: { type: dissolve, duration: 0.25 }\n  endTick: " << tick + 2 * chunk_ticks << "\n";
  const std::string script = text.str();
  return {script.begin(), script.end()};
}

// Runs one render from a skirmish of its own, so that a whole and a partial pass start alike and
// can be compared. Only the first chunk and the folder differ between passes.
Pass render_check_pass(Runtime& runtime, u32 first_chunk, const fs::path& folder) {
  const MapPoint centre = start_director_skirmish(runtime);
  // The skirmish has to be running by now, because the shots are timed from its current tick.
  const Bytes text = check_script(match_tick(runtime), centre);
  DirectorRender render;
  formats::zqscript::DecodeReport report;
  // A mere warning fails the check too. The message below quotes an error only if there is one, as
  // a script with warnings alone has none.
  const bool read = read_script(text, render.script, report) && report.warnings.empty();
  expect_render(read, "the check's script does not read: " +
                          (report.errors.empty() ? "" : report.errors[0].path + ": " + report.errors[0].message));
  media::director::CompileMessages messages;
  const bool compiled = compile_shots(render.script, match_bounds(runtime), 0, render.shots, messages);
  expect_render(compiled,
                "the check's script does not compile: " + (messages.errors.empty() ? "" : messages.errors[0]));
  expect_render(render.chunks() == 2, "the check's script is not two chunks");

  render.paths = {folder, "check"};
  render.encoder.enabled = false;
  // With 0 both chunks are rendered, with 1 only the second.
  render.first_chunk = first_chunk;
  render.last_chunk = 1;
  render.quiet = true;
  render.script_name = "check.zqscript";
  render.script_sha256 = sha256::digest_of(text);
  render.recording_name = "skirmish";
  MatchReplay replay{runtime};
  // The replay is a named object because its errors are read after the render has run through it.
  Pass pass{render.paths, render_director_frames(runtime, render, match_replay_hooks(replay))};
  expect_render(!director_mode(runtime), "the render left the match in director mode");
  // Failed ticks are counted by the replay, so they have to be asked for here.
  expect_render(replay.errors == 0, "a tick failed: " + replay.last_error);
  leave_for_main_menu(runtime);
  return pass;
}

// Answers the digest of all its frame manifests.
sha256::Digest check_whole(const Pass& full) {
  // Chunks are taken in order, and each file is held against what the renderer reported for it.
  const auto& chunks = full.filmed.chunks;
  expect_render(chunks.size() == 2, "the render did not write two chunks");
  expect_render(full.filmed.frames == 2 * chunk_frames && chunks[0].frames == chunk_frames &&
                    chunks[1].first_frame == chunk_frames && chunks[1].frames == chunk_frames,
                "the chunks do not hold a minute of ticks each at 60 frames a second");
  sha256::Hasher manifests;
  for (const ChunkSummary& chunk : chunks) {
    expect_render(chunk.samples == chunk_samples, "a chunk's sound is not its frames' length");
    const Bytes wave = read_check_file(chunk_audio_path(full.paths, chunk.index));
    // Each sample takes 4 bytes, so the file is the header and 384'000 bytes. The size is compared
    // first because taking the header from a shorter file would read past its end.
    expect_render(
        wave.size() == header_bytes + chunk_samples * 4 &&
            std::ranges::equal(audio::offline_mix::wave_header(chunk_samples), std::span{wave}.first(header_bytes)),
        "a chunk's WAVE file is not its sound");
    const Bytes lines = read_check_file(chunk_manifest_path(full.paths, chunk.index));
    // 120 line ends for 120 frames, and the digest shows that the file holds the very lines the
    // renderer hashed.
    expect_render(std::ranges::count(lines, '\n') == chunk_frames && sha256::digest_of(lines) == chunk.frames_sha256,
                  "a chunk's frame manifest is not a line a frame");
    // Fed in chunk order, so the printed digest changes with any frame of either chunk.
    update(manifests, lines);
  }
  const Bytes run = read_check_file(run_manifest_path(full.paths));
  expect_render(std::string(run.begin(), run.end()).starts_with("zaqmire director render\n"),
                "the run manifest was not written");
  expect_render(full.filmed.sounds > 0, "no sound of the fight reached the mix");
  expect_render(full.filmed.sound_errors.empty(), "a sound could not be played");
  const Bytes second = read_check_file(chunk_audio_path(full.paths, 1));
  // The header is skipped because it is never all zero. The loop above has already shown that the
  // file is longer than the header.
  expect_render(std::any_of(second.begin() + header_bytes, second.end(), std::identity{}),
                "the fight's second chunk is silent");
  return finish(manifests);
}

// Holds the pass that began at the second chunk against the whole one. It may write only its own
// chunk and no run manifest, yet its sound and its final world have to be the same.
void check_partial(const Pass& partial, const Pass& full) {
  const auto& chunks = partial.filmed.chunks;
  // The list holds only rendered chunks, so the film's second chunk stands first here, with index
  // 1.
  expect_render(chunks.size() == 1 && chunks[0].index == 1 && !exists(chunk_audio_path(partial.paths, 0)) &&
                    !exists(run_manifest_path(partial.paths)),
                "the partial render wrote other chunks' files");
  expect_render(read_check_file(chunk_audio_path(partial.paths, 1)) == read_check_file(chunk_audio_path(full.paths, 1)),
                "the second chunk's sound depends on the chunks drawn before it");
  expect_render(
      partial.filmed.world_digest == full.filmed.world_digest && partial.filmed.status.tick == full.filmed.status.tick,
      "drawing the first chunk changed the world");
}

// Plays the same skirmish a third time without drawing any frame, and expects the tick and world
// digest that the render ended with.
void check_undrawn(Runtime& runtime, const FilmedFrames& filmed) {
  start_director_skirmish(runtime);
  watch_whole_map(runtime, film_width, film_height);
  MatchReplay replay{runtime};
  // The film's first tick is the one the skirmish already stands at, so its 120 ticks take 119
  // steps.
  for (u32 tick = 1; tick < 2 * chunk_ticks; ++tick) step_replay(runtime, match_replay_hooks(replay));
  leave_director_mode(runtime);
  expect_render(match_tick(runtime) == filmed.status.tick && director_world_digest(runtime) == filmed.world_digest,
                "the render reached another world than the generator's undrawn replay");
}

// A snapshot named out/shot.ppm gives out/shot-director-render. Without one, a folder in the
// system's temporary directory is named by the clock, to keep runs apart.
fs::path check_folder(fs::path snapshot) {
  if (!snapshot.empty()) return snapshot.replace_extension() += "-director-render";
  const auto now = std::chrono::steady_clock::now().time_since_epoch().count();
  return fs::temp_directory_path() / ("zq-director-render-" + std::to_string(now));
}

}  // namespace

void check_director_render(Runtime& runtime) {
  using base::sha256::digest_text;
  // This mutes the program, not the film: the whole render still has to mix sounds of the fight.
  runtime.options.mute = true;
  const fs::path folder = check_folder(runtime.options.snapshot);
  std::error_code ignored;
  // Old files have to go first, since the partial pass is checked for files that must not exist.
  fs::remove_all(folder, ignored);

  const Pass full = render_check_pass(runtime, 0, folder / "full");
  const sha256::Digest frames = check_whole(full);
  const Pass partial = render_check_pass(runtime, 1, folder / "partial");
  check_partial(partial, full);
  check_undrawn(runtime, full.filmed);

  // Whether the frames match is only printed, while differing sound or a differing world fails the
  // check.
  const bool same = partial.filmed.chunks[0].frames_sha256 == full.filmed.chunks[1].frames_sha256;
  std::printf("director render: frames %s sound %s\n", digest_text(frames).c_str(),
              digest_text(full.filmed.pcm_digest).c_str());
  std::printf("director render: %" PRIu64 " sounds; the second chunk alone draws %s frames\n", full.filmed.sounds,
              same ? "the same" : "other");
  std::fflush(stdout);
  // Files are kept beside a snapshot. A failed expectation throws before this line, so its files
  // stay as well.
  if (runtime.options.snapshot.empty()) fs::remove_all(folder, ignored);
}

}  // namespace zq::app
