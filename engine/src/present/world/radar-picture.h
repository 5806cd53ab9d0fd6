// Radar picture: the small map of the side column, with what the player knows of the ground and the units on it.
#pragma once

#include "present/sprites/gaf-sprites.h"
#include "sim/match-runtime/legacy-records.h"
#include "view/selection.h"

namespace zq::present {
struct DisplayContext;
}

namespace zq::present::world_renderer {

inline constexpr i32 radar_side = 126;  // of the square that the picture is fitted into

struct RadarSurfaces {
  SurfaceBuffer picture;   // the map itself
  SurfaceBuffer mapped;    // as far as the player has explored it
  SurfaceBuffer composed;  // with all marks
};

struct RadarPictureSource {
  std::span<const u16> tile_map;  // of 32 x 32 map pixels each
  u32 tile_count = 0;
  std::span<const u8> tile_pixels;  // 1,024 a tile
  Sprite minimap;                   // the map's own small picture; without pixels when it has none that is large enough
  const DisplayContext* display = nullptr;  // whose blend table shrinks them
};
// Once for each map: first the picture, then the rest.
void radar_build_picture(WorldView& view, RadarSurfaces& surfaces, const RadarPictureSource& source);
void radar_init_surfaces(WorldView& view, RadarSurfaces& surfaces);

// For each sight cell of 32 x 32 map pixels.
struct RadarMapInputs {
  std::span<const u16> explored;  // a bit for each player
  std::span<const i8> visible;    // not 0 where the player sees it now
  const u8* shades = nullptr;     // what becomes of colours out of sight
};
void radar_fill_mapped(WorldView& view, RadarSurfaces& surfaces, const RadarMapInputs& inputs);  // when it's stale

struct RadarSprites {  // a frame for each player colour, but for the second, which has one
  const GafSequence *unit = nullptr, *highlight = nullptr, *missile = nullptr;
};
struct RadarContactHost {
  void* user = nullptr;
  bool (*visible)(void* user, const FixedVec3& position) = nullptr;    // to the player
  bool (*claims)(void* user, const Projectile& projectile) = nullptr;  // takes it off the radar
  bool shows_allies = false;
};
// Where a unit is on the radar's square.
using RadarHotUnit = sim::selection::MinimapDot;
// Answers how many hot units it wrote.
u32 radar_compose_final(WorldView& view, RadarSurfaces& surfaces, const RadarSprites& sprites,
                        const RadarContactHost& host, std::span<RadarHotUnit> hot_units);
// When there is something new. The frame of the view is `thickness` pixels wide.
void radar_draw(WorldView& view, const RadarSurfaces& surfaces, const zq::Surface& target, i32 thickness = 1);
void radar_step_blink(WorldView& view);  // once a tick

bool radar_view_rect(const WorldView& view, Rect32& rect);  // what the camera shows; false without a map
bool radar_is_limited(const World& world);                  // to what the player has contact with
u8 game_ui_color(const WorldView& view, u32 index);

struct RadarShare {
  u8 value = 0, flags = 0;
};
inline bool shared_radar_contact(RadarShare share) { return (share.flags & setup_flag::shares_radar) && share.value; }

}  // namespace zq::present::world_renderer
