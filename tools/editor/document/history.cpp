// History: undo and redo, by whole states.
#include "editor/document/document.h"

namespace kry::editor {
namespace {

constexpr std::size_t max_steps = 32, max_history_bytes = 128u << 20;

// An estimate of the bulky parts, counting 2 bytes for a tile entry and 6 for a cell. The mission
// is serialized just to be measured.
std::size_t size_of(const State& state) {
  const auto& map = state.map;
  return 2 * map.tile_map.size() + 6 * map.attributes.size() + map.tile_pixels.size() + state.briefing.size() +
         state.mission.serialize().size();
}

// The newest step stays, however large it is.
void trim(Document::Steps& steps) {
  std::size_t kept = 0, bytes = 0;
  // Runs from the newest step to the oldest, so the oldest are dropped first.
  for (auto step = steps.rbegin(); step != steps.rend() && kept < max_steps; ++step, ++kept) {
    bytes += size_of((*step)->state);
    if (kept > 0 && bytes > max_history_bytes) break;
  }
  steps.erase(steps.begin(), steps.end() - static_cast<std::ptrdiff_t>(kept));
}

bool step(Document& document, Document::Steps& from, Document::Steps& to) {
  if (from.empty()) return false;
  const auto taken = from.back();
  // The reference binds to the State part alone, so the swap leaves the path, the stacks and the
  // revision counters in place.
  State other = taken->state, &state = document;
  from.pop_back();
  std::swap(state, other);
  to.push_back(
      std::make_shared<Document::History>(Document::History{std::move(other), taken->name, document.revision}));
  // Each state gets its own revision back, so undoing to the saved one makes dirty() false again.
  document.revision = taken->revision;
  return true;
}

}  // namespace

void Document::checkpoint(std::string name) {
  // While an edit is open, further checkpoints are ignored, and the first state and name stand.
  if (!pending) pending = std::make_shared<History>(History{*this, std::move(name), revision});
}

void Document::finish_edit() {
  if (!pending) return;
  undo_stack.push_back(std::move(pending));
  redo_stack.clear();
  // A fresh number, so an edit made after an undo cannot pass for a saved state.
  revision = next_revision++;
  trim(undo_stack);
}

bool Document::undo() {
  // Closes an open edit first, so that this edit is what gets undone.
  finish_edit();
  return step(*this, undo_stack, redo_stack);
}

bool Document::redo() { return step(*this, redo_stack, undo_stack); }

}  // namespace kry::editor
