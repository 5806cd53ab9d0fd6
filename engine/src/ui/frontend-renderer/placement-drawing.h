// Placement drawing: boxes, pictures, marks and texts that are designed in the menus' own pixels and drawn at any
// whole-number scale.
#pragma once

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "formats/fnt.h"
#include "present/world/viewport.h"

namespace zq::ui::frontend_renderer {

using present::world_renderer::Surface;

// In source pixels, of which a menu has 640 x 480.
struct SourceRect {
  i32 x = 0, y = 0, width = 0, height = 0;

  bool operator==(const SourceRect&) const = default;
  bool empty() const { return width <= 0 || height <= 0; }
  bool contains(i32 px, i32 py) const { return px >= x && py >= y && px - x < width && py - y < height; }
};
SourceRect intersection(const SourceRect& a, const SourceRect& b);  // of no size when they don't meet

// A `Rect32` contains its last column and row.
inline SourceRect source_rect(const Rect32& rect) {
  return {rect.left, rect.top, rect.right - rect.left + 1, rect.bottom - rect.top + 1};
}

// Where source pixels land on a picture.
struct Placement {
  i32 x = 0, y = 0;  // of source pixel (0, 0)
  i32 scale = 1;
  SourceRect clip;  // an empty one clips nothing
};
inline constexpr Placement as_it_is;

using Colour = std::array<u8, 3>;  // red, green, blue

// Rows from the top, red, green, blue and how opaque. The bytes belong to somebody else.
struct RgbaPicture {
  u32 width = 0, height = 0;
  std::span<const u8> pixels;
};

// A font of the game, whose dark edges are let through so that the letters take one colour.
struct TextFont {
  formats::fnt::Font font;
  std::array<u16, 256> coverage{};  // by colour index, up to 256
};

// One byte to the pixel, row by row; those that aren't 0 are drawn.
struct Mark {
  i32 width = 0, height = 0;
  std::span<const u8> pixels;
};

// `alpha` goes up to 256.
void blend_source_rect(Surface& surface, const Placement& placement, const SourceRect& rect, const Colour& colour,
                       u32 alpha);
void fill_source_rect(Surface& surface, const Placement& placement, const SourceRect& rect, const Colour& colour);
// One pixel wide: light above and on the left, dark below and on the right.
void draw_bevel(Surface& surface, const Placement& placement, const SourceRect& rect, const Colour& light,
                const Colour& dark);
void draw_outline(Surface& surface, const Placement& placement, const SourceRect& rect, const Colour& colour);

// Both answer where the pen stands after the text.
i32 draw_text(Surface& surface, const Placement& placement, const formats::fnt::Font& font, std::string_view text,
              i32 x, i32 y, const Colour& colour);
i32 draw_text(Surface& surface, const Placement& placement, const TextFont& font, std::string_view text, i32 x, i32 y,
              const Colour& colour);
TextFont text_font(formats::fnt::Font font, std::span<const u8, 1024> palette);
i32 text_width(const formats::fnt::Font& font, std::string_view text);
i32 text_width(const TextFont& font, std::string_view text);

bool picture_drawable(const RgbaPicture& picture);
// Red in the lowest byte. Empty for what can't be drawn and for sides beyond 4096.
std::vector<u32> resample_picture(const RgbaPicture& picture, u32 width, u32 height);
void draw_picture(Surface& surface, const Placement& placement, const SourceRect& rect, const RgbaPicture& picture);
void draw_mark(Surface& surface, const Placement& placement, const Mark& mark, i32 x, i32 y, const Colour& colour);

}  // namespace zq::ui::frontend_renderer
