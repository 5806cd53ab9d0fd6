/*
 * Draws the small map in the side column and turns window positions on it back into map points,
 * units and camera moves. RadarState carries everything between calls. draw_match_radar() builds
 * the ground picture once for a world, composes units and shots over it when the game tick
 * changes, and copies the result into the column with the camera's frame on top. It also records
 * where the picture lies in the window, and the hit tests work from that rectangle, so they find
 * nothing until a draw has set it.
 */
#include "app/view/radar.h"

#include <algorithm>
#include <cstdlib>

#include "app/hud/hud-paint.h"
#include "app/hud/side-hud.h"
#include "app/match-setup/selected-map.h"
#include "app/output/match-pictures.h"
#include "app/runtime/runtime.h"
#include "app/scene/effect-sprites.h"
#include "app/view/match-camera.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/gameplay-input.h"
#include "ui/display-layout/layout-mapping.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/hud/radar-picture.h"

namespace zq::app {
namespace {

using formats::gaf::RenderedFrame;
using present::world_renderer::Surface;

// The radar picture is fitted into `square` pixels a side and then moved right and down by
// `corner`.
constexpr i32 square = 126, corner = 1;    // in the picture of the column
// A blinking mark changes every 8 ticks. `reach` is an open bound: dots 0 to 2 pixels away count,
// 3 do not.
constexpr i32 blink_ticks = 8, reach = 3;  // radar pixels from a dot to the pointer that means it
constexpr u8 maps = 1, line_of_sight = 2;  // of `World::sight_rules`

RadarState& radar_state(Runtime& runtime) { return runtime.radar.make(); }

// A frame that cannot be rendered leaves an empty one in its place, so the later frames keep their
// index, which for the marks is a player's colour. An unknown sequence gives an empty list, and
// mark() then draws nothing.
std::vector<RenderedFrame> frames_of(Runtime& runtime, std::string_view sequence) {
  std::vector<RenderedFrame> frames;
  const auto* found = gaf_sequence(runtime.effect_sprites.make().effects, sequence);
  for (std::size_t i = 0; found && i < found->frames.size(); ++i) {
    auto frame = formats::gaf::render_normal(found->frames[i]);
    frames.push_back(frame ? std::move(*frame.value) : RenderedFrame{});
  }
  return frames;
}

// Whatever depends only on the map is made once and kept while the match has the same World
// object. False means that there is no terrain or no map size yet, which also keeps zero out of
// the later divisions by the map's size.
bool ready(Runtime& runtime, RadarState& radar) {
  const World& world = runtime.match->world;
  if (radar.world == &world) return true;
  const auto& map = selected_map(runtime).terrain;
  if (!map || world.map_width <= 0 || world.map_height <= 0) return false;
  // Clearing the whole state drops the dots of the last match and puts `tick` back to -1, so the
  // next draw composes anew.
  radar = {};
  radar.world = &world;
  radar.place = ui::hud::radar_picture(world.map_width, world.map_height, square);
  radar.map = ui::hud::radar_map_picture(*map, hud_look(runtime).palette, radar.place.w, radar.place.h);
  radar.place.x += corner;
  radar.place.y += corner;
  radar.marks = frames_of(runtime, "radlogo");
  radar.highlight = frames_of(runtime, "radlogohigh");
  radar.missile_marks = frames_of(runtime, "nuclogo");
  return true;
}

// --- What it shows ---

struct Painter {
  Runtime& runtime;
  RadarState& radar;
  const World& world;
  bool blink;

