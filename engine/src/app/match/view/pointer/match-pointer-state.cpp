/*
 * Turns a place on the canvas into what a match has there: the ground, the unit and the cursor to
 * show. `update_match_pointer` writes the position, the area, the ground and the hovered unit into
 * `runtime.view` and the pointer state, and `pick_match_cursor` then reads that view, so the
 * update has to come first. The list of units on the screen is kept between calls and reused while
 * tick and view stay the same. Two hook tables carry the Runtime as an untyped pointer into the
 * simulation's rules, which ask back through them.
 */
#include "app/match/view/pointer/match-pointer-state.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/core/services/offline-services.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/scene/motion/unit-picking.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/megamap/megamap.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/suspended-input.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/weapons/weapon-execution.h"
#include "view/picking.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using sim::gameplay_input::OrderCursor;

Runtime& owner(void* user) { return *static_cast<Runtime*>(user); }

// The result is fixed point with 16 fractional bits. Outside the Metal view the scroll and the
// fractional offset are undone first, then the terrain is searched within the map's size in
// pixels, 16 to a cell.
std::optional<FixedVec3> ground_at(Runtime& runtime, f32 x, f32 y) {
  if (!runtime.match) return {};
  if (frame_painter(runtime) == FramePainter::metal_view) return metal_world_point(runtime, x, y);
  const auto viewport = live_viewport(runtime, view_camera(runtime));
  const FinePoint offset = view_offset(runtime);
  const auto pixel = screen_to_map_pixel(viewport, {static_cast<i32>(x), static_cast<i32>(y)}, {offset.x, offset.y});
  if (!pixel) return {};
  const World& world = runtime.match->world;
  return sim::gameplay_input::terrain_intersection(runtime.match->land->terrain, static_cast<i32>(pixel->x),
                                                   static_cast<i32>(pixel->y), world.width_cells * 16,
                                                   world.height_cells * 16);
}

// The result tells whether the viewing player sees the unit, not whether it lies within the
// screen; x and y are written in both cases.
bool project_unit(void* user, const Unit& unit, i32& x, i32& y) {
  Runtime& runtime = owner(user);
  const auto at = metal_project_point(runtime, live_viewport(runtime, view_camera(runtime)), {unit.x, unit.y, unit.z});
  x = at.x;
  y = at.y;
  return unit_visible(*runtime.match, runtime.match->world.viewing_player, unit);
}

// The last way takes no x and y: it goes by `runtime.view->pointer`, so that must hold the same
// place already.
u16 unit_at(Runtime& runtime, f32 x, f32 y) {
  if (megamap_shown(runtime)) return runtime.megamap.get()->hovered;  // the battlefield is hidden
  if (frame_painter(runtime) == FramePainter::metal_view) return metal_pick_unit(runtime, x, y);
  return sim::selection::unit_under_pointer(*runtime.view, on_screen_lists(runtime), selection_hooks(runtime));
}

// The pointer lies on the part of the radar that stands for the view, and would pull it along.
bool grabs_radar(Runtime& runtime) {
  // The hand must not show while another press is under way or something else would take the
  // press, so each of these has to be ruled out before the radar is asked.
  const PointerState& pointer = pointer_state(runtime);
  return runtime.match && !pointer.left.active && !pointer.right.active && !match_menu_shown(runtime) &&
         !outcome_title_shown(runtime) && !megamap_shown(runtime) && !pointer.dragged_unit &&
         !hud_page(runtime).pressed && !unit_info_open(runtime) && !net_input_suspended(runtime) &&
         radar_viewport_contains(runtime, runtime.state.pointer_x, runtime.state.pointer_y) &&
         sim::gameplay_input::can_start_radar_scroll(*runtime.view, false, true);
}

}  // namespace

PointerState& pointer_state(Runtime& runtime) { return runtime.pointer.make(); }

