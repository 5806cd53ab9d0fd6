/*
 * Turns a button and a style into a GlyphSpec, measures it and paints it from simple shapes.
 * Measuring and painting share spec_width, so the room a layout reserves matches what is drawn.
 * draw_spec fits the glyph into its area and paints the face; draw_mark then puts the sign on the
 * round ones, while pills and trackpads have faces of their own. A chord is two glyphs with a plus
 * between them, laid out from the left.
 */
#include "app/controls/pad/pad-glyphs.h"

#include <algorithm>

namespace zq::app::pad_glyphs {
namespace {

using touch_paint::Area;
using touch_paint::Spot;
using ui::pad_controls::GlyphKind;

constexpr f32 plus_width = 0.72f;  // between the glyphs of a chord, in their heights

// A stroke is 9% of the height but at least 1: height 24 gives 2.16, height 10 gives 1 and not
// 0.9.
f32 stroke_for(f32 height) { return std::max(1.0f, 0.09f * height); }

// A pill widens with the bytes of its text: one letter keeps the least shape of 1.25, two give
// 0.55 + 0.84 = 1.39 heights. Other kinds are as wide as high, and a negative height gives 0.
f32 spec_width(const GlyphSpec& spec, f32 height) {
  const f32 shape =
      spec.kind == GlyphKind::pill ? std::max(1.25f, 0.55f + 0.42f * static_cast<f32>(spec.text.size())) : 1;
  return std::max(height, 0.0f) * shape;
}

// Places are from the glyph's middle, and like lengths in parts of its size.
struct Glyph : GlyphPaint {
  Spot centre;
  // Shapes scale with size, the shorter side, while strokes and letters scale with height.
  f32 size, height;

