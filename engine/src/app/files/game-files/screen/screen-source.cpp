// The game-files screen from the choice of a source to its plan.
#include <algorithm>
#include <utility>

#include "app/core/text/text-paths.h"
#include "app/files/game-files/screen/screen-state.h"
#include "app/files/game-files/source/space-need.h"
#include "ui/game-files/texts.h"

namespace zq::app {

using namespace game_files;
using State = GameFilesScreen::State;

namespace {

// A path that ends in a separator has an empty filename, so the separator goes first: "games/zq/"
// gives "zq". Only the first path counts, and no path gives an empty name.
std::string file_name_of(std::span<const std::string> paths) {
  return paths.empty() ? "" : path_to_utf8(without_last_separator(path_from_utf8(paths[0])).filename());
}

}  // namespace

// --- The picker ---

void PickerMailbox::put(PickerAnswer answer) {
  {
    const std::lock_guard guard{lock_};
    answer_ = std::move(answer);
  }
  // Outside the locked block, so the woken screen does not find the mailbox still locked.
  wake_game_files_screen();
}

std::optional<PickerAnswer> PickerMailbox::take() {
  const std::lock_guard guard{lock_};
  // Leaves the mailbox empty, so an answer is delivered once.
  return std::exchange(answer_, {});
}

// Another folder for what is going on: additions must not become a replacement of the whole game on the way.
void State::pick_folder() {
  const bool at_home = model.step == Step::first_run || model.step == Step::manage;
  if (!at_home) {
    resume_after_pick = false;
    // An additions folder stays one; any other choice made on the way becomes a game folder.
    return show_picker(pick_kind == PickKind::additions_folder ? pick_kind : PickKind::game_folder);
  }
  // Resuming needs a held state and a banner that tells of the stopped copy. Without a game to
  // manage, only a copy from a game folder is resumed.
  resume_after_pick = held_state && model.banner == Banner::copy_stopped &&
                      (request.manage || held_state->kind == SourceKind::game_folder);
  // Restored from the stopped copy, because `run_mode` reads it for a demo.
  replacing = resume_after_pick && held_state->mode == ImportMode::replace;
  // The cast needs both enums to give the same kind the same value; `deliver_picker_answer` casts
  // the other way.
  show_picker(resume_after_pick ? static_cast<PickKind>(held_state->kind) : PickKind::game_folder);
}

void State::pick_anew(PickKind kind) {
  resume_after_pick = false;
  if (model.step == Step::manage) replacing = false;
  show_picker(kind);
}

void State::show_picker(PickKind kind) {
  pick_kind = kind;
  retry_action = Retry::picker;
  if (!hooks.show_picker) return show_problem(Problem::picker_failed, "this system offers no file picker");
  picker = std::make_shared<PickerMailbox>();
  // The callback shares the mailbox and does not hold the screen, so an answer that comes after
  // the picker was dropped still has a place to go.
  hooks.show_picker(kind, [mailbox = picker](PickerAnswer answer) { mailbox->put(std::move(answer)); });
}

void State::deliver_picker_answer() {
  std::optional<PickerAnswer> answer = picker ? picker->take() : std::nullopt;
  if (!answer) return;
  picker.reset();
  dirty = true;
  if (!answer->error.empty()) return show_problem(Problem::picker_failed, answer->error);
  if (answer->paths.empty()) return;  // the plan on the screen stays good, and so its source stays held
  scan.reset();
  run.reset();
  // A path that was chosen again leaves the list before the release, or the new scan would lose
  // it. With a and b held and b and c chosen, a is released, then b and c are held.
  std::erase_if(held_sources, [&answer](const std::string& path) { return std::ranges::count(answer->paths, path); });
  release_sources();
  held_sources = answer->paths;
  start_scan({static_cast<SourceKind>(pick_kind), held_sources, answer->move_files});
}

void State::release_sources() {
  // The list is emptied first, so a second call releases nothing twice.
  for (const std::string& path : std::exchange(held_sources, {})) {
    if (hooks.release_source) hooks.release_source(path);
  }
}

// --- The scan ---

void State::start_scan(ScanRequest asked) {
  asked.whole_source = asked.kind == SourceKind::game_folder || asked.kind == SourceKind::demo_installer;
  asked.mod_choice = request.mod_choice;
  // Taken from the request before it is moved into the scan below.
  model.location = file_name_of(asked.paths);
  model.source_is_installer = asked.kind == SourceKind::demo_installer;
  std::string error;
  if (scan.emplace().start(hooks, paths, std::move(asked), error)) return begin_looking();
  scan.reset();
  show_problem(Problem::picker_failed, error);
}

void State::use_nested(std::size_t index) {
  std::string error;
  if (!scan || !scan->use_nested(index, error)) return show_problem(Problem::access_withdrawn, error);
  // The index must be one of the folders that the scan offered in `nested_folders`.
  model.location = ui::game_files::nested_name(model.nested_folders[index]);
  begin_looking();
}

void State::begin_looking() {
  // Clearing the view lets `poll_scan` read snapshots again, as it stops at any phase but looking.
  // The old plan goes too, so that nothing can copy it meanwhile.
  scan_view = {};
  plan.reset();
  model.scanned_files = 0;
  model.scanned_bytes = 0;
  set_step(Step::looking);
}

void State::give_up_source() {
  // Both workers go before the sources that they read are released.
  scan.reset();
  run.reset();
  release_sources();
}

void State::poll_scan() {
  if (!scan || scan_view.phase != ScanPhase::looking) return;  // what it found was taken already
  scan_view = scan->snapshot();
  switch (scan_view.phase) {
    case ScanPhase::looking:
      // A change in the number of files alone asks for a new picture; the bytes go along with it.
      animating |= std::exchange(model.scanned_files, scan_view.files) != scan_view.files;
      model.scanned_bytes = scan_view.bytes;
      return;
    case ScanPhase::nested_offer:
      model.nested_folders = scan_view.names.folders;
      return set_step(Step::nested_offer);
    case ScanPhase::already_there:
      return set_step(Step::already_there);
    case ScanPhase::planned:
      return take_plan();
    case ScanPhase::failed:
      return take_scan_failure();
  }
}

void State::take_scan_failure() {
  using Failure = ScanSnapshot::Failure;
  if (scan_view.failure == Failure::not_a_game) return show_problem(Problem::not_a_game, scan_view.message);
  if (scan_view.failure == Failure::not_demo_installer) {
    return show_problem(Problem::not_demo_installer, scan_view.message, file_name_of(held_sources));
  }
  // A failure without a message shows no problem: the source is given up and the screen goes home.
  if (!scan_view.message.empty()) return show_problem(Problem::access_withdrawn, scan_view.message);
  give_up_source();
  go_home();
}

// --- The plan ---

void State::take_plan() {
  plan = scan_view.plan;
  // A new plan starts with all its mods on, one switch for each; `switches_of` counts on that
  // length.
  switches = {.mods = std::vector<bool>(plan->mods.size(), true)};
  if (!plan->source_name.empty()) model.location = plan->source_name;
  model.checked_can_start = scan_view.install && usable(*scan_view.install);
  model.checked_once_copied = scan_view.online_files;
  // The wish to resume is used up here even when there is no held state, so it cannot reach a
  // later plan. Resuming also skips the question about size.
  if (std::exchange(resume_after_pick, false) && held_state) return continue_with_plan(*held_state);
  if (plan->bytes <= largest_usual_source) return show_plan();
  // The plan is not yet filled in at this point, so the problem gets its size directly.
  model.source_bytes = plan->bytes;
  show_problem(Problem::too_large);
}

// Unasked only when the source still seems to be what the stopped copy had.
void State::continue_with_plan(const ImportState& state) {
  switches.parts = state.parts;
  for (std::size_t i = 0; i < plan->mods.size(); ++i) {
    // Mods are matched by place and not by index, since their order may differ from the stopped
    // copy's.
    switches.mods[i] = std::ranges::find(state.mod_off, plan->mods[i].place) == state.mod_off.end();
  }
  // Counts only what is switched on. A file of unknown size counts as a file without bytes: 10, 5
  // and unknown give 3 files and 15 bytes.
  u64 files = 0, bytes = 0;
  for (const PlannedFile& file : plan->files) {
    if (!switched_on(file, switches)) continue;
    ++files;
    if (file.size_known) bytes += file.bytes;
  }
  // Done before the comparison, so the rows and sizes are those of the new plan even when the copy
  // does not go on.
  fill_plan();
  if (files != state.files || bytes != state.bytes) return show_problem(Problem::source_changed);
  start_run();
}

void State::fill_plan() {
  show_rows(plan_rows(*plan, switches));
  model.left_out.clear();
  model.left_out_bytes = 0;
  for (const LeftOutFile& file : plan->left_out) {
    model.left_out.push_back({file.name, file.bytes, file.reason});
    model.left_out_bytes += file.bytes;
  }
  model.left_out_notes = plan->notes;
  model.cloud_bytes = plan->online_bytes;
  model.source_bytes_at_least = plan->size_unknown;
  model.source_is_installer = plan->demo;
  // Replacing is announced only when there is a folder to replace; a first import has none.
  model.replaces_game_files = run_mode() == ImportMode::replace && is_folder(paths.destination);
  model.replaced_bytes = model.replaces_game_files ? folder_bytes(paths.destination) : 0;
  update_space();
}

void State::show_plan() {
  if (!plan) return;
  if (scan_view.install && !usable(*scan_view.install)) {
    return show_problem(Problem::cannot_play, describe_install_problem(*scan_view.install));
  }
  fill_plan();
  set_step(Step::ready_to_copy);
}

void State::update_space() {
  if (!plan) return;
  // The need depends on the switches, so this must run again after each change of them.
  const SpaceNeed need = space_need(hooks, paths, *plan, switches);
  model.source_bytes = need.copy_bytes;
  model.need_bytes = need.needed_bytes;
  model.free_bytes = need.free_bytes;
  model.short_of_space = !need.enough;
  model.fit_parts.clear();
  for (const Part part : need.short_parts) model.fit_parts.push_back(part_kind(part));
  dirty = true;
}

void State::read_switches() {
  const Switches now = switches_of(model.parts, row_sources, switches);
  // Space is worked out again only when a switch really changed.
  if (std::exchange(switches, now) != now) update_space();
}

// Both lists are replaced together, because a row finds its source by index.
void State::show_rows(PartRows rows) {
  model.parts = std::move(rows.rows);
  row_sources = std::move(rows.sources);
}

}  // namespace zq::app
