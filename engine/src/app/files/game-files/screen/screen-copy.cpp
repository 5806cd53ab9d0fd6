// The game-files screen from the start of a copy until its files are in place.
#include <utility>

#include "app/core/text/text-paths.h"
#include "app/files/game-files/screen/screen-state.h"
#include "app/files/game-files/source/space-need.h"
#include "app/files/game-files/staging/commit.h"
#include "app/files/game-files/staging/staging-folder.h"

namespace zq::app {

using namespace game_files;
using State = GameFilesScreen::State;

namespace {

// Failures without a case of their own are shown as an unreadable source.
State::Problem problem_of(RunFailure failure) {
  switch (failure) {
    case RunFailure::disk_full:
      return State::Problem::disk_full;
    case RunFailure::download_failed:
      return State::Problem::download_failed;
    case RunFailure::access_denied:
      return State::Problem::access_withdrawn;
    case RunFailure::source_changed:
      return State::Problem::source_changed;
    case RunFailure::staging_failed:
      return State::Problem::staging_unwritable;
    default:
      return State::Problem::source_unreadable;
  }
}

std::string stopped_after(u64 bytes) { return "the copy stopped after " + std::to_string(bytes) + " bytes"; }

}  // namespace

// Needs a plan. It is worked out anew by `start_run`, `take_checked` and `commit`, so `replacing`
// must not change between the start of a copy and its commit.
ImportMode State::run_mode() const {
  const bool demo_beside_game = plan->kind == SourceKind::demo_installer && request.manage && !replacing;
  return demo_beside_game ? ImportMode::add : import_mode_of(*plan);
}

void State::continue_copy(bool anew) {
  // Worked out before the reset below, because it asks whether there is a run at all.
  const bool outdated = run && run_view.failure == RunFailure::source_changed;
  run.reset();
  if (anew) discard_import(paths);
  if (!outdated) {
    start_run();
    return;
  }
  // The plan would fail at the same file again.
  const bool of_files = plan->kind == SourceKind::archives;
  // Archives are scanned again by the paths that are held; other kinds by the one source that the
  // plan names.
  start_scan({plan->kind, of_files ? held_sources : std::vector{path_to_utf8(plan->source)}, plan->move_files,
              plan->source_name});
}

bool State::start_run() {
  if (!plan) return false;
  retry_action = Retry::copy;
  run.reset();
  update_space();
  // Measured before the run starts, so it counts just what an earlier copy has left.
  const u64 staged = staged_bytes(paths.staging_folder);
  RunRequest order{run_mode(), request.mod_choice};
  if (order.mode == ImportMode::mod) order.mod.mod_folder.clear();
  std::string error;
  if (!run.emplace().start(hooks, paths, plan, switches, order, error)) {
    run.reset();
    show_problem(Problem::staging_unwritable, error);
    return false;
  }
  tell_game_files("copying " + std::to_string(plan->files.size()) + " files (" + std::to_string(model.source_bytes) +
                  " bytes) from " + plan->source_name);
  if (staged) tell_game_files("continuing: " + std::to_string(staged) + " bytes already copied are kept");

  // The view of the run before must go: `poll_run` returns at once while the view shows an ended
  // phase, and the new run would never be followed.
  run_view = {};
  time_left = TimeLeft{SDL_GetTicksNS()};
  stop_asked = restart_on_return = false;
  model.current_file.clear();
  model.seconds_left.reset();
  model.done_bytes = staged;
  // What is kept counts as done and is part of the total: 300 bytes staged and 700 in
  // `source_bytes` start the display at 300 of 1000.
  model.total_bytes = staged + model.source_bytes;
  model.banner = Banner::none;
  show_copy_states(model.parts, row_sources, run_view);
  set_step(Step::copying);
  return true;
}

void State::poll_run() {
  // The phases are compared by order: checked and those after it are ends. Once the view holds
  // one, this line keeps it from being taken a second time.
  if (!run || run_view.phase >= RunPhase::checked) return;  // its end was taken already
  const RunPhase before = std::exchange(run_view, run->snapshot()).phase;
  switch (run_view.phase) {
    case RunPhase::starting:
      return;
    case RunPhase::copying:
      return update_progress();
    case RunPhase::checking:
      // Checking can last for many passes; the step is set only on the first of them.
      if (before != RunPhase::checking) set_step(Step::checking);
      return;
    case RunPhase::checked:
      return take_checked();
    case RunPhase::stopped:
      return take_stop();
    case RunPhase::failed:
      return take_run_failure();
  }
}

void State::update_progress() {
  // Swaps the new value in and notes whether it differs. This sets `animating` and not `dirty`, so
  // progress is repainted at the slower worker pace instead of in every pass.
  const auto show = [this](auto& shown, const auto& now) { animating |= std::exchange(shown, now) != now; };
  show(model.done_bytes, run_view.copied_bytes);
  show(model.total_bytes, run_view.total_bytes);
  show(model.current_file, run_view.current_file);
  show(model.downloading, run_view.waiting);
  show(model.seconds_left, time_left.update(SDL_GetTicksNS(), run_view.copied_bytes, run_view.total_bytes));
  animating |= show_copy_states(model.parts, row_sources, run_view);
}

// --- Ends of a copy ---

void State::stop_copy() {
  if (!run) return;
  // Set before any path to `take_stop`, which uses it to tell the player's stop from a time away
  // that ran out.
  stop_asked = true;
  if (run_view.phase == RunPhase::stopped) return take_stop();  // it was only waiting for the player to come back
  run->stop();
  run->join();
  // The worker has been joined, so this takes its final phase. That need not be a stop: a copy
  // that was checked or failed just before is taken as such.
  poll_run();
}

void State::discard_copy() {
  // Drops the scan and the run before their staged files are discarded. If discarding fails, that
  // is only logged and the screen still goes home.
  give_up_source();
  std::string error;
  if (!discard_import(paths, &error)) tell_game_files("the copy was not discarded: " + error);
  go_home();
}

void State::take_stop() {
  const std::string stopped = stopped_after(staged_bytes(paths.staging_folder));
  // The source stays held here, unlike after a stop by the player, because `take_return` starts
  // the copy again from the same plan. A later `stop_copy` comes back here with `stop_asked` set
  // and ends it.
  if (run_view.expired && !stop_asked) {
    tell_game_files(stopped + " when the time away ran out; it goes on when the game is back");
    restart_on_return = true;
    return;
  }
  tell_game_files(stopped + " (kept)");
  give_up_source();
  go_home();  // which offers to continue
}

void State::take_run_failure() {
  // Asks the staging folder and not the run, since what lies there is what a continued copy starts
  // from.
  model.stopped_bytes = staged_bytes(paths.staging_folder);
  model.stopped_total_bytes = run_view.total_bytes;
  const std::string& file = run_view.failing_file;
  tell_game_files(stopped_after(model.stopped_bytes) + ": " + run_view.message +
                  (file.empty() ? "" : " (" + file + ")"));
  show_problem(problem_of(run_view.failure), run_view.message, file);
}

void State::take_checked() {
  if (run_view.kept_files) tell_game_files(std::to_string(run_view.kept_files) + " files already copied were kept");
  // Without an install to describe, the run's own message serves as the reason.
  if (!run_view.install || !usable(*run_view.install)) {
    const std::string reason = run_view.install ? describe_install_problem(*run_view.install) : run_view.message;
    tell_game_files("checked: cannot be played: " + reason);
    return show_problem(Problem::cannot_play, reason);
  }
  tell_game_files("checked: the copy can be played");
  // From here on the copy is complete, so trying again means the commit and not another copy.
  retry_action = Retry::commit;
  // Only a replacement under a running game has to wait for the next start; additions, and a first
  // import without a game to manage, are committed at once.
  if (run_mode() != ImportMode::replace || !request.manage) return commit();

  // The running game reads the folder that is to be replaced.
  std::string error;
  if (!schedule_replacement(paths, &error)) return show_problem(Problem::staging_unwritable, error);
  tell_game_files("the copy replaces the game folder at the next start");
  give_up_source();
  go_home();
}

void State::commit() {
  const ImportMode mode = run_mode();
  const CommitResult done = commit_import(hooks, paths, mode, model.backed_up);
  // Stands before the check of `done.ok`, so an earlier folder that a failed commit reports is
  // remembered too. `show_ready` tells its size.
  if (!done.earlier_folder.empty()) earlier_folder = done.earlier_folder;
  if (!done.ok) {
    tell_game_files("not committed: " + done.message);
    return show_problem(Problem::staging_unwritable, done.message);
  }
  const std::string kept = " (the earlier folder is kept as " + path_to_utf8(done.earlier_folder) + ")";
  tell_game_files("committed to " + path_to_utf8(paths.destination) + (done.earlier_folder.empty() ? "" : kept));
  // Comes after the check of `done.ok`, so a failed commit leaves the moves unfinished, and before
  // the source is given up.
  finish_moves(paths, *plan);
  give_up_source();
  if (mode == ImportMode::replace) return show_ready(*run_view.install);
  go_home();
  // Set after `go_home`, so that nothing it does to the model can replace this banner.
  model.added_count = run_view.total_files;
  model.added_from = plan->source_name;
  model.kept_names = plan->already_installed;
  model.banner = Banner::files_added;
}

void State::show_ready(const GameInstall& install) {
  // Read from the folder anew and not from the plan, because `manage_check` comes here without any
  // copy.
  const InstalledSummary installed = summarize_installed(hooks, paths);
  model.parts_present = parts_present(installed);
  model.source_is_installer = installed.demo_only;
  model.used_bytes = installed.bytes;
  model.free_bytes = free_space_at(hooks, paths.destination);
  model.unreadable_archives.clear();
  for (const SkippedArchive& skipped : install.skipped) {
    model.unreadable_archives.push_back(path_to_utf8(skipped.archive.filename()));
  }
  model.old_folder_bytes = folder_bytes(earlier_folder);
  model.banner = Banner::none;
  set_step(Step::ready_to_play);
}

void State::manage_check() {
  const GameInstall install = inspect_game_install(paths.destination, request.mod_choice, {paths.data_folder});
  usable(install) ? show_ready(install) : show_problem(Problem::cannot_play, describe_install_problem(install));
}

// The player may be back before the copy has noticed that its time ran out, so this asks in every pass.
void State::take_return() {
  if (!active) return;
  // `copying_when_away` is cleared only once `came_back` is set, so it survives the passes in
  // between.
  const bool went_on = std::exchange(came_back, false) && std::exchange(copying_when_away, false);
  if (std::exchange(restart_on_return, false)) {
    // `start_run` clears the banner, so it is set afterwards, and only if the copy did start.
    if (start_run()) model.banner = Banner::started_again;
  } else if (went_on && model.step == Step::copying) {
    model.banner = Banner::went_on;
  }
}

}  // namespace zq::app
