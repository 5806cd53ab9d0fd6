/*
 * Walks a frame's draw list and sets a byte for each pixel where the card's result may differ from
 * the processor's. card_draw_mask() marks the quads, then the fog, then the draws. Fog has to
 * precede the draws because it also fills a second mask, fogged, against which sprites are tested.
 * Shapes are grown by a pixel or more to take in their edges, and whatever falls outside the frame
 * is clipped.
 */
#include "checks/render-tiers/card-draw-mask.h"

#include <algorithm>
#include <cmath>

#include "app/drawing/scene/world-draw-list.h"
#include "base/measures.h"
#include "present/world/fog-grid.h"

namespace zq::app {
namespace {

// Built from its first four members; whole and pad then follow from scale, so they must stay
// declared after it. Scale 2 gives whole and pad 2, 1.5 gives not whole and pad 2, and 0.5 gives
// not whole and pad 1.
struct MaskPainter {
  const Area& battlefield;
  f32 scale;
  FrameMask mask, fogged;
  bool whole = scale == std::trunc(scale);
  i32 pad = static_cast<i32>(std::ceil(std::max(scale, 1.0f)));

  i32 scaled(f32 value) const { return static_cast<i32>(std::lround(scale * value)); }
  i32 scaled(i32 value) const { return scaled(static_cast<f32>(value)); }

  // A tile that is fog all over is the same on the card, unless it is smoothed into its neighbours.
  void fog(const present::world_renderer::FogGrid& grid) {
    constexpr i32 all = 15;
    const i32 side = static_cast<i32>(std::ceil(scale * tile_side));
    auto tile = grid.tiles.begin();
    for (i32 row = 0; row < grid.rows; ++row) {
      for (i32 column = 0; column < grid.columns; ++column, ++tile) {
        // The loop header advances the tile, so a skipped one keeps step with row and column.
        if (!tile->unmapped && !tile->unseen) continue;
        const Area square = Area{battlefield.x + scaled(column * tile_side + grid.offset_x),
                                 battlefield.y + scaled(row * tile_side + grid.offset_y), side, side}
                                .grown(1);
        fogged.mark(square);
        const bool black = tile->unmapped == all && !tile->unseen;
        const bool even = tile->unseen == all && (tile->unmapped == all || !tile->unmapped);
        // A black tile is left out at any scale, an even one only at a whole scale, and a mixed
        // one never. With unseen 15 and unmapped 0, a tile is marked at scale 1.5 but not at 2;
        // with unseen 15 and unmapped 3, it is marked at both.
        if (!black && !(even && whole)) mask.mark(square);
      }
    }
  }

  void sprite(const SpriteDraw& draw, bool blended) {
    if (!draw.frame) return;
    const auto& frame = *draw.frame;
    // draw.at is already in frame pixels, while the origin and size are in map pixels and need
    // scaling. A size that rounds to 0 still counts as 1.
    const Area place =
        Area{battlefield.x + draw.at.x - scaled(frame.origin_x), battlefield.y + draw.at.y - scaled(frame.origin_y),
             std::max(scaled(frame.width), 1), std::max(scaled(frame.height), 1)}
            .grown(1);
    // A plain sprite goes unmarked only at a whole scale and clear of all fog.
    if (blended || !whole || fogged.touches(place)) mask.mark(place);
  }

  void line(const LineDraw& draw) {
    mask.mark_line(battlefield.x + draw.x0, battlefield.y + draw.y0, battlefield.x + draw.x1, battlefield.y + draw.y1,
                   pad);
  }

  void palette_line(const LineDraw& draw) {
    // Unlike line(), the ends here are map pixels, and each is taken at its centre: pixel 10 at
    // scale 2 lands on 21, not 20.
    const auto middle = [this](i32 pixel) { return scaled(static_cast<f32>(pixel) + 0.5f); };
    mask.mark_line(battlefield.x + middle(draw.x0), battlefield.y + middle(draw.y0), battlefield.x + middle(draw.x1),
                   battlefield.y + middle(draw.y1), pad + 1);
  }

