/*
 * Sets up a game-files check, picks its route and judges what the run left on disk and in the
 * device's log. install_game_files_check() comes first, since it fills the CheckRun with the
 * options and paths that the rest reads. The passes of the screen then play the route, either in
 * the game's own run or inside run_game_files_manage_check(). finish_game_files_check() judges
 * last and turns the first recorded failure into the verdict and exit code.
 */
#include "checks/game-files/game-files-check.h"

#include <algorithm>
#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-files/staging/staging-folder.h"
#include "app/files/game-folder/game-folder-search.h"
#include "checks/game-files/route-runner.h"
#include "checks/game-files/routes.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using namespace game_files;
using namespace game_files_check;
using Expected = GameFilesExpectation;

// Compared with the shorter side, so turning the window makes no difference: 852 by 393 counts as
// a phone, 1194 by 834 does not.
constexpr i32 least_tablet_side = 460;  // pixels

// The name goes into picture names and the verdict; the function builds the steps. The demo and
// copy-yourself routes ignore the expectation, manage looks only for next_start, and the remaining
// route is chosen by expectation alone.
std::pair<const char*, Route (*)()> route_of(const Options& options) {
  const Expected expected = options.game_files_expect;
  if (options.game_files_route == GameFilesRoute::demo) return {"demo", demo_route};
  if (options.game_files_route == GameFilesRoute::copy_yourself) return {"copy-yourself", copy_yourself_route};
  if (options.game_files_route == GameFilesRoute::manage) {
    if (expected == Expected::next_start) return {"manage-next-start", next_start_route};
    return {"manage", manage_route};
  }
  if (expected == Expected::stopped_kept) return {"stop", stop_route};
  if (expected == Expected::resumed) return {"resume", resume_route};
  if (expected == Expected::not_a_game) return {"not-game", not_game_route};
  if (expected == Expected::short_space) return {"short-space", short_space_route};
  if (expected == Expected::next_start) return {"next-start", folder_route};
  // Phone and folder play the same steps and differ in name only, which keeps their pictures
  // apart. Without a given resolution the name is "folder".
  const bool phone =
      options.resolution_given && std::min(options.resolution_width, options.resolution_height) < least_tablet_side;
  return {phone ? "phone" : "folder", folder_route};
}

// Does not end the run or the caller: later requirements are still tested, but fail() keeps only
// the first message. The order of calls therefore decides which one is reported.
void require(bool holds, const std::string& otherwise) {
  if (!holds) fail(otherwise);
}

ImportPaths paths_of_run() { return import_paths(check_run().game_folder_path, data_folder_of(check_run().options)); }

bool holds_file(const fs::path& folder, std::string_view name) { return find_without_case(folder, name).found; }

bool holds_mod(const fs::path& game_folder) { return !mod_folders_of(list_source({}, game_folder, 2).entries).empty(); }

void require_route_finished(const char* route) {
  const CheckRun& run = check_run();
  // The position may index the steps only while the route is unfinished; once finished it equals
  // their number.
  if (!run.finished()) fail(route + (" stopped at " + run.steps[run.position].name));
}

// --- What the routes must leave ---

void judge_full_copy(const ImportPaths& paths) {
  for (const std::string name : {"brunma1.hpi", "rev31.gp3", "sordane1.hpi"}) {
    require(holds_file(paths.destination, name), "the game folder lacks " + name + " after the copy");
  }
  // The counterpart of the list above: a copy that took everything would pass the first loop and
  // fail here.
  for (const std::string name : {"setup.exe", "manual.pdf", "Thumbs.db", ".DS_Store", "unins000.dat"}) {
    require(!holds_file(paths.destination, name), "the game folder holds " + name + ", which is left out");
  }
  const DeviceLog device = check_run().device_now();
  // This number comes from the last pass of the screen, not from the device's log.
  require(check_run().held_sources == 0, "the folder picked was not let go after the copy");
  // More ends than starts are accepted: one start and two ends pass, one start without an end
  // fails.
  require(device.keep_running_starts != 0 && device.keep_running_ends >= device.keep_running_starts,
          "the copy did not ask for time away from the screen and give it back");
  require(device.releases != 0, "the folder picked was never let go");
  // Both the path's text and the false must match, so a call that turned backups on for the folder
  // does not count.
  require(std::ranges::count(device.backed_up, std::pair{path_to_utf8(paths.destination), false}) != 0,
          "the game folder was not kept out of the device's backups");
}

// A stopped copy must be resumable: the state file still says copying, staged bytes remain, and
// the destination does not exist yet.
void judge_stopped_copy(const ImportPaths& paths) {
  const auto state = read_import_state(paths.state_file);
  require(state && state->phase == ImportPhase::copying, "no copy waits to be continued after KEEP WHAT WAS COPIED");
  require(staged_bytes(paths.staging_folder) != 0, "nothing was kept of the copy");
  require(!is_there(paths.destination), "the game folder exists after a copy that was stopped");
}

