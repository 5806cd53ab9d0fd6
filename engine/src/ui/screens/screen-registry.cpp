/*
 * Fills the registry's fixed arrays and searches them from the front. Screens, steps and queries
 * are appended and must be unique, while overlays are inserted by order and may repeat. A refused
 * registration changes nothing but the note of the first refusal, so a caller can register
 * everything and look at `rejected` once at the end. Lookups answer pointers into the registry
 * itself, or null.
 */
#include "ui/screens/screen-registry.h"

#include <algorithm>

namespace zq::app {
namespace {

// Later refusals don't replace the first. Always answers false, so that callers can return it
// directly.
bool refuse(ScreenRegistry& registry, const char* name) {
  if (!registry.rejected) registry.rejected = name ? name : "(unnamed)";
  return false;
}

}  // namespace

bool screen_register(ScreenRegistry& registry, const ScreenDesc& screen) {
  if (screen.id == Screen::none || registry.screen_count == registry.screens.size() ||
      screen_find(registry, screen.id)) {
    return refuse(registry, screen.name);
  }
  registry.screens[registry.screen_count++] = screen;
  return true;
}

bool overlay_register(ScreenRegistry& registry, const OverlayDesc& overlay) {
  if (registry.overlay_count == registry.overlays.size()) return refuse(registry, overlay.name);
  const auto end = registry.overlays.begin() + registry.overlay_count;
  // Finds the place behind all entries of the same order, so equal ones stay in the order of
  // registration: 20 added to 10, 20, 30 goes to index 2.
  const auto place = std::upper_bound(registry.overlays.begin(), end, overlay,
                                      [](const OverlayDesc& a, const OverlayDesc& b) { return a.order < b.order; });
  // Moves from the back, because the ranges overlap. The check for a full array guarantees the
  // free slot at `end`.
  std::move_backward(place, end, end + 1);
  *place = overlay;
  ++registry.overlay_count;
  return true;
}

bool step_register(ScreenRegistry& registry, ui::frontend_state::Step step, ScreenCallback callback, void* user) {
  if (!callback || registry.step_count == registry.steps.size() || step_find(registry, step)) {
    return refuse(registry, "dispatcher step");
  }
  registry.steps[registry.step_count++] = {step, callback, user};
  return true;
}

bool query_register(ScreenRegistry& registry, ui::frontend_state::Query query, QueryCallback callback, void* user) {
  if (!callback || registry.query_count == registry.queries.size() || query_find(registry, query)) {
    return refuse(registry, "dispatcher query");
  }
  registry.queries[registry.query_count++] = {query, callback, user};
  return true;
}

const ScreenDesc* screen_find(const ScreenRegistry& registry, Screen screen) {
  for (u32 i = 0; i < registry.screen_count; ++i) {
    if (registry.screens[i].id == screen) return &registry.screens[i];
  }
  return nullptr;
}

const StepBinding* step_find(const ScreenRegistry& registry, ui::frontend_state::Step step) {
  for (u32 i = 0; i < registry.step_count; ++i) {
    if (registry.steps[i].step == step) return &registry.steps[i];
  }
  return nullptr;
}

const QueryBinding* query_find(const ScreenRegistry& registry, ui::frontend_state::Query query) {
  for (u32 i = 0; i < registry.query_count; ++i) {
    if (registry.queries[i].query == query) return &registry.queries[i];
  }
  return nullptr;
}

}  // namespace zq::app
