/*
 * Turns the fog grid into blended quads of a card frame. `append_unseen_terrain` draws grey
 * terrain pages over the ground: it cuts cells into quarters, since a cell lies across four map
 * tiles, and draws the pieces once for each level given. `append_unseen_dither` and
 * `append_unmapped` share `append_solid_pass`, which lays one flat colour over runs of cells. In
 * both ways a cell's four bits become alphas at its corners and the card fades between them.
 */
#include "app/drawing/full-tier/full-fog.h"

#include <algorithm>
#include <cmath>

#include "base/measures.h"

namespace zq::app::full_fog {
namespace {

using card::Blend;
using full_terrain::Span;
using full_terrain::TerrainAtlas;
using present::world_renderer::FogTile;
using Alphas = std::array<f32, 4>;

constexpr u8 all_corners = 15;
constexpr i32 half_tile = tile_side / 2;

u8 unmapped_bits(const FogTile& cell) { return cell.unmapped; }
// A cell unmapped at all four corners counts as not unseen, because `append_unmapped` covers it at
// full alpha and grey below would not show. A partly unmapped cell keeps its unseen bits.
u8 unseen_bits(const FogTile& cell) { return cell.unmapped == all_corners ? 0 : cell.unseen; }

const FogTile& cell_at(const FogGrid& grid, i32 column, i32 row) {
  return grid.tiles[static_cast<std::size_t>(row * grid.columns + column)];
}

// `alphas` go row by row, but `append_quad` wants its corners clockwise, hence 3 before 2.
void append_corner_quad(card::CardFrame& frame, Span x, Span y, Span u, Span v, const card::Colour& colour,
                        const Alphas& alphas) {
  const auto corner = [&](f32 right, f32 down, f32 alpha) {
    return card::Vertex{x.start + right * x.length, y.start + down * y.length,
                        card::Colour{colour.r, colour.g, colour.b, alpha}, u.start + right * u.length,
                        v.start + down * v.length};
  };
  append_quad(frame,
              {corner(0, 0, alphas[0]), corner(1, 0, alphas[1]), corner(1, 1, alphas[3]), corner(0, 1, alphas[2])});
}

// --- Grey ground ---

// A tile of the map or a quarter of one. A cell of the fog lies over the quarters of four tiles.
struct GreyedPiece {
  i32 x = 0, y = 0, size = half_tile;  // map pixels
  u16 tile = 0;                        // of the atlas
  Alphas alphas{1, 1, 1, 1};
};

// The tile whose middle is that corner of the grid.
bool tile_wholly_unseen(const FogGrid& grid, i32 column, i32 row) {
  // Four cells meet at a corner inside the grid. On the outer edge some of them don't exist, so
  // the answer is false and the tile is drawn by quarters.
  if (column < 1 || column >= grid.columns || row < 1 || row >= grid.rows) return false;
  for (i32 i = 0; i < 4; ++i)
    if (unseen_bits(cell_at(grid, column - i % 2, row - i / 2)) != all_corners) return false;
  return true;
}

// Alphas at the corners of one quarter, mixed from those of the cell so that neighbouring quarters
// agree along their shared edge. With only the upper left corner set, the upper left quarter gets
// 1, 0.5, 0.5, 0.25 and the lower right one 0.25, 0, 0, 0.
Alphas quarter_alphas(const Alphas& cell, i32 right, i32 down) {
  const auto at = [&](i32 across, i32 below) {
    const f32 u = static_cast<f32>(right + across) / 2, v = static_cast<f32>(down + below) / 2;
    return std::lerp(std::lerp(cell[0], cell[1], u), std::lerp(cell[2], cell[3], u), v);
  };
  return {at(0, 0), at(1, 0), at(0, 1), at(1, 1)};
}

std::vector<GreyedPiece> collect_greyed_pieces(const FogGrid& grid, const TerrainAtlas& atlas,
                                               const FogPlacement& placement) {
  std::vector<GreyedPiece> pieces;
  // The grid's offsets count from the view's origin. Adding it gives map pixels, which the atlas
  // cells are looked up by; it is taken off again when the pieces are placed.
  const i32 left = grid.offset_x + static_cast<i32>(placement.origin_x);
  const i32 top = grid.offset_y + static_cast<i32>(placement.origin_y);
  for (i32 row = 0; row < grid.rows; ++row)
    for (i32 column = 0; column < grid.columns; ++column) {
      const u8 bits = unseen_bits(cell_at(grid, column, row));
      for (i32 quarter = 0; bits && quarter < 4; ++quarter) {
        const i32 right = quarter % 2, down = quarter / 2;
        const i32 x = left + column * tile_side + right * half_tile, y = top + row * tile_side + down * half_tile;
        const u32 tile_x = static_cast<u32>(x / tile_side), tile_y = static_cast<u32>(y / tile_side);
        // The signs need their own test: division rounds toward zero, so an x of -`half_tile`
        // would pass for tile 0.
        if (x < 0 || y < 0 || tile_x >= atlas.columns || tile_y >= atlas.rows) continue;
        const u16 tile = atlas.cells[std::size_t{tile_y} * atlas.columns + tile_x];
        // A wholly unseen tile becomes one opaque piece instead of four. Four cells come upon it,
        // and only the one for which it is the lower right quarter adds it, so it is drawn once.
        if (!tile_wholly_unseen(grid, column + right, row + down))
          pieces.push_back({x, y, half_tile, tile, quarter_alphas(corner_alphas(bits), right, down)});
        else if (right && down)
          pieces.push_back({x - x % tile_side, y - y % tile_side, tile_side, tile});
      }
    }
  // Pieces don't overlap, so any order will do: this one takes a batch for each page.
  if (atlas.pages.size() > 1)
    std::ranges::stable_sort(pieces, {}, [&](const GreyedPiece& piece) { return piece.tile / atlas.tiles_per_page; });
  return pieces;
}

// --- Flat colour ---

u32 append_solid_pass(card::CardFrame& frame, const FogGrid& grid, u8 (*bits_of)(const FogTile&),
                      const card::Colour& colour, f32 alpha, const FogPlacement& placement,
                      const card::Destination& to) {
  if (grid.tiles.empty()) return 0;
  const u32 first = frame.index_count();
  for (i32 row = 0; row < grid.rows; ++row) {
    const Span y = placement.down(row * tile_side + grid.offset_y, tile_side);
    // `end` is one past the run and where the next one starts. Cells with all four bits have the
    // same alpha throughout and join: three side by side make one quad three tiles wide. A partly
    // covered cell keeps a quad of its own.
    for (i32 column = 0, end = 0; column < grid.columns; column = end) {
      end = column + 1;
      const u8 bits = bits_of(cell_at(grid, column, row));
      if (!bits) continue;
      while (bits == all_corners && end < grid.columns && bits_of(cell_at(grid, end, row)) == all_corners) ++end;
      Alphas alphas = corner_alphas(bits);
      for (f32& corner : alphas) corner *= alpha;
      const Span x = placement.across(column * tile_side + grid.offset_x, (end - column) * tile_side);
      append_corner_quad(frame, x, y, {}, {}, colour, alphas);
    }
  }
  count_draw(frame, draw_batch(to, 0, Blend::alpha), first);
  return (frame.index_count() - first) / 6;
}

}  // namespace

// Bits 1, 2, 4 and 8 in that order: 5 gives 1, 0, 1, 0, the two left corners.
std::array<f32, 4> corner_alphas(u8 bits) {
  const auto alpha = [bits](u8 bit) { return bits & bit ? 1.0f : 0.0f; };
  return {alpha(1), alpha(2), alpha(4), alpha(8)};
}

// A layer is later dimmed by those over it, so it is drawn stronger to make up for that. For alpha
// 0.5 and weights 0.6 and 0.4, the first gets 0.3 / 0.8 = 0.375 and the second 0.2; the first
// keeps 0.375 * 0.8 = 0.3, which makes 0.5 together. When the later layers cover everything,
// nothing is left to divide by and the answer is 0.
f32 pass_alpha(f32 alpha, f32 weight, f32 rest) {
  const f32 left = 1 - rest * alpha;
  return left > 0 ? std::clamp(alpha * weight / left, 0.0f, 1.0f) : 0;
}

LevelQuad level_quad(i32 level) {
  constexpr f32 light_step = 1.0f / 30, shade_step = 0.06875f;
  // Level 0 gives alpha 0 and level 30 gives 0.5; levels above 31 count as 31.
  if (level >= 0) return {{1, 1, 1, 1 - 1 / (1 + static_cast<f32>(std::min(level, 31)) * light_step)}, Blend::additive};
  // Black is opaque at -32 and below, has alpha 0.175 at -20, and is gone from -17 up, where the
  // steps add to more than 1.
  return {{0, 0, 0, std::max(1 - static_cast<f32>(std::max(level + 32, 0)) * shade_step, 0.0f)}, Blend::alpha};
}

u32 append_unseen_terrain(card::CardFrame& frame, const FogGrid& grid, const TerrainAtlas& atlas,
                          std::span<const card::PageHandle> greyed_pages, std::span<const GreyedLevel> levels,
                          const FogPlacement& placement, const card::Destination& to) {
  const auto missing = [](const GreyedLevel& level) { return level.level >= full_terrain::drawn_levels; };
  // Checked before anything is appended, so a refusal leaves the frame as it was.
  if (grid.tiles.empty() || levels.size() > 2 || greyed_pages.size() < atlas.pages.size() ||
      std::ranges::any_of(levels, missing))
    return 0;
  const std::vector<GreyedPiece> pieces = collect_greyed_pieces(grid, atlas, placement);
  const u32 began = frame.index_count();
  // One level is drawn for all pieces before the next begins, the order that `pass_alpha` reckons
  // with. `rest` looks only at the last level, which is right for no more than two.
  for (const GreyedLevel& level : levels) {
    const f32 rest = &level == &levels.back() ? 0 : levels.back().weight;
    for (const GreyedPiece& piece : pieces) {
      const auto rect = tile_rect(atlas, piece.tile, level.level);
      if (!rect.exists) continue;
      const present::gpu_world::AtlasLevel& page = atlas.pages[rect.page].levels[level.level];
      // The texture span of a piece along one axis. A right half of a tile 16 texels wide at texel
      // 48, on a page 256 wide, starts at 56 / 256 and is 8 / 256 long.
      const auto part = [&](u32 corner, i32 on_map, u32 side) {
        const f32 scale = static_cast<f32>(rect.size) / tile_side / static_cast<f32>(side);
        return Span{static_cast<f32>(corner) / static_cast<f32>(side) + static_cast<f32>(on_map % tile_side) * scale,
                    static_cast<f32>(piece.size) * scale};
      };
      Alphas alphas = piece.alphas;
      for (f32& corner : alphas) corner = pass_alpha(corner, level.weight, rest);
      const u32 first = frame.index_count();
      append_corner_quad(frame, placement.across(i64{piece.x} - placement.origin_x, piece.size),
                         placement.down(i64{piece.y} - placement.origin_y, piece.size),
                         part(rect.x, piece.x, page.width), part(rect.y, piece.y, page.height), {}, alphas);
      // Counted quad by quad because the page may change between pieces; sorted by page,
      // neighbours can share a batch.
      count_draw(frame, draw_batch(to, greyed_pages[rect.page], Blend::alpha, level.sampling, level.level), first);
    }
  }
  return (frame.index_count() - began) / 6;
}

u32 append_unseen_dither(card::CardFrame& frame, const FogGrid& grid, const card::Colour& colour,
                         const FogPlacement& placement, const card::Destination& to) {
  // Corners out of sight get alpha 0.5, fading to 0 towards those in sight.
  return append_solid_pass(frame, grid, unseen_bits, colour, 0.5f, placement, to);
}

u32 append_unmapped(card::CardFrame& frame, const FogGrid& grid, const card::Colour& colour,
                    const FogPlacement& placement, const card::Destination& to) {
  return append_solid_pass(frame, grid, unmapped_bits, colour, 1, placement, to);
}

}  // namespace zq::app::full_fog
