#include "app/match/megamap/megamap.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdlib>

#include "app/controls/input/match-pointer.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/map-orders.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/squads.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "base/measures.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/carry.h"
#include "ui/engine-settings/settings.h"

namespace zq::app {
namespace {

using ui::hud::MegamapPoint;

MegamapState& state_of(Runtime& runtime) { return runtime.megamap.make(); }

MegamapPoint on_battlefield(const Runtime& runtime, f32 x, f32 y) {
  const MapPoint corner = battlefield_corner(runtime.layout);
  return {static_cast<i32>(x) - corner.x, static_cast<i32>(y) - corner.y};
}

bool own(const World& world, const Unit& unit) { return unit.type_index && unit.player_id == world.local_player; }

void toggle(Unit& unit) { unit.state_flags ^= unit_state::selected; }

void select_in_box(Runtime& runtime, const MegamapState& state) {
  auto& match = *runtime.match;
  const auto [left, right] = std::minmax(state.box_start.x, state.pointer.x);
  const auto [top, bottom] = std::minmax(state.box_start.y, state.pointer.y);
  for (u32 i = 1; i < match.world.unit_count; ++i) {
    Unit& unit = match.world.units[i];
    if (!own(match.world, unit) || !selectable(match, unit.index)) continue;
    const MegamapPoint at = megamap_point(state.layout, unit.x >> 16, unit.z >> 16);
    if (at.x >= left && at.x <= right && at.y >= top && at.y <= bottom) unit.state_flags |= unit_state::selected;
  }
}

void release_left(Runtime& runtime, MegamapState& state) {
  if (!std::exchange(state.box_active, false)) return;
  auto& match = *runtime.match;
  if (!shift_held(runtime, ModifierUse::selection)) clear_local_selection(runtime);
  if (megamap_box_drawn(state)) {
    select_in_box(runtime, state);
  } else if (state.hovered && state.hovered < match.world.unit_count) {
    Unit& unit = match.world.units[state.hovered];
    if (own(match.world, unit) && selectable(match, unit.index)) toggle(unit);
  }
  pointer_state(runtime).primary_unit = 0;
  adopt_selected_units(runtime);
}

void press_left(Runtime& runtime, MegamapState& state, i32 clicks) {
  const World& world = runtime.match->world;
  const bool double_click = clicks >= 2 && clicks % 2 == 0 && state.hovered;
  state.box_active = !double_click;
  state.box_start = state.pointer;
  if (!double_click || state.hovered >= world.unit_count || !own(world, world.units[state.hovered])) return;
  const u16 type = world.units[state.hovered].type_index;
  select_units_matching(runtime, [type](const Unit& unit, const UnitDef&) { return unit.type_index == type; });
}

std::optional<FixedVec3> ground_at(Runtime& runtime, const MegamapState& state, MegamapPoint at) {
  const auto point = megamap_map_point(state.layout, at.x, at.y);
  if (!point) return {};
  const World& world = runtime.match->world;
  return sim::gameplay_input::terrain_intersection(runtime.match->land->terrain, point->x, point->y,
                                                   world.width_cells * plot_size, world.height_cells * plot_size);
}

}  // namespace

bool megamap_on(Runtime& runtime) {
  return runtime.match && ui_rules(runtime).megamap.on && !engine_settings(runtime).wheel_zoom;
}
bool megamap_shown(Runtime& runtime) { return runtime.megamap && state_of(runtime).open && megamap_on(runtime); }

bool megamap_box_drawn(const MegamapState& state) {
  constexpr i32 least = 4;
  return std::abs(state.pointer.x - state.box_start.x) >= least ||
         std::abs(state.pointer.y - state.box_start.y) >= least;
}

void set_megamap_open(Runtime& runtime, bool open) {
  MegamapState& state = state_of(runtime);
  if (!megamap_on(runtime) || state.open == open) return;
  drop_match_presses(runtime);  // what began on the other picture doesn't end here
  state.open = open;
  play_interface_sound(runtime, open ? "Options" : "Previous");
}

void megamap_wheel_zoom_changed(Runtime& runtime) {
  enhance_radar_picture(runtime);
  if (megamap_on(runtime)) return;
  MegamapState& state = state_of(runtime);
  state.open = state.box_active = false;
}

bool megamap_key(Runtime& runtime, const SDL_KeyboardEvent& key) {
  if (key.key != SDLK_TAB || (key.mod & SDL_KMOD_ALT) || !megamap_on(runtime)) return false;
  set_megamap_open(runtime, !state_of(runtime).open);
  return true;
}

bool megamap_wheel(Runtime& runtime, f32 turn, f32 x, f32 y) {
  if (!megamap_on(runtime) || turn == 0) return false;
  MegamapState& state = state_of(runtime);
  if (turn < 0) {
    set_megamap_open(runtime, true);
    return true;
  }
  if (!state.open) return false;
  const MegamapPoint at = on_battlefield(runtime, x, y);
  const auto point = megamap_map_point(state.layout, at.x, at.y);
  set_megamap_open(runtime, false);
  if (point) {
    const MapSize visible = visible_map_size(runtime);
    stop_match_tracking(runtime);
    set_camera(runtime, {point->x - visible.width / 2, point->y - visible.height / 2});
  }
  return true;
}

bool megamap_pointer(Runtime& runtime, const SDL_Event& event, f32 x, f32 y) {
  if (!megamap_shown(runtime)) return false;
  MegamapState& state = state_of(runtime);
  if (event.type == SDL_EVENT_MOUSE_MOTION) {
    state.pointer = on_battlefield(runtime, x, y);
    return state.box_active;
  }
  const bool released = event.type == SDL_EVENT_MOUSE_BUTTON_UP, pressed = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN;
  if (!overlay_area_contains(runtime, x, y) && !(state.box_active && released)) return false;
  state.pointer = on_battlefield(runtime, x, y);
  if (event.button.button == SDL_BUTTON_LEFT && pressed) press_left(runtime, state, event.button.clicks);
  if (event.button.button == SDL_BUTTON_LEFT && released) release_left(runtime, state);
  if (event.button.button == SDL_BUTTON_RIGHT && pressed)
    issue_map_orders(runtime, ground_at(runtime, state, state.pointer), state.hovered);
  return true;
}

std::optional<FixedVec3> megamap_world_point(Runtime& runtime, f32 x, f32 y) {
  return ground_at(runtime, state_of(runtime), on_battlefield(runtime, x, y));
}

}  // namespace zq::app
