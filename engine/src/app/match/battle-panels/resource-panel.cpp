/*
 * Draws a draggable table of players' metal and energy and a three-line clock over the
 * battlefield, both only where the mod's rules turn the panel on. Drawing and pointer handling
 * build the same rows from the world and share one stored panel state. Its position is kept in
 * pixels of the unscaled picture of column and bars, without the shift that phones get: painting
 * adds the shift, and the pointer's conversion takes it off. Drawing also clamps the position, so
 * a drag may overshoot until the next frame.
 */
#include "app/match/battle-panels/resource-panel.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <string>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/view-settings.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/resource-panel.h"
#include "ui/battle-panels/shared-cameras.h"
#include "ui/display-layout/layout-mapping.h"
#include "ui/hud/game-time.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using ui::hud::ResourcePanel;
using ui::hud::ResourcePanelRows;
using ui::hud::ViewSwitch;

// Colours of the game's palette.
constexpr u8 trough = 0, chosen = 52, flashing = 20, caption = 81, metal_fill = 224, energy_fill = 208,
             amount_text = 254;

bool enabled(Runtime& runtime) { return runtime.match && ui_rules(runtime).resource_panel.on; }

ResourcePanelRows rows_of(Runtime& runtime) {
  return ui::hud::resource_panel_rows(runtime.match->world, local_player_watches(runtime),
                                      runtime.shared_cameras.make().shown);
}

constexpr i32 letter_width = 8;
constexpr u8 behind_text = 1, behind_rows = 2;  // else there is no background

// Offsets given to its methods count from the upper left corner of the current row, so moving `y`
// down by one row height is enough to paint the next player.
struct PanelPainter {
  Runtime& runtime;
  i32 x, y;  // of a row

  u8 background;  // as the options have it

  void fill(i32 dx, i32 dy, i32 width, i32 height, u8 colour) const {
    fill_hud_rect(runtime, {x + dx, y + dy, width, height}, game_colour(colour));
  }
  void text(i32 dx, i32 dy, std::string_view words, u8 colour) const {
    if (background == behind_text) fill(dx - 1, dy - 1, letter_width * static_cast<i32>(words.size()) + 1, 10, trough);
    draw_hud_label(runtime, x + dx, y + dy, words, game_colour(colour));
  }
  void store(i32 dy, f32 amount, f32 storage, const char* income_format, f32 income, u8 colour) const {
    char income_text[24];
    std::snprintf(income_text, sizeof income_text, income_format, f64{income});
    constexpr i32 amount_end = 40;
    const std::string stored = ui::hud::panel_amount_text(amount);
    // Right-aligned: four letters take 32 pixels and start at 8, so amounts of different length
    // end at the same column 40, before the bar at 44.
    text(amount_end - letter_width * static_cast<i32>(stored.size()), dy, stored, amount_text);
    fill(44, dy - 1, 100, 5, trough);
    fill(44, dy, ui::hud::panel_bar_pixels(amount, storage), 3, colour);
    text(149, dy, income_text, amount_text);
  }
};

void draw_row(const PanelPainter& paint, const Player& player, u8 colour) {
  paint.fill(36, 1, 8, 8, colour);
  // A name that fills its array to the last byte has no terminator; the search then stops at the
  // array's end and the whole name is shown.
  paint.text(44, 0, {player.name, std::find(std::begin(player.name), std::end(player.name), '\0')}, caption);
  paint.store(10, player.metal, player.metal_storage, "+%.1f", player.metal_produced, metal_fill);
  paint.store(20, player.energy, player.energy_storage, "+%.0f", player.energy_produced, energy_fill);
}

void watch(Runtime& runtime, u8 player) {
  World& world = runtime.match->world;
  world.viewing_player = player;
  clear_local_selection(runtime);
  apply_match_hud_for_selection(runtime);
  reset_sight_presentation(runtime, false);
}

void switch_watched_view(Runtime& runtime, ViewSwitch change) {
  const World& world = runtime.match->world;
  if (change == ViewSwitch::own_view) return watch(runtime, world.local_player);
  const u8 player = runtime.resource_panel.make().viewed_player;
  // The range is tested before the index is used, so a viewed player past the table, or one who is
  // not active, leaves the view as it is.
  if (change == ViewSwitch::view && player < player_count && world.players[player].active) watch(runtime, player);
}

