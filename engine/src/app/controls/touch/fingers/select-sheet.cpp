/*
 * Turns choices of units into the hotkeys and squad calls that carry them out, so touch and pad
 * buttons select as the keyboard does. Each selection by group or commander reads the virtual
 * Shift before it reports the latch as used.
 */
#include "app/controls/touch/fingers/select-sheet.h"

#include <SDL3/SDL.h>

#include "app/controls/input/match-hotkeys.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/made-input.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/squads.h"

namespace zq::app::touch_dispatch_access {

using namespace touch_hud;

// The sheet closes even for an item beyond the table, which then presses nothing.
void select_item(Runtime& runtime, u8 item) {
  // In the order of the sheet; up to SAME TYPE they go with Control.
  constexpr u32 keys[] = {SDLK_A, SDLK_B, SDLK_F, SDLK_V, SDLK_S, SDLK_C, SDLK_Z, SDLK_SPACE, SDLK_T, SDLK_N, SDLK_F3};
  // Item 6 is Z, so A to Z get Control, while Space, T, N and F3 go bare. Inserting a key before Z
  // means raising this index.
  constexpr u8 last_selection = 6;
  close_sheet(runtime, false);
  if (item >= std::size(keys)) return;
  // The commander takes its own path because that one also heeds the virtual Shift.
  if (keys[item] == SDLK_C) return select_commander(runtime);
  press_match_key(runtime, keys[item], item <= last_selection ? SDL_KMOD_LCTRL : SDL_KMOD_NONE);
}

void select_group(Runtime& runtime, u8 group) {
  if (group < 1 || group > group_count) return;
  select_squad(runtime, group, virtual_shift(runtime, ModifierUse::selection));
  use_latch(runtime, ActionClass::selection);
}

void store_group(Runtime& runtime, u8 group) {
  if (group < 1 || group > group_count) return;
  if (selected_local_ids(runtime).empty()) return;  // it would dissolve the group
  play_haptic(runtime, Haptic::tap);
  assign_squad(runtime, group);
}

void select_commander(Runtime& runtime) {
  // Shift is read before the latch is used, since using it may change the answer.
  const bool adds = virtual_shift(runtime, ModifierUse::selection);
  press_match_key(runtime, SDLK_C, adds ? SDL_KMOD_LCTRL | SDL_KMOD_LSHIFT : SDL_KMOD_LCTRL);
  use_latch(runtime, ActionClass::selection);
}

}  // namespace zq::app::touch_dispatch_access
