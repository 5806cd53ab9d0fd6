/*
 * Gives the selected units a squad number, brings them back by it, and selects units by a test
 * that the caller supplies. The number is stored on the unit itself, so a squad is whichever units
 * bear it now. Selecting goes through the flags in the world and ends in adopt_selected_units. The
 * pointer state remembers the last squad selected, which makes a second press move the camera.
 */
#include "app/match/view/selection/squads.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/match-clock.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/sound/sounds.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/carry.h"

namespace zq::app {
namespace {

// squad_from_key answers 0 for other keys, and this turns it away, so its answer can be passed on
// untested.
bool squad_number(i32 squad) { return squad >= 1 && squad <= 9; }

}  // namespace

i32 squad_from_key(const SDL_KeyboardEvent& key) {
  // The position of the key comes first, so the digit row works on layouts where it types other
  // signs without Shift. The codes follow each other from 1 to 9: the key for 7 gives 6 + 1 = 7.
  if (key.scancode >= SDL_SCANCODE_1 && key.scancode <= SDL_SCANCODE_9) return key.scancode - SDL_SCANCODE_1 + 1;
  if (key.scancode >= SDL_SCANCODE_KP_1 && key.scancode <= SDL_SCANCODE_KP_9) {
    return key.scancode - SDL_SCANCODE_KP_1 + 1;
  }
  // For a digit that sits elsewhere on the keyboard the key code decides.
  return key.key >= SDLK_1 && key.key <= SDLK_9 ? static_cast<i32>(key.key - SDLK_1 + 1) : 0;
}

void assign_squad(Runtime& runtime, i32 squad) {
  if (!squad_number(squad) || !runtime.match || (current_extension_state(runtime) & watching_only) != 0) return;
  sim::selection::Hooks hooks;
  hooks.user = &runtime;
  // The hook captures nothing and gets the runtime through `user`. The number is set by way of the
  // match, not written into the unit here.
  hooks.assign = [](void* user, Unit& unit, i32 number) {
    set_unit_squad(*static_cast<Runtime*>(user)->match, unit.index, number);
  };
  sim::selection::assign_squad(runtime.match->world, squad, hooks);
  play_interface_sound(runtime, "CreateSquad");
  runtime.state.status_text = "Squad " + std::to_string(squad) + " assigned";
}

void select_squad(Runtime& runtime, i32 squad, bool additive) {
  if (!squad_number(squad) || !runtime.match) return;
  World& world = runtime.match->world;
  // Without this category the mask is empty, and no type is marked as a factory.
  const auto* factories = data::defs::category_registry_find(match_content(runtime).categories, "CTRL_F");
  sim::selection::select_squad(*runtime.view, squad, additive,
                               factories ? factories->words : sim::selection::TypeMask{}, selection_hooks(runtime));
  play_interface_sound(runtime, "SelectSquad");
  PointerState& pointer = pointer_state(runtime);
  pointer.primary_unit = 0;
  u32 count = 0;
  // An additive selection can hold units outside the squad, so only its members are counted. The
  // first of them, the lowest index, becomes the primary unit, and adopting keeps it because it is
  // selected.
  for (const u16 unit : selected_local_ids(runtime)) {
    if (world.units[unit].squad != squad) continue;
    if (count++ == 0) pointer.primary_unit = unit;
  }
  const u16 first = pointer.primary_unit;
  adopt_selected_units(runtime);
  // Returns before `last_squad` is touched, so an empty squad doesn't disturb the count of
  // presses.
  if (count == 0) {
    runtime.state.status_text = "Squad " + std::to_string(squad) + " empty";
    return;
  }
  runtime.state.status_text = "Squad " + std::to_string(squad) + " (" + std::to_string(count) + ")";
  // Tracking stops first, or the camera would go on following its old unit instead of staying
  // here.
  if (pointer.last_squad == squad) {
    stop_match_tracking(runtime);
    center_camera_on_unit(runtime, first);
  }
  // Falls back to 0 after centring: pressing 3 three times selects, centres, then only selects
  // again.
  pointer.last_squad = pointer.last_squad == squad ? 0 : squad;
}

void select_units_matching(Runtime& runtime, const std::function<bool(const Unit&, const UnitDef&)>& wanted) {
  if (!runtime.match) return;
  // The new selection replaces the old one, even when nothing matches.
  clear_local_selection(runtime);
  World& world = runtime.match->world;
  u32 count = 0;
  for (u32 i = 1; i < world.unit_count; ++i) {
    Unit& unit = world.units[i];
    const UnitDef* definition = definition_of(world, unit);
    // `wanted` is asked last, so it sees only living, selectable units of the local player that
    // have a definition.
    if (!definition || unit.player_id != world.local_player || !lives(unit) ||
        !selectable(*runtime.match, static_cast<u16>(i)) || !wanted(unit, *definition)) {
      continue;
    }
    unit.state_flags |= unit_state::selected;
    ++count;
  }
  adopt_selected_units(runtime);
  runtime.state.status_text = count ? std::to_string(count) + " selected" : std::string("No units");
}

}  // namespace zq::app