i32 wind_generator_output(const World& world) {
  constexpr i32 usual = 30;
  for (u32 type = 1; type < world.unit_def_count; ++type) {
    const UnitDef& unit = world.unit_defs[type];
    // The output is cut to a whole number before the test, so one below 1 counts as none and the
    // search goes on, ending in the usual 30.
    if (std::string_view{unit.unit_name} == "ARMWIN" && static_cast<i32>(unit.wind_generator) != 0)
      return static_cast<i32>(unit.wind_generator);
  }
  return usual;
}

// In the picture of column and bars.
constexpr i32 field_left = 128, field_top = 32, picture_width = 640, bottom_bar = 448;

// Phones have column and bars in pieces, and the battlefield below them.
bool in_pieces(const ui::display_layout::MatchLayout& layout) { return layout.placed || layout.region_count > 0; }

// How far the panel is moved down there, below the line of help, in the picture of column and bars.
i32 rows_below_controls(Runtime& runtime) {
  const auto& layout = runtime.layout;
  if (!in_pieces(layout)) return 0;
  // With the overlay area at 60, a top bar of 20 and scale 2, the shift is (60 - 20) / 2 = 20 rows
  // of the unscaled picture.
  return static_cast<i32>((overlay_area(runtime).y - layout.top_bar_height) / layout.scale);
}

// Elsewhere nothing of it would show, though it took the clicks.
void keep_on_battlefield(Runtime& runtime, ResourcePanel& panel, i32 height) {
  const auto& layout = runtime.layout;
  const MapSize room = battlefield_size(layout);
  i32 right = field_left + static_cast<i32>(room.width / layout.scale);
  if (in_pieces(layout)) right = std::min(right, picture_width);
  // The shift is taken off here because painting adds it to `panel.y`; otherwise the last rows
  // could slip below the field.
  const i32 bottom =
      std::min(field_top + static_cast<i32>(room.height / layout.scale), bottom_bar) - rows_below_controls(runtime);
  // `std::clamp` needs an upper bound that is not below the lower one. In a field smaller than the
  // panel the inner max makes both equal, and the panel stays at the field's left or upper edge.
  panel.x = std::clamp(panel.x, field_left, std::max(field_left, right - ui::hud::resource_panel_width));
  panel.y = std::clamp(panel.y, field_top, std::max(field_top, bottom - height));
}

}  // namespace

void draw_resource_panel_overlay(Runtime& runtime) {
  if (!enabled(runtime)) return;
  ResourcePanel& panel = runtime.resource_panel.make();
  const ResourcePanelRows rows = rows_of(runtime);
  if (panel.hidden || rows.empty()) return;
  keep_on_battlefield(runtime, panel, rows.height());
  // Flips at each drawing, so the camera player's row alternates between colours 20 and 52 from
  // one frame to the next. A hidden or empty panel has returned before this.
  panel.flash = !panel.flash;
  const World& world = runtime.match->world;
  PanelPainter paint{runtime, panel.x, panel.y + rows_below_controls(runtime), view_settings(runtime).panel_background};
  if (paint.background == behind_rows) paint.fill(0, 0, ui::hud::resource_panel_width, rows.height(), trough);
  for (const u8 player : rows.players) {
    const u8 back = player == panel.camera_player ? (panel.flash ? flashing : chosen) : chosen;
    if (player == panel.camera_player || player == panel.viewed_player)
      paint.fill(0, 0, ui::hud::resource_panel_width, ui::hud::resource_panel_row, back);
    draw_row(paint, world.players[player], ui::hud::player_dot_color(world, player));
    paint.y += ui::hud::resource_panel_row;
  }
  if (rows.camera_row) paint.text(44, 10, translate_ui("My Original Camera"), caption);
}

namespace {
constexpr i32 clock_top = 34, clock_row_height = 10, clock_rows = 3;
}  // namespace

// The lines begin at 34 and take 10 rows each, so the end is 34 + 3 * 10 = 64 in the unscaled
// picture.
i32 clock_line_end(Runtime& runtime) { return enabled(runtime) ? clock_top + clock_rows * clock_row_height : 0; }