// The left and top edges count as inside, the right and bottom ones do not: on a canvas 1920 wide,
// 1919 is in and 1920 is out.
bool battlefield_contains(Runtime& runtime, f32 x, f32 y) {
  const MapPoint corner = battlefield_corner(runtime.layout);
  const auto& layout = runtime.layout;
  return x >= static_cast<f32>(corner.x) && x < static_cast<f32>(layout.canvas_width) &&
         y >= static_cast<f32>(corner.y) && y < static_cast<f32>(layout.canvas_height - layout.bottom_bar_height);
}

// The battlefield begins at (128, 32) on that screen. With the corner at 200, a zoom of 2 and no
// offset, a canvas x of 300 gives 128 + 50 = 178. A zoom of zero or less counts as 1.
MapPoint game_screen_point(Runtime& runtime, f32 x, f32 y) {
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize visible = visible_map_size(runtime);
  const FinePoint offset = view_offset(runtime);
  const f64 zoom = match_camera(runtime).zoom > 0 ? match_camera(runtime).zoom : 1;
  // The last pixel that shows stays the last one, however the view is shifted.
  const auto shown = [](f64 pixel, f64 shift, i32 size) {
    // With a size of 640, pixel 639 shifted by 0.6 would round to 640 and is held at 639. A point
    // that is outside even without the shift, say 700, may stay there, as its own plain value
    // raises the limit.
    const i32 plain = static_cast<i32>(std::lround(pixel));
    return std::min(static_cast<i32>(std::lround(pixel + shift)), std::max(size - 1, plain));
  };
  return {128 + shown((static_cast<i32>(x) - corner.x) / zoom, offset.x, visible.width),
          32 + shown((static_cast<i32>(y) - corner.y) / zoom, offset.y, visible.height)};
}

// Undoes `game_screen_point` except for rounding and its limit at the last pixel: 178 with the
// corner at 200 and a zoom of 2 goes back to 200 + 50 * 2 = 300.
MapPoint game_screen_canvas(Runtime& runtime, MapPoint point) {
  const MapPoint corner = battlefield_corner(runtime.layout);
  const FinePoint offset = view_offset(runtime);
  const f64 zoom = match_camera(runtime).zoom > 0 ? match_camera(runtime).zoom : 1;
  return {corner.x + static_cast<i32>(std::lround((point.x - 128 - offset.x) * zoom)),
          corner.y + static_cast<i32>(std::lround((point.y - 32 - offset.y) * zoom))};
}

// The radar is asked before the megamap and the ground, so a point on it means the place it
// depicts and not what would be drawn behind it.
std::optional<FixedVec3> match_world_point(Runtime& runtime, f32 x, f32 y) {
  if (radar_contains(runtime, x, y)) return radar_world_point(runtime, x, y);
  return megamap_shown(runtime) ? megamap_world_point(runtime, x, y) : ground_at(runtime, x, y);
}

std::optional<FixedVec3> match_pointer_ground(Runtime& runtime, f32 x, f32 y) {
  const auto& layout = runtime.layout;
  // A pointer that has left the battlefield is pulled back to its nearest pixel, so a drag beyond
  // the edge still finds ground.
  x = std::clamp(x, static_cast<f32>(layout.side_width), static_cast<f32>(layout.canvas_width - 1));
  y = std::clamp(y, static_cast<f32>(layout.top_bar_height),
                 static_cast<f32>(layout.canvas_height - layout.bottom_bar_height - 1));
  const auto ground = ground_at(runtime, x, y);
  if (!ground) return {};
  // Drops the 16 fractional bits, so 6553600 becomes 100; negative values round down.
  return FixedVec3{ground->x >> 16, ground->y >> 16, ground->z >> 16};
}