  f32 stroke() const { return stroke_for(height); }
  Spot at(f32 x, f32 y) const { return {centre.x + x * size, centre.y + y * size}; }
  Area box(f32 x, f32 y, f32 w, f32 h) const { return {at(x, y).x, at(x, y).y, w * size, h * size}; }
  Area square(f32 x, f32 y, f32 side) const { return box(x - side / 2, y - side / 2, side, side); }
  void line(Spot from, Spot to, f32 weight = 1) const {
    painter.stroke_line(at(from.x, from.y), at(to.x, to.y), stroke() * weight, ink);
  }
  void ring(f32 x, f32 radius, f32 weight = 1) const {
    painter.outline_circle(at(x, 0), radius * size, stroke() * weight, ink);
  }
  // Letters are at least 6 high, however small the glyph. Unlike the places, room is a finished
  // length and is not scaled by size.
  void letters(std::string_view text, f32 of_height, f32 room) const {
    paint_centred(painter, fonts, text, std::max(6, trunc_i32(std::round(of_height * height))), centre, room, ink);
  }
};

void draw_dpad(const Glyph& g, u8 lit) {
  constexpr f32 arm = 0.24f, reach = 0.3f, corner = arm / 4, half = arm / 2;
  // Clockwise from the top: up, right, down, left, which is the order lit counts in. Each arm runs
  // a corner's length into the middle square, so its rounded inner end lies inside that square.
  const Area arms[] = {g.box(-half, -reach - half, arm, reach + corner),
                       g.box(-corner, -half, reach + 0.75f * arm, arm), g.box(-half, -corner, arm, reach + 0.75f * arm),
                       g.box(-reach - half, -half, reach + corner, arm)};
  const touch_paint::Rgba dim = with_opacity(g.ink, 0.3f);
  for (const Area& area : arms) g.painter.fill_rounded_rect(area, corner * g.size, dim);
  g.painter.fill_rounded_rect(g.square(0, 0, arm), 0, dim);
  g.painter.fill_rounded_rect(arms[lit % 4], corner * g.size, g.ink);
}

void draw_trackpad(const Glyph& g, const GlyphSpec& spec) {
  constexpr f32 side = 0.88f;
  const f32 x = (spec.right ? 0.14f : -0.14f) * side;
  g.painter.fill_rounded_rect(g.square(0, 0, side), 0.24f * side * g.size, g.face);
  g.painter.fill_circle(g.at(x, 0), 0.1f * g.size, g.ink);
  if (spec.click) g.ring(x, 0.22f, 0.8f);
}

void draw_stick(const Glyph& g, const GlyphSpec& spec) {
  g.ring(0, 0.36f);
  if (spec.click) return g.ring(0, 0.2f, 0.8f);
  if (g.fonts) return g.letters(spec.right ? "R" : "L", 0.36f, g.size / 2);
  g.painter.fill_circle(g.centre, 0.08f * g.size, g.ink);
}

void draw_view(const Glyph& g) {
  const f32 radius = 0.4f * g.stroke(), width = 0.8f * g.stroke();
  g.painter.outline_rounded_rect(g.square(-0.08f, -0.08f, 0.3f), radius, width, g.ink);
  // The front square is filled with the face first, to hide the corner of the one behind it.
  g.painter.fill_rounded_rect(g.square(0.08f, 0.08f, 0.3f), radius, g.face);
  g.painter.outline_rounded_rect(g.square(0.08f, 0.08f, 0.3f), radius, width, g.ink);
}

// What stands on a round button.
void draw_mark(const Glyph& g, const GlyphSpec& spec) {
  constexpr f32 r = 0.22f;
  constexpr Spot top{0, -0.26f}, right{0.234f, 0.1612f}, left{-0.234f, 0.1612f};
  switch (spec.kind) {
    case GlyphKind::cross:
      g.line({-r, -r}, {r, r});
      return g.line({r, -r}, {-r, r});
    case GlyphKind::circle:
      return g.ring(0, 0.23f);
    case GlyphKind::square:
      return g.painter.outline_rounded_rect(g.square(0, 0, 0.42f), g.stroke() / 2, g.stroke(), g.ink);
    case GlyphKind::triangle:
      g.line(top, right);
      g.line(right, left);
      return g.line(left, top);
    case GlyphKind::dpad:
      return draw_dpad(g, spec.dpad_arm);
    case GlyphKind::stick:
      return draw_stick(g, spec);
    case GlyphKind::view:
      // For view and menu the text is not drawn: having any turns the sign into a minus or a plus.
      return spec.text.empty() ? draw_view(g) : g.line({-r, 0}, {r, 0});
    case GlyphKind::menu:
      if (spec.text.empty()) {
        for (const f32 y : {-0.16f, 0.0f, 0.16f}) g.line({-r, y}, {r, y}, 0.8f);
        return;
      }
      g.line({-r, 0}, {r, 0});
      return g.line({0, -r}, {0, r});
    default:
      return g.letters(spec.text, 0.62f, 0.8f * g.size);
  }
}

void draw_spec(const GlyphPaint& paint, const GlyphSpec& spec, const Area& area) {
  // Written as a negation so that a NaN size is turned away too.
  if (!(area.width > 0 && area.height > 0)) return;
  const f32 h = area.height, width = std::min(area.width, spec_width(spec, h)), size = std::min(h, width);
  // A dpad keeps to the top of an area narrower than it is high: in 12 by 20 its middle is 6 down,
  // where other glyphs have theirs at 10.
  const Spot centre{area.x + area.width / 2, area.y + (spec.kind == GlyphKind::dpad ? size : h) / 2};
  const Glyph glyph{paint, centre, size, h};
  if (spec.kind == GlyphKind::trackpad) return draw_trackpad(glyph, spec);
  if (spec.kind == GlyphKind::pill) {
    paint.painter.fill_rounded_rect({centre.x - width / 2, area.y, width, h}, h / 2, paint.face);
    return glyph.letters(spec.text, 0.52f, width - 0.4f * h);
  }
  paint.painter.fill_circle(centre, size / 2 - 0.5f, paint.face);
  draw_mark(glyph, spec);
}

}  // namespace

f32 glyph_width(PadButton button, GlyphStyle style, f32 height) {
  return button == PadButton::none ? 0 : spec_width(glyph_spec(button, style), height);
}

// Without a modifier the plus takes no room either. Two round glyphs at height 20 take 20 + 14.4 +
// 20 = 54.4.
f32 chord_width(const Chord& chord, GlyphStyle style, f32 height) {
  const f32 modifier = glyph_width(chord.modifier, style, height);
  return glyph_width(chord.button, style, height) + (modifier > 0 ? modifier + plus_width * height : 0);
}

void draw_glyph(const GlyphPaint& paint, PadButton button, GlyphStyle style, const Area& area) {
  if (button != PadButton::none) draw_spec(paint, glyph_spec(button, style), area);
}

// The width of the area is not looked at, so centring a chord takes chord_width beforehand.
void draw_chord(const GlyphPaint& paint, const Chord& chord, GlyphStyle style, const Area& area) {
  const f32 h = area.height;
  f32 x = area.x;
  if (const f32 width = glyph_width(chord.modifier, style, h); width > 0) {
    draw_glyph(paint, chord.modifier, style, {x, area.y, width, h});
    // The sign stands on what lies behind the glyphs, so it has the colour of their faces.
    const Glyph plus{{paint.painter, nullptr, paint.face, {}}, {x + width + plus_width * h / 2, area.y + h / 2}, h, h};
    plus.line({-0.168f, 0}, {0.168f, 0});
    plus.line({0, -0.168f}, {0, 0.168f});
    x += width + plus_width * h;
  }
  draw_glyph(paint, chord.button, style, {x, area.y, glyph_width(chord.button, style, h), h});
}

}  // namespace zq::app::pad_glyphs
