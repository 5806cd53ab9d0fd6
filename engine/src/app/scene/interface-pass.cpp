/*
 * Draws health bars, squad numbers and self-destruct countdowns over the units of the viewing
 * player, and makes sure that the interface picture has pixels. The markers go straight into the
 * battlefield picture, so that must already hold the finished scene. Bar and texts share one
 * projected point for each unit, which keeps them together at any zoom.
 */
#include "app/scene/interface-pass.h"

#include <string>

#include "app/hud/hud-paint.h"
#include "app/output/match-pictures.h"
#include "app/runtime/runtime.h"
#include "app/scene/match-models.h"
#include "app/scene/overlay-canvas.h"
#include "app/scene/unit-poses.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/health-bars.h"

namespace zq::app {
namespace {

using present::world_renderer::BattlefieldViewport;
using present::world_renderer::Surface;

// Its squad below the bar, and above it the seconds until it blows itself up.
void draw_unit_texts(Runtime& runtime, SceneModels& models, const Unit& unit, i32 x, i32 y, i32 half_height) {
  constexpr i32 to_the_left = 4, below = 2, above = 10;
  constexpr u8 warning = 1;
  if (unit.squad > 0) {
    const char digit = static_cast<char>('0' + unit.squad);
    draw_battlefield_label(runtime, x - to_the_left, y + half_height + below, {&digit, 1}, hud_colour::label);
  }
  // Zero seconds means that no countdown runs, and then nothing is written.
  if (const u32 seconds = models.match->self_destruct_remaining(unit.index))
    draw_battlefield_label(runtime, x - to_the_left, y - half_height - above, std::to_string(seconds), warning);
}

void draw_unit_markers(Runtime& runtime, SceneModels& models, Surface& surface, const BattlefieldViewport& view) {
  const World& world = *models.match->state.world;
  const ui::hud::HealthBarSize size = ui::hud::health_bar_size(view.scale);
  const auto fill = [&](const Rect32& rect, u8 colour) {
    // The bar's rectangles include their right and bottom edges, while the fill stops before its
    // own, hence the added 1: from 10 to 12 is three pixels.
    fill_match_rect(surface, {rect.left, rect.top, rect.right + 1, rect.bottom + 1, ui_colour_rgb(runtime, colour)});
  };
  for (const Unit& unit : player_units(world, world.players[world.viewing_player])) {
    if (!unit.type_index || !(unit.state_flags & unit_state::in_play)) continue;
    const auto at = project_match_point(view, shown_unit_position(models, unit));
    const i32 y = at.y + size.lift;
    // A unit may have no bar to show. Its texts are drawn all the same, at the place where the bar
    // would be.
    if (const auto bar = ui::hud::unit_health_bar(unit, definition_of(world, unit), at.x, y, size)) {
      fill(bar->outer, bar->background);
      fill(bar->inner, bar->fill);
    }
    draw_unit_texts(runtime, models, unit, at.x, y, size.half_height);
  }
}

}  // namespace

void draw_match_interface(Runtime& runtime, SceneModels& models, const BattlefieldViewport& view) {
  MatchPictures& pictures = match_pictures(runtime);
  draw_unit_markers(runtime, models, pictures.battlefield, view);

  // Black, unless there are files to draw column and bars with.
  constexpr u32 width = 640, height = 480;
  // A picture that already has pixels is left alone. An empty one grows to 640 * 480 * 3 = 921600
  // bytes, which resize sets to zero.
  if (!pictures.hud.pixels.empty()) return;
  pictures.hud.width = width;
  pictures.hud.height = height;
  pictures.hud.pixels.resize(std::size_t{width} * height * 3);
}

}  // namespace zq::app
