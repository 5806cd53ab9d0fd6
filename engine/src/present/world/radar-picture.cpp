/*
 * Shrinks the map into a small picture, dims or blanks what the local player can't see, and stamps
 * marks for units and projectiles on a copy. Pixels go one way: radar_build_picture fills
 * `picture`, radar_fill_mapped derives `mapped` from it, radar_compose_final copies that into
 * `composed`, and radar_draw puts the result on the target. The picture has to be built before
 * radar_init_surfaces, which takes its sizes from the RadarView that the build filled in. Flags in
 * that RadarView link the steps: `mapped_stale` asks for new shading, `redraw` for a new copy to
 * the target.
 */
#include "present/world/radar-picture.h"

#include <algorithm>
#include <utility>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "present/lines.h"
#include "present/rectangles.h"
#include "present/sprites/sprite-drawing.h"
#include "view/world-view.h"

namespace zq::present::world_renderer {
namespace {

// Indices into the view's interface colours, not palette values; game_ui_color turns them into the
// byte that is drawn.
enum InterfaceColour : u32 { unexplored = 0, sensor = 10, jammer = 12, outline = 14, coverage = 15 };

constexpr i16 blink_ticks = 7;
constexpr i32 interceptor_margin = 512;  // map pixels inside its range
constexpr i32 ring_dashes = 32;

// Multiplies in 64 bits before it divides, so only the quotient is cut, toward zero: 100 of 4096
// map pixels on a side of 126 gives 12600 / 4096 = 3. `of` must not be 0, so callers check the map
// size first.
i32 scaled(i64 value, i64 by, i64 of) { return static_cast<i32>(value * by / of); }

// A picture of twice the size, taken from the map's tiles.
SurfaceBuffer sample_tiles(const Game& game, const RadarPictureSource& source, i32 width, i32 height) {
  SurfaceBuffer large = create_surface(width, height);
  const i32 columns = game.width_cells / 2;
  u8* out = large.storage.data();
  for (i32 row = 0; row < height; ++row) {
    const i32 y = scaled(row, game.map_height, height);
    for (i32 column = 0; column < width; ++column, ++out) {
      const i32 x = scaled(column, game.map_width, width);
      const std::size_t cell = static_cast<std::size_t>(y / tile_side * columns + x / tile_side);
      // A cell beyond the tile map and a number beyond the tile set both fall back to tile 0.
      // Should that tile's pixels be missing too, the output byte keeps what create_surface left
      // in it.
      u32 tile = cell < source.tile_map.size() ? source.tile_map[cell] : 0;
      if (tile >= source.tile_count) tile = 0;
      // A tile's 1024 pixels lie row after row: map pixel (40, 70) is in tile column 1, row 2, at
      // 6 * 32 + 8 = 200 within the tile.
      const std::size_t pixel =
          std::size_t{tile} * 1024 + static_cast<std::size_t>(y % tile_side * tile_side + x % tile_side);
      if (pixel < source.tile_pixels.size()) *out = source.tile_pixels[pixel];
    }
  }
  return large;
}

// Marks on the picture, each at its place of the map.
struct Marker {
  const WorldView& view;
  const zq::Surface& surface;
  const RadarSprites& sprites;
  const RadarContactHost& host;
  const World& world = view.world;
  const RadarView& radar = view.radar;

  // World positions are fixed point with 16 fraction bits, which the shift drops before scaling.
  i32 x_of(i32 x) const { return scaled(x >> 16, radar.width, world.map_width); }
  // Height lifts a mark up the picture by half its amount: z 1000 with y 200 lands on map row 900,
  // which is row 27 when 4096 map rows shrink to 126.
  i32 y_of(i32 y, i32 z) const { return scaled((z - (y >> 1)) >> 16, radar.height, world.map_height); }
  i32 length_of(i32 length) const { return scaled(length, radar.width, world.map_width); }

  // `owner` counts from 0 but `setup_index` from 1, with 0 for none. The frame follows the colour
  // chosen in the setup, not the player's number; without a valid setup there is no frame.
  const Sprite* player_frame(const GafSequence* sequence, u8 owner) const {
    if (owner >= player_count) return nullptr;
    const u32 setup = world.players[owner].setup_index;
    return setup >= 1 && setup <= 11 ? gaf_frame(sequence, world.setups[setup - 1].colour) : nullptr;
  }