  // The interface colour is an index into a palette of four bytes an entry, so the pointer leads
  // to the first byte of that entry.
  const u8* colour(u8 interface) const {
    const HudLook& look = hud_look(runtime);
    return &look.palette[look.interface[interface] * std::size_t{4}];
  }
  // Positions are fixed point with 16 fraction bits. Height moves a point up by half its amount,
  // hence the shift by 17: z 100 at height 40 lies at 100 - 20 = 80, and on a map 1000 high with a
  // picture of 126 rows that is row 10. The result counts from the corner of the radar picture,
  // not of the column. The product is made in 64 bits so that it cannot overflow.
  MapPoint on_radar(i32 x, i32 y, i32 z) const {
    return {static_cast<i32>(i64{radar.place.w} * (x >> 16) / world.map_width),
            static_cast<i32>(i64{radar.place.h} * ((z >> 16) - (y >> 17)) / world.map_height)};
  }
  // The frame's origin is put on the point. An index past the list is allowed and draws nothing,
  // which is how colour_of() says that there is no colour.
  void mark(const std::vector<RenderedFrame>& frames, std::size_t frame, MapPoint at) const {
    if (frame >= frames.size() || frames[frame].pixels.empty()) return;
    ui::frontend_renderer::blit(radar.shown, frames[frame], at.x - frames[frame].origin_x,
                                at.y - frames[frame].origin_y, hud_look(runtime).palette);
  }
  // Setup numbers start at 1, so setup 1 is read from `setups[0]`, and a player with setup 0 has
  // no colour.
  std::size_t colour_of(u32 player) const {
    if (player >= player_count) return SIZE_MAX;
    const u32 setup = world.players[player].setup_index;
    return setup >= 1 && setup <= std::size(world.setups) ? world.setups[setup - 1].colour : SIZE_MAX;
  }

