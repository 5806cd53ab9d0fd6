/*
 * Chooses the atlas levels for a zoom and turns the tiles in view into quads. plan_terrain_draw
 * gives one or two passes, to be drawn in their order, and append_terrain_tiles takes one of them
 * at a time. That function gets the range of tiles from visible_tiles and their edges from
 * TerrainView, so all passes with the same view cover the same area.
 */
#include "app/drawing/full-tier/terrain-plan.h"

#include <algorithm>
#include <cmath>

namespace zq::app::full_terrain {

using card::Blend;
using card::Sampling;

// The length is the difference of two finished edges, so neighbours share an edge exactly. Snapped
// at zoom 0.3, tiles of 32 have edges at 0, 10 and 19, and so lengths of 10 and 9.
Span TerrainView::span(f32 output, i64 from, i64 length) const {
  const auto edge = [&](i64 at) {
    const f64 place = output + static_cast<f64>(at) * zoom;
    return static_cast<f32>(snap ? std::round(place) : place);
  };
  return {edge(from), edge(from + length) - edge(from)};
}

TerrainPlan plan_terrain_draw(f32 zoom, bool pixel_art_allowed) {
  TerrainPlan plan;
  // Written this way round, the test also catches a zoom that is not a number.
  if (!(zoom > 0)) return plan;
  if (zoom >= 1) {
    const bool fraction = zoom != std::floor(zoom);
    if (fraction && pixel_art_allowed) {
      plan.passes[0].sampling = Sampling::pixel_art;
    } else {
      // Zoom 1.5 without pixel art asks for whole zoom 2; zoom 2 gives 2 as well, but isn't marked
      // as lying between.
      plan.between_whole_zooms = fraction;
      plan.whole_zoom = static_cast<u32>(std::ceil(zoom));
    }
    return plan;
  }
  // Zoom 0.3 is about 1.74 halvings: level 2 is drawn first, then level 1 over it with a weight of
  // 0.26. Zoom 0.5 is exactly one halving and needs level 1 only. Beyond the last drawn level
  // there is nothing to mix, so one pass remains.
  const f64 halvings = std::log2(1.0 / zoom);
  const u8 level = static_cast<u8>(std::min<f64>(std::ceil(halvings), drawn_levels - 1));
  plan.passes[0] = {level, Sampling::linear};
  if (halvings < level) {
    plan.passes[1] = {static_cast<u8>(level - 1), Sampling::linear, Blend::alpha, static_cast<f32>(level - halvings)};
    plan.pass_count = 2;
  }
  return plan;
}

TileRange visible_tiles(const TerrainAtlas& atlas, const TerrainView& view) {
  if (!atlas.columns || !atlas.rows || !(view.zoom > 0)) return {};
  const auto first = [](u32 origin, u32 count) { return std::min(origin / tile_side, count); };
  const auto end = [&view](u32 origin, u32 pixels, u32 count) {
    // With origin 40, 100 pixels and zoom 2, the view ends at 90, in tile 2 of 32-pixel tiles, so
    // the end is 3. The limit is applied before the conversion, so a tiny zoom can't overflow u32.
    const f64 last = std::floor((std::ceil(pixels / f64{view.zoom}) + origin) / tile_side);
    return static_cast<u32>(std::min<f64>(last + 1, count));
  };
  return {first(view.origin_x, atlas.columns), end(view.origin_x, view.width, atlas.columns),
          first(view.origin_y, atlas.rows), end(view.origin_y, view.height, atlas.rows)};
}

u32 append_terrain_tiles(card::CardFrame& frame, const TerrainAtlas& atlas, std::span<const card::PageHandle> pages,
                         const TerrainView& view, const TerrainPass& pass, const card::Destination& to) {
  if (pass.level >= drawn_levels || pages.size() < atlas.pages.size()) return 0;
  const TileRange range = visible_tiles(atlas, view);
  const u32 began = frame.index_count();
  for (u32 page = 0; page < atlas.pages.size(); ++page) {
    const present::gpu_world::AtlasPage& source = atlas.pages[page];
    const f32 width = static_cast<f32>(source.levels[pass.level].width);
    const f32 height = static_cast<f32>(source.levels[pass.level].height);
    const u32 first = frame.index_count();
    for (u32 row = range.first_row; row < range.end_row; ++row) {
      // The distance is signed because the first tile may begin before the origin.
      const Span y = view.down(i64{row} * tile_side - view.origin_y, tile_side);
      for (u32 column = range.first_column; column < range.end_column; ++column) {
        const u32 tile = atlas.cells[std::size_t{row} * atlas.columns + column];
        // The subtraction is unsigned, so one comparison tests both ends: a tile below
        // `first_tile` wraps to a huge number and is skipped, too.
        if (tile - source.first_tile >= source.tile_count) continue;
        const auto rect = tile_rect(atlas, tile, pass.level);
        const Span x = view.across(i64{column} * tile_side - view.origin_x, tile_side);
        append_quad(frame, x.start, y.start, x.length, y.length, static_cast<f32>(rect.x) / width,
                    static_cast<f32>(rect.y) / height, static_cast<f32>(rect.x + rect.size) / width,
                    static_cast<f32>(rect.y + rect.size) / height, {1, 1, 1, pass.weight});
      }
    }
    count_draw(frame, draw_batch(to, pages[page], pass.blend, pass.sampling, pass.level), first);
  }
  // Each quad has 6 indices.
  return (frame.index_count() - began) / 6;
}

}  // namespace zq::app::full_terrain
