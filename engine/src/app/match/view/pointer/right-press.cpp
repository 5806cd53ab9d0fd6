// A right press in a match: an order, or, while the pointer moves, the map pulled along.
#include "app/match/view/pointer/right-press.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/mouse-look.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/selection-orders.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace input = sim::gameplay_input;

// Moves of 3 and 2 pixels make 3.6 and are still a click; 3 and 3 make 4.2 and pull.
constexpr f32 pull_distance = 4;  // window pixels until a press becomes a pull

// The anchor is in map pixels, so the fixed-point height is divided by 65536. The camera may
// change the anchor while panning, which is why it is written back to the drag.
void pull_metal_map(Runtime& runtime, RightDrag& drag) {
  kry::render::Vec3 anchor{static_cast<f32>(drag.map.x), static_cast<f32>(drag.ground.y) / 65536,
                           static_cast<f32>(drag.map.y)};
  if (!pan_metal_match_camera(runtime, anchor, runtime.state.pointer_x, runtime.state.pointer_y))
    cancel_match_right_drag(runtime);
  drag.map = {anchor.x, anchor.z};
}

void pull_map(Runtime& runtime, RightDrag& drag) {
  if (frame_painter(runtime) == FramePainter::metal_view) return pull_metal_map(runtime, drag);
  // The lower bound keeps the divisions below away from zero.
  const f64 zoom = std::max(match_camera(runtime).zoom, 0.01f);
  const MapPoint corner = battlefield_corner(runtime.layout);
  // The view's corner that puts the grabbed point under the pointer: point 1000, pointer 300 from
  // the corner and zoom 2 give 1000 - 150 = 850.
  const FinePoint wanted{drag.map.x - (runtime.state.pointer_x - corner.x) / zoom,
                         drag.map.y - (runtime.state.pointer_y - corner.y) / zoom};
  place_match_view(runtime, wanted.x, wanted.y);
  // At the edge of the map the grabbed point slides under the pointer.
  const MapPoint view = view_camera(runtime);
  const FinePoint offset = view_offset(runtime);
  // If -20 was wanted and the view stopped at 0, the grabbed point moves on by 20, so pulling back
  // takes effect at once.
  drag.map.x += view.x + offset.x - wanted.x;
  drag.map.y += view.y + offset.y - wanted.y;
}

// Gives the order as it stood at the press: its place, its ground and its modifiers, even if the
// keys have come up. The key state is changed just for that call.
void release(Runtime& runtime, const RightDrag& drag) {
  u8& held = runtime.view->key_state;
  const u8 held_now = held;
  held = static_cast<u8>(held & ~held_control);  // but Shift may have come since the press
  if ((drag.modifiers & SDL_KMOD_SHIFT) != 0) held |= held_shift;
  if ((drag.modifiers & SDL_KMOD_CTRL) != 0) held |= held_control;
  handle_match_right_press(runtime, drag.x, drag.y, (held & held_shift) != 0, drag.ground);
  held = held_now;
  // The order moved the view's pointer back to where the press began, so it is brought up to date
  // again.
  update_match_pointer(runtime, runtime.state.pointer_x, runtime.state.pointer_y);
}

}  // namespace

bool begin_match_right_drag(Runtime& runtime, f32 x, f32 y) {
  PointerState& pointer = pointer_state(runtime);
  // `cursor_unit` is from the last `update_match_pointer`. A press on a unit is left to the
  // caller, as it aims at that unit and not at the ground.
  if (!runtime.match || pointer.left.active || !battlefield_contains(runtime, x, y) || pointer.cursor_unit != 0 ||
      metal_ground_view(runtime)) {
    return false;
  }
  if (input_modifiers(runtime, ModifierUse::order) & SDL_KMOD_CTRL) return false;
  const auto ground = match_world_point(runtime, x, y);
  if (!ground) return false;
  // The window position starts as the canvas position and stays so without a renderer; the later
  // comparison falls back in the same way.
  RightDrag drag{true, false, x, y, x, y, {}, *ground, input_modifiers(runtime, ModifierUse::order)};
  if (runtime.sdl.renderer) SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, x, y, &drag.window_x, &drag.window_y);
  const f64 zoom = std::max(match_camera(runtime).zoom, 0.01f);
  const MapPoint corner = battlefield_corner(runtime.layout), view = view_camera(runtime);
  const FinePoint offset = view_offset(runtime);
  // The reverse of the sum in `pull_map`: 300 from the corner at zoom 2, with the view at 850, is
  // map point 1000.
  drag.map = {(x - corner.x) / zoom + view.x + offset.x, (y - corner.y) / zoom + view.y + offset.y};
  if (frame_painter(runtime) == FramePainter::metal_view) drag.map = {ground->x / 65536.0, ground->z / 65536.0};
  // Nothing in the pointer state changes before this line, so a refusal above leaves it as it was.
  pointer.right = drag;
  reset_edge_scroll(runtime);
  return true;
}