void draw_clock_line(Runtime& runtime) {
  if (!enabled(runtime)) return;
  constexpr i32 left = 130;
  const World& world = runtime.match->world;
  const std::string lines[clock_rows] = {
      ui::hud::format_game_time(world, "Game Time"),
      ui::hud::wind_text(ui::hud::wind_readout(world, wind_generator_output(world)), local_player_watches(runtime)),
      "Tidal : +" + std::to_string(static_cast<i32>(world.tidal_strength))};
  i32 y = clock_top;
  for (const std::string& line : lines) {
    const CanvasPoint at = overlay_point(runtime, left, y);
    draw_battlefield_label(runtime, at.x, at.y, line, hud_colour::plain);
    y += clock_row_height;
  }
}

namespace {

// Turns a canvas point into the coordinates `panel.x` and `panel.y` are kept in. In pieces, with a
// side width of 100 and scale 2, x = 300 gives 128 + 200 / 2 = 228.
ui::display_layout::Point panel_point(Runtime& runtime, f32 x, f32 y) {
  const auto& layout = runtime.layout;
  if (!in_pieces(layout)) return canvas_to_source(layout, static_cast<i32>(x), static_cast<i32>(y));
  return {field_left + static_cast<i32>((x - static_cast<f32>(layout.side_width)) / layout.scale),
          field_top - rows_below_controls(runtime) +
              static_cast<i32>((y - static_cast<f32>(layout.top_bar_height)) / layout.scale)};
}

}  // namespace

bool resource_panel_pointer(Runtime& runtime, const SDL_Event& event, f32 x, f32 y) {
  if (!enabled(runtime)) return false;
  ResourcePanel& panel = runtime.resource_panel.make();
  if (panel.hidden) return false;
  const auto at = panel_point(runtime, x, y);
  if (event.type == SDL_EVENT_MOUSE_MOTION && panel.dragging) {
    // The grip follows the pointer, so each motion adds just the step since the last one.
    panel.x += at.x - panel.grip_x;
    panel.y += at.y - panel.grip_y;
    panel.grip_x = at.x;
    panel.grip_y = at.y;
    return true;
  }
  // The release is taken when it ends a drag; otherwise the old value is false and the event is
  // reported as not taken.
  if (event.type == SDL_EVENT_MOUSE_BUTTON_UP && event.button.button == SDL_BUTTON_LEFT)
    return std::exchange(panel.dragging, false);
  if (event.type != SDL_EVENT_MOUSE_BUTTON_DOWN || event.button.button != SDL_BUTTON_LEFT) return false;
  if (region_at(runtime.layout, {static_cast<i32>(x), static_cast<i32>(y)})) return false;  // a button lies over it

  const ResourcePanelRows rows = rows_of(runtime);
  const auto hit = resource_panel_hit(panel, rows, at.x, at.y);
  if (!hit) return false;
  // SDL counts the clicks of a quick run: the 2nd and 4th pass as double clicks, while the 3rd
  // starts a drag like a single one.
  const bool double_click = event.button.clicks >= 2 && event.button.clicks % 2 == 0;
  if (double_click && local_player_watches(runtime)) {
    switch_watched_view(runtime, resource_panel_view_switch(panel, rows, *hit));
    return true;
  }
  panel.dragging = true;
  panel.grip_x = at.x;
  panel.grip_y = at.y;
  return true;
}

// Takes the key in two of four states: with the board not pinned and the panel visible it hides
// the panel, with the board pinned and the panel hidden it shows it. In the other two it returns
// false and changes nothing.
bool resource_panel_f4_key(Runtime& runtime) {
  if (!enabled(runtime) || rows_of(runtime).empty()) return false;
  ResourcePanel& panel = runtime.resource_panel.make();
  const bool pinned = runtime.view->display_flags & display_option::kill_board_pinned;
  if (pinned != panel.hidden) return false;
  panel.hidden = !panel.hidden;
  // Ends a drag under way, since a hidden panel ignores the release that would have ended it.
  panel.dragging = false;
  return true;
}

}  // namespace zq::app
