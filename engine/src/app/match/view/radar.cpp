/*
 * Turns the state of the match into the small radar picture beside the battlefield, and leads
 * pointer positions on it back to the map. The surfaces are built once for a World. After that
 * blit_match_minimap goes from knowledge to the mapped surface, from there to the one with
 * contacts, then to the square with the view's outline, and last into the HUD's pixels. It also
 * stores the canvas rectangle that the pointer functions measure against, so these find nothing
 * before the first drawing. Changes from outside only raise refresh_pending, which the next run of
 * ticks takes up.
 */
#include "app/match/view/radar.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/output/match-fog.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/megamap/megamap.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/profile-layers.h"
#include "assets/store/asset-store.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mods/mod-profile.h"
#include "present/world/fog-grid.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/selection/gameplay-input.h"
#include "sim/rules/sight/match-knowledge.h"
#include "ui/display-layout/layout-mapping.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace renderer = present::world_renderer;

RadarState& radar_state(Runtime& runtime) { return runtime.radar.make(); }

// --- Made once for a match ---

void load_sprites(Runtime& runtime, RadarState& radar) {
  const auto file = runtime.assets.try_read("anims/FX.GAF");
  // A file that cannot be read counts as a truncated header, so both kinds of failure end in the
  // one message below and the match goes on without stopping.
  const auto status = file ? present::relocate_gaf(file->bytes, radar.effects) : present::GafStatus::truncated_header;
  if (status != present::GafStatus::ok) std::fprintf(stderr, "anims/FX.GAF: %s\n", present::gaf_status_text(status));
  radar.sprites = {present::find_gaf_sequence(radar.effects, "radlogo"),
                   present::find_gaf_sequence(radar.effects, "radlogohigh"),
                   present::find_gaf_sequence(radar.effects, "nuclogo")};
}

renderer::RadarPictureSource picture_source(const formats::tnt::Map& map, const present::DisplayContext& display) {
  constexpr u32 least_own_picture = 252, tile_bytes = tile_side * tile_side;
  renderer::RadarPictureSource source;
  source.display = &display;
  // Tiles and the map's small picture are each offered only if their arrays are as long as their
  // sizes claim; otherwise those fields of the source stay at their defaults. The products are
  // made in size_t, so large sizes do not wrap at 32 bits and pass the test.
  if (map.tile_map.size() >= std::size_t{map.tiles_across} * map.tiles_down &&
      map.tile_pixels.size() >= std::size_t{map.tile_count} * tile_bytes) {
    source.tile_map = map.tile_map;
    source.tile_count = map.tile_count;
    source.tile_pixels = map.tile_pixels;
  }
  // At the least size of 252 by 252 the picture must bring 63504 bytes.
  if (map.minimap && map.minimap->width >= least_own_picture && map.minimap->height >= least_own_picture &&
      map.minimap->pixels.size() >= std::size_t{map.minimap->width} * map.minimap->height) {
    source.minimap.width = static_cast<u16>(map.minimap->width);
    source.minimap.height = static_cast<u16>(map.minimap->height);
    source.minimap.pixels = const_cast<u8*>(map.minimap->pixels.data());  // only read
  }
  return source;
}

// Made in the same way as the ground of the megamap.
std::vector<u8> finer_picture(Runtime& runtime, const formats::tnt::Map& map) {
  const World& world = runtime.match->world;
  const i32 width = runtime.view->radar.width, height = runtime.view->radar.height;
  ui::hud::TerrainSource source{[&runtime](i32 x, i32 y) { return map_terrain_pixel(selected_map(runtime), x, y); },
                                world.map_width, world.map_height};
  // A stored picture serves if it is at least twice as wide as the radar and has enough pixels for
  // twice its rows. For a radar of 126 by 100 that means 252 across and 200 rows. Only that upper
  // left part is read, with the picture's full width as the step between rows. Otherwise the
  // ground of the whole map is sampled.
  if (map.minimap && map.minimap->width >= 2u * static_cast<u32>(width) &&
      map.minimap->pixels.size() >= std::size_t{map.minimap->width} * 2 * static_cast<u32>(height)) {
    source = {[&map](i32 x, i32 y) {
                return map.minimap->pixels[static_cast<std::size_t>(y) * map.minimap->width + static_cast<u32>(x)];
              },
              2 * width, 2 * height};
  }
  return ui::hud::downscale_terrain(source, width, height, hud_look(runtime).palette, ui_rules(runtime).megamap.dither,
                                    draw_pool(runtime));
}

