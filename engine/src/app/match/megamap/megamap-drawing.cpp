// What the megamap shows: the ground as far as it is known, units as icons, and what the camera sees.
#include <algorithm>
#include <cstdlib>

#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/megamap/megamap.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/radar.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/profile-layers.h"
#include "base/measures.h"
#include "data/mods/mod-profile.h"
#include "platform/processes/job-pool.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/shared-cameras.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

using ui::hud::MegamapLayout;
using ui::hud::MegamapPoint;

constexpr u8 frame_colour = 14;

// --- Ground ---

void paint_features(Runtime& runtime, MegamapState& state) {
  const World& world = runtime.match->world;
  const MegamapLayout& layout = state.layout;
  if (!ui_rules(runtime).megamap.feature_blobs || !world.plots) return;
  for (i32 cell = 0; cell < world.width_cells * world.height_cells; ++cell) {
    const u16 number = world.plots[cell].feature;
    if (number > feature_word::last_feature || number >= world.feature_def_count) continue;
    const FeatureDef& feature = world.feature_defs[number];
    const i32 column = cell % world.width_cells, row = cell / world.width_cells;
    const MegamapPoint from = megamap_point(layout, column * plot_size, row * plot_size),
                       to = megamap_point(layout, (column + std::max<i32>(1, feature.footprint_x)) * plot_size,
                                          (row + std::max<i32>(1, feature.footprint_z)) * plot_size);
    const i32 right = std::min(std::max(to.x, from.x + 1), layout.x + layout.width),
              bottom = std::min(std::max(to.y, from.y + 1), layout.y + layout.height);
    for (i32 y = from.y; y < bottom; ++y)
      for (i32 x = from.x; x < right; ++x)
        state.terrain[static_cast<std::size_t>((y - layout.y) * layout.width + x - layout.x)] =
            ui::hud::feature_blob_color(feature);
  }
}

void build_terrain(Runtime& runtime, MegamapState& state, const MegamapLayout& layout) {
  state.layout = layout;
  state.terrain = ui::hud::downscale_terrain(
      {[&runtime](i32 x, i32 y) { return map_terrain_pixel(selected_map(runtime), x, y); }, layout.map_width,
       layout.map_height},
      layout.width, layout.height, hud_look(runtime).palette, ui_rules(runtime).megamap.dither, draw_pool(runtime));
  paint_features(runtime, state);
}

// What is known of the ground is the radar's knowledge.
void draw_terrain(Runtime& runtime, const MegamapState& state) {
  const World& world = runtime.match->world;
  const MegamapLayout& layout = state.layout;
  const RadarState& radar = runtime.radar.make();
  const HudLook& look = hud_look(runtime);
  auto& target = paint_target(runtime);
  const i32 columns = std::max(1, world.width_cells / 2), rows = std::max(1, world.height_cells / 2);
  const Rect32 shown = ui::frontend_renderer::clip_to(
      target, {layout.x, layout.y, layout.x + layout.width - 1, layout.y + layout.height - 1});
  if (shown.right < shown.left || shown.bottom < shown.top) return;
  std::vector<i32> cell_of_column;
  for (i32 x = shown.left; x <= shown.right; ++x)
    cell_of_column.push_back(std::min((x - layout.x) * layout.map_width / layout.width / tile_side, columns - 1));

  platform::job_pool::run_bands(draw_pool(runtime), static_cast<u32>(shown.bottom - shown.top + 1), [&](u32 band) {
    const i32 y = shown.top + static_cast<i32>(band), row = y - layout.y;
    const i32 first_cell = std::min(row * layout.map_height / layout.height / tile_side, rows - 1) * columns;
    const u8* ground = &state.terrain[static_cast<std::size_t>(row * layout.width + shown.left - layout.x)];
    u8* out = &target.pixels[(static_cast<std::size_t>(y) * target.width + static_cast<u32>(shown.left)) * 3];
    for (const i32 column : cell_of_column) {
      const auto cell = static_cast<std::size_t>(first_cell + column);
      u8 colour = *ground++;
      if (cell < radar.explored.size() && !radar.explored[cell]) {
        colour = look.interface[hud_colour::dark];
      } else if (cell < radar.seen.size() && !radar.seen[cell]) {
        colour = radar.shades[colour];
      }
      out = std::copy_n(&look.palette[colour * std::size_t{4}], 3, out);
    }
  });
}

// --- Units ---

void draw_ring(Runtime& runtime, MegamapPoint centre, i32 radius, HudColour colour) {
  const Rgb rgb = hud_rgb(runtime, colour);
  const u8 bytes[3] = {rgb.red, rgb.green, rgb.blue};
  auto& target = paint_target(runtime);
  for (i32 across = radius, down = 0, rest = 1 - radius; radius > 0 && down <= across; ++down) {
    for (const auto& [dx, dy] : {std::pair{across, down}, {down, across}}) {
      for (const i32 sx : {-1, 1})
        for (const i32 sy : {-1, 1})
          ui::frontend_renderer::put_pixel(target, centre.x + sx * dx, centre.y + sy * dy, bytes);
    }
    rest += rest < 0 ? 2 * down + 3 : 2 * (down - across--) + 5;
  }
}

void draw_frame(Runtime& runtime, MegamapPoint a, MegamapPoint b) {
  const auto [left, right] = std::minmax(a.x, b.x);
  const auto [top, bottom] = std::minmax(a.y, b.y);
  fill_target_rect(runtime, {left, top, right, top}, frame_colour);
  fill_target_rect(runtime, {left, bottom, right, bottom}, frame_colour);
  fill_target_rect(runtime, {left, top, left, bottom}, frame_colour);
  fill_target_rect(runtime, {right, top, right, bottom}, frame_colour);
}

