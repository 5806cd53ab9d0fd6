/*
 * Draws sprites on a surface or on the thread's display, and makes a few changes to sprites
 * themselves. A public draw function chooses a mode, with its table if it needs one; draw_all or
 * draw_plain gets the surface through on_target and goes through the children; draw_leaf clips one
 * picture and hands it to the mode's decoder, to its raw copy or to each_keyed_pixel. Table modes
 * draw nothing when the display lacks their table. The functions from capture_under_sprite on work
 * directly on raw pixels, and only the downsampling needs a display context.
 */
#include "present/sprites/sprite-drawing.h"

#include <algorithm>
#include <cstring>

#include "base/little-endian.h"
#include "present/display-context.h"
#include "present/sprites/row-codec.h"

namespace zq::present {
namespace {

// Where a sprite meets a surface: its own rows and columns, and those it covers.
struct Placement {
  // Both include their last row and column.
  Rect32 from, to;
  bool visible = false;
};
// The origin is the point of the picture that lands on x, y: at x = 100 with an origin_x of 8, a
// width of 16 covers columns 92 to 107. A sprite without pixels is never visible, so later steps
// may read them.
Placement place(const Surface& surface, const Sprite& sprite, i32 x, i32 y) {
  const i32 left = x - sprite.origin_x, top = y - sprite.origin_y;
  Placement placement{{0, 0, sprite.width - 1, sprite.height - 1},
                      {left, top, left + sprite.width - 1, top + sprite.height - 1}};
  trim_to_surface(placement.from, placement.to, surface);
  placement.visible = sprite.pixels && !empty(placement.from) && !empty(placement.to);
  return placement;
}

// The bytes of the first `rows` rows, each of which begins with their number.
std::span<const u8> coded_rows(const Sprite& sprite, i32 rows) {
  // A sprite doesn't tell how long its coded bytes are, so the counts are added up from row to
  // row. They are taken as they stand; for GAF frames, Survey has checked them against the file.
  std::size_t size = 0;
  for (i32 row = 0; row < rows; ++row) size += 2u + base::load<u16>(sprite.pixels + size);
  return {sprite.pixels, size};
}

template <class Pixel>
void each_keyed_pixel(const Surface& surface, const Sprite& sprite, const Placement& at, Pixel pixel) {
  // `pixel` is a copy, so start_row may change it although the mode is const.
  const i32 width = at.from.right - at.from.left + 1;
  const u8 key = sprite.key;
  for (i32 row = at.from.top; row <= at.from.bottom; ++row) {
    const i32 y = at.to.top + row - at.from.top;
    const u8* __restrict s = sprite.pixels + static_cast<std::ptrdiff_t>(row) * sprite.width + at.from.left;
    u8* __restrict t = surface.pixels + static_cast<std::ptrdiff_t>(y) * surface.pitch + at.to.left;
    // Takes the place on the surface, not in the sprite, so a pattern stays put when the left or
    // top is clipped.
    pixel.start_row(at.to.left, y);
    for (i32 x = 0; x < width; ++x)
      if (s[x] != key) t[x] = pixel(s[x], t[x], x);
  }
}

// For rules that don't care where a pixel lies.
struct PlainRows {
  void start_row(i32, i32) {}
};

// Each way to draw has a rule for raw pixels, one by one or all, and a decoder for coded ones.
struct Keyed {
  void raw(const Surface& surface, const Sprite& sprite, const Placement& at) const {
    const i32 width = at.from.right - at.from.left + 1;
    for (i32 row = at.from.top; row <= at.from.bottom; ++row) {
      const u8* __restrict s = sprite.pixels + static_cast<std::ptrdiff_t>(row) * sprite.width + at.from.left;
      u8* __restrict t =
          surface.pixels + static_cast<std::ptrdiff_t>(at.to.top + row - at.from.top) * surface.pitch + at.to.left;
      // Writes each pixel it covers without a branch, those under the key with the value they had.
      for (i32 x = 0; x < width; ++x) t[x] = s[x] != sprite.key ? s[x] : t[x];
    }
  }
  void coded(const Surface& surface, std::span<const u8> rows, const Placement& at) const {
    decode_rle_rows(surface.pixels, surface.pitch, at.to, rows, at.from);
  }
};

// The table has a row of 256 for each drawn colour, indexed by the colour below.
struct Blended : PlainRows {
  const u8* table;
  u8 operator()(u8 s, u8 t, i32) const { return table[s * 256 + t]; }
  void coded(const Surface& surface, std::span<const u8> rows, const Placement& at) const {
    decode_rle_rows_blended(surface.pixels, surface.pitch, at.to, rows, at.from, table);
  }
};

// `row` is the single row of the light table for one level. What lies below isn't looked at.
struct Lit : PlainRows {
  const u8* row;
  u8 operator()(u8 s, u8, i32) const { return row[s]; }
  void coded(const Surface& surface, std::span<const u8> rows, const Placement& at) const {
    decode_rle_rows_remapped(surface.pixels, surface.pitch, at.to, rows, at.from, row);
  }
};

struct Shadow : PlainRows {
  const u8* table;
  u8 operator()(u8 s, u8 t, i32) const {
    // Unsigned, so that one comparison does for both ends: 79 gives row 0 and 110 row 31, while 78
    // wraps to a huge number and leaves the pixel alone.
    const u32 row = static_cast<u32>(s - first_shadow_colour);
    return row < 32 ? table[row * 256 + t] : t;
  }
  void coded(const Surface& surface, std::span<const u8> rows, const Placement& at) const {
    decode_rle_rows_shaded(surface.pixels, surface.pitch, at.to, rows, at.from, table);
  }
};

// Copies raw pixels with the key among them. The decoder is Keyed's, so gaps in coded rows still
// let the background through.
struct Opaque : Keyed {
  void raw(const Surface& surface, const Sprite& sprite, const Placement& at) const {
    const std::size_t width = static_cast<std::size_t>(at.from.right - at.from.left + 1);
    for (i32 row = at.from.top; row <= at.from.bottom; ++row)
      std::memcpy(
          surface.pixels + static_cast<std::ptrdiff_t>(at.to.top + row - at.from.top) * surface.pitch + at.to.left,
          sprite.pixels + static_cast<std::ptrdiff_t>(row) * sprite.width + at.from.left, width);
  }
};

// For modes without a decoder: compressed sprites draw nothing with them.
struct RawOnly {
  void coded(const Surface&, std::span<const u8>, const Placement&) const {}
};

struct Gray : PlainRows, RawOnly {
  const u8* table;
  u8 operator()(u8, u8 t, i32) const { return table[t]; }
};

// Blackens a chessboard with colour 0, where column + row + phase is even. At column 3, row 2 a
// phase of 0 keeps the pixel and a phase of 1 clears it, so two calls with phases 0 and 1 clear
// the whole shape.
struct Dithered : RawOnly {
  i32 phase;
  i32 first = 0;
  void start_row(i32 x, i32 y) { first = x + y + phase; }
  u8 operator()(u8, u8 t, i32 x) const { return (first + x) & 1 ? t : 0; }
};

template <class Mode>
void draw_leaf(const Surface& surface, const Sprite& sprite, i32 x, i32 y, const Mode& mode) {
  const Placement at = place(surface, sprite, x, y);
  if (!at.visible) return;
  // Coded rows come first, as `pixels` then holds counts and runs that no raw rule could read.
  // Rows below the visible part aren't needed, hence bottom + 1. A mode with its own raw() is
  // preferred to the loop over single pixels.
  if (sprite.compressed)
    mode.coded(surface, coded_rows(sprite, at.from.bottom + 1), at);
  else if constexpr (requires { mode.raw(surface, sprite, at); })
    mode.raw(surface, sprite, at);
  else
    each_keyed_pixel(surface, sprite, at, mode);
}

// Without a surface the display is locked around the whole call of `draw`, so all children are
// drawn under one lock; if the lock fails nothing is drawn. `draw` can rely on the sprite not
// being null.
template <class Draw>
void on_target(const Surface* surface, const Sprite* sprite, Draw&& draw) {
  if (!sprite) return;
  if (surface) return draw(*surface);
  Surface display;
  if (!lock_display_surface(display)) return;
  draw(display);
  unlock_display_surface();
}

template <class Mode>
void draw_all(const Surface* surface, const Sprite* sprite, i32 x, i32 y, const Mode& mode) {
  on_target(surface, sprite, [&](const Surface& target) {
    // A parent only groups its children: its own pixels aren't drawn, and each child is placed by
    // its own origin from the same x, y.
    if (!sprite->child_count) return draw_leaf(target, *sprite, x, y, mode);
    for (const Sprite* child : sprite_children(*sprite)) draw_leaf(target, *child, x, y, mode);
  });
}

// Null unless the display says that it has the table.
const u8* table_of(u8* DisplayContext::*table, u16 bit) {
  // The flag decides, not the pointer.
  const DisplayContext* context = display_context();
  return context && (context->flags & bit) ? context->*table : nullptr;
}
const u8* alpha_table() { return table_of(&DisplayContext::alpha_table, alpha_table_present); }

// Children keep their own way: plain ones cover, the others blend.
template <class Mode>
void draw_plain(const Surface* surface, const Sprite* sprite, i32 x, i32 y, const Mode& mode) {
  // `mode` counts only for a sprite without children.
  on_target(surface, sprite, [&](const Surface& target) {
    if (!sprite->child_count) return draw_leaf(target, *sprite, x, y, mode);
    for (const Sprite* child : sprite_children(*sprite)) {
      // Blending children are left out if there's no alpha table, while the plain ones are still
      // drawn.
      if (!child->blend_child)
        draw_leaf(target, *child, x, y, Keyed{});
      else if (const u8* alpha = alpha_table())
        draw_leaf(target, *child, x, y, Blended{{}, alpha});
    }
  });
}

}  // namespace

void draw_sprite(const Surface* surface, const Sprite* sprite, i32 x, i32 y) {
  draw_plain(surface, sprite, x, y, Keyed{});
}

// Not called by the engine.
void draw_sprite_opaque(const Surface* surface, const Sprite* sprite, i32 x, i32 y) {
  draw_plain(surface, sprite, x, y, Opaque{});
}

void draw_sprite_blended(const Surface* surface, const Sprite* sprite, i32 x, i32 y) {
  draw_sprite_blended_through(surface, sprite, x, y, alpha_table());
}

// `table` needs 256 rows of 256 bytes; null draws nothing.
void draw_sprite_blended_through(const Surface* surface, const Sprite* sprite, i32 x, i32 y, const u8* table) {
  if (table) draw_all(surface, sprite, x, y, Blended{{}, table});
}

void draw_sprite_lit(const Surface* surface, const Sprite* sprite, i32 x, i32 y, i32 level) {
  const u8* light = table_of(&DisplayContext::light_table, light_table_present);
  // These tests come before the children are looked at, so they hold for the blended way as well.
  if (!light || level < 0 || level > 31 || !sprite) return;
  // Sprites with children are blended, whatever the level; the light is for single pictures.
  if (sprite->child_count)
    draw_sprite_blended(surface, sprite, x, y);
  else
    draw_all(surface, sprite, x, y, Lit{{}, light + level * 256});
}

// Not called by the engine.
void draw_sprite_shadow(const Surface* surface, const Sprite* sprite, i32 x, i32 y) {
  if (const u8* light = table_of(&DisplayContext::light_table, light_table_present))
    draw_all(surface, sprite, x, y, Shadow{{}, light});
}

// Not called by the engine.
void draw_sprite_gray(const Surface* surface, const Sprite* sprite, i32 x, i32 y) {
  if (const u8* gray = table_of(&DisplayContext::gray_table, gray_table_present))
    draw_all(surface, sprite, x, y, Gray{{}, {}, gray});
}

// Not called by the engine.
void erase_sprite_dithered(const Surface* surface, const Sprite* sprite, i32 x, i32 y, i32 phase) {
  draw_all(surface, sprite, x, y, Dithered{{}, phase});
}

// The reverse of drawing at x, y: fills the sprite's pixels from the surface, width * height raw
// bytes. Nothing is clipped, so the whole rectangle must lie on the surface.
void capture_under_sprite(const Surface& surface, const Sprite& sprite, i32 x, i32 y) {
  if (!sprite.pixels || !sprite.width) return;
  for (i32 row = 0; row < sprite.height; ++row)
    std::memcpy(
        sprite.pixels + static_cast<std::ptrdiff_t>(row) * sprite.width,
        surface.pixels + static_cast<std::ptrdiff_t>(y - sprite.origin_y + row) * surface.pitch + x - sprite.origin_x,
        sprite.width);
}

// Leaves a mask of the shape: pixels of the key stay and all others become 0.
void clear_unkeyed_pixels(const Sprite& sprite) {
  const std::size_t size = sprite.pixels ? std::size_t{sprite.width} * sprite.height : 0;
  for (std::size_t i = 0; i < size; ++i) sprite.pixels[i] = sprite.pixels[i] == sprite.key ? sprite.key : 0;
}

// Cuts the stamp's shape out of the target by writing the target's key there. Column c of the
// target lies under column c + dx of the stamp: with stamp.origin_x 10, target.origin_x 4 and x =
// 0, dx is 6, and column 0 meets column 6. A dx of -3 begins at column 3. Without an overlap the
// loops don't run.
void stamp_sprite_mask(const Sprite& stamp, const Sprite& target, i32 x, i32 y) {
  const i32 dx = x + stamp.origin_x - target.origin_x, dy = y + stamp.origin_y - target.origin_y;
  const i32 left = std::max(0, -dx), right = std::min<i32>(target.width, stamp.width - dx);
  const i32 top = std::max(0, -dy), bottom = std::min<i32>(target.height, stamp.height - dy);
  for (i32 row = top; row < bottom; ++row) {
    const u8* s = stamp.pixels + static_cast<std::ptrdiff_t>(row + dy) * stamp.width + dx;
    u8* t = target.pixels + static_cast<std::ptrdiff_t>(row) * target.width;
    for (i32 column = left; column < right; ++column) t[column] = s[column] != stamp.key ? target.key : t[column];
  }
}

// Halves a picture: each pixel comes from a square of 2 by 2, first blended along both rows and
// then between them. A target 10 wide reads columns 0 to 19, so the source must be at least twice
// as wide and as high.
void blend_downsample_sprite(const DisplayContext* context, const Sprite& source, const Sprite& target) {
  if (!context || !context->alpha_table) return;
  const u8* alpha = context->alpha_table;
  const auto blend = [alpha](u8 a, u8 b) { return alpha[a * 256 + b]; };
  for (i32 y = 0; y < target.height; ++y) {
    const u8* upper = source.pixels + static_cast<std::ptrdiff_t>(2 * y) * source.width;
    const u8* lower = upper + source.width;
    u8* t = target.pixels + static_cast<std::ptrdiff_t>(y) * target.width;
    for (i32 x = 0; x < target.width; ++x)
      t[x] = blend(blend(upper[2 * x], upper[2 * x + 1]), blend(lower[2 * x], lower[2 * x + 1]));
  }
}

}  // namespace zq::present
