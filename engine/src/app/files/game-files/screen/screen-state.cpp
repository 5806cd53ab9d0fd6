/*
 * Moves the game-files screen from step to step. What the player asks for arrives in take_outcome,
 * and act hands it to a handler that changes the model or, to end the screen, sets result, on
 * which the loop in screen.cpp stops. go_home is the common way back: it clears what a past
 * attempt left, reads the import state from disk again and shows the manage or the first-run step.
 * A banner that a handler wants to show must therefore be set after go_home, which wipes the one
 * before.
 */
#include "app/files/game-files/screen/screen-state.h"

#include <cstdio>

#include "app/files/game-files/source/space-need.h"
#include "app/files/game-files/staging/staging-folder.h"
#include "assets/demo-release.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {

using namespace game_files;
using State = GameFilesScreen::State;
using ui::game_files::Request;

void tell_game_files(const std::string& line) { std::fprintf(stderr, "zaqmire: game files: %s\n", line.c_str()); }

// request and paths are references into the caller's request, which must outlive this object; the
// hooks are a copy.
State::State(const GameFilesScreenRequest& asked)
    : request(asked),
      paths(asked.paths),
      hooks(game_files_hooks()),
      window(asked.window, asked.renderer, "the Game files screen") {
  // Preferences that can't be loaded count as an empty map, so the settings are still read.
  const auto preferences = load_preferences(request.preferences_file).value_or(platform::preferences::Map{});
  model.backed_up = ui::engine_settings::read_settings(preferences, {}, false).game_files_backed_up;
  if (!request.manage) language.emplace(request.preferences_file);
  model.version_text = game_files_version_text();
  model.embedded = request.manage;
  // Without the hook the mask is 0, and the screen offers none of the three ways to bring files
  // in.
  const u8 capabilities = hooks.capabilities ? hooks.capabilities() : 0;
  model.can_pick_folders = capabilities & capability::pick_folders;
  model.can_pick_archives = capabilities & capability::pick_archives;
  model.can_copy_by_hand = capabilities & capability::copy_by_hand;
  model.offer_demo = known(demo_1997());
  take_platform_words();
  // Must come before the two checks below, since it clears the banner. It may put up the offer to
  // continue a stopped copy, which then takes precedence over cannot_play.
  go_home();
  if (!request.manage && model.banner == Banner::none && request.needed.default_folder) {
    model.banner = Banner::cannot_play;
    model.problem_detail = request.needed.default_folder->problem;
  }
  // The state file is of no use here, but staged files can still be counted, so the offer is made
  // with an empty state. It replaces a cannot_play banner. offer_to_continue stores what it is
  // given, hence the reset after it.
  if (!request.manage && request.recovery.kind == RecoveryResult::Kind::unreadable_state) {
    offer_to_continue({});
    held_state.reset();  // there is nothing to compare a source with
  }
  // SDL may call the watch from another thread as soon as it is added, so this comes last, when
  // the state is complete.
  SDL_AddEventWatch(lifecycle_watch, this);
}

State::~State() {
  // The watch holds a bare pointer to this object, so it goes first. The scan and the run end
  // next, by hand, because the release of the sources has to wait for both.
  SDL_RemoveEventWatch(lifecycle_watch, this);
  scan.reset();
  run.reset();
  release_sources();  // only now nobody reads them
}

void State::take_platform_words() {
  // The index is also the GameFilesText value, so the array must keep the order of that enum.
  // Without the hook the loop doesn't run and the words stay as they are.
  for (u8 i = 0; i < model.platform_words.size() && hooks.platform_text; ++i) {
    model.platform_words[i] = hooks.platform_text(static_cast<GameFilesText>(i));
  }
}

// --- Steps ---

void State::set_step(Step step) {
  // Setting the same step again keeps the scroll position and the press, so a refresh doesn't
  // jump. Closing a sheet resets both, even when the step beneath stays the same.
  if (step != model.step || model.sheet != ui::game_files::Sheet::none) {
    model.scroll = 0;
    interaction.pressed = {};
  }
  model.step = step;
  model.sheet = ui::game_files::Sheet::none;
  dirty = true;
}

// Both texts are overwritten each time, so a problem without details doesn't show those of the
// last one.
void State::show_problem(Problem problem, std::string text, std::string file) {
  model.problem = problem;
  model.problem_detail = std::move(text);
  model.problem_file = std::move(file);
  set_step(Step::problem);
}