// --- What it shows ---

// A cell of sight is 32 by 32 map pixels; the grids of the match may be coarser.
void gather_knowledge(Runtime& runtime, RadarState& radar) {
  auto& match = *runtime.match;
  const World& world = match.world;
  // Two map cells go into one cell of sight along each side. The lower bound of 1 keeps the grids
  // from being empty on a tiny map.
  const i32 columns = std::max(1, world.width_cells / 2), rows = std::max(1, world.height_cells / 2);
  const i32 width = match.knowledge->sight_grid.width, height = match.knowledge->sight_grid.height;
  const u8 watcher = world.viewing_player;
  const renderer::FogOptions fog = match_fog_options(runtime);  // the battlefield's
  const bool mapping = fog.mapping && width > 0 && height > 0;
  const bool sight = fog.line_of_sight && width > 0 && height > 0;
  const auto cells = static_cast<std::size_t>(columns * rows);
  // Where a rule is off, its grid starts out as fully explored or fully seen. With both off
  // nothing else has to be looked up.
  radar.explored.assign(cells, mapping ? 0 : 0xFFFF);
  radar.seen.assign(cells, sight ? 0 : 1);
  if (!mapping && !sight) return;

  const auto& mapped = match.knowledge->sight_grid.mapped;
  // A watcher without a player's seat gets an empty span, and the size test in the loop then
  // counts every cell as unseen.
  const std::span<const u16> coverage =
      watcher < player_count ? player_coverage(match, watcher) : std::span<const u16>{};
  // Resizing keeps the marks of earlier calls and adds zeros for new cells. Assigning here would
  // forget what was explored before.
  radar.known_before.resize(static_cast<std::size_t>(width * height));
  for (i32 row = 0; row < rows; ++row) {
    for (i32 column = 0; column < columns; ++column) {
      // Picks the cell of the match's grid that covers this one: with 64 columns here and a grid
      // 32 wide, column 5 reads 32 * 5 / 64 = 2.
      const auto from = static_cast<std::size_t>(width * (height * row / rows) + width * column / columns);
      const auto to = static_cast<std::size_t>(row * columns + column);
      const bool seen = from < coverage.size() && coverage[from] != 0;
      u8& known = radar.known_before[from];
      // The mapped grid has one bit for each player, so watcher 2 tests the bit of value 4. What
      // is seen now is marked as known too, and so stays explored once it is out of sight.
      known |= seen || (from < mapped.size() && (mapped[from] >> watcher & 1));
      if (mapping && known) radar.explored[to] = 0xFFFF;
      if (sight && seen) radar.seen[to] = 1;
    }
  }
}

// Shots that only fall from the sky, such as meteors of a mod, are no contacts.
bool hidden_projectile(void* user, const Projectile& shot) {
  const auto& match = *static_cast<Runtime*>(user)->match;
  // Weapon numbers begin at one and are lowered by one as an index, so the range is tested before
  // the tables are read. A shot with a source unit stays a contact whatever its weapon's rules
  // say.
  if (shot.weapon < 1 || shot.weapon > weapon_type_count || shot.source_unit) return false;
  return match.rules_view().weapon(static_cast<std::size_t>(shot.weapon - 1)).no_map_alert == 1 &&
         match.world.weapon_defs[shot.weapon - 1].default_damage == 0;
}

// The grids must be gathered before the fill, which is given both of them and would otherwise draw
// the old knowledge.
void refresh_radar_mapped(Runtime& runtime, RadarState& radar) {
  gather_knowledge(runtime, radar);
  runtime.view->radar.mapped_stale = true;
  renderer::radar_fill_mapped(*runtime.view, radar.surfaces, {radar.explored, radar.seen, radar.shades.data()});
}