void cancel_match_right_drag(Runtime& runtime) {
  pointer_state(runtime).right.active = false;
  reset_edge_scroll(runtime);
  // The button may still be down, but the rules must not go on treating it as held for a drag that
  // has ended.
  if (runtime.match) runtime.view->key_state &= static_cast<u8>(~held_right);
}

// True means that the drag has taken the event, which while it is active holds for keys and other
// buttons too.
bool follow_match_right_drag(Runtime& runtime, const SDL_Event& event) {
  RightDrag& drag = pointer_state(runtime).right;
  if (!drag.active) return false;
  if (runtime.state.screen != Screen::match || !runtime.match || match_menu_shown(runtime) ||
      outcome_title_shown(runtime)) {
    cancel_match_right_drag(runtime);
    return true;
  }
  const bool released = event.type == SDL_EVENT_MOUSE_BUTTON_UP && event.button.button == SDL_BUTTON_RIGHT;
  if (!released && event.type != SDL_EVENT_MOUSE_MOTION) return true;

  f32 x = runtime.state.pointer_x, y = runtime.state.pointer_y;
  if (runtime.sdl.renderer && !SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, x, y, &x, &y)) {
    cancel_match_right_drag(runtime);
    return true;
  }
  if (!drag.panning && std::hypot(x - drag.window_x, y - drag.window_y) >= pull_distance) {
    drag.panning = true;
    // Tracking, a zoom still under way and its anchor would each move the view against the pull,
    // so they end as it starts.
    stop_match_tracking(runtime);
    MatchCamera& camera = match_camera(runtime);
    camera.target_zoom = camera.zoom;
    camera.anchor.active = false;
    select_game_cursor(runtime, normal_cursor);
  }
  if (drag.panning) {
    pull_map(runtime, drag);
    reset_edge_scroll(runtime);
    if (runtime.options.trace_input) {
      const MapPoint camera = view_camera(runtime);
      std::fprintf(stderr, "input terrain pan x=%g y=%g camera=%d,%d\n", f64{runtime.state.pointer_x},
                   f64{runtime.state.pointer_y}, camera.x, camera.y);
    }
  }
  if (!released) return true;
  // The drag is cleared before the order is given, so the code called from `release` finds no
  // right press active. The copy keeps what it needs.
  const RightDrag finished = std::exchange(drag, {});
  reset_edge_scroll(runtime);
  if (!finished.panning) release(runtime, finished);
  return true;
}

// `queue` and `ground` are given when a press is carried out late; without them the present keys
// and the pointer decide.
void handle_match_right_press(Runtime& runtime, f32 x, f32 y, std::optional<bool> queue,
                              const std::optional<FixedVec3>& ground) {
  if (!runtime.match) return;
  // `right_press` judges by the view alone, so pointer and cursor have to be current first.
  update_match_pointer(runtime, x, y);
  pick_match_cursor(runtime);
  using enum input::RightPress;
  switch (input::right_press(*runtime.view)) {
    case nothing:
      return;
    case look_around:
      return begin_mouse_look(runtime);
    case disarm:
      reset_match_command(runtime);
      runtime.state.status_text.clear();
      return;
    case deselect:
      clear_local_selection(runtime);
      apply_match_hud_for_selection(runtime);
      return;
    case scroll_radar:
      select_game_cursor(runtime, normal_cursor);
      center_camera_on_radar_point(runtime, x, y);
      return;
    case order:
      break;
  }
  // A press that began on the ground stays an order for the ground, even if a unit has moved there
  // since.
  const u16 target = ground ? u16{0} : pointer_state(runtime).cursor_unit;
  const std::optional<FixedVec3> point = ground ? ground : match_world_point(runtime, x, y);
  // A unit is enough without a ground point, and the other way round; with neither there is
  // nothing to order.
  if (target == 0 && !point) return;
  auto text = issue_selection_orders(runtime, OrderCommand::click, target, point, queue.value_or(queueing(runtime)));
  if (text && !text->empty()) runtime.state.status_text = std::move(*text);
}

}  // namespace zq::app