// Ends no scan or run itself: act calls give_up_source first when the player goes back or cancels
// a scan.
void State::go_home() {
  pick_kind = PickKind::game_folder;
  replacing = resume_after_pick = restart_on_return = false;
  held_state.reset();
  model.banner = Banner::none;
  model.problem_detail.clear();
  model.free_bytes = free_space_at(hooks, paths.destination);
  // Comes after the clearing above, because either function may set the banner and held_state
  // again from the state file.
  request.manage ? fill_manage() : fill_first_run();
  set_step(request.manage ? Step::manage : Step::first_run);
}

void State::offer_to_continue(const ImportState& state) {
  held_state = state;
  model.banner = Banner::copy_stopped;
  model.location = state.location;
  // The copied amount is measured in the staging folder; only the total comes from the state.
  model.stopped_bytes = staged_bytes(paths.staging_folder);
  model.stopped_total_bytes = state.bytes;
}

void State::fill_first_run() {
  show_rows({});
  const auto state = read_import_state(paths.state_file);
  if (state && state->phase == ImportPhase::copying) offer_to_continue(*state);
}

void State::fill_manage() {
  const InstalledSummary installed = summarize_installed(hooks, paths);
  const auto state = read_import_state(paths.state_file);
  show_rows(installed_rows(installed));
  model.installed_bytes = installed.bytes;
  model.old_folder_bytes = installed.old_bytes;
  model.replacement_waiting = state && state->replacement_waits();
  model.waiting_removals = state ? names_of_removals(installed, state->remove) : std::vector<std::string>{};
  // A stopped copy comes before waiting changes, as there is one banner for both.
  if (state && state->phase == ImportPhase::copying) {
    offer_to_continue(*state);
  } else if (model.replacement_waiting || !model.waiting_removals.empty()) {
    model.banner = Banner::changes_wait;
  }
}

// --- What the player asks for ---

void State::take_outcome(Outcome outcome) {
  if (!outcome) return;
  dirty = true;
  // Done before act, which may start the copy or leave this step.
  if (model.step == Step::ready_to_copy) read_switches();
  act(outcome);
}

void State::act(Outcome outcome) {
  switch (outcome.request) {
    case Request::none:
    case Request::handled:
      return;
    case Request::pick_folder:
      return pick_folder();
    case Request::pick_installer:
      return pick_anew(PickKind::demo_installer);
    case Request::pick_add_folder:
      return pick_anew(PickKind::additions_folder);
    case Request::pick_archives:
      return pick_anew(PickKind::archives);
    case Request::pick_replacement:
      pick_anew(PickKind::game_folder);
      replacing = true;
      return;
    case Request::check_copied:
      return check_copied(false);
    case Request::adopt_copied:
      return adopt_copied();
    case Request::cancel_scan:
    case Request::back:
      give_up_source();
      return go_home();
    case Request::use_nested:
      return use_nested(outcome.index);
    case Request::accept_folder:
      give_up_source();
      if (request.manage) return manage_check();
      result = GameFilesResult::finished;
      return;
    case Request::recheck_space:
      update_space();
      // Leaves the problem only once there is room; otherwise the step stays, with the new
      // figures.
      if (model.step == Step::problem && !model.short_of_space) show_plan();
      return;
    case Request::show_plan:
      return show_plan();
    case Request::start_copy:
      if (model.short_of_space) return show_problem(Problem::short_space);
      start_run();
      return;
    case Request::continue_copy:
    case Request::restart_copy:
      return continue_copy(outcome.request == Request::restart_copy);
    case Request::stop_keep:
      return stop_copy();
    case Request::stop_discard:
      discard_copy();
      tell_game_files("the copy stopped (discarded)");
      // If the stopped copy is still on offer after the discard, that banner stays; nothing_added
      // would hide it.
      if (model.banner != Banner::copy_stopped) model.banner = Banner::nothing_added;
      return;
    case Request::discard_copy:
      return discard_copy();
    case Request::go_home:
      // The first run has no manage step to return to, so there the screen ends and its caller
      // goes on.
      if (request.manage) return go_home();
      result = GameFilesResult::finished;
      return;
    case Request::remove_old_folder_now:
      return remove_earlier_folder();
    case Request::open_language:
      return open_language();
    case Request::check_installed:
      return manage_check();
    case Request::remove_part_later:
      return remove_part(outcome.index);
    case Request::remove_all_later:
      // One name stands for the whole folder. The array is a temporary that lives until
      // remove_later returns.
      return remove_later(std::array{std::string{whole_game_folder}});
    case Request::cancel_waiting:
      return cancel_waiting_change();
    case Request::remove_demo_data:
      return remove_demo_data();
    case Request::retry:
      // retry_action was set where the failure was shown. Retry::copy has no branch of its own: it
      // is the value left over, and leads to start_run.
      if (retry_action == Retry::picker) return show_picker(pick_kind);
      if (retry_action == Retry::commit) return take_checked();
      if (retry_action == Retry::adoption) return check_copied(false);
      if (retry_action == Retry::home) return go_home();
      start_run();
      return;
    case Request::leave:
      result = GameFilesResult::left;
      return;
  }
}