i32 sight_stamp(const World& world) {
  // For a viewer without a seat the stamp stays 0, so such a view is refreshed only through
  // refresh_pending.
  return world.viewing_player < player_count ? world.players[world.viewing_player].next_settlement_tick : 0;
}

void compose_radar_final(Runtime& runtime, RadarState& radar) {
  renderer::RadarContactHost host;
  host.user = &runtime;
  // The viewing player is read at each call, so the hook follows a change of view without being
  // set again.
  host.visible = [](void* user, const FixedVec3& position) {
    auto& match = *static_cast<Runtime*>(user)->match;
    return point_visible(match, match.world.viewing_player, position);
  };
  host.claims = hidden_projectile;
  host.shows_allies = ui_rules(runtime).allied_unit_display.on;
  radar.dot_count = renderer::radar_compose_final(*runtime.view, radar.surfaces, radar.sprites, host, radar.dots);
}

// The part of the map that the battlefield shows, which may have room for more than a small map.
void place_view(WorldView& view) {
  RadarView& radar = view.radar;
  renderer::radar_view_rect(view, radar.view);
  // Right and bottom are the last pixels inside, hence the minus one: an offset of 10 and a width
  // of 100 end at 109.
  radar.view.right = std::min(radar.view.right, radar.offset_x + radar.width - 1);
  radar.view.bottom = std::min(radar.view.bottom, radar.offset_y + radar.height - 1);
  radar.redraw = true;
}

// Turns palette indices into three bytes a pixel. Palette entries are four bytes apart and the
// fourth is left out, so index 5 takes bytes 20 to 22. The picture keeps its position from the
// square, but the rows of the two surfaces have different lengths.
void copy(const RadarState& radar, const HudLook& look, renderer::Surface& hud) {
  const auto& place = radar.place;
  for (i32 row = 0; row < place.h; ++row) {
    const u8* from = radar.square.surface.pixels + (row + place.y) * renderer::radar_side + place.x;
    u8* to = &hud.pixels[(static_cast<std::size_t>(place.y + row) * hud.width + static_cast<std::size_t>(place.x)) * 3];
    for (i32 column = 0; column < place.w; ++column, to += 3)
      std::copy_n(&look.palette[from[column] * std::size_t{4}], 3, to);
  }
}

// Where panels are placed freely, the radar may be folded away.
ui::display_layout::Rect on_canvas(const ui::display_layout::MatchLayout& layout, const ui::hud::HudRect& place) {
  // The upper left corner alone decides which region the radar belongs to. A region without any
  // size on the canvas does not count as showing it.
  const auto shows_it = [&](const ui::display_layout::PlacedRegion& region) {
    const auto& from = region.source;
    return place.x >= from.x && place.y >= from.y && place.x < from.x + from.width && place.y < from.y + from.height &&
           region.canvas.width > 0 && region.canvas.height > 0;
  };
  const auto regions =
      std::span{layout.regions}.first(std::min<std::size_t>(layout.region_count, layout.regions.size()));
  // The empty rectangle makes radar_contains and map_point refuse every position, so a folded
  // radar takes no clicks.
  if (layout.placed && std::ranges::none_of(regions, shows_it)) return {};
  return ui::display_layout::source_rect_to_canvas(layout, place.x, place.y, place.w, place.h);
}

std::optional<MapPoint> map_point(Runtime& runtime, f32 x, f32 y) {
  const RadarState& radar = radar_state(runtime);
  if (!runtime.match || radar.canvas.width <= 0 || radar.canvas.height <= 0) return {};
  const World& world = runtime.match->world;
  // On a canvas that starts at 20 and is 100 wide, x = 70 on a map of 6400 gives 50 * 6400 / 100 =
  // 3200. The product is made in 64 bits. Nothing is clamped, so a position beside the picture
  // gives a point off the map.
  return MapPoint{static_cast<i32>((static_cast<i64>(x) - radar.canvas.x) * world.map_width / radar.canvas.width),
                  static_cast<i32>((static_cast<i64>(y) - radar.canvas.y) * world.map_height / radar.canvas.height)};
}