// The view's pointer is written before the unit is looked up, because `unit_at` may go by it.
// Where no ground is found, the view keeps its former ground position.
void update_match_pointer(Runtime& runtime, f32 x, f32 y) {
  if (!runtime.match) return;
  bind_match_view(runtime);
  const MapPoint point = game_screen_point(runtime, x, y);
  runtime.view->pointer[0] = point.x;
  runtime.view->pointer[1] = point.y;
  const bool over_battlefield = battlefield_contains(runtime, x, y), over_radar = radar_contains(runtime, x, y);
  sim::gameplay_input::set_pointer_area(*runtime.view, over_radar, over_battlefield);
  if (over_battlefield || over_radar) {
    if (const auto ground = match_world_point(runtime, x, y)) {
      sim::gameplay_input::set_pointer_position(*runtime.view, *ground);
    }
  }
  // Away from both the battlefield and the radar this stays 0, which clears the hover. While a
  // build site is armed, units on the battlefield are passed over, but those on the radar still
  // count.
  u16 unit = 0;
  if (over_radar) unit = pick_radar_unit(runtime, x, y);
  if (over_battlefield && armed_command(runtime) != OrderCommand::build_site) unit = unit_at(runtime, x, y);
  pointer_state(runtime).cursor_unit = runtime.view->hover_unit = unit;
}

// Unlike `update_match_pointer`, this finds a unit even while a build site is armed, and it leaves
// the hover as it was.
u16 unit_at_pointer(Runtime& runtime) { return unit_at(runtime, runtime.state.pointer_x, runtime.state.pointer_y); }

// The position comes from `runtime.state` and not from the event, so `update_pointer` must have
// taken in a movement before it is recorded here.
void record_pointer_event(Runtime& runtime, const SDL_Event& event) {
  if (!runtime.match) return;
  u8& held = runtime.view->key_state;
  const auto set = [&held](u8 bit, bool on) { held = static_cast<u8>(on ? held | bit : held & ~bit); };
  if (event.type == SDL_EVENT_MOUSE_BUTTON_DOWN || event.type == SDL_EVENT_MOUSE_BUTTON_UP) {
    const bool down = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN;
    if (event.button.button == SDL_BUTTON_LEFT) set(held_left, down);
    if (event.button.button == SDL_BUTTON_RIGHT) set(held_right, down);
  }
  // The modifiers are read again at whatever event arrives, so a key that came up since the last
  // one loses its bit here.
  const u16 modifiers = input_modifiers(runtime, ModifierUse::order);
  set(held_shift, (modifiers & SDL_KMOD_SHIFT) != 0);
  set(held_control, (modifiers & SDL_KMOD_CTRL) != 0);
  const MapPoint point = game_screen_point(runtime, runtime.state.pointer_x, runtime.state.pointer_y);
  runtime.view->pointer[0] = point.x;
  runtime.view->pointer[1] = point.y;
}

// Needs a match. The ids stay in `units_on_screen` between calls, which lets a repeated call in
// the same moment return without collecting again.
sim::selection::VisibleLists on_screen_lists(Runtime& runtime) {
  PointerState& pointer = pointer_state(runtime);
  World& world = runtime.match->world;
  sim::selection::VisibleLists lists;
  pointer.units_on_screen.resize(world.unit_count);
  lists.units = pointer.units_on_screen;
  if (RadarState* radar = runtime.radar.get()) {
    const auto& place = radar->place;
    lists.picks = radar->dots;
    lists.pick_count = radar->dot_count;
    // The right and bottom edges are inclusive: x 10 and width 128 give 137.
    lists.minimap_rect = {place.x, place.y, place.x + place.w - 1, place.y + place.h - 1};
  }
  if (frame_painter(runtime) == FramePainter::metal_view) {
    // Forgets the moment, so that after a change of painter the other branch collects anew and
    // doesn't take this list for its own.
    pointer.listed_at = {};
    metal_collect_visible_units(runtime);
    return lists;
  }
  // Whatever changes the list within a tick has to be part of this key. Several lookups in one
  // tick collect once, while a camera moved by one pixel collects again.
  const ScreenMoment now{world.game_tick, runtime.view->camera_x, runtime.view->camera_z, runtime.view->view_rect[2],
                         runtime.view->view_rect[3]};
  if (pointer.listed_at == now) return lists;
  pointer.listed_at = now;
  sim::selection::collect_visible_units(*runtime.view, lists, selection_hooks(runtime));
  return lists;
}

