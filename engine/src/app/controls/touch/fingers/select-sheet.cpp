#include "app/controls/touch/fingers/select-sheet.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <set>
#include <tuple>

#include "app/controls/input/match-hotkeys.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/squads.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "view/world-view.h"

namespace zq::app::touch_dispatch_access {
namespace {

using namespace touch_hud;

// Works of several kinds could build nothing together, so it takes one kind, and the next kind each time.
void select_works(Runtime& runtime) {
  const auto kind_of = [&](u16 unit) { return runtime.match->world.units[unit].type_index; };
  const u16 before = kind_of(pointer_state(runtime).primary_unit);
  press_match_key(runtime, SDLK_F, SDL_KMOD_LCTRL);
  std::set<u16> kinds;
  for (const u16 unit : selected_local_ids(runtime)) kinds.insert(kind_of(unit));
  if (kinds.size() < 2) return;
  const auto after = kinds.upper_bound(before);
  const u16 next = after != kinds.end() ? *after : *kinds.begin();
  select_units_matching(runtime, [next](const Unit& unit, const UnitDef&) { return unit.type_index == next; });
}

void select_army(Runtime& runtime) {
  select_units_matching(runtime, [](const Unit&, const UnitDef& type) { return in_army(type); });
}

// One builder, and the next one each time: first those who have nothing to do. The commander has an entry of his own,
// so he comes last.
void select_next_builder(Runtime& runtime) {
  namespace kinds = data::mission_types;
  const u16 before = pointer_state(runtime).primary_unit;
  press_match_key(runtime, SDLK_B, SDL_KMOD_LCTRL);
  std::vector<u16> builders = selected_local_ids(runtime);
  if (builders.empty()) return;
  std::ranges::sort(builders, {}, [&](u16 unit) {
    const World& world = runtime.match->world;
    const bool commander = definition_of(world, world.units[unit])->ability_flags & unit_ability_commander;
    sim::match_runtime::OrderRecordView order[1];
    const bool idle = queue_records(*runtime.match, unit, false, order) == 0 || order[0].kind == kinds::standby ||
                      order[0].kind == kinds::vtol_standby;
    return std::tuple{commander, !idle, unit};
  });
  const auto shown = std::ranges::find(builders, before);
  const u16 next = shown == builders.end() || shown + 1 == builders.end() ? builders.front() : shown[1];
  select_units_matching(runtime, [next](const Unit& unit, const UnitDef&) { return unit.index == next; });
}

}  // namespace

bool in_army(const UnitDef& type) {
  return type.bmcode != 0 && (type.unit_flags & unit_flag_has_weapons) && !(type.unit_flags & unit_flag_builder);
}

void select_item(Runtime& runtime, u8 item) {
  // In the order of the sheet; up to SAME TYPE they go with Control. The army has no key.
  constexpr u32 keys[] = {SDLK_A, SDLK_UNKNOWN, SDLK_B,     SDLK_F, SDLK_V, SDLK_S,
                          SDLK_C, SDLK_Z,       SDLK_SPACE, SDLK_T, SDLK_N, SDLK_F3};
  constexpr u8 last_selection = 7;
  close_sheet(runtime, false);
  if (item >= std::size(keys)) return;
  if (keys[item] == SDLK_UNKNOWN) return select_army(runtime);
  if (keys[item] == SDLK_B) return select_next_builder(runtime);
  if (keys[item] == SDLK_C) return select_commander(runtime);
  if (keys[item] == SDLK_F) return select_works(runtime);
  if (keys[item] == SDLK_T) return switch_following(runtime);
  press_match_key(runtime, keys[item], item <= last_selection ? SDL_KMOD_LCTRL : SDL_KMOD_NONE);
}

void select_group(Runtime& runtime, u8 group) {
  if (group < 1 || group > group_count) return;
  select_squad(runtime, group, virtual_shift(runtime, ModifierUse::selection));
  use_latch(runtime, ActionClass::selection);
}

void store_group(Runtime& runtime, u8 group) {
  if (group < 1 || group > group_count || selected_local_ids(runtime).empty()) return;
  play_haptic(runtime, Haptic::tap);
  assign_squad(runtime, group);
}

void switch_following(Runtime& runtime) {
  match_camera(runtime).tracking ? stop_match_tracking(runtime) : press_match_key(runtime, SDLK_T);
}

void select_commander(Runtime& runtime) {
  const bool adds = virtual_shift(runtime, ModifierUse::selection);
  press_match_key(runtime, SDLK_C, adds ? SDL_KMOD_LCTRL | SDL_KMOD_LSHIFT : SDL_KMOD_LCTRL);
  use_latch(runtime, ActionClass::selection);
}

}  // namespace zq::app::touch_dispatch_access