void centre_camera(Runtime& runtime, MapPoint point) {
  const MapSize visible = visible_map_size(runtime);
  match_camera(runtime).anchor.active = false;
  stop_match_tracking(runtime);
  // The camera is placed by its upper left corner: to centre on 1000 with 640 visible it goes to
  // 680.
  set_camera(runtime, {point.x - visible.width / 2, point.y - visible.height / 2});
}

}  // namespace

bool ensure_radar_surfaces(Runtime& runtime) {
  RadarState& radar = radar_state(runtime);
  World& world = runtime.match->world;
  // The address of the World tells whether the surfaces belong to this match. Failure below comes
  // before anything is reset, so a later call can try again.
  if (radar.world == &world) return true;
  const auto& map = selected_map(runtime).terrain;
  if (!map || world.map_width <= 0 || world.map_height <= 0) return false;
  radar = {};
  // Has to be set before enhance_radar_picture is called below, which returns at once when the
  // World is not the one noted here.
  radar.world = &world;
  load_sprites(runtime, radar);
  const MatchModels& models = match_models(runtime);
  radar.shades = renderer::greyed_colours(models.palette);
  renderer::radar_build_picture(*runtime.view, radar.surfaces, picture_source(*map, models.display.context));
  // Comes after the picture was built, because it saves that picture as the plain one before
  // putting a finer one in its place.
  enhance_radar_picture(runtime);
  renderer::radar_init_surfaces(*runtime.view, radar.surfaces);
  radar.square = present::create_surface(renderer::radar_side, renderer::radar_side);
  const RadarView& view = runtime.view->radar;
  radar.place = {view.offset_x, view.offset_y, view.width, view.height};
  radar.dots.resize(world.unit_count);
  radar.tick = world.game_tick;
  radar.sight_stamp = sight_stamp(world);
  // The tick was just set to the present one, so without this the first run would find nothing to
  // do and leave the picture unfilled.
  radar.refresh_pending = true;
  return true;
}

void run_radar_ticks(Runtime& runtime) {
  constexpr i32 longest_blink = 64;  // whole periods beyond it change nothing that one would see
  RadarState& radar = radar_state(runtime);
  World& world = runtime.match->world;
  // A clock that was set back gives a negative difference, which becomes 0, and the stored tick
  // follows it all the same.
  const i32 ticks = std::clamp(world.game_tick - std::exchange(radar.tick, world.game_tick), 0, longest_blink);
  const bool sight_changed = std::exchange(radar.sight_stamp, sight_stamp(world)) != sight_stamp(world);
  // The exchange stands first so that it is carried out in any case. Behind the other test it
  // would be skipped when the sight has changed, and the flag would cause a second refresh.
  const bool refresh = std::exchange(radar.refresh_pending, false) || sight_changed;
  if (refresh) refresh_radar_mapped(runtime, radar);
  // All blink steps but the last come before composing. After 3 ticks there are two steps, then
  // the picture, then the third step, so the contacts are drawn in the state of the newest tick.
  for (i32 i = 1; i < ticks; ++i) renderer::radar_step_blink(*runtime.view);
  if (refresh || ticks > 0) compose_radar_final(runtime, radar);
  if (ticks > 0) renderer::radar_step_blink(*runtime.view);
}

void blit_match_minimap(Runtime& runtime) {
  RadarState& radar = radar_state(runtime);
  renderer::Surface& hud = match_pictures(runtime).hud;
  // The copy at the end uses the same offsets in the HUD as in the square, so a HUD smaller than
  // the square could be written past its end.
  if (!ensure_radar_surfaces(runtime) || hud.width < renderer::radar_side || hud.height < renderer::radar_side) return;
  run_radar_ticks(runtime);
  place_view(*runtime.view);
  radar.canvas = on_canvas(runtime.layout, radar.place);
  // On a phone the radar is made smaller, where a line of one pixel may vanish.
  const i32 thickness = radar.canvas.width > 0 ? (radar.place.w + radar.canvas.width - 1) / radar.canvas.width : 1;
  // The thickness is rounded up: a picture 126 wide on a canvas of 50 gets lines of 3, which are
  // still a little over one pixel after shrinking.
  renderer::radar_draw(*runtime.view, radar.surfaces, radar.square.surface, thickness);
  copy(radar, hud_look(runtime), hud);
}