struct UnitPainter {
  Runtime& runtime;
  MegamapState& state;
  const World& world;
  bool allies_count;

  bool friendly(const Unit& unit) const {
    const u8 watcher = world.viewing_player;
    if (unit.player_id == watcher) return true;
    return allies_count && unit.player_id < player_count && world.players[unit.player_id].allies[watcher];
  }
  const MegamapIcon& icon_of(const Unit& unit, bool visible) const {
    const auto chosen = ui::hud::choose_icon(visible, unit.type_index, state.icons.masks);
    if (chosen.choice == ui::hud::IconChoice::listed) return state.icons.icons[chosen.index];
    return chosen.choice == ui::hud::IconChoice::unknown ? state.icons.unknown : state.icons.nothing;
  }
  void paint(const MegamapIcon& icon, MegamapPoint at, u8 colour, bool selected, bool hovered) const {
    constexpr i32 half_square = 2;
    if (icon.pixels.empty()) {
      return fill_target_rect(runtime, {at.x - half_square, at.y - half_square, at.x + half_square, at.y + half_square},
                              game_colour(colour));
    }
    const auto& palette = hud_look(runtime).palette;
    auto& target = paint_target(runtime);
    for (i32 row = 0; row < icon.height; ++row) {
      for (i32 column = 0; column < icon.width; ++column) {
        const u8 pixel = icon.pixels[static_cast<std::size_t>(row * icon.width + column)];
        if (const auto shown = icon_pixel(state.icons.config, pixel, colour, selected, hovered))
          ui::frontend_renderer::put_pixel(target, at.x - icon.width / 2 + column, at.y - icon.height / 2 + row,
                                           &palette[*shown * std::size_t{4}]);
      }
    }
  }
  void rings(const Unit& unit, MegamapPoint at) const {
    const UnitDef* definition = definition_of(world, unit);
    if (!definition) return;
    for (const auto& ring : ui::hud::megamap_rings(world, unit, *definition, ui_rules(runtime).megamap.ring_minimums))
      draw_ring(runtime, at, ring.radius * state.layout.width / state.layout.map_width, ring.interface_colour);
  }
  void unit(const Unit& unit) const {
    const bool own = friendly(unit);
    if (!own && present::world_renderer::radar_is_limited(world) && !(unit.state_flags & unit_state::on_radar)) return;
    const bool visible = own || unit_visible(*runtime.match, world.viewing_player, unit);
    const MegamapPoint at = megamap_point(state.layout, unit.x >> 16, unit.z >> 16);
    const MegamapIcon& icon = icon_of(unit, visible);
    const i32 half_width = std::max(2, icon.width / 2), half_height = std::max(2, icon.height / 2);
    const i32 dx = state.pointer.x - at.x, dy = state.pointer.y - at.y;
    const bool hovered = dx >= -half_width && dx < half_width && dy >= -half_height && dy < half_height;
    if (hovered) state.hovered = unit.index;
    const bool selected = unit.state_flags & unit_state::selected;
    paint(icon, at, ui::hud::player_dot_color(world, unit.player_id), selected, hovered);
    if (hovered && state.icons.config.circle_hover)
      draw_ring(runtime, at, std::max(half_width, half_height) + 1, game_colour(state.icons.config.hover));
    if (selected) rings(unit, at);
  }
};

}  // namespace

u8 map_terrain_pixel(SelectedMap& chosen, i32 x, i32 y) {
  const auto& map = *chosen.terrain;
  const auto cell =
      static_cast<std::size_t>(y / tile_side) * map.tiles_across + static_cast<std::size_t>(x / tile_side);
  u32 tile = cell < map.tile_map.size() ? map.tile_map[cell] : 0;
  if (tile >= map.tile_count) tile = 0;
  const std::size_t pixel =
      std::size_t{tile} * tile_side * tile_side + static_cast<std::size_t>(y % tile_side * tile_side + x % tile_side);
  return pixel < map.tile_pixels.size() ? map.tile_pixels[pixel] : u8{0};
}

void draw_megamap(Runtime& runtime) {
  if (!megamap_shown(runtime) || !selected_map(runtime).terrain) return;
  paint_on(runtime, PaintLayer::canvas);
  MegamapState& state = runtime.megamap.make();
  prepare_megamap_icons(runtime, state.icons);
  const World& world = runtime.match->world;
  const auto& target = paint_target(runtime);
  const i32 width = static_cast<i32>(target.width), height = static_cast<i32>(target.height);
  const auto area = overlay_area_on_picture(runtime);
  const MegamapLayout layout =
      ui::hud::megamap_layout(area.x, area.y, area.width, area.height, world.map_width, world.map_height);
  if (layout.width <= 0) return;
  if (state.terrain.empty() || layout != state.layout) build_terrain(runtime, state, layout);
  fill_target_rect(runtime, {0, 0, width - 1, height - 1}, hud_colour::dark);
  if (ensure_radar_surfaces(runtime)) run_radar_ticks(runtime);
  draw_terrain(runtime, state);

  state.hovered = 0;
  const UnitPainter painter{runtime, state, world, ui_rules(runtime).allied_unit_display.on};
  for (u32 i = 1; i < world.unit_count; ++i)
    if (world.units[i].type_index) painter.unit(world.units[i]);

  const MapPoint camera = view_camera(runtime);
  const MapSize visible = visible_map_size(runtime);
  draw_frame(runtime, megamap_point(layout, camera.x, camera.y),
             megamap_point(layout, camera.x + visible.width, camera.y + visible.height));
  if (state.box_active && megamap_box_drawn(state)) draw_frame(runtime, state.box_start, state.pointer);
}

}  // namespace zq::app
