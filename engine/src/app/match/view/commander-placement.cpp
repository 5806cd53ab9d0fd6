/*
 * Lets the player set down the commander with the left mouse button and confirm it with a button
 * drawn over the battlefield. A press stores in the pointer state what it began on, and the
 * release reads that back, so whoever takes the press takes its release too. Drawing follows the
 * same state and the match's placement phase. Drawing and hit testing map the 640 by 480 positions
 * through the same overlay_point, which keeps the button where it is seen.
 */
#include "app/match/view/commander-placement.h"

#include <SDL3/SDL.h>

#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using ui::display_layout::Rect;
using Phase = sim::match_runtime::Match::CommanderPlacement;

// In the 640 by 480 picture that the interface was drawn for.
constexpr Rect button{340, 130, 96, 20}, button_face{341, 131, 94, 18}, pressable{341, 131, 95, 19};
constexpr i32 prompt_x = 240, prompt_y = 100, caption_x = 343, caption_y = 134;

// The size is the difference of two mapped corners, so rectangles that share an edge in the source
// still share it on the picture, however the mapping rounds.
Rect on_picture(Runtime& runtime, const Rect& source) {
  const CanvasPoint from = overlay_point(runtime, source.x, source.y),
                    to = overlay_point(runtime, source.x + source.width, source.y + source.height);
  return {from.x, from.y, to.x - from.x, to.y - from.y};
}

// The right and bottom edges lie outside: an area at 341 that is 95 wide holds 341 to 435.
bool contains(const Rect& area, CanvasPoint point) {
  return point.x >= area.x && point.y >= area.y && point.x < area.x + area.width && point.y < area.y + area.height;
}

CanvasPoint pointer_on_picture(Runtime& runtime, f32 x, f32 y) {
  return canvas_paint(runtime.layout, static_cast<i32>(x), static_cast<i32>(y));
}

bool on_button(Runtime& runtime, f32 x, f32 y) {
  return contains(on_picture(runtime, pressable), pointer_on_picture(runtime, x, y));
}

bool press(Runtime& runtime, f32 x, f32 y) {
  PlacementPress& pressed = pointer_state(runtime).placement;
  auto& match = *runtime.match;
  // Once the phase is placed the button no longer counts, and a press there is treated like one on
  // the battlefield.
  if (match.commander_placement == Phase::placing && on_button(runtime, x, y)) {
    pressed = PlacementPress::done_button;
    return true;
  }
  if (!overlay_area_contains(runtime, x, y)) return false;
  // Without ground under the pointer nothing is placed, but the press is still taken, and its
  // release with it.
  if (const auto ground = match_world_point(runtime, x, y)) place_commander(match, ground->x >> 16, ground->z >> 16);
  pressed = PlacementPress::commander;
  return true;
}

void fill(Runtime& runtime, const Rect& source, u8 colour) {
  const Rect area = on_picture(runtime, source);
  // The target rectangle names its last column and row, not the ones after them, hence the minus
  // 1.
  fill_target_rect(runtime, {area.x, area.y, area.x + area.width - 1, area.y + area.height - 1}, game_colour(colour));
}

void label(Runtime& runtime, i32 x, i32 y, const char* text) {
  const CanvasPoint at = overlay_point(runtime, x, y);
  draw_battlefield_label(runtime, at.x, at.y, text, hud_colour::plain);
}

}  // namespace

bool commander_placement_pointer(Runtime& runtime, const SDL_Event& event, f32 x, f32 y) {
  PlacementPress& pressed = pointer_state(runtime).placement;
  // Forgetting the press here keeps a release that comes after the menu has opened and closed from
  // finishing the placement.
  if (match_menu_shown(runtime) || runtime.match->commander_placement == Phase::none) {
    pressed = PlacementPress::none;
    return false;
  }
  const bool down = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN, up = event.type == SDL_EVENT_MOUSE_BUTTON_UP;
  if ((!down && !up) || event.button.button != SDL_BUTTON_LEFT) return false;
  if (down) return press(runtime, x, y);
  const PlacementPress began = std::exchange(pressed, PlacementPress::none);
  // Both press and release must be on the button; letting go elsewhere calls it off, though the
  // event is still taken.
  if (began == PlacementPress::done_button && on_button(runtime, x, y)) finish_commander_placement(*runtime.match);
  return began != PlacementPress::none;
}

void draw_commander_placement(Runtime& runtime) {
  if (runtime.match->commander_placement == Phase::none) return;
  paint_on(runtime, PaintLayer::canvas);
  if (runtime.match->commander_placement == Phase::placed) {
    return label(runtime, prompt_x, prompt_y, "Waiting for others to finish");
  }
  label(runtime, prompt_x, prompt_y, "Place your commander and click done");
  fill(runtime, button, hud_colour::label);
  // The face is one source pixel smaller on each side, which leaves the first fill as a border.
  fill(runtime, button_face, 0);
  // True becomes 1, so the caption moves a source pixel right and down while the button's press
  // lasts.
  const i32 moved = pointer_state(runtime).placement == PlacementPress::done_button;
  label(runtime, caption_x + moved, caption_y + moved, "Done");
}

}  // namespace zq::app