// adopted is true right after adopt_copied. If the folder still isn't in place then, the player
// gets no_game_folder_yet instead of the same offer again, so the two functions can't call each
// other endlessly.
void State::check_copied(bool adopted) {
  copied_files = find_copied_files(paths);
  if (copied_files.kind == CopiedFiles::Kind::in_place) {
    result = GameFilesResult::finished;
  } else if (adopted || copied_files.kind == CopiedFiles::Kind::nothing) {
    show_problem(Problem::no_game_folder_yet);
  } else if (copied_files.kind == CopiedFiles::Kind::misnamed) {
    show_problem(Problem::found_misnamed, {}, copied_files.folder);
  } else {
    std::string names;
    for (const std::string& name : copied_files.archives) names += (names.empty() ? "" : ", ") + name;
    show_problem(Problem::found_loose, {}, names);
  }
}

void State::adopt_copied() {
  std::string error;
  // Works on what the last check_copied found, so that must have run before.
  if (adopt_copied_files(paths, copied_files, &error)) return check_copied(true);
  retry_action = Retry::adoption;
  show_problem(Problem::staging_unwritable, error);
}

// row counts in row_sources and model.parts alike, so the two must be filled together. Demo data
// is removed at once; other parts are only scheduled for removal.
void State::remove_part(std::size_t row) {
  if (row >= row_sources.size()) return;
  if (model.parts[row].kind == ui::game_files::PartKind::demo_data) return remove_demo_data();
  const std::vector<std::string> files = part_files(hooks, paths, row_sources[row].part, row_sources[row].mod_name);
  if (!files.empty()) remove_later(files);
}

void State::remove_later(std::span<const std::string> names) {
  std::string error;
  if (!schedule_removal(paths, names, &error)) {
    retry_action = Retry::home;
    return show_problem(Problem::staging_unwritable, error);
  }
  // Reads the state again, now with the removal in it. The banner has to follow, or this call
  // would clear it.
  go_home();
  model.banner = Banner::changes_wait;
}

void State::remove_earlier_folder() {
  std::string error;
  if (earlier_folder.empty()) return;
  if (remove_folder_now(earlier_folder, &error)) {
    // Cleared only on success, so that after a failure the player can ask again.
    earlier_folder.clear();
  } else {
    std::fprintf(stderr, "zaqmire: the earlier game folder was not removed: %s\n", error.c_str());
  }
  // Measured after a failure too, since part of the folder may be gone by then.
  model.old_folder_bytes = folder_bytes(earlier_folder);
  model.free_bytes = free_space_at(hooks, paths.destination);
}

void State::remove_demo_data() {
  std::string error;
  if (!remove_folder_now(demo_data_folder(paths), &error)) {
    std::fprintf(stderr, "zaqmire: the demo's data was not removed: %s\n", error.c_str());
  }
  // Also after a failure: the rows are read from disk again and show what is really there.
  go_home();
}

void State::cancel_waiting_change() {
  std::string error;
  if (!cancel_scheduled(paths, &error)) {
    std::fprintf(stderr, "zaqmire: the waiting change was not cancelled: %s\n", error.c_str());
  }
  // If the cancelling failed, the state read here still has the change, and fill_manage shows it
  // as waiting again.
  go_home();
}

}  // namespace zq::app
