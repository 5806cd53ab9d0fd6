#include "app/scene/interface-pass.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <string>

#include "app/hud/hud-paint.h"
#include "app/output/match-pictures.h"
#include "app/runtime/runtime.h"
#include "app/scene/match-models.h"
#include "app/scene/order-overlays.h"
#include "app/scene/overlay-canvas.h"
#include "app/scene/unit-poses.h"
#include "app/touch/camera-and-modifiers.h"
#include "app/view/match-pointer-state.h"
#include "app/view/selected-units.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/health-bars.h"

namespace zq::app {
namespace {

using present::world_renderer::BattlefieldViewport;
using present::world_renderer::Surface;

// The map on the battlefield's own picture.
BattlefieldViewport battlefield_viewport(Runtime& runtime, MapPoint camera) {
  BattlefieldViewport view = live_viewport(runtime, camera);
  view.screen_x = view.screen_y = 0;
  return view;
}

void draw_outline(Surface& surface, const Rect32& rect, const RgbColour& colour) {
  draw_match_line(surface, {rect.left, rect.top, rect.right, rect.top, colour, 0});
  draw_match_line(surface, {rect.right, rect.top, rect.right, rect.bottom, colour, 0});
  draw_match_line(surface, {rect.right, rect.bottom, rect.left, rect.bottom, colour, 0});
  draw_match_line(surface, {rect.left, rect.bottom, rect.left, rect.top, colour, 0});
}

void draw_selection_band(Runtime& runtime, Surface& surface) {
  if (!pointer_state(runtime).left.active || match_drag_is_click(runtime)) return;
  constexpr u8 outer = 15, inner = 0;
  const MapPoint corner = battlefield_corner(runtime);
  const DragCorners drag = match_drag_corners(runtime);
  const auto [left, right] = std::minmax({drag.first.x - corner.x, drag.last.x - corner.x});
  const auto [top, bottom] = std::minmax({drag.first.y - corner.y, drag.last.y - corner.y});
  draw_outline(surface, {left, top, right, bottom}, ui_colour_rgb(runtime, outer));
  draw_outline(surface, {left + 1, top + 1, right - 1, bottom - 1}, ui_colour_rgb(runtime, inner));
}

// Its squad below the bar, and above it the seconds until it blows itself up.
void draw_unit_texts(Runtime& runtime, SceneModels& models, const Unit& unit, i32 x, i32 y, i32 half_height) {
  constexpr i32 to_the_left = 4, below = 2, above = 10;
  constexpr u8 warning = 1;
  if (unit.squad > 0) {
    const char digit = static_cast<char>('0' + unit.squad);
    draw_battlefield_label(runtime, x - to_the_left, y + half_height + below, {&digit, 1}, hud_colour::label);
  }
  if (const u32 seconds = models.match->self_destruct_remaining(unit.index))
    draw_battlefield_label(runtime, x - to_the_left, y - half_height - above, std::to_string(seconds), warning);
}

void draw_unit_markers(Runtime& runtime, SceneModels& models, Surface& surface, const BattlefieldViewport& view) {
  const World& world = *models.match->state.world;
  const ui::hud::HealthBarSize size = ui::hud::health_bar_size(view.scale);
  const auto fill = [&](const Rect32& rect, u8 colour) {
    fill_match_rect(surface, {rect.left, rect.top, rect.right + 1, rect.bottom + 1, ui_colour_rgb(runtime, colour)});
  };
  for (const Unit& unit : player_units(world, world.players[world.viewing_player])) {
    if (!unit.type_index || !(unit.state_flags & unit_state::in_play)) continue;
    const auto at = project_match_point(view, shown_unit_position(models, unit));
    const i32 y = at.y + size.lift;
    if (const auto bar = ui::hud::unit_health_bar(unit, definition_of(world, unit), at.x, y, size)) {
      fill(bar->outer, bar->background);
      fill(bar->inner, bar->fill);
    }
    draw_unit_texts(runtime, models, unit, at.x, y, size.half_height);
  }
}

}  // namespace

void draw_match_interface(Runtime& runtime, SceneModels& models, MapPoint camera) {
  MatchPictures& pictures = match_pictures(runtime);
  Surface& battlefield = pictures.battlefield;
  const BattlefieldViewport view = battlefield_viewport(runtime, camera);
  if (input_modifiers(runtime) & SDL_KMOD_SHIFT) draw_order_overlays(runtime, battlefield, view);
  draw_selection_band(runtime, battlefield);
  draw_unit_markers(runtime, models, battlefield, view);

  // Black, unless there are files to draw column and bars with.
  constexpr u32 width = 640, height = 480;
  if (!pictures.hud.pixels.empty()) return;
  pictures.hud.width = width;
  pictures.hud.height = height;
  pictures.hud.pixels.resize(std::size_t{width} * height * 3);
}

}  // namespace zq::app
