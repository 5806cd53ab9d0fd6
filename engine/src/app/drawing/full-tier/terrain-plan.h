// Terrain plan: which levels of the atlas the graphics card draws the ground from at a zoom, and its tiles.
#pragma once

#include <span>

#include "app/drawing/full-tier/card/card-frame.h"
#include "base/measures.h"
#include "present/gpu-world/terrain-atlas.h"

namespace zq::app::full_terrain {

using present::gpu_world::TerrainAtlas;

inline constexpr u8 drawn_levels = 3;  // of the atlas

struct Span {
  f32 start = 0, length = 0;
};

// Where the map lies on what is drawn into.
struct TerrainView {
  u32 origin_x = 0, origin_y = 0;  // the map pixel that lands on the output point
  f32 output_x = 0, output_y = 0;
  f32 zoom = 1;
  u32 width = 0, height = 0;
  bool snap = false;  // edges lie on whole pixels: tiles only a few pixels wide leave gaps otherwise

  // Of map pixels that are counted from the origin.
  Span across(i64 from, i64 length) const { return span(output_x, from, length); }
  Span down(i64 from, i64 length) const { return span(output_y, from, length); }

 private:
  Span span(f32 output, i64 from, i64 length) const;
};

struct TerrainPass {
  u8 level = 0;
  card::Sampling sampling = card::Sampling::nearest;
  card::Blend blend = card::Blend::none;
  f32 weight = 1;
};
struct TerrainPlan {
  std::array<TerrainPass, 2> passes{};
  u32 pass_count = 1;
  bool between_whole_zooms = false;  // best drawn at the whole zoom above, and made smaller from there
  u32 whole_zoom = 1;

  std::span<const TerrainPass> drawn() const { return {passes.data(), pass_count}; }
};
TerrainPlan plan_terrain_draw(f32 zoom, bool pixel_art_allowed);

struct TileRange {
  u32 first_column = 0, end_column = 0, first_row = 0, end_row = 0;
};
TileRange visible_tiles(const TerrainAtlas& atlas, const TerrainView& view);

// One batch for each page in view. Answers how many tiles it took.
u32 append_terrain_tiles(card::CardFrame& frame, const TerrainAtlas& atlas, std::span<const card::PageHandle> pages,
                         const TerrainView& view, const TerrainPass& pass, const card::Destination& to);

}  // namespace zq::app::full_terrain
