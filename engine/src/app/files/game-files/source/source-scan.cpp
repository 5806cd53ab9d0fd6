/*
 * Runs a scan on a worker thread and publishes what it finds as a snapshot that can be read
 * meanwhile. start() sets up the Shared state and the worker; run_scan then describes chosen files
 * one by one, or checks a folder's names, lists it and plans the import. If the game lies in a
 * folder below, the worker ends with an offer, and use_nested() starts another one there. The
 * worker holds a plain pointer to Shared, so each path that replaces or frees that state joins the
 * thread first.
 */
#include "app/files/game-files/source/source-scan.h"

#include <algorithm>
#include <mutex>

#include "app/core/text/text-paths.h"

namespace zq::app::game_files {
namespace {

namespace fs = std::filesystem;
using Failure = ScanSnapshot::Failure;

// Needs at least one file. Keeps the leading components that all parents share: "/a/b/x" and
// "/a/c/y" give "/a". Paths are compared as spelled, and without a common start the result is
// empty.
fs::path common_folder(std::span<const fs::path> files) {
  fs::path common = files.front().parent_path();
  for (const fs::path& file : files) {
    const fs::path folder = file.parent_path();
    const auto end = std::mismatch(common.begin(), common.end(), folder.begin(), folder.end()).first;
    fs::path shorter;
    for (auto step = common.begin(); step != end; ++step) shorter /= *step;
    common = std::move(shorter);
  }
  return common;
}

// The entry's name is the path below `root` with "/", or the bare file name if there is no such
// path. A folder, or something that is neither file nor link, brings no error of its own and is
// reported as a missing file.
std::error_code describe_chosen_file(const fs::path& file, const fs::path& root, SourceEntry& entry) {
  const fs::path below = file.lexically_relative(root);
  entry.name = path_to_utf8(below.empty() || below == "." ? file.filename() : fs::path{below.generic_u8string()});
  std::error_code error;
  const fs::directory_entry found{file, error};
  if (!error && describe_entry(found, entry, error) && !entry.folder) return {};
  return error ? error : std::make_error_code(std::errc::no_such_file_or_directory);
}

}  // namespace

struct SourceScan::Shared {
  // The worker's own while it runs.
  GameFilesHooks hooks;
  ImportPaths paths;
  ScanRequest request;
  fs::path source;
  std::string label;

  // Guards `view`, which the worker changes while others copy it.
  mutable base::threads::Mutex lock{};
  ScanSnapshot view{};
  std::atomic<bool> cancel = false, busy = false;

  // Fields set in one call appear together in a snapshot; fields set in two calls may be seen half
  // done.
  template <class Change>
  void publish(const Change& change) {
    const std::lock_guard guard{lock};
    change(view);
  }
  void enter(ScanPhase phase) {
    publish([phase](ScanSnapshot& now) { now.phase = phase; });
  }
  void fail(Failure failure, const std::string& message = {}) {
    publish([&](ScanSnapshot& now) {
      now.phase = ScanPhase::failed;
      now.failure = failure;
      now.message = message;
    });
  }

