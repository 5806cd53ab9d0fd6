/*
 * Starts the renderer again and again within one process, each time over a folder of records, and
 * reads back what was kept. Control enters through try_records, which makes a scratch folder and
 * runs tables of trials; a trial gets reset faults and a folder of its own, then drives the
 * bench's methods. A clean start finishes the old records first, while a start after a crash
 * leaves them as they lie. The bench, the host's records and the run's state are shared, so a
 * trial has to make its own start before it checks anything.
 */
#include "checks/renderer-ladder/record-bench.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <stdexcept>

#include "app/core/clocks/frame-pacer.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/settings-state.h"
#include "base/scoped-value.h"
#include "checks/renderer-ladder/trials.h"
#include "platform/storage/preferences.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using namespace renderer_state;
using base::ScopedValue;
using render_policy::HardwareAcceleration;

// Owns a new folder from construction to the end of the scope. A copy would delete the same folder
// a second time, so copying is ruled out.
class ScratchFolder {
 public:
  explicit ScratchFolder(const fs::path& parent) {
    const std::string stem = "renderer-records-" + std::to_string(frame_pacing::steady_now_ns()) + "-";
    for (u32 attempt = 0; attempt < 64; ++attempt) {
      path = parent / (stem + std::to_string(attempt));
      // create_directory gives false for a folder that is already there, as well as on an error,
      // so a folder of someone else's is not taken over; the next suffix is tried, from 0 to 63.
      if (std::error_code error; fs::create_directory(path, error)) return;
    }
    throw std::runtime_error("renderer ladder check: no scratch folder could be made");
  }
  ScratchFolder(const ScratchFolder&) = delete;
  ScratchFolder& operator=(const ScratchFolder&) = delete;
  // The error is dropped because a destructor that throws while another exception is under way
  // would end the program.
  ~ScratchFolder() {
    std::error_code ignored;
    fs::remove_all(path, ignored);
  }

  fs::path path;
};

// Takes the first name in SDL's own order that is not the software renderer, and gives an empty
// string if there is none.
std::string first_hardware_driver() {
  for (int i = 0; i < SDL_GetNumRenderDrivers(); ++i)
    if (const char* name = SDL_GetRenderDriver(i); name && name != platform::render_probe::software_renderer)
      return name;
  return {};
}

// The same machine for each trial, whatever this one is.
void run_trials(RecordBench& bench, std::span<const RecordTrial> trials, const std::string& record_driver) {
  for (const RecordTrial& trial : trials) {
    // The records of the trial before are finished while its faults and folder still hold, so
    // nothing of them is written into the new folder.
    bench.l.host.finish_records();
    bench.l.host.faults = {};
    // Every driver but the software one is refused, so a start comes out the same whatever card
    // the machine has.
    bench.l.host.faults.refuse = [](std::string_view driver) {
      return driver != platform::render_probe::software_renderer;
    };
    // 8 shifted by 30 bits is 8 GiB; the u64 keeps the shift from overflowing an int.
    bench.l.host.faults.machine_memory = u64{8} << 30;
    bench.l.host.faults.crash_evidence = false;
    bench.l.host.faults.record_driver = record_driver;
    bench.l.run.forced_rung.reset();
    bench.set_option({});
    bench.set_setting(HardwareAcceleration::basic);
    bench.use_folder(trial.name);
    bench.l.attempt(trial.name, [&] { trial.run(bench); });
  }
}

