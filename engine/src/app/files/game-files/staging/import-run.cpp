/*
 * Brings the chosen files of a plan into the staging folder on a worker thread and reports how far
 * it is. start fills a Shared and hands it to the worker, which selects files, prepares the
 * folder, copies and checks; a step that answers false has already set the final phase. The screen
 * reads only snapshots of the view, which is guarded by a lock, while stop and expire merely set
 * atomic flags. The state file is written before anything is tidied away, and again as checked
 * once the copy is found playable.
 */
#include "app/files/game-files/staging/import-run.h"

#include <algorithm>
#include <mutex>

#include "app/core/text/text-paths.h"
#include "app/files/game-files/source/space-need.h"
#include "app/files/game-files/staging/chunked-copy.h"
#include "app/files/game-files/staging/import-state.h"
#include "app/files/game-files/staging/staging-folder.h"

namespace zq::app::game_files {
namespace {

namespace fs = std::filesystem;

// The default also takes `copied`, which comes here when a copy was reported but isn't in the
// staging folder.
RunFailure failure_of(CopyOutcome outcome) {
  switch (outcome) {
    case CopyOutcome::no_space:
      return RunFailure::disk_full;
    case CopyOutcome::source_gone:
      return RunFailure::source_gone;
    case CopyOutcome::not_downloaded:
      return RunFailure::download_failed;
    case CopyOutcome::refused:
      return RunFailure::access_denied;
    case CopyOutcome::changed:
      return RunFailure::source_changed;
    default:
      return RunFailure::copy_failed;
  }
}

// The folder itself counts as inside, as its way is ".". A neighbour gives "../b" and is outside;
// so is a path for which no way can be found.
bool lies_in(const fs::path& folder, const fs::path& path) {
  std::error_code error;
  const fs::path way = fs::relative(path, folder, error);
  return !way.empty() && *way.begin() != "..";
}

}  // namespace

// What ImportRun, its worker and the expiry callback have in common. The worker holds only a plain
// pointer, so ImportRun must join it before letting go of this object, as start and the destructor
// do.
struct ImportRun::Shared : std::enable_shared_from_this<Shared> {
  // Set before the worker starts, and then its own.
  GameFilesHooks hooks;
  ImportPaths paths;
  std::shared_ptr<const ImportPlan> plan;
  Switches switches;
  RunRequest request;
  ImportState state;
  // Points into plan->files, which the shared plan keeps alive.
  std::vector<const PlannedFile*> selected;
  // Counted up by select_files and down by count_file; a part is complete at 0.
  std::array<u32, part_count> left_of_part{};  // files
  std::vector<u32> left_of_mod;

  // Guards the view, which the worker writes and snapshot copies.
  mutable base::threads::Mutex lock;
  RunSnapshot view;
  std::atomic<u64> live_bytes = 0;  // of the file that is being copied
  std::atomic<bool> stop = false, expired = false, running = false;

  void run_import();
  void select_files();
  bool prepare_staging();
  bool copy_files();
  bool bring_in(const PlannedFile& file);
  bool copy(const PlannedFile& file, const fs::path& staged);
  void check();
  GameInstall inspect() const;
  fs::path staged_mod_folder() const;

  // Expired is set first, so that a worker that sees stop also sees why.
  void run_expired() {
    expired = true;
    stop = true;
  }