  void model(const Rect32& bounds) {
    // The bounds include their last pixel, hence the 1 added: 4 to 7 at scale 2 starts at 8 and is
    // 8 wide.
    mask.mark(Area{battlefield.x + scaled(bounds.left), battlefield.y + scaled(bounds.top),
                   scaled(bounds.right - bounds.left + 1), scaled(bounds.bottom - bounds.top + 1)}
                  .grown(pad));
  }

  void draw(const WorldDrawList& list, const WorldDraw& item) {
    switch (item.kind) {
      case WorldDrawKind::sprite:
      case WorldDrawKind::blended_sprite:
        return sprite(list.sprites[item.index], item.kind == WorldDrawKind::blended_sprite);
      case WorldDrawKind::line:
        return line(list.lines[item.index]);
      case WorldDrawKind::palette_line:
        return palette_line(list.lines[item.index]);
      case WorldDrawKind::model:
        return model(list.models[item.index].plan.clip);
      case WorldDrawKind::projectile:
        return model(list.projectiles[item.index].bounds);
      case WorldDrawKind::debris:
        return model(list.debris[item.index].bounds);
      case WorldDrawKind::fragment:
        return model(list.fragments[item.index].bounds);
      default:
        return;
    }
  }
};

}  // namespace

void FrameMask::mark(const Area& area) {
  const Area inside = area.within(width, height);
  // An area wholly outside clips to no width, which ends the loop at once.
  for (i32 y = inside.y; inside.width && y < inside.y + inside.height; ++y)
    std::fill_n(marks.begin() + y * i64{width} + inside.x, inside.width, u8{1});
}

bool FrameMask::touches(const Area& area) const {
  const Area inside = area.within(width, height);
  for (i32 y = inside.y; inside.width && y < inside.y + inside.height; ++y) {
    const auto row = marks.begin() + y * i64{width} + inside.x;
    if (std::find(row, row + inside.width, u8{1}) != row + inside.width) return true;
  }
  return false;
}

FrameMask enlarged(const FrameMask& mask, u32 factor) {
  FrameMask large{mask.width * factor, mask.height * factor};
  // Finds the source pixel by dividing row and column by the factor. For a 2 by 1 mask enlarged by
  // 2, index 6 is row 1, column 2 of the large one, and so pixel 1 of the small one.
  for (std::size_t i = 0; i < large.marks.size(); ++i)
    large.marks[i] = mask.marks[i / large.width / factor * mask.width + i % large.width / factor];
  return large;
}

void FrameMask::mark_line(i32 x0, i32 y0, i32 x1, i32 y1, i32 radius) {
  // The walk below also steps through pixels outside the frame, so this bounds its length. In a
  // 640 by 480 frame, a coordinate beyond 1280 either way drops the whole line.
  if (std::max({std::abs(x0), std::abs(y0), std::abs(x1), std::abs(y1)}) > 2 * i64{std::max(width, height)}) return;
  const i32 across = std::abs(x1 - x0), down = std::abs(y1 - y0), step_x = x0 < x1 ? 1 : -1, step_y = y0 < y1 ? 1 : -1;
  // Bresenham's walk, with a square marked at each step. From 0,0 to 3,1 it visits 0,0, then 1,0,
  // then 2,1, then 3,1. Both tests below use the same doubled error, so one step can move
  // diagonally.
  for (i32 x = x0, y = y0, error = across - down;;) {
    mark(Area{x, y, 1, 1}.grown(radius));
    if (x == x1 && y == y1) return;
    const i32 twice = 2 * error;
    if (twice >= -down) error -= down, x += step_x;
    if (twice <= across) error += across, y += step_y;
  }
}

std::vector<u8> card_draw_mask(const WorldDrawList& list, const present::world_renderer::FogGrid& fog,
                               std::span<const Area> quads, const Area& battlefield, f32 scale, u32 width, u32 height) {
  MaskPainter painter{battlefield, scale, {width, height}, {width, height}};
  for (const Area& quad : quads)
    painter.mask.mark({battlefield.x + quad.x, battlefield.y + quad.y, quad.width, quad.height});
  painter.fog(fog);
  for (const WorldDraw& item : list.draws) painter.draw(list, item);
  // A member of a local is not moved by a plain return, so the move is spelled out to spare a
  // copy.
  return std::move(painter.mask.marks);
}

}  // namespace zq::app