bool unit_on_screen(Runtime& runtime, u16 unit) {
  return sim::selection::unit_listed(*runtime.view, on_screen_lists(runtime), unit);
}

// The table holds the address of the Runtime, so it must not outlive it.
sim::selection::Hooks selection_hooks(Runtime& runtime) {
  sim::selection::Hooks hooks;
  hooks.user = &runtime;
  hooks.unit_visible = [](void* user, World& world, const Player& viewer, const Unit& unit) {
    // The player's number is its distance from the start of `world.players`, so the viewer must be
    // an element of that array: the third one gives 2.
    return unit_visible(*owner(user).match, static_cast<u8>(&viewer - world.players), unit);
  };
  hooks.pointer_hits_unit = [](void* user, World&, const Unit& unit, i32 x, i32 y) {
    return unit_stands_at(owner(user), unit, x, y);
  };
  hooks.announce = [](void* user, Unit& unit, data::UnitAnnouncementCategory event) {
    // A type of 0 marks a slot without a unit, which has nothing to announce.
    if (unit.type_index)
      match_services(owner(user)).offline.enqueue_announcement(owner(user).match->slots[unit.index], event);
  };
  hooks.interface_sound = [](void* user, const char* name) { play_interface_sound(owner(user), name); };
  hooks.selection_changed = [](void* user) { reset_match_command(owner(user)); };
  hooks.selection_cleared = [](void* user) {
    PointerState& pointer = pointer_state(owner(user));
    pointer.primary_unit = pointer.tapped_unit = 0;
  };
  hooks.center_view = [](void* user, const FixedVec3& position, bool) {
    // Tracking ends first, or it would compete with the new position for the camera.
    stop_match_tracking(owner(user));
    center_camera_on(owner(user), position);
  };
  if (frame_painter(runtime) == FramePainter::metal_view) hooks.project_unit = project_unit;
  hooks.stop_tracking = [](void* user) { stop_match_tracking(owner(user)); };
  return hooks;
}

sim::gameplay_input::OrderCursorHooks order_cursor_hooks(Runtime& runtime) {
  sim::gameplay_input::OrderCursorHooks hooks;
  hooks.user_data = &runtime;
  hooks.point_mapped = [](void* user, World&, const FixedVec3& point) {
    return point_mapped(*owner(user).match, point);
  };
  hooks.feature_at = [](void*, World& world, const FixedVec3& point) {
    return sim::gameplay_input::feature_at_position(world, point);
  };
  hooks.weapon_reaches_unit = [](void* user, World&, Unit& unit, Unit& target) {
    return weapon_can_reach(*owner(user).match, unit.index, target.index, 0);
  };
  hooks.weapon_reaches_point = [](void* user, World&, Unit& unit, const FixedVec3& point) {
    const auto& match = *owner(user).match;
    return sim::weapon_execution::slot_reaches_point(match.world, unit, point, 0, match.rules_view());
  };
  // The table can be made without a match, so the rules and the interface mode are read behind a
  // test; the hooks above do need one when they run.
  if (runtime.match) hooks.rules = runtime.match->rules_view();
  const auto& fixes = ui_rules(runtime).interface_fixes;
  hooks.right_click_interface = runtime.match && runtime.view->interface_mode == 1;
  hooks.air_pad_cursor = fixes.on && fixes.fixes[data::mod_profile::fix_pad_cursor];
  return hooks;
}

// Without a match the cursor stays normal. With one, a false answer from the rules stands for
// `find_site`.
OrderCursor pick_match_cursor(Runtime& runtime) {
  OrderCursor cursor = OrderCursor::normal;
  if (runtime.match && !sim::gameplay_input::pointer_cursor(*runtime.view, order_cursor_hooks(runtime), cursor))
    cursor = OrderCursor::find_site;
  // The same number as the hand in the replacement cursors. It changes just the picture: the
  // caller still gets the cursor that the rules chose.
  constexpr i32 hand = 22;
  select_game_cursor(runtime, grabs_radar(runtime) ? hand : static_cast<i32>(cursor));
  return cursor;
}

}  // namespace zq::app