  void run_scan();
  void scan_files();
  void scan_folder();
  void plan_folder(bool beside);
  ImportPlan make_plan(const fs::path& from, const std::string& name, std::vector<SourceEntry> entries) const;
  std::optional<GameInstall> inspect(const ImportPlan& plan) const;
};

void SourceScan::Shared::run_scan() {
  try {
    const bool files = request.kind == SourceKind::demo_installer || request.kind == SourceKind::archives;
    files ? scan_files() : scan_folder();
  } catch (const std::exception& error) {
    fail(Failure::unreadable, error.what());
  }
  // Comes last, after the outcome is published, so whoever sees the worker no longer busy also
  // finds its final phase.
  busy = false;
}

ImportPlan SourceScan::Shared::make_plan(const fs::path& from, const std::string& name,
                                         std::vector<SourceEntry> entries) const {
  // Only kinds that add to the game folder need to know what is in it; for the others plan_import
  // gets null.
  std::optional<InstalledSummary> installed;
  if (request.kind == SourceKind::archives || request.kind == SourceKind::additions_folder) {
    installed = summarize_installed(hooks, paths);
  }
  ImportPlan plan = plan_import(request.kind, from, name, std::move(entries), installed ? &*installed : nullptr);
  plan.move_files = request.move_files;
  return plan;
}

void SourceScan::Shared::scan_files() {
  const bool demo = request.kind == SourceKind::demo_installer;
  std::vector<fs::path> files;
  for (const std::string& path : request.paths) files.push_back(path_from_utf8(path));
  // The demo's plan has the installer itself as its source, while other files are planned from the
  // folder they share.
  const fs::path root = demo ? files[0].parent_path() : common_folder(files);
  std::vector<SourceEntry> entries;
  for (const fs::path& file : files) {
    if (const std::error_code error = describe_chosen_file(file, root, entries.emplace_back())) {
      return fail(Failure::unreadable, path_to_utf8(file.filename()) + ": " + error.message());
    }
  }
  const auto plan =
      std::make_shared<const ImportPlan>(make_plan(demo ? files[0] : root, request.label, std::move(entries)));
  // Published before the demo is checked, so a refused installer still shows its plan and size
  // beside the failure.
  publish([&plan](ScanSnapshot& now) {
    now.plan = plan;
    now.files = static_cast<u32>(plan->files.size());
    now.bytes = plan->bytes;
  });
  if (demo && !(files.size() == 1 && plan->files.size() == 1 && has_installer_size(plan->bytes))) {
    return fail(
        Failure::not_demo_installer,
        path_to_utf8(files[0].filename()) + " is not the release of the Brunmark demo (1997) that Zaqmire recognises.");
  }
  enter(ScanPhase::planned);
}

void SourceScan::Shared::scan_folder() {
  const NameCheck names = check_names(hooks, paths, source);
  // The names go out before the phase does: use_nested() reads the folders from the snapshot as
  // soon as it sees nested_offer.
  publish([&names](ScanSnapshot& now) { now.names = names; });
  if (cancel) return fail(Failure::stopped);
  if (!names.error.empty()) return fail(Failure::unreadable, names.error);
  switch (names.verdict) {
    case NameCheck::Verdict::below:
      return enter(ScanPhase::nested_offer);
    case NameCheck::Verdict::no_game:
      return fail(Failure::not_a_game, describe_archive_problem({}));
    case NameCheck::Verdict::game_folder:
      return enter(ScanPhase::already_there);
    case NameCheck::Verdict::here:
    case NameCheck::Verdict::beside:
      return plan_folder(names.verdict == NameCheck::Verdict::beside);
  }
}

void SourceScan::Shared::plan_folder(bool beside) {
  const auto count = [this](u32 files, u64 bytes) {
    publish([=](ScanSnapshot& now) {
      now.files = files;
      now.bytes = bytes;
    });
  };
  // A cancelled listing is incomplete with an empty error, so the cancel must be tested before
  // `complete`, or it would show as unreadable without a message.
  Listing listing = list_source(hooks, source, any_depth, {&cancel, count});
  if (cancel) return fail(Failure::stopped);
  if (!listing.complete) return fail(Failure::unreadable, listing.error);

  ImportPlan plan = make_plan(source, label, std::move(listing.entries));
  // Only a whole game folder with the same parent as the destination may become the game folder by
  // itself; additions beside it are still planned file by file.
  plan.move_source = beside && request.kind == SourceKind::game_folder;
  if (cancel) return fail(Failure::stopped);
  // Looking into files that are only online would download them.
  const bool online = std::ranges::any_of(plan.files, &PlannedFile::online_only);
  // An empty `install` means that nothing was asked or can be told, not that the game fails to
  // start. It is worked out before `plan` is moved into the snapshot.
  std::optional<GameInstall> install = request.whole_source && !online ? inspect(plan) : std::nullopt;
  if (cancel) return fail(Failure::stopped);
  publish([&](ScanSnapshot& now) {
    now.plan = std::make_shared<const ImportPlan>(std::move(plan));
    now.install = std::move(install);
    now.online_files = online;
    now.phase = ScanPhase::planned;
  });
}

// What the game would be after the import, where that can be told before it.
std::optional<GameInstall> SourceScan::Shared::inspect(const ImportPlan& plan) const {
  // A replacing source is inspected by itself, and only with archives at its top. Otherwise the
  // installed game is inspected, with the source as its mod folder or laid over it. The mod choice
  // is a copy, so the request stays as it was given.
  const ImportMode mode = import_mode_of(plan);
  ModChoice choice = request.mod_choice;
  InspectionPlaces places{paths.data_folder};
  if (mode == ImportMode::replace) {
    return plan.archives_at_top ? std::optional{inspect_game_install(source, choice, places)} : std::nullopt;
  }
  if (!is_folder(paths.destination)) return {};
  if (mode == ImportMode::mod) {
    choice.mod_folder = source;
  } else {
    if (std::ranges::any_of(plan.already_installed, is_archive_name)) return {};  // the source's would hide it
    places.overlay = source;
  }
  return inspect_game_install(paths.destination, choice, places);
}

SourceScan::SourceScan() = default;

SourceScan::~SourceScan() {
  // The flag lets the worker stop early; the join then keeps Shared alive until it has ended.
  cancel();
  base::threads::join_thread(worker_);
}

bool SourceScan::start(const GameFilesHooks& hooks, const ImportPaths& paths, ScanRequest request, std::string& error) {
  if (busy() || request.paths.empty()) {
    error = busy() ? "a scan is already running" : "nothing was chosen";
    return false;
  }
  // The worker clears `busy` shortly before its thread ends, so a finished scan must still be
  // joined before Shared is replaced.
  base::threads::join_thread(worker_);
  const fs::path source = without_last_separator(path_from_utf8(request.paths[0]));
  const std::string label = request.label.empty() ? path_to_utf8(source.filename()) : request.label;
  // Source and label are worked out beforehand, as the request is moved away within this list.
  shared_.reset(new Shared{hooks, paths, std::move(request), source, label});
  return start_worker(error);
}

bool SourceScan::use_nested(std::size_t index, std::string& error) {
  const ScanSnapshot now = snapshot();
  const bool offered = now.phase == ScanPhase::nested_offer;  // its last deed, though it may not have ended yet
  if (!offered || index >= now.names.folders.size()) {
    error = !offered && (!shared_ || busy()) ? "no scan waits for a folder below" : "no such folder below";
    return false;
  }
  // The offer can be seen before the worker has ended, and until then source and label are its
  // own.
  base::threads::join_thread(worker_);
  shared_->source /= path_from_utf8(now.names.folders[index]);
  // Choosing "Disc/Game" below the label "Games" gives "Games › Disc › Game".
  for (const std::string_view component : components_of(now.names.folders[index])) {
    shared_->label.append(shared_->label.empty() ? "" : " › ").append(component);
  }
  shared_->cancel = false;
  // Back to `looking` and without the old offer, so the same offer can't be taken twice.
  shared_->view = {};
  return start_worker(error);
}

bool SourceScan::start_worker(std::string& error) {
  // Set before the thread starts: afterwards it could overwrite the false of a worker that was
  // already done.
  shared_->busy = true;
  const auto work = [](void* shared) { static_cast<Shared*>(shared)->run_scan(); };
  if (base::threads::start_thread(worker_, work, shared_.get())) return true;
  shared_->busy = false;
  error = "the scan could not start";
  shared_->fail(Failure::unreadable, error);
  return false;
}

void SourceScan::cancel() {
  if (!shared_) return;
  shared_->cancel = true;
  const ScanPhase phase = snapshot().phase;  // a worker that still looks sees the flag by itself
  // In these two phases the worker has nothing left to do and won't look at the flag, so the phase
  // is changed here. A planned or failed scan keeps its result.
  if (phase == ScanPhase::nested_offer || phase == ScanPhase::already_there) shared_->fail(Failure::stopped);
}

bool SourceScan::busy() const { return shared_ && shared_->busy; }

ScanSnapshot SourceScan::snapshot() const {
  // Before the first start this looks like a scan in phase `looking`; busy() tells the two apart.
  if (!shared_) return {};
  const std::lock_guard guard{shared_->lock};
  return shared_->view;
}

}  // namespace zq::app::game_files
