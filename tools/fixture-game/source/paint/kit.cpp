#include "paint/kit.h"

#include "paint/noise.h"

namespace fixture {
namespace {

constexpr int grain_side = 16;

void edge(Canvas& c, int inset, Colour upper, Colour lower, float alpha = 1) {
  const int right = c.width - 1 - inset, bottom = c.height - 1 - inset;
  for (int x = inset; x <= right; ++x) c.lay(x, inset, upper, alpha), c.lay(x, bottom, lower, alpha);
  for (int y = inset + 1; y < bottom; ++y) c.lay(inset, y, upper, alpha), c.lay(right, y, lower, alpha);
}

}  // namespace

const Theme& theme_of(bool core) {
  static const Theme steel_blue;
  static const Theme bronze = {rgb(0xC4A88C), rgb(0x66534A), rgb(0x3C302C), rgb(0x1A1513), rgb(0xFFB347)};
  return core ? bronze : steel_blue;
}

Canvas steel(int width, int height, const Theme& theme) {
  Canvas out(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      // Brushed along the rows.
      const float brush = hash(x % grain_side / 4, y % grain_side, 5) - 0.5f,
                  speck = hash(x % grain_side, y % grain_side, 6) - 0.5f;
      out.at(x, y) = scaled(mix(theme.deep, theme.face, 0.55f), 1 + 0.035f * brush + 0.05f * speck);
    }
  return out;
}

Canvas panel(int width, int height, const Theme& theme) {
  Canvas out = steel(width, height, theme);
  edge(out, 0, theme.dark, theme.dark);
  edge(out, 1, theme.light, mix(theme.deep, theme.dark, 0.4f));
  edge(out, 2, mix(theme.light, theme.face, 0.6f), theme.deep);
  edge(out, 4, theme.dark, mix(theme.light, theme.face, 0.7f), 0.55f);
  return out;
}

Canvas trough(int width, int height, const Theme& theme) {
  Canvas out(width, height, mix(theme.dark, rgb(0x0A0D11), 0.4f));
  for (int y = 0; y < height; y += 2)
    for (int x = 0; x < width; ++x) out.lay(x, y, theme.deep, 0.14f);
  edge(out, 0, rgb(0x08090C), mix(theme.light, theme.face, 0.5f));
  edge(out, 1, rgb(0x08090C), theme.deep, 0.8f);
  return out;
}

Canvas button(int width, int height, Face face, const Theme& theme) {
  Canvas out(width, height);
  const auto w = static_cast<float>(width), h = static_cast<float>(height);
  const float round = std::min(3.0f, h / 4);
  const bool pressed = face == Face::pressed, greyed = face == Face::greyed;
  const Colour upper = pressed  ? mix(theme.deep, theme.dark, 0.45f)
                       : greyed ? mix(theme.face, theme.deep, 0.75f)
                                : mix(theme.face, theme.light, 0.16f);
  const Colour lower = pressed  ? mix(theme.deep, theme.face, 0.5f)
                       : greyed ? theme.deep
                                : mix(theme.deep, theme.face, 0.35f);
  paint(out, Box{0, 0, w, h}, theme.dark);
  paint(out, Box{1, 1, w - 1, h - 1, round},
        pressed  ? theme.dark
        : greyed ? mix(theme.face, theme.deep, 0.5f)
                 : mix(theme.light, theme.face, 0.15f));
  paint(out, Box{pressed ? 2.0f : 1.0f, 2, w - 1, h - 1, round}, mix(theme.dark, theme.deep, pressed ? 0.8f : 0.35f));
  paint(out, Box{2, 2, w - 2, h - 2, std::max(0.0f, round - 1)}, [&](float, float y) {
    const float t = (y - 2) / std::max(1.0f, h - 4);
    Colour c = mix(upper, lower, t);
    if (!pressed && !greyed && t < 0.45f) c = mix(c, theme.light, 0.1f);  // the sky in the polish
    return c;
  });
  if (pressed) paint(out, Box{w * 0.2f, h - 4, w * 0.8f, h - 3}, faded(theme.glow, 0.9f));
  return out;
}

GafSequence pictures(const std::string& name, const std::vector<Canvas>& canvases) {
  std::vector<Sprite> sprites;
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

std::vector<Canvas> nine(const Canvas& picture) {
  const int side = picture.width / 3;
  std::vector<Canvas> out;
  for (int y = 0; y < 3; ++y)
    for (int x = 0; x < 3; ++x) out.push_back(picture.cut(x * side, y * side, side, side));
  return out;
}

}  // namespace fixture