  // Without the line of sight rule every unit is shown. With it, the viewing player sees the own
  // units and those with a radar or sonar contact.
  bool known(const Unit& unit) const {
    constexpr u32 contact = unit_state::on_radar | unit_state::on_sonar;
    return !(world.sight_rules & line_of_sight) || unit.player_id == world.viewing_player ||
           (unit.state_flags & contact) != 0;
  }
  // A unit that can be switched off shows no rings while the lowest bit of `activation` is clear.
  // Both axes use the scale of the width: a radius of 640 on a map 4096 wide gives 126 * 640 /
  // 4096 = 19 pixels.
  void rings(const Unit& unit, MapPoint at) const {
    const UnitDef* definition = definition_of(world, unit);
    const bool off = definition && (definition->ability_flags & unit_ability_on_off) && !(unit.activation & 1);
    if (!definition || off) return;
    const auto ring = [&](i32 radius, u8 interface) {
      if (radius > 0) {
        ui::hud::draw_radar_ring(radar.shown, at.x, at.y, radius * radar.place.w / world.map_width, colour(interface));
      }
    };
    ring(definition->radar_distance, hud_colour::good);
    ring(definition->sonar_distance, hud_colour::good);
    ring(definition->radar_distance_jam, hud_colour::cost);
    ring(definition->sonar_distance_jam, hud_colour::cost);
  }
  void units() const {
    // Slot 0 is passed over, in line with 0 being the answer for no unit in pick_radar_unit().
    for (u32 i = 1; i < world.unit_count; ++i) {
      const Unit& unit = world.units[i];
      if (unit.type_index == 0 || !(unit.state_flags & unit_state::in_play) || !known(unit)) continue;
      const MapPoint at = on_radar(unit.x, unit.y, unit.z);
      // A unit with a running `short_timer` shows its mark only in every other span of ticks. Its
      // dot is still recorded below, so it can be picked while the mark is dark.
      if (unit.short_timer == 0 || blink) mark(radar.marks, colour_of(unit.player_id), at);
      if (unit.index == world.hover_unit) mark(radar.highlight, 0, at);
      if (unit.state_flags & unit_state::selected) rings(unit, at);
      radar.dots.push_back({unit.index, at.x, at.y});
    }
  }
  void shots() const {
    constexpr u32 marked = weapon_flag_targetable | weapon_flag_interceptor;
    for (i32 i = 0; i < world.projectile_count; ++i) {
      const Projectile& shot = world.projectiles[i];
      // Weapon numbers start at 1, so the range has to be checked before the number less one is
      // used as an index.
      if (shot.weapon < 1 || shot.weapon > 256) continue;
      const u32 flags = world.weapon_defs[shot.weapon - 1].flags;
      const bool shown =
          shot.owner == world.viewing_player || runtime.match->point_visible(world.viewing_player, shot.position);
      if (!shown) continue;
      const MapPoint at = on_radar(shot.position.x, shot.position.y, shot.position.z);
      // The targetable and interceptor flags are asked first, so such a shot gets its mark even if
      // it also has the flag that hides others from the radar.
      if (flags & marked) {
        mark(radar.missile_marks, colour_of(shot.owner), at);
      } else if (!(flags & weapon_flag_no_radar)) {
        ui::frontend_renderer::put_pixel(radar.shown, at.x, at.y, colour(hud_colour::middling));
      }
    }
  }
};

void compose(Runtime& runtime, RadarState& radar) {
  auto& match = *runtime.match;
  const World& world = match.world;
  // The two spans stay empty unless the matching sight rule is on.
  ui::hud::RadarKnowledge knowledge{match.sight_grid.width, match.sight_grid.height, {}, {}, world.viewing_player};
  if (world.sight_rules & maps) knowledge.mapped = match.sight_grid.mapped;
  if ((world.sight_rules & line_of_sight) && world.viewing_player < player_count) {
    knowledge.seen = match.player_coverage(world.viewing_player);
  }
  // The ground goes in first, then units, then shots, since each is painted over the one before.
  draw_radar_knowledge(radar.map, knowledge, radar.shown);
  radar.dots.clear();
  // Ticks 0 to 7 give false, 8 to 15 true, and so on.
  const Painter painter{runtime, radar, world, world.game_tick / blink_ticks % 2 != 0};
  painter.units();
  painter.shots();
}

// Drawn into the column's picture and not into `shown`, so the frame follows the camera even when
// the tick stands still.
void draw_view_frame(Runtime& runtime, const RadarState& radar, Surface& hud) {
  const World& world = runtime.match->world;
  const MapPoint camera = view_camera(runtime);
  const MapSize view = visible_map_size(runtime);
  const auto& place = radar.place;
  const i32 left = place.x + place.w * camera.x / world.map_width;
  const i32 top = place.y + place.h * camera.y / world.map_height;
  // Right and bottom are the last pixels inside the frame and stop at the edge of the radar. With
  // x 1, width 126, a map 4200 wide, camera at 1000 and a view of 640, left is 1 + 30 = 31 and
  // right is 31 + 19 - 1 = 49.
  const i32 right = std::min(left + place.w * view.width / world.map_width, place.x + place.w) - 1;
  const i32 bottom = std::min(top + place.h * view.height / world.map_height, place.y + place.h) - 1;
  const HudLook& look = hud_look(runtime);
  const u8* colour = &look.palette[look.interface[hud_colour::middling] * std::size_t{4}];
  using ui::frontend_renderer::fill;
  fill(hud, {left, top, right, top}, colour);
  fill(hud, {left, bottom, right, bottom}, colour);
  fill(hud, {left, top, left, bottom}, colour);
  fill(hud, {right, top, right, bottom}, colour);
}

// Pixels are three bytes, copied row by row. Nothing is clipped here: the caller must make sure
// that `from` fits into `to` at this place.
void copy(const Surface& from, Surface& to, i32 x, i32 y) {
  for (u32 row = 0; row < from.height; ++row) {
    std::copy_n(&from.pixels[std::size_t{row} * from.width * 3], std::size_t{from.width} * 3,
                &to.pixels[((static_cast<std::size_t>(y) + row) * to.width + static_cast<std::size_t>(x)) * 3]);
  }
}

// Scales from the window to map units. Points outside the radar are not refused and give points
// off the map, so callers that need a hit ask radar_contains() first. With the canvas at 10, 252
// wide, and a map 5040 wide, x 73 gives 63 * 5040 / 252 = 1260.
std::optional<MapPoint> map_point(Runtime& runtime, f32 x, f32 y) {
  const RadarState& radar = radar_state(runtime);
  if (!runtime.match || radar.canvas.width <= 0 || radar.canvas.height <= 0) return {};
  const World& world = runtime.match->world;
  return MapPoint{static_cast<i32>((static_cast<i64>(x) - radar.canvas.x) * world.map_width / radar.canvas.width),
                  static_cast<i32>((static_cast<i64>(y) - radar.canvas.y) * world.map_height / radar.canvas.height)};
}

}  // namespace

void draw_match_radar(Runtime& runtime) {
  RadarState& radar = radar_state(runtime);
  Surface& hud = match_pictures(runtime).hud;
  // A picture of 126 pixels moved by a corner of 1 takes 127, so a column of 126 or less has no
  // room for copy().
  if (!ready(runtime, radar) || hud.width <= square || hud.height <= square) return;
  if (radar.tick != runtime.match->world.game_tick) {
    radar.tick = runtime.match->world.game_tick;
    compose(runtime, radar);
  }
  const auto& place = radar.place;
  copy(radar.shown, hud, place.x, place.y);
  draw_view_frame(runtime, radar, hud);
  radar.canvas = ui::display_layout::source_rect_to_canvas(runtime.layout, place.x, place.y, place.w, place.h);
}

// The right and bottom edges are outside, so a canvas without size contains nothing and the
// divisions by its size further down are never reached.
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

// A point on the radar has height already folded into its y, as in on_radar(), so the ground under
// it has to be found through the terrain. The extents are given at 16 units a cell: 256 cells make
// 4096.
std::optional<FixedVec3> radar_world_point(Runtime& runtime, f32 x, f32 y) {
  const auto point = radar_contains(runtime, x, y) ? map_point(runtime, x, y) : std::nullopt;
  if (!point) return {};
  const World& world = runtime.match->world;
  return sim::gameplay_input::terrain_intersection(runtime.match->terrain, point->x, point->y, world.width_cells * 16,
                                                   world.height_cells * 16);
}

// The pointer is brought back to radar pixels, the measure of the dots. Distance is the larger of
// the two offsets, so the catching area is a square. On a tie the dot recorded first wins.
u16 pick_radar_unit(Runtime& runtime, f32 x, f32 y) {
  const RadarState& radar = radar_state(runtime);
  if (!radar_contains(runtime, x, y)) return 0;
  const i32 column = static_cast<i32>(x - static_cast<f32>(radar.canvas.x)) * radar.place.w / radar.canvas.width;
  const i32 row = static_cast<i32>(y - static_cast<f32>(radar.canvas.y)) * radar.place.h / radar.canvas.height;
  u16 nearest = 0;
  i32 least = reach;
  for (const RadarState::Dot& dot : radar.dots) {
    const i32 distance = std::max(std::abs(dot.x - column), std::abs(dot.y - row));
    if (distance >= least) continue;
    least = distance;
    nearest = dot.unit;
  }
  return nearest;
}

// The camera is the top left corner of the view, so half the visible size comes off: a point at
// 2000 with 640 visible puts it at 1680. The anchor and the tracking of a unit are ended before
// the camera is set.
void center_camera_on_radar_point(Runtime& runtime, f32 x, f32 y) {
  const auto point = map_point(runtime, x, y);
  if (!point) return;
  const MapSize visible = visible_map_size(runtime);
  match_camera(runtime).anchor.active = false;
  stop_match_tracking(runtime);
  set_camera(runtime, {point->x - visible.width / 2, point->y - visible.height / 2});
}

bool pan_camera_from_radar(Runtime& runtime, f32 x, f32 y) {
  if (!radar_contains(runtime, x, y)) return false;
  center_camera_on_radar_point(runtime, x, y);
  runtime.state.status_text = "Radar";
  return true;
}

}  // namespace zq::app