  // What the screen is told. Those that end the run answer false.
  void begin_file(const PlannedFile& file);
  bool count_file(const PlannedFile& file, u64 bytes, bool kept);
  void enter(RunPhase phase);
  bool end_stopped();
  bool fail(RunFailure failure, const std::string& message, const std::string& file = {});
};

// An exception must not leave the thread, so it becomes a failed run. Running is cleared last:
// once busy() is false, the view has its final phase.
void ImportRun::Shared::run_import() {
  try {
    select_files();
    if (prepare_staging() && copy_files()) check();
  } catch (const std::exception& error) {
    fail(RunFailure::copy_failed, error.what());
  }
  running = false;
}

// Counts just the files that copy_files will go through, or the parts and mods would not reach 0.
// An index outside the plan's mods throws here and fails the run.
void ImportRun::Shared::select_files() {
  left_of_mod.assign(plan->mods.size(), 0);
  for (const PlannedFile& file : plan->files) {
    if (!switched_on(file, switches)) continue;
    selected.push_back(&file);
    if (file.size_known) state.bytes += file.bytes;
    ++left_of_part[index_of(file.part)];
    if (file.mod_index) ++left_of_mod.at(*file.mod_index);
  }
  state.files = static_cast<u32>(selected.size());
  state.mode = request.mode;
  state.kind = plan->kind;
  state.location = plan->source_name;
  state.parts = switches.parts;
  for (std::size_t i = 0; i < plan->mods.size(); ++i) {
    if (!switches.mod_on(i)) state.mod_off.push_back(plan->mods[i].place);
  }
  if (request.mode == ImportMode::mod && !plan->mods.empty()) state.mod_id = plan->mods[0].folder;
  if (plan->move_source) state.move_source = path_to_utf8(plan->source);
}

bool ImportRun::Shared::prepare_staging() {
  if (lies_in(paths.staging_folder, plan->source)) {  // tidying would remove it
    return fail(RunFailure::staging_failed, "the chosen files lie in the staging folder");
  }
  std::error_code error;
  fs::create_directories(paths.staging_folder, error);
  if (error) return fail(RunFailure::staging_failed, error.message());
  // create_directories is content with a link to a folder; symlink_status doesn't follow it, so a
  // link is turned down.
  if (!fs::is_directory(fs::symlink_status(paths.staging_folder, error))) {
    return fail(RunFailure::staging_failed, "the staging folder could not be made");
  }
  // Before anything is taken away: a checked copy that waits there is one no longer.
  std::string reason;
  if (!write_import_state(paths.state_file, state, &reason)) return fail(RunFailure::staging_failed, reason);
  std::unordered_set<std::string> planned;
  // For a moved source the set stays empty, because none of its files are staged.
  for (const PlannedFile* file : selected) {
    if (!plan->move_source) planned.insert(file->target);
  }
  tidy_staging(paths.staging_folder, planned);

  const std::lock_guard guard{lock};
  view.phase = RunPhase::copying;
  view.total_bytes = plan->move_source ? 0 : state.bytes;
  view.total_files = state.files;
  view.mod_states.assign(plan->mods.size(), CopyState::not_begun);
  return true;
}

bool ImportRun::Shared::copy_files() {
  // The source folder itself is what a commit renames, so its files only count as kept, with 0
  // bytes to match a total of 0.
  if (plan->move_source) {
    for (const PlannedFile* file : selected) count_file(*file, 0, true);
    return true;
  }
  // The hook may hold this callback longer than the run lives. A weak pointer makes a late call do
  // nothing and doesn't keep the run in memory.
  const auto expire = [shared = weak_from_this()] {
    if (const auto alive = shared.lock()) alive->run_expired();
  };
  if (hooks.keep_running) hooks.keep_running(true, expire);
  // Ends at the first file that fails or is stopped; keep_running is then switched off on that way
  // too.
  const bool complete = std::ranges::all_of(selected, [this](const PlannedFile* file) { return bring_in(*file); });
  if (hooks.keep_running) hooks.keep_running(false, expire);
  return complete;
}

// Takes the cheapest way that works: a matching staged file is kept, then a move is tried if the
// plan allows it, and only then is the file copied.
bool ImportRun::Shared::bring_in(const PlannedFile& file) {
  if (stop) return end_stopped();
  const fs::path staged = paths.staging_folder / path_from_utf8(file.target);
  begin_file(file);
  if (staged_matches(staged, file)) return count_file(file, file.bytes, true);
  if (passes_through_link(paths.staging_folder, staged)) {
    return fail(RunFailure::staging_failed, "a part of its path in the staging folder is a link", file.target);
  }
  std::error_code error;
  fs::create_directories(staged.parent_path(), error);
  if (error) return fail(RunFailure::staging_failed, error.message(), file.target);
  // space_need left out files of unknown size, so the margin is tested before each of them.
  // Unknown free space passes, as value_or then gives the margin itself.
  if (!file.size_known && free_space_at(hooks, paths.staging_folder).value_or(space_margin) < space_margin) {
    return fail(RunFailure::disk_full, std::make_error_code(std::errc::no_space_on_device).message(), file.target);
  }
  if (plan->move_files && begin_move(source_path_of(*plan, file), staged)) {
    return count_file(file, file.size_known ? file.bytes : 0, false);
  }
  return copy(file, staged);
}

// Either the hook or chunked_copy writes to the partial name, and the finished file must then
// stand at `staged`. The hook also gets chunked_copy in the order, to use once it has fetched the
// source.
bool ImportRun::Shared::copy(const PlannedFile& file, const fs::path& staged) {
  const FileCopy order{.source = path_to_utf8(source_path_of(*plan, file)),
                       .target = path_to_utf8(staged).append(partial_ending),
                       .size = file.bytes,
                       .known = file.size_known,
                       .time = file.modified,
                       .progress = &live_bytes,
                       .stop = &stop,
                       .copy = chunked_copy};
  std::string reason;
  const CopyOutcome outcome =
      hooks.copy_file ? hooks.copy_file(order, reason) : chunked_copy(order.source, order, reason);
  std::error_code error;
  if (outcome == CopyOutcome::copied) {
    // The report of success is not enough: a file must be found under its final name. Its size on
    // the disk is counted when the plan knows none.
    const u64 size = fs::file_size(staged, error);
    if (!error) return count_file(file, file.size_known ? file.bytes : size, false);
    reason = "the copy did not arrive in the staging folder";
  }
  fs::remove(path_from_utf8(order.target), error);
  // Takes the bytes of the unfinished file out of later snapshots.
  live_bytes = 0;
  return outcome == CopyOutcome::stopped ? end_stopped() : fail(failure_of(outcome), reason, file.target);
}

// Without a requested check there is no install, and the copy counts as playable. A copy that
// can't be played also ends in phase checked, so a reader must look at the failure too; only the
// state file is not marked then.
void ImportRun::Shared::check() {
  std::optional<GameInstall> install;
  if (request.check) {
    enter(RunPhase::checking);
    install = inspect();
  }
  const bool playable = !install || usable(*install);
  if (playable) {
    // Flushed before the state says checked, or a power cut could leave that word beside files
    // that never reached the disk.
    flush_staging(paths.staging_folder);
    state.phase = ImportPhase::checked;
    write_import_state(paths.state_file, state);  // without it, the next start only offers to go on copying
  }
  {
    // Set before the phase changes, so whoever sees checked also sees the result.
    const std::lock_guard guard{lock};
    view.install = std::move(install);
    if (!playable) view.failure = RunFailure::cannot_play;
  }
  enter(RunPhase::checked);
}

// A replacement is looked at by itself, in its source or in staging. An addition is looked at as
// the game folder with staging laid over it, and a mod as the game folder with the mod's folder,
// staged unless the request names one.
GameInstall ImportRun::Shared::inspect() const {
  ModChoice choice = request.mod;
  InspectionPlaces places{paths.data_folder};
  if (request.mode == ImportMode::replace) {
    return inspect_game_install(plan->move_source ? plan->source : paths.staging_folder, choice, places);
  }
  if (request.mode == ImportMode::add) {
    places.overlay = paths.staging_folder;
  } else if (choice.mod_folder.empty()) {
    choice.mod_folder = staged_mod_folder();
  }
  return inspect_game_install(paths.destination, choice, places);
}

// Empty when nothing of the mod had to be copied.
fs::path ImportRun::Shared::staged_mod_folder() const {
  for (const PlannedFile* file : selected) {
    const auto components = components_of(file->target);
    // A file needs two folders above it to show the mod's place: "mods/a/x.zip" gives "mods/a",
    // while "mods/x.zip" is passed over.
    if (components.size() < 3) continue;
    return paths.staging_folder / path_from_utf8(components[0]) / path_from_utf8(components[1]);
  }
  return {};
}

void ImportRun::Shared::begin_file(const PlannedFile& file) {
  const std::lock_guard guard{lock};
  view.current_file = last_component(file.target);
  view.waiting = file.online_only;
  view.part_states[index_of(file.part)] = CopyState::copying;
  if (file.mod_index) view.mod_states[*file.mod_index] = CopyState::copying;
}

// Moves a finished file from live_bytes to copied_bytes and marks its part or mod complete with
// the last one. It answers true so that bring_in can return it directly.
bool ImportRun::Shared::count_file(const PlannedFile& file, u64 bytes, bool kept) {
  const std::lock_guard guard{lock};
  live_bytes = 0;  // under the lock, or a snapshot could count the file twice
  view.copied_bytes += bytes;
  ++view.copied_files;
  view.kept_files += kept;
  if (--left_of_part[index_of(file.part)] == 0) view.part_states[index_of(file.part)] = CopyState::complete;
  if (file.mod_index && --left_of_mod[*file.mod_index] == 0) view.mod_states[*file.mod_index] = CopyState::complete;
  return true;
}

void ImportRun::Shared::enter(RunPhase phase) {
  const std::lock_guard guard{lock};
  view.phase = phase;
  view.current_file.clear();
  view.waiting = false;
  // A run that expires after it has finished or failed is not shown as expired.
  view.expired = phase == RunPhase::stopped && expired;
}

bool ImportRun::Shared::end_stopped() {
  enter(RunPhase::stopped);
  return false;
}

// The reason is in the view before the phase says failed. The lock is let go in between, because
// enter takes it itself.
bool ImportRun::Shared::fail(RunFailure failure, const std::string& message, const std::string& file) {
  {
    const std::lock_guard guard{lock};
    view.failure = failure;
    view.message = message;
    view.failing_file = file;
  }
  enter(RunPhase::failed);
  return false;
}

ImportRun::ImportRun() = default;

ImportRun::~ImportRun() {
  stop();
  join();
}

// Turns down a run that would overwrite the state of a waiting replacement, unless it is a
// replacement too. When it answers true, the outcome comes only through snapshot.
bool ImportRun::start(const GameFilesHooks& hooks, const ImportPaths& paths, std::shared_ptr<const ImportPlan> plan,
                      const Switches& switches, const RunRequest& request, std::string& error) {
  if (busy()) return failed(&error, "a copy is already running");
  if (!plan) return failed(&error, "there is nothing to copy");
  if (request.mode == ImportMode::remove) return failed(&error, "a removal copies nothing");
  const std::optional<ImportState> earlier = read_import_state(paths.state_file);
  if (earlier && earlier->replacement_waits() && request.mode != ImportMode::replace) {
    return failed(&error, replacement_waits_text);
  }
  // The last worker may still be on its way out after clearing running, and it uses the object
  // that is replaced next.
  join();
  shared_ = std::make_shared<Shared>();
  shared_->hooks = hooks;
  shared_->paths = paths;
  shared_->plan = std::move(plan);
  shared_->switches = switches;
  shared_->request = request;
  // The run rewrites the state file, so removals that still wait there must be carried over.
  if (earlier) shared_->state.remove = earlier->remove;
  // Set before the thread starts; set later, it could overwrite the false of a worker that is
  // already done.
  shared_->running = true;
  const auto work = [](void* shared) { static_cast<Shared*>(shared)->run_import(); };
  if (base::threads::start_thread(worker_, work, shared_.get())) return true;
  shared_->running = false;
  error = "the copy could not start";
  // Puts the failure into the view as well, so that a snapshot shows it.
  return shared_->fail(RunFailure::staging_failed, error);
}

// Only asks: the worker notices between files, and chunked_copy between chunks. Use join to wait
// for the end.
void ImportRun::stop() {
  if (shared_) shared_->stop = true;
}

void ImportRun::expire() {
  if (shared_) shared_->run_expired();
}

void ImportRun::join() { base::threads::join_thread(worker_); }

bool ImportRun::busy() const { return shared_ && shared_->running; }

RunSnapshot ImportRun::snapshot() const {
  if (!shared_) return {};
  const std::lock_guard guard{shared_->lock};
  RunSnapshot now = shared_->view;
  // With 30 MB in finished files and 4 MB of the current one, it shows 34 MB. count_file moves the
  // bytes under the same lock, so they are not counted twice.
  now.copied_bytes += shared_->live_bytes;
  return now;
}

}  // namespace zq::app::game_files
