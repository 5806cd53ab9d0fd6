/*
 * Adds ways to select by double click, by key and by a key held during a band, all behind the one
 * switch in the mod's rules. Each checks that switch first, which also makes sure that there is a
 * match, as the helpers below use it unchecked. The click and the key set the primary unit to 0,
 * let the simulation change the flags and then adopt the result. The band filter only thins out a
 * selection already made and leaves adopting to its caller.
 */
#include "app/match/view/selection/selection-shortcuts.h"

#include <SDL3/SDL.h>

#include <memory>

#include "app/core/runtime/runtime.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace selection = sim::selection;

// Built from the match's categories at each use, so there is no stored copy to keep up to date.
// The match must exist.
std::unique_ptr<selection::ShortcutSets> shortcut_sets(Runtime& runtime) {
  auto sets = std::make_unique<selection::ShortcutSets>();
  const World& world = runtime.match->world;
  selection::build_shortcut_sets(world, match_content(runtime).categories, world.unit_def_count, *sets);
  return sets;
}

// Gives the kind of the first order in a unit's queue, or -1 when there is none, by which the idle
// cycles can tell who has nothing to do. It reads at most one record. The raw pointer to the match
// is good only while that match lives.
selection::ShortcutHooks shortcut_hooks(Runtime& runtime) {
  return {runtime.match.get(), [](void* match, const Unit& unit) -> i32 {
            sim::match_runtime::OrderRecordView first;
            const auto& running = *static_cast<const sim::match_runtime::Match*>(match);
            return queue_records(running, unit.index, false, {&first, 1}) != 0 ? first.kind : -1;
          }};
}

}  // namespace

bool selection_shortcuts_on(Runtime& runtime) { return runtime.match && ui_rules(runtime).selection_shortcuts.on; }

bool selection_shortcut_double_click(Runtime& runtime, f32 x, f32 y, i32 clicks) {
  // Only even counts are taken, so clicks 2 and 4 act while 3 is left to the caller as a single
  // click. Holding X leaves the click to the caller too.
  if (clicks < 2 || clicks % 2 != 0 || !selection_shortcuts_on(runtime) || match_menu_shown(runtime) ||
      match_key_down(runtime, SDL_SCANCODE_X) || !battlefield_contains(runtime, x, y)) {
    return false;
  }
  // The hovered unit is read below, so the pointer has to be brought to this click first.
  update_match_pointer(runtime, x, y);
  World& world = runtime.match->world;
  if (runtime.view->hover_unit == 0 || world.units[runtime.view->hover_unit].player_id != world.local_player)
    return false;
  // With 0 here adopt_selected_units picks the lowest selected index as the new primary unit.
  pointer_state(runtime).primary_unit = 0;
  selection::select_selected_types_on_screen(*runtime.view, on_screen_lists(runtime), world.unit_def_count,
                                             selection_hooks(runtime));
  adopt_selected_units(runtime);
  return true;
}

bool selection_shortcut_key(Runtime& runtime, u32 key, bool shift) {
  // Control is for the caller to test. These are key codes, so they go by the letter, while the
  // band filter below goes by the key's position.
  if (shift || (key != SDLK_B && key != SDLK_F && key != SDLK_S) || !selection_shortcuts_on(runtime)) return false;
  PointerState& pointer = pointer_state(runtime);
  const auto sets = shortcut_sets(runtime);
  const selection::Hooks hooks = selection_hooks(runtime);
  pointer.primary_unit = 0;
  if (key == SDLK_S) {
    selection::select_mobile_combat_on_screen(*runtime.view, on_screen_lists(runtime), *sets, hooks);
  } else if (key == SDLK_B) {
    // Constructors and factories share `idle_cycle`, which lives in the pointer state so that the
    // next press can go on from it.
    selection::cycle_idle_constructor(*runtime.view, *sets, pointer.idle_cycle, hooks, shortcut_hooks(runtime));
  } else {
    selection::cycle_idle_factory(*runtime.view, *sets, pointer.idle_cycle, hooks, shortcut_hooks(runtime));
  }
  adopt_selected_units(runtime);
  return true;
}

void selection_shortcut_drag_filter(Runtime& runtime) {
  if (!selection_shortcuts_on(runtime)) return;
  // With several keys held the first in this order wins: W, then B, then Y.
  const auto filter = match_key_down(runtime, SDL_SCANCODE_W)   ? selection::DragFilter::mobile_combat
                      : match_key_down(runtime, SDL_SCANCODE_B) ? selection::DragFilter::constructors
                      : match_key_down(runtime, SDL_SCANCODE_Y) ? selection::DragFilter::factories
                                                                : selection::DragFilter::none;
  // Leaves before the sets are built, as a plain band needs none.
  if (filter == selection::DragFilter::none) return;
  selection::filter_box_selection(runtime.match->world, *shortcut_sets(runtime), filter);
}

}  // namespace zq::app
