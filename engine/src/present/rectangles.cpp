/*
 * Paints, outlines and recolours rectangles whose right and bottom edges are included, hence the +
 * 1 in widths and heights. Functions that take a surface pointer fall back to the thread's
 * display, and the clipped fills work on what clip_rect leaves. Shading and greying share one
 * path: a map of 256 colours is built, shown to the text hooks and then applied to the pixels, so
 * that remembered text and picture change alike.
 */
#include "present/rectangles.h"

#include <algorithm>
#include <cstring>

#include "present/band-refusal.h"
#include "present/display-context.h"
#include "present/text/game-text.h"
#include "present/text/modern-text.h"

namespace zq::present {
namespace {

using ColourMap = std::array<u8, 256>;

u8* row_of(const Surface& surface, i32 y) { return surface.pixels + static_cast<std::ptrdiff_t>(y) * surface.pitch; }

// Shows the text hooks what happens to the colours, so that they treat the text they remember alike.
void transform_text(const Surface& surface, Rect32& rect, const ColourMap& map) {
  const GameTextHooks& hooks = game_text_hooks();
  if (!hooks.palette || !hooks.transform_text) return;
  // The callback captures nothing and gets palette and map through `user`. They live in this stack
  // frame, so they hold only while transform_text runs.
  struct Recolour {
    std::span<const u8> palette;
    const ColourMap& map;
  } recolour{hooks.palette(hooks.context), map};
  // That is 256 entries of 4 bytes; with fewer, an index could reach past the end.
  if (recolour.palette.size() < 1024) return;
  hooks.transform_text(hooks.context, indexed_canvas(surface, recolour.palette), rect, &recolour,
                       [](void* user, Rgb colour) {
                         const auto& [palette, colours] = *static_cast<const Recolour*>(user);
                         // Text colours go the same way as pixels: one nearest to index 200, which
                         // the map turns into 90, comes back as the bytes at 360 to 362.
                         const u8* entry = palette.data() + 4 * colours[nearest_palette_index(palette, 4, colour)];
                         return Rgb{entry[0], entry[1], entry[2]};
                       });
}

void recolour(const Surface& surface, const Rect32& rect, const ColourMap& map) {
  if (!surface.pixels || empty(rect)) return;
  remap_rows(row_of(surface, rect.top) + rect.left, static_cast<std::size_t>(surface.pitch), rect.right - rect.left + 1,
             rect.bottom - rect.top + 1, map.data());
}

}  // namespace

void fill_rect(const Surface& surface, const Rect32& rect, u8 colour) {
  require_no_band(surface, "fill_rect does");
  if (empty(rect) || !surface.pixels) return;
  for (i32 y = rect.top; y <= rect.bottom; ++y)
    std::memset(row_of(surface, y) + rect.left, colour, static_cast<std::size_t>(rect.right - rect.left + 1));
}

// Cuts the caller's rectangle in place, so callers that must keep theirs pass a copy. Columns 5 to
// 20 against a clip of 0 to 15 become 5 to 15.
bool clip_rect(const Surface& surface, Rect32& rect) {
  const Rect32& clip = surface.clip;
  if (!base::geometry::rects_overlap(&rect, &clip)) return false;
  rect = {std::max(rect.left, clip.left), std::max(rect.top, clip.top), std::min(rect.right, clip.right),
          std::min(rect.bottom, clip.bottom)};
  return !empty(rect);
}

bool fill_clipped_rect(const Surface* surface, const Rect32& rect, u8 colour) {
  Surface display;
  if (!surface) {
    if (!lock_display_surface(display)) return false;
    surface = &display;
  }
  Rect32 part = rect;
  if (!clip_rect(*surface, part)) return false;
  fill_rect(*surface, part, colour);
  return true;
}

void outline_rect(const Surface& surface, const Rect32& rect, u8 colour) {
  fill_line(surface, rect.left, rect.top, rect.right, rect.top, colour);
  fill_line(surface, rect.left, rect.bottom, rect.right, rect.bottom, colour);
  fill_line(surface, rect.left, rect.top, rect.left, rect.bottom, colour);
  fill_line(surface, rect.right, rect.top, rect.right, rect.bottom, colour);
}

// Each edge goes to the line clipper by itself. Clipping the rectangle first would move hidden
// edges onto the clip's border and show them there.
void draw_rect_outline(const Surface* surface, const Rect32& rect, u8 colour) {
  draw_clipped_line(surface, rect.left, rect.top, rect.right, rect.top, colour);
  draw_clipped_line(surface, rect.right, rect.top, rect.right, rect.bottom, colour);
  draw_clipped_line(surface, rect.right, rect.bottom, rect.left, rect.bottom, colour);
  draw_clipped_line(surface, rect.left, rect.bottom, rect.left, rect.top, colour);
}

void light_rect_edges(const Surface* surface, const Rect32& rect, i32 level) {
  light_clipped_line(surface, rect.left, rect.top, rect.right, rect.top, level);
  light_clipped_line(surface, rect.right, rect.top, rect.right, rect.bottom, level);
  light_clipped_line(surface, rect.left, rect.bottom, rect.right, rect.bottom, level);
  light_clipped_line(surface, rect.left, rect.top, rect.left, rect.bottom, level);
}

// Not called by the engine.
void xor_rect(const PitchedBitmap& bitmap, const Rect32& rect, u8 value) {
  // A second call with the same arguments restores the pixels.
  for (i32 y = rect.top; y <= rect.bottom; ++y) {
    u8* row = bitmap.pixels + static_cast<std::ptrdiff_t>(y) * bitmap.pitch;
    for (i32 x = rect.left; x <= rect.right; ++x) row[x] ^= value;
  }
}

// Not called by the engine.
void xor_rect_outline(const PitchedBitmap& bitmap, i32 width, i32 height, const Rect32& rect, u8 value) {
  xor_line(bitmap, width, height, rect.left, rect.top, rect.right, rect.top, value);
  xor_line(bitmap, width, height, rect.left, rect.bottom, rect.right, rect.bottom, value);
  // The upright sides leave out the corner rows, as a pixel XORed twice gets its old value back:
  // for rows 5 to 9 they run from 6 to 8.
  xor_line(bitmap, width, height, rect.left, rect.top + 1, rect.left, rect.bottom - 1, value);
  xor_line(bitmap, width, height, rect.right, rect.top + 1, rect.right, rect.bottom - 1, value);
}

void remap_rows(u8* pixels, std::size_t pitch, i32 width, i32 height, const u8* table) {
  for (i32 y = 0; y < height; ++y, pixels += pitch)
    for (i32 x = 0; x < width; ++x) pixels[x] = table[pixels[x]];
}

bool shade_rect_level(const Surface* surface, Rect32* rect, i32 level) {
  const DisplayContext* context = display_context();
  Surface display;
  if (!context || (!surface && !lock_display_surface(display))) return false;
  const Surface& target = surface ? *surface : display;
  require_no_band(target, "shade_rect_level does");
  // One column and one row larger than the display, since edges are included; clip_rect cuts it
  // back.
  Rect32 whole{0, 0, context->width, context->height};
  if (!rect) rect = &whole;
  if (!clip_rect(target, *rect)) return true;

  const u8* table = level < 0 ? context->shade_table : context->light_table;
  if (!table) return false;
  // Darker levels count up from the darkest: -32 and below give row 0, -1 gives row 31. A lighter
  // level is the row itself, at most 31.
  const i32 row = level < 0 ? std::max(level + 32, 0) : std::min(level, 31);
  ColourMap map;
  // Row 0 of either table leaves the upper half of the colours alone, so both level -32 and level
  // 0 keep 128 to 255.
  for (std::size_t i = 0; i < 256; ++i)
    map[i] = row == 0 && i >= 128 ? static_cast<u8>(i) : table[static_cast<std::size_t>(row) * 256 + i];
  // Comes before recolour, so that the hooks are handed a surface that still has its old pixels.
  transform_text(target, *rect, map);
  recolour(target, *rect, map);
  return true;
}

bool gray_rect(const Surface* surface, const Rect32& rect) {
  const DisplayContext* context = display_context();
  Surface display;
  if (!context || !(context->flags & gray_table_present) || (!surface && !lock_display_surface(display))) return false;
  const Surface& target = surface ? *surface : display;
  require_no_band(target, "gray_rect does");
  Rect32 part = rect;
  if (!context->gray_table || !clip_rect(target, part)) return true;
  ColourMap map;
  std::copy_n(context->gray_table, 256, map.begin());
  transform_text(target, part, map);
  recolour(target, part, map);
  return true;
}

// Not called by the engine.
void clear_dithered_rect(const Surface* surface, const Rect32& rect, i32 phase) {
  Surface display;
  if (!surface && !lock_display_surface(display)) return;
  const Surface& target = surface ? *surface : display;
  require_no_band(target, "clear_dithered_rect does");
  Rect32 part = rect;
  if (!target.pixels || !clip_rect(target, part)) return;
  // The start moves by one where the sum is odd: from column 3 with phase 0 it's 4 in row 4 and 3
  // in row 5. Counting in surface coordinates keeps the pattern in place however the clip cuts it.
  for (i32 y = part.top; y <= part.bottom; ++y)
    for (i32 x = part.left + ((part.left + y + phase) & 1); x <= part.right; x += 2) row_of(target, y)[x] = 0;
}

}  // namespace zq::present