// Holds the changed options, setting, faults, rung and clock in scoped values, so they are put
// back on a normal end and on a throw alike, before try_records makes its last start.
void run_all_trials(RecordBench& bench) {
  RendererLadder& l = bench.l;
  Options& options = l.runtime.options;
  const ScopedValue capable{options.force_capable, true};
  const ScopedValue option{options.hardware_acceleration, std::nullopt};
  const ScopedValue setting{engine_settings_state(l.runtime).settings.hardware_acceleration,
                            HardwareAcceleration::basic};
  const ScopedValue faults{l.host.faults, {}};
  const ScopedValue rung{l.run.forced_rung, std::nullopt};
  // The stages read the bench's clock, which stands still until pass_start moves it, so a slow
  // machine cannot pass a stage by accident.
  const ScopedValue clock{l.host.stage_clock, [&bench] { return bench.clock_ns; }};
  l.trial = "records";
  l.show_main_menu();
  l.resize(1000, 750);
  run_trials(bench, start_record_trials(), "");
  run_trials(bench, failure_record_trials(), "");
  if (!bench.hardware_driver.empty()) return run_trials(bench, driver_record_trials(), bench.hardware_driver);
  std::puts("renderer ladder check: SDL has no hardware render driver; the cases that record one are left out");
}

}  // namespace

// The scratch folder is made before the bench and so outlives it. On both ways out the renderer is
// started once more with no folder, which lets go of the records before the destructor deletes
// them.
void try_records(RendererLadder& l) {
  const ScratchFolder scratch{l.reports};
  RecordBench bench{l, scratch.path, first_hardware_driver()};
  const auto leave_scratch = [&bench] {
    bench.folder.clear();
    bench.start();
  };
  try {
    run_all_trials(bench);
  } catch (...) {
    leave_scratch();
    throw;
  }
  leave_scratch();
  bench.frames();
}

void RecordBench::use_folder(const char* name) {
  folder = scratch / name;
  fs::create_directories(folder);
}

void RecordBench::start() {
  l.host.finish_records();
  start_after_crash();
}

// Leaves out finish_records, so the trial and sentinel of the last start stay on disk as a dead
// program would leave them. The old renderer's textures go first, while it still exists; then the
// host creates a renderer, decides the tier, and the runtime takes the pointer.
void RecordBench::start_after_crash() {
  Runtime& runtime = l.runtime;
  l.show_main_menu();
  release_renderer_textures(runtime);
  switch_accelerated_presentation(runtime, render_policy::RenderTier::standard, {});
  runtime.sdl.renderer = nullptr;
  l.host.create(runtime.sdl.window, l.host.faults, folder);
  // An empty folder stands for a start without records: nothing is forced and the setting is Off.
  const bool kept = !folder.empty();
  l.host.decide_start_tier({.option = {},
                            .force_capable = kept,
                            .records_on_disk = kept,
                            .setting = kept ? HardwareAcceleration::basic : HardwareAcceleration::off});
  runtime.sdl.renderer = l.host.renderer.get();  // only now, since the decision may have put another in its place
  take_renderer_names(runtime, &l.host);
  RenderRun& run = l.run;
  // A new process would begin with these empty. Left as they were, a notice or a strike of the
  // last start would be read as one of this start.
  run.rebuild_reason.clear();
  run.strike = {};
  run.device_lost_wait = false;
  run.reset_watch = {};
  run.pending_notices.clear();
  run.notice_wait = 0;
  run.frames_since_rebuild = 0;
  apply_output_mode(runtime);
}

// Each round tells of new records before it draws, so one frame is enough for a waiting notice to
// be noted.
void RecordBench::frames(u32 count) const {
  for (; count > 0; --count) {
    tell_renderer_records(l.runtime);
    l.draw();
  }
}

// Moves the clock on by 2 s at once and then draws 60 frames, so that the stage has both the time
// and the frames it asks for.
void RecordBench::pass_start() {
  clock_ns += 2'000'000'000;
  frames(60);
  l.expect(sentinel_at(SentinelStage::running), "the start-up stage did not pass after 60 frames and 2 s");
  l.expect(!trial(), "the trial stood after the stage passed");
}

void RecordBench::start_and_draw(u32 count) {
  start();
  frames(count);
}

void RecordBench::start_and_pass() {
  start_and_draw();
  pass_start();
}

Values RecordBench::file() const { return platform::preferences::load(folder / records_file_name); }

// Loads the file and changes one key, so that strikes and records already in it stay.
void RecordBench::leave_over_trial(const std::string& text) const {
  Values values = file();
  values["trial"] = text;
  platform::preferences::save(folder / records_file_name, values);
}

