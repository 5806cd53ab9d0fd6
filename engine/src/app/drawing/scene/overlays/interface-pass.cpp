/*
 * Draws the markers that belong to units onto the battlefield picture: health bars, squad digits
 * and countdowns. One pass over the world's units decides what each of them gets, and
 * `MarkerPainter` places it at the position where the unit is shown in this frame. The bars are
 * also collected in the match's pictures. Last comes a black picture for the interface if none has
 * been loaded.
 */
#include "app/drawing/scene/overlays/interface-pass.h"

#include <string>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/motion/unit-poses.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/view/match-pictures.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/carry.h"
#include "ui/hud/health-bars.h"

namespace zq::app {
namespace {

using present::world_renderer::BattlefieldViewport;
using present::world_renderer::Surface;

struct MarkerPainter {
  Runtime& runtime;
  MatchModels& models;
  const BattlefieldViewport& view;
  ui::hud::HealthBarSize size;
  Surface& surface;

  // The rect includes its right and bottom edge, so one is added to each: 10 to 12 is passed on as
  // 10 to 13.
  void fill(const Rect32& rect, u8 colour) const {
    fill_match_rect(surface, {rect.left, rect.top, rect.right + 1, rect.bottom + 1, ui_colour_rgb(runtime, colour)});
  }
  // The anchor of all markers. It uses the shown position rather than the record's, so that they
  // move along with the drawn model.
  present::world_renderer::ScreenPoint place(const Unit& unit) const {
    const auto at = project_match_point(runtime, view, shown_unit_position(models, unit));
    return {at.x, at.y + size.lift};
  }
  // With its squad below it.
  void health(const Unit& unit) const {
    constexpr i32 to_the_left = 4, below = 2;
    const auto at = place(unit);
    if (const auto bar = ui::hud::unit_health_bar(unit, definition_of(runtime.match->world, unit), at.x, at.y, size)) {
      // The inner part goes over the outer one, which leaves the background visible as a rim.
      fill(bar->outer, bar->background);
      fill(bar->inner, bar->fill);
      match_pictures(runtime).health_bars.push_back(*bar);
    }
    // Decided apart from the bar, so a digit can appear even when `unit_health_bar` returned
    // nothing.
    if (!ui::hud::draws_squad_digit(*runtime.view, unit)) return;
    // The label gets a view of this one local character. It has no terminating zero and is gone
    // after the call.
    const char digit = ui::hud::squad_digit(unit);
    draw_battlefield_label(runtime, at.x - to_the_left, at.y + size.half_height + below, {&digit, 1},
                           hud_colour::label);
  }
  // The seconds until it blows itself up.
  void countdown(const Unit& unit, u32 seconds) const {
    constexpr i32 to_the_left = 4, above = 10;
    constexpr HudColour warning = game_colour(1);
    const auto at = place(unit);
    draw_battlefield_label(runtime, at.x - to_the_left, at.y - size.half_height - above, std::to_string(seconds),
                           warning);
  }
};

// Slots start at 1, and those without a type or not in play are skipped. The countdown doesn't
// depend on the health bar. It shows for units of the viewing player, and for others only while
// that player can see them.
void draw_unit_markers(Runtime& runtime, MatchModels& models, Surface& surface, const BattlefieldViewport& view) {
  auto& match = *runtime.match;
  const World& world = match.world;
  const MarkerPainter paint{runtime, models, view, ui::hud::health_bar_size(view.scale), surface};
  const u8 watcher = world.viewing_player;
  for (u32 i = 1; i < world.unit_count; ++i) {
    const Unit& unit = world.units[i];
    if (!unit.type_index || !(unit.state_flags & unit_state::in_play)) continue;
    if (ui::hud::draws_health_bar(*runtime.view, unit)) paint.health(unit);
    const u32 seconds = self_destruct_remaining(match, unit.index);
    if (seconds && (unit.player_id == watcher || unit_visible(match, watcher, unit))) paint.countdown(unit, seconds);
  }
}

}  // namespace

void draw_match_interface(Runtime& runtime, MatchModels& models, const BattlefieldViewport& view) {
  MatchPictures& pictures = match_pictures(runtime);
  // The painter appends to this list, so it has to be emptied before the units are gone through.
  pictures.health_bars.clear();
  draw_unit_markers(runtime, models, pictures.battlefield, view);

  // Black, unless there are files to draw column and bars with.
  constexpr u32 width = 640, height = 480;
  // Done once only, as the pixels aren't empty afterwards. New elements are zero, which is black:
  // 640 * 480 * 3 makes 921,600 of them.
  if (!pictures.hud.pixels.empty()) return;
  pictures.hud.width = width;
  pictures.hud.height = height;
  pictures.hud.pixels.resize(std::size_t{width} * height * 3);
}

}  // namespace zq::app