  // On a limited radar a unit shows through a radar or sonar contact, by being the local player's
  // own, or through an ally when the host permits it. The alliance is read from the owner's
  // record, so it counts when the owner has allied with the local player, not the other way round.
  bool known(const Unit& unit) const {
    if (!radar_is_limited(world) || (unit.state_flags & (unit_state::on_radar | unit_state::on_sonar))) return true;
    if (unit.player_id == world.local_player) return true;
    return host.shows_allies && world.local_player <= 10 && unit.owner_ref >= 1 && unit.owner_ref <= player_count &&
           world.players[unit.owner_ref - 1].allies[world.local_player];
  }

  // The centre is in picture pixels already, while the radius is still in map pixels and gets
  // scaled here.
  void ring(i32 x, i32 y, i32 radius, u32 colour) const {
    draw_range_ring(&surface, x, y, length_of(radius), game_ui_color(view, colour));
  }

  void rings(const Unit& unit, i32 x, i32 y) const {
    if (!unit.def_index || unit.def_index > world.unit_def_count) return;
    const UnitDef& def = world.unit_defs[unit.def_index - 1];
    // Only a unit that can be switched has an off state; others keep their rings whatever
    // `activation` says. Being off hides the sensor and jammer rings, but not the interceptor
    // rings further down.
    const bool switched_off = (def.ability_flags & unit_ability_on_off) && !(unit.activation & activation_bit::active);
    if (!switched_off) {
      for (const i16 radius : {def.radar_distance, def.sonar_distance})
        if (radius) ring(x, y, radius, sensor);
      for (const i16 radius : {def.radar_distance_jam, def.sonar_distance_jam})
        if (radius) ring(x, y, radius, jammer);
    }
    if (!world.weapon_defs || !(def.unit_flags & unit_flag_has_weapons)) return;
    for (const UnitWeapon& weapon : unit.weapons) {
      if (!weapon.weapon_type || weapon.weapon_type > weapon_type_count) continue;
      const WeaponDef& weapon_def = world.weapon_defs[weapon.weapon_type - 1];
      if (!(weapon_def.flags & weapon_flag_interceptor)) continue;
      // The margin comes off in map pixels, before scaling: a range of 2560 leaves 2048, a radius
      // of 63 when 4096 map pixels shrink to 126.
      const i32 radius = length_of(weapon_def.range - interceptor_margin);
      const u8 colour = game_ui_color(view, coverage);
      // Dashes that move with the blink phase tell a stocked interceptor from an empty one, whose
      // ring is solid.
      if (weapon.stockpile)
        draw_dashed_range_ring(&surface, x, y, radius, colour, ring_dashes, radar.blink);
      else
        draw_range_ring(&surface, x, y, radius, colour);
    }
  }

  // The blink hides only the unit's own sprite; the hover highlight and the rings of a selected
  // unit stay through both phases.
  void mark(const Unit& unit, i32 x, i32 y) const {
    const bool hidden = unit.short_timer && !radar.blink;  // under attack it blinks
    if (!hidden) draw_sprite(&surface, player_frame(sprites.unit, unit.player_id), x, y);
    if (unit.index == view.hover_unit) draw_sprite(&surface, gaf_frame(sprites.highlight, 0), x, y);
    if (unit.state_flags & unit_state::selected) rings(unit, x, y);
  }

