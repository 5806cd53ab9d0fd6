/*
 * Paints the flat parts of the interface and turns finished canvases into sprite sequences.
 * Panels, troughs and buttons differ only in the fill and line colours they hand to framed, which
 * brings both to palette entries before it paints. Those colours then pass through to_palette
 * unchanged when pictures converts the canvases.
 */
#include "paint/kit.h"

#include "paint/palette.h"

namespace fixture {
namespace {

// to_palette takes a colour that equals an entry as it is, and shifts others by a grain that
// depends on the pixel's place.
Colour in_palette(Colour colour) { return palette_colour(nearest_index(colour)); }  // all others would be dotted

// What lies on a screen is told by a thin line around it, as on the screens of high resolution.
Canvas framed(int width, int height, Colour fill, Colour line) {
  Canvas out(width, height, in_palette(fill));
  line = in_palette(line);
  for (int x = 0; x < width; ++x) out.at(x, 0) = out.at(x, height - 1) = line;
  for (int y = 0; y < height; ++y) out.at(0, y) = out.at(width - 1, y) = line;
  return out;
}

Colour line_of(const Theme& theme) { return mix(theme.face, theme.light, 0.1f); }
Colour quiet_line_of(const Theme& theme) { return mix(theme.deep, theme.face, 0.3f); }

}  // namespace

const Theme& theme_of(bool core) {
  static const Theme steel_blue;
  // The values follow the order of the fields in Theme: light, face, deep, dark, glow, well,
  // ground, raised. A field put in between would shift the colours after it.
  static const Theme bronze = {rgb(0xC4A88C), rgb(0x66534A), rgb(0x3C302C), rgb(0x1A1513),
                               rgb(0xFFB347), rgb(0x120F0E), rgb(0x1D1918), rgb(0x292421)};
  return core ? bronze : steel_blue;
}

Canvas plain(int width, int height, const Theme& theme) { return Canvas(width, height, in_palette(theme.ground)); }

Canvas panel(int width, int height, const Theme& theme) { return framed(width, height, theme.ground, line_of(theme)); }

Canvas trough(int width, int height, const Theme& theme) {
  return framed(width, height, theme.well, quiet_line_of(theme));
}

Canvas button(int width, int height, ButtonFace face, const Theme& theme) {
  switch (face) {
    case ButtonFace::pressed:
      return framed(width, height, mix(theme.ground, theme.glow, 0.14f), mix(theme.glow, theme.light, 0.35f));
    case ButtonFace::greyed:
      return framed(width, height, theme.ground, quiet_line_of(theme));
    default:
      return framed(width, height, theme.raised, line_of(theme));
  }
}

GafSequence pictures(const std::string& name, const std::vector<Canvas>& canvases) {
  std::vector<Sprite> sprites;
  // The grain moves a channel by at most 0.012, about 3 steps of 255.
  for (const Canvas& canvas : canvases) sprites.push_back(to_palette(canvas, 0.012f));
  return sequence(name, std::move(sprites), 1);
}

void draw_emblem(Canvas& canvas, bool core, float x, float y, float size, Colour colour) {
  if (core) {
    paint(canvas, Ring{x, y, size * 0.72f, size * 0.2f}, colour);
    paint(canvas, Disc{x, y, size * 0.28f}, colour);
  } else {
    paint(canvas,
          Polygon{{{x, y - size},
                   {x + size, y + size * 0.6f},
                   {x + size * 0.35f, y + size * 0.3f},
                   {x, y + size * 0.9f},
                   {x - size * 0.35f, y + size * 0.3f},
                   {x - size, y + size * 0.6f}}},
          colour);
  }
}

// The side comes from the width alone, so the picture must be square. A width of 48 gives squares
// of 16, with the corners at 0, 2, 6 and 8 and the middle at 4; pixels left over by the division
// are dropped.
std::vector<Canvas> nine(const Canvas& picture) {
  const int side = picture.width / 3;
  std::vector<Canvas> out;
  for (int y = 0; y < 3; ++y)
    for (int x = 0; x < 3; ++x) out.push_back(picture.cut(x * side, y * side, side, side));
  return out;
}

}  // namespace fixture