// The trial is taken out so that the sentinel is the one sign of a crash that the next start
// finds.
void RecordBench::leave_over_sentinel(const std::string& sentinel) const {
  Values values = file();
  values.erase("trial");
  platform::preferences::save(folder / records_file_name, values);
  platform::preferences::save(folder / sentinel_file_name, {{"starting", sentinel}});
}

void RecordBench::write_text(const fs::path& path, std::string_view text) const {
  std::ofstream out{path, std::ios::binary};
  // The flush brings a failed write to light here; left to the stream's destructor, it would go
  // unseen.
  if (!(out << text << std::flush))
    throw std::runtime_error("renderer ladder check: cannot write " + path_to_utf8(path));
}

// Puts a folder where the records file belongs. The folder inside it keeps it from being empty, so
// it cannot simply be removed or renamed over.
void RecordBench::block_file() const {
  unblock_file();
  fs::create_directories(folder / records_file_name / "blocked");
}

// remove_all takes a file as well as a folder, so this also deletes a real records file.
void RecordBench::unblock_file() const { fs::remove_all(folder / records_file_name); }

DriverRecords RecordBench::driver() const {
  const DriverRecords* found = find_driver(l.host.records.records, l.host.record_driver());
  return found ? *found : DriverRecords{};
}

bool RecordBench::no_driver_records() const {
  return std::ranges::all_of(l.host.records.records.drivers, &DriverRecords::empty);
}

bool RecordBench::sentinel_at(SentinelStage stage) const {
  const std::optional<Sentinel>& sentinel = l.host.records.sentinel();
  return sentinel && sentinel->stage == stage;
}

bool RecordBench::settled() const { return sentinel_at(SentinelStage::running) && !trial(); }

// Sentinel and trial are written apart, so both must be at the path stage and name the same path.
bool RecordBench::trying(AcceleratedPath path) const {
  return sentinel_at(SentinelStage::path) && l.host.records.sentinel()->path == path && trial() &&
         trial()->stage == SentinelStage::path && trial()->path == path;
}

std::size_t RecordBench::logged(std::string_view words) const {
  return static_cast<std::size_t>(std::ranges::count_if(
      l.host.records_log, [words](const std::string& line) { return line.find(words) != line.npos; }));
}

// Without a kind no notice may be pending; with one, exactly that notice. The second check asks
// the records for a next notice, and finding none shows that the told one was marked.
void RecordBench::expect_notice(std::optional<NoticeKind> kind) const {
  const std::vector<PendingNotice>& notices = l.run.pending_notices;
  l.expect(kind ? notices.size() == 1 && notices.front().kind == *kind : notices.empty(),
           "the main menu did not note one notice for each new record");
  l.expect(!kind || !next_notice(l.host.records.records, {}), "the notice did not mark the record told");
}

void RecordBench::set_setting(HardwareAcceleration tier) const {
  engine_settings_state(l.runtime).settings.hardware_acceleration = tier;
}

void RecordBench::set_option(std::optional<HardwareAcceleration> tier) const {
  l.runtime.options.hardware_acceleration = tier;
}

// Raises the dialog's count of retries and reports a change, as a press in the dialog would,
// without closing it. With no choice given the draft keeps its tier.
void RecordBench::retry_in_settings(std::optional<HardwareAcceleration> choice) const {
  open_engine_settings_dialog(l.runtime, ui::engine_settings::DialogKind::engine);
  ui::engine_settings::Dialog* dialog = engine_settings_dialog(l.runtime);
  l.expect(dialog, "the ZQ settings did not open");
  if (choice) dialog->draft.hardware_acceleration = *choice;
  ++dialog->acceleration_retries;
  take_engine_settings_action(l.runtime, ui::engine_settings::DialogAction::changed);
}

void RecordBench::close_settings(ui::engine_settings::DialogAction action) const {
  take_engine_settings_action(l.runtime, action);
}

}  // namespace zq::app