  void mark(const Projectile& projectile) const {
    if (projectile.weapon < 1 || static_cast<u32>(projectile.weapon) > weapon_type_count || !world.weapon_defs) return;
    if (host.claims && host.claims(host.user, projectile)) return;
    const u32 flags = world.weapon_defs[projectile.weapon - 1].flags;
    const FixedVec3& position = projectile.position;
    const i32 x = x_of(position.x), y = y_of(position.y, position.z);
    // Without a `visible` callback nothing counts as seen, which leaves only the local player's
    // own projectiles on the radar.
    const bool visible = host.visible && host.visible(host.user, position);
    if (flags & (weapon_flag_targetable | weapon_flag_interceptor)) {
      // For these weapons ownership goes through the firing unit, so once that unit can't be found
      // the missile shows only where it is visible. Plain shots below compare the projectile's own
      // `owner` instead.
      const Unit* const source = unit_of(world, projectile.source_unit);
      const bool own = source && source->player_id == world.local_player;
      if (visible || own) draw_sprite(&surface, player_frame(sprites.missile, projectile.owner), x, y);
    } else if (!(flags & weapon_flag_no_radar) && (visible || projectile.owner == world.local_player)) {
      draw_point(&surface, x, y, game_ui_color(view, outline));
    }
  }
};

}  // namespace

bool radar_is_limited(const World& world) {
  return (world.sight_rules & sight_flag::hides_ground) && !(world.game_options & game_option::full_radar);
}

u8 game_ui_color(const WorldView& view, u32 index) {
  // The index wraps around the table, so a large one can't read past its end.
  return view.interface_colours[index % view.interface_colours.size()];
}

void radar_build_picture(WorldView& view, RadarSurfaces& surfaces, const RadarPictureSource& source) {
  World& game = view.world;
  if (game.map_width <= 0 || game.map_height <= 0) return;
  // The longer side fills the square and the shorter keeps the map's proportions: a map of 4096 x
  // 8192 becomes 63 x 126, with offset_x (126 - 63) / 2 = 31 and offset_y 0.
  const bool high = game.map_width < game.map_height;
  // Even the narrowest map keeps a column.
  const i32 width = high ? std::max(scaled(game.map_width, radar_side, game.map_height), 1) : radar_side;
  const i32 height = high ? radar_side : std::max(scaled(game.map_height, radar_side, game.map_width), 1);
  RadarView& radar = view.radar;
  radar.width = static_cast<i16>(width);
  radar.height = static_cast<i16>(height);
  radar.offset_x = static_cast<i16>((radar_side - width) / 2);
  radar.offset_y = static_cast<i16>((radar_side - height) / 2);
  surfaces.picture = create_surface(width, height);
  Sprite target;
  sprite_from_surface(target, surfaces.picture.surface);
  // The blend halves its input, so either source has to be at least twice the picture's size. A
  // smaller minimap is passed over for the tiles; with neither, the picture stays as it was
  // created.
  if (source.minimap.pixels && source.minimap.width >= 2 * width && source.minimap.height >= 2 * height) {
    blend_downsample_sprite(source.display, source.minimap, target);
  } else if (!source.tile_map.empty() && !source.tile_pixels.empty()) {
    // `large` has to outlive the blend, which reads its pixels through `sampled`.
    const SurfaceBuffer large = sample_tiles(game, source, 2 * width, 2 * height);
    Sprite sampled;
    sprite_from_surface(sampled, large.surface);
    blend_downsample_sprite(source.display, sampled, target);
  }
}

void radar_init_surfaces(WorldView& view, RadarSurfaces& surfaces) {
  RadarView& radar = view.radar;
  surfaces.composed = create_surface(radar.width, radar.height);
  surfaces.mapped = create_surface(radar.width, radar.height);
  // The right and lower edges are inclusive, hence the - 1: offset 31 and width 63 span 31 to 93.
  radar.picture = {radar.offset_x, radar.offset_y, radar.offset_x + radar.width - 1, radar.offset_y + radar.height - 1};
  radar.blink_countdown = blink_ticks;
  radar.blink = false;
  radar.mapped_stale = true;
}

void radar_fill_mapped(WorldView& view, RadarSurfaces& surfaces, const RadarMapInputs& inputs) {
  World& game = view.world;
  RadarView& radar = view.radar;
  // Reading the flag also clears it, so the shading is worked out at most once each time it is
  // set.
  if (!std::exchange(radar.mapped_stale, false)) return;
  const std::size_t size = surfaces.picture.storage.size();
  // Both buffers are walked with one pointer each and no step at a row's end, so they must be
  // equally large.
  if (!size || surfaces.mapped.storage.size() != size || inputs.explored.empty() || inputs.visible.empty() ||
      !inputs.shades)
    return;
  const i32 columns = game.width_cells / 2, rows = game.height_cells / 2;
  const u8* picture = surfaces.picture.storage.data();
  u8* mapped = surfaces.mapped.storage.data();
  for (i32 row = 0; row < radar.height; ++row) {
    // Picks the sight row under a picture row, then the index of its first cell: with 128 sight
    // rows on 126 picture rows, row 63 reads 63 * 128 / 126 = 64.
    const i32 start = scaled(row, rows, radar.height) * columns;
    for (i32 column = 0; column < radar.width; ++column, ++picture, ++mapped) {
      const std::size_t cell = static_cast<std::size_t>(start + scaled(column, columns, radar.width));
      // The shift picks the local player's bit. A cell past the end of `explored` counts as
      // unexplored, one past the end of `visible` as out of sight.
      const bool explored = cell < inputs.explored.size() && (inputs.explored[cell] >> game.local_player & 1);
      const bool visible = cell < inputs.visible.size() && inputs.visible[cell];
      *mapped = !explored ? game_ui_color(view, unexplored) : visible ? *picture : inputs.shades[*picture];
    }
  }
  radar.redraw = true;
}

u32 radar_compose_final(WorldView& view, RadarSurfaces& surfaces, const RadarSprites& sprites,
                        const RadarContactHost& host, std::span<RadarHotUnit> hot_units) {
  World& world = view.world;
  const zq::Surface& composed = surfaces.composed.surface;
  if (!composed.pixels || !surfaces.mapped.surface.pixels || !world.map_width || !world.map_height) return 0;
  // Starting from a fresh copy wipes the marks of the previous call.
  copy_surface_clipped(composed, surfaces.mapped.surface, 0, 0);
  const Marker marker{view, composed, sprites, host};
  RadarView& radar = view.radar;
  u32 count = 0;
  for (const Unit& unit : std::span{world.units, world.unit_count}) {
    if (!unit.type_index || !marker.known(unit)) continue;
    const i32 x = marker.x_of(unit.x), y = marker.y_of(unit.y, unit.z);
    marker.mark(unit, x, y);
    // Marks use the picture's coordinates, hot units those of the whole square, hence the offsets.
    // A full span stops only this list; later units are still marked. A unit in its hidden blink
    // phase is listed too.
    if (count < hot_units.size()) hot_units[count++] = {unit.index, x + radar.offset_x, y + radar.offset_y};
  }
  constexpr i32 most_projectiles = 300;
  const i32 shots = std::min(world.projectile_count, most_projectiles);
  for (i32 i = 0; world.projectiles && i < shots; ++i) marker.mark(world.projectiles[i]);
  radar.redraw = true;
  return count;
}

void radar_draw(WorldView& view, const RadarSurfaces& surfaces, const zq::Surface& target, i32 thickness) {
  RadarView& radar = view.radar;
  // Clears the request, so later calls leave the target alone until a new fill or composition sets
  // it again.
  if (!std::exchange(radar.redraw, false) || !surfaces.composed.surface.pixels) return;
  copy_surface_clipped(target, surfaces.composed.surface, radar.offset_x, radar.offset_y);
  const auto& [left, top, right, bottom] = radar.view;
  // Thicker frames grow inward: with thickness 2, columns 10 to 20 are followed by 11 to 19.
  for (i32 i = 0; i < thickness; ++i)
    draw_rect_outline(&target, {left + i, top + i, right - i, bottom - i}, game_ui_color(view, outline));
}

void radar_step_blink(WorldView& view) {
  RadarView& radar = view.radar;
  // Seven calls count down to 0 and the eighth flips the phase, so each phase lasts eight calls.
  if (radar.blink_countdown > 0) {
    --radar.blink_countdown;
    return;
  }
  radar.blink = !radar.blink;
  radar.blink_countdown = blink_ticks;
}

bool radar_view_rect(const WorldView& view, Rect32& rect) {
  const World& game = view.world;
  if (!game.map_width || !game.map_height) return false;
  const RadarView& radar = view.radar;
  const CameraView& camera = view.camera;
  rect.left = scaled(view.camera_x, radar.width, game.map_width) + radar.offset_x;
  rect.top = scaled(view.camera_z, radar.height, game.map_height) + radar.offset_y;
  // The size is scaled apart from the position, so rounding can't make the frame change size as
  // the camera scrolls. A view of 640 map pixels on a map of 4096 gives 19, so `right` is left +
  // 18, inclusive.
  rect.right = rect.left + scaled(i64{camera.columns} * plot_size, radar.width, game.map_width) - 1;
  rect.bottom = rect.top + scaled(i64{camera.rows} * plot_size, radar.height, game.map_height) - 1;
  return true;
}

}  // namespace zq::present::world_renderer