// Judges by route first and, for the folder route, by expectation. Expectations without a line
// there, such as not_a_game or short_space, leave nothing to judge on disk; the route's own steps
// must have caught what went wrong.
void judge_folders(const ImportPaths& paths) {
  const CheckRun& run = check_run();
  const Expected expected = run.options.game_files_expect;
  std::error_code error;
  switch (run.options.game_files_route) {
    case GameFilesRoute::demo:
      require(fs::is_regular_file(demo_data_folder(paths) / demo_1997().archive_name, error),
              "the demo's game data was not unpacked");
      return require(is_folder(paths.destination), "the game folder was not made");
    case GameFilesRoute::copy_yourself:
      require(holds_file(paths.destination, "brunma1.hpi"), "the game folder lacks brunma1.hpi after USE IT");
      return require(!is_there(run.documents_folder / hand_copy_folder),
                     "the folder copied under another name is still there after USE IT");
    // Already judged by run_game_files_manage_check(), right around its screen.
    case GameFilesRoute::manage:
      return;
    case GameFilesRoute::folder:
      if (expected == Expected::main_menu || expected == Expected::resumed) judge_full_copy(paths);
      // The highest number seen in any pass, since the count of the last pass alone might belong
      // to a later state of the screen.
      if (expected == Expected::resumed) require(run.most_skipped != 0, "the copy skipped no file already copied");
      if (expected == Expected::stopped_kept) judge_stopped_copy(paths);
  }
}

}  // namespace

void install_game_files_check(Options& options) {
  // Cleared before the options are copied below, so that the caller and the CheckRun agree.
  options.game_dir.clear();
  CheckRun& run = check_run();
  std::error_code error;
  run.options = options;
  run.current_folder = fs::current_path(error);
  run.documents_folder = run.current_folder / "Documents";
  run.game_folder_path = run.documents_folder / "Brunmark";
  // An absolute game_files_source replaces the current folder in this join; a relative one is
  // looked up below it.
  run.source_folder_path =
      run.current_folder / (options.game_files_source.empty() ? "source" : options.game_files_source);
  fs::create_directories(run.documents_folder, error);
  // Reads the options just stored, so it must come after them. start_route() comes last because it
  // starts the clock of the first step.
  install_device();
  const auto [name, build] = route_of(options);
  run.route_name = name;
  start_route(build());
}

std::function<void(GameFilesScreen&)> game_files_check_hooks() { return route_pass; }

// Judges a waiting change from both sides. With next_start the effects of the earlier run are
// examined before the screen opens, while they are untouched by this route; otherwise the route
// adds a mod and schedules a removal, and both are looked for afterwards. A failure found
// beforehand still opens the screen, but route_pass() asks it to quit on its first pass.
bool run_game_files_manage_check(const Options& options, SDL_Window* window, SDL_Renderer* renderer) {
  const ImportPaths paths = paths_of_run();
  const bool next_start = options.game_files_expect == Expected::next_start;
  if (next_start) {
    require(list_source({}, find_without_case(paths.destination, "music").path, 0).entries.empty(),
            "the music folder is still there after the next start");
    require(holds_mod(paths.destination), "the game folder holds no mod after the next start");
    require(!is_there(paths.state_file), "a change still waits after the next start");
  }
  const GameFilesResult result =
      run_game_files_screen({.window = window,
                             .renderer = renderer,
                             .manage = true,
                             .paths = paths,
                             .mod_choice = {options.mod_dir, options.mod_file, options.accept_unimplemented_hacks},
                             .preferences_file = options.preferences_file,
                             .pass_hook = route_pass});
  require(result == GameFilesResult::left, "the management state ended without DONE");
  require_route_finished("the management route");
  if (!next_start) {
    require(holds_mod(paths.destination), "the mod added is not in the game folder's mods folder");
    const auto state = read_import_state(paths.state_file);
    // The state is tested for presence before it is read, so a missing or unreadable one fails the
    // check instead of crashing it.
    require(state && state->mode == ImportMode::remove && !state->remove.empty(),
            "no removal waits for the next start");
  }
  return check_run().failure.empty();
}

// Asks first whether the screen opened and the route ended, as missing files usually follow from
// those. The exit code is 0 or 1 whatever the game's status was: a status of 3 becomes a failure
// and yields 1.
int finish_game_files_check(int status) {
  const CheckRun& run = check_run();
  require(run.screen_opened, "the Game files screen never opened");
  require_route_finished("the route");
  require(status == 0, "the game ended with status " + std::to_string(status));
  judge_folders(paths_of_run());
  const std::string verdict = run.failure.empty() ? "passed" : "failed: " + run.failure;
  std::printf("game-files check: %s: %s\n", run.route_name.c_str(), verdict.c_str());
  std::fflush(stdout);
  return run.failure.empty() ? 0 : 1;
}

}  // namespace zq::app
