/*
 * Paints the player's plans onto the match's battlefield picture. Orders come first and only while
 * shift is held, then the outlines of buildings, then the selection band, so that later ones lie
 * over earlier ones.
 */
#include "app/drawing/scene/overlays/battlefield-overlays.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/overlays/order-overlays.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/placing/build-outlines.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;

// Drawn only while the left button's drag is active. The corners are made relative to the
// battlefield and sorted, so a drag may run in any direction: with the battlefield at x 128, a
// drag from 300 to 200 gives left 72 and right 172.
void draw_selection_band(Runtime& runtime, Surface& surface) {
  if (!pointer_state(runtime).left.active) return;
  constexpr u8 outer = 15, inner = 0;
  const MapPoint corner = battlefield_corner(runtime.layout);
  const DragCorners drag = match_drag_corners(runtime);
  const auto [left, right] = std::minmax({drag.first.x - corner.x, drag.last.x - corner.x});
  const auto [top, bottom] = std::minmax({drag.first.y - corner.y, drag.last.y - corner.y});
  draw_match_frame(surface, {left, top, right, bottom}, ui_colour_rgb(runtime, outer));
  // The second frame lies one pixel inside the first.
  draw_match_frame(surface, {left + 1, top + 1, right - 1, bottom - 1}, ui_colour_rgb(runtime, inner));
}

}  // namespace

void draw_battlefield_overlays(Runtime& runtime, const present::world_renderer::BattlefieldViewport& view) {
  Surface& battlefield = match_pictures(runtime).battlefield;
  if (shift_held(runtime, ModifierUse::order)) draw_order_overlays(runtime, battlefield, view);
  draw_build_outlines(runtime, battlefield, view);
  draw_selection_band(runtime, battlefield);
}

}  // namespace zq::app