void reset_sight_presentation(Runtime& runtime, bool clear_explored) {
  RadarState& radar = radar_state(runtime);
  // Without this, cells that an earlier view had explored stay explored for the new one.
  if (clear_explored) radar.known_before.clear();
  radar.refresh_pending = true;
}

void enhance_radar_picture(Runtime& runtime) {
  RadarState& radar = radar_state(runtime);
  const auto& rules = ui_rules(runtime).megamap;
  const auto& map = selected_map(runtime).terrain;
  // Before the surfaces of this match exist there is nothing to replace; ensure_radar_surfaces
  // calls this again while it builds them.
  if (!runtime.match || radar.world != &runtime.match->world || !map || !rules.on || !rules.enhanced_minimap) return;
  auto& pixels = radar.surfaces.picture.storage;
  // Saved only once. A later call may find the finer picture in the surface, and saving that would
  // lose the plain one for good.
  if (radar.plain_picture.empty()) radar.plain_picture.assign(pixels.begin(), pixels.end());
  std::ranges::copy(megamap_on(runtime) ? finer_picture(runtime, *map) : radar.plain_picture, pixels.begin());
  radar.refresh_pending = true;
}

// Right and bottom edges lie outside. An empty canvas therefore contains no point, which also
// keeps pick_radar_unit from dividing by zero.
bool radar_contains(Runtime& runtime, f32 x, f32 y) {
  const auto& area = radar_state(runtime).canvas;
  return x >= static_cast<f32>(area.x) && x < static_cast<f32>(area.x + area.width) && y >= static_cast<f32>(area.y) &&
         y < static_cast<f32>(area.y + area.height);
}

bool radar_viewport_contains(Runtime& runtime, f32 x, f32 y) {
  const auto point = radar_contains(runtime, x, y) ? map_point(runtime, x, y) : std::nullopt;
  if (!point) return false;
  const MapPoint camera = view_camera(runtime);
  const MapSize view = visible_map_size(runtime);
  return point->x >= camera.x && point->y >= camera.y && point->x < camera.x + view.width &&
         point->y < camera.y + view.height;
}

std::optional<FixedVec3> radar_world_point(Runtime& runtime, f32 x, f32 y) {
  const auto point = radar_contains(runtime, x, y) ? map_point(runtime, x, y) : std::nullopt;
  if (!point) return {};
  const World& world = runtime.match->world;
  // The limits are handed over in map pixels, as cells times plot_size.
  return sim::gameplay_input::terrain_intersection(runtime.match->land->terrain, point->x, point->y,
                                                   world.width_cells * plot_size, world.height_cells * plot_size);
}

u16 pick_radar_unit(Runtime& runtime, f32 x, f32 y) {
  const RadarState& radar = radar_state(runtime);
  if (!radar_contains(runtime, x, y)) return 0;
  // Leads from the window into the HUD's picture, not to the map: 30 pixels into a canvas of 60,
  // with a place 120 wide that starts at 4, give 30 * 120 / 60 + 4 = 64.
  const i32 column =
      static_cast<i32>(x - static_cast<f32>(radar.canvas.x)) * radar.place.w / radar.canvas.width + radar.place.x;
  const i32 row =
      static_cast<i32>(y - static_cast<f32>(radar.canvas.y)) * radar.place.h / radar.canvas.height + radar.place.y;
  // The search is given no position of its own, so it travels in the view's pointer, which keeps
  // this value afterwards.
  runtime.view->pointer[0] = column;
  runtime.view->pointer[1] = row;
  return sim::selection::unit_under_pointer(*runtime.view, on_screen_lists(runtime), selection_hooks(runtime));
}

void center_camera_on_radar_point(Runtime& runtime, f32 x, f32 y) {
  // There is no test for the picture's bounds here, so a position beside it moves the camera too;
  // pan_camera_from_radar makes that test first.
  if (const auto point = map_point(runtime, x, y)) centre_camera(runtime, *point);
}

bool pan_camera_from_radar(Runtime& runtime, f32 x, f32 y) {
  if (!radar_contains(runtime, x, y)) return false;
  center_camera_on_radar_point(runtime, x, y);
  runtime.state.status_text = "Radar";
  return true;
}

}  // namespace zq::app
