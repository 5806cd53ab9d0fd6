/*
 * Parks one planned change of a mod's folder, commits it between two runs and keeps the outcome
 * and the folders still to be deleted until they are taken. The state has no lock, so calls from
 * different threads must not overlap.
 */
#include "app/files/mod-packages/pending-change.h"

#include <utility>

#include "app/core/options/names.h"

namespace zq::app::mod_install {
namespace {

struct Kept {
  std::optional<PendingChange> pending;
  std::optional<ChangeOutcome> outcome;
  std::vector<std::filesystem::path> discards;
};

Kept& kept() {
  static Kept state;
  return state;
}

}  // namespace

void set_pending_change(PendingChange change) { kept().pending = std::move(change); }

void drop_pending_change() { kept().pending.reset(); }

bool pending_change_waiting() { return kept().pending.has_value(); }

void finish_pending_change(const MoveOptions& options) {
  // The slot is emptied before the commit; an optional that was only moved from would still count
  // as waiting.
  auto change = std::exchange(kept().pending, {});
  if (!change) return;
  ChangeResult result = commit_change(change->mods_folder, change->name, change->change, change->installed, options);
  log_line(change->name + (result.done ? ": changed before the run" : ": not changed"));
  // The hold must last until the commit is over, and ends before the outcome is stored.
  change->hold.reset();
  // Leftover folders go to the process-wide list here, so the stored outcome carries none.
  keep_discards(std::exchange(result.discards, {}));
  kept().outcome = ChangeOutcome{std::move(*change), std::move(result)};
}

std::optional<ChangeOutcome> take_change_outcome() { return std::exchange(kept().outcome, {}); }

void keep_discards(std::vector<std::filesystem::path> folders) {
  auto& discards = kept().discards;
  discards.insert(discards.end(), std::make_move_iterator(folders.begin()), std::make_move_iterator(folders.end()));
}

std::vector<std::filesystem::path> take_discards() { return std::exchange(kept().discards, {}); }

}  // namespace zq::app::mod_install
