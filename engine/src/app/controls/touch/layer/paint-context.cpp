/*
 * Turns canvas places and sizes in points into pixels of the layer, and paints texts, icons,
 * stacks, panels and pad hints with them. English text is translated first, then measured at a
 * whole pixel size, cut to its room and drawn around a centre. Measuring and painting take their
 * sizes from the same helpers, and a pad hint is walked by one routine for both, so a measured
 * width matches what is painted. The context holds no picture of its own: its methods are const
 * and draw through the painter it refers to.
 */
#include "app/controls/touch/layer/paint-context.h"

#include <algorithm>

#include "app/controls/pad/pad-glyphs.h"
#include "present/text/game-text.h"

namespace zq::app::touch_paint {
namespace {

// Without glyphs the buttons are named.
std::string piece_words(const PaintContext& c, const HintPart& part) {
  const std::string words = c.words(part.words);
  // With badges the chord is drawn by run_hint, so only the words come back here. Without them
  // chord and words become one text.
  return part.chord && !c.hud.pad.badges ? hint_words({{part.chord, words}}, c.hud.pad.glyphs) : words;
}

// Answers where it ends.
f32 run_hint(const PaintContext& c, const PadHint& hint, f32 points, f32 glyph_height, Spot pen, bool paints) {
  // The pen moves by the same steps whether or not anything is painted. A change to a gap here
  // therefore changes measuring and painting together.
  for (const HintPart& part : hint) {
    // Compares addresses, so the part must stay a reference: a copy would give the first part a
    // gap too.
    if (&part != &hint.front()) pen.x += c.pt(6);
    const std::string words = piece_words(c, part);
    if (part.chord && c.hud.pad.badges) {
      if (paints) c.chord(*part.chord, pen, glyph_height);
      // The gap of 4 points parts a badge from its words and falls away when the badge stands
      // alone.
      pen.x += c.chord_width(*part.chord, glyph_height) + (words.empty() ? 0 : c.pt(4));
    }
    const f32 width = c.text_width(words, points);
    if (paints) c.text_from(words, points, pen, width, label_colour);
    pen.x += width;
  }
  return pen.x;
}

}  // namespace

Rgba face_colour(bool lit, bool pressed) {
  // Lit faces are opaque. Unlit ones let some of the match through, less so while pressed (alpha
  // 240 against 217).
  if (lit) return pressed ? Rgba{184, 222, 102, 255} : lit_colour;
  return pressed ? Rgba{59, 66, 53, 240} : Rgba{27, 30, 25, 217};
}

Icon order_icon(Order order) {
  switch (order) {
    case Order::move:
      return Icon::arrow;
    case Order::attack:
      return Icon::crosshair;
    case Order::patrol:
      return Icon::two_arrows;
    case Order::defend:
      return Icon::shield;
    case Order::stop:
      return Icon::square;
    case Order::reclaim:
    case Order::unload:
      return Icon::tray_in;
    case Order::repair:
      return Icon::wrench;
    case Order::capture:
      return Icon::flag;
    case Order::load:
      return Icon::tray_out;
    // Orders without a case of their own end here, so a newly added order shows a star until it
    // gets one.
    default:
      return Icon::star;
  }
}

Spot PaintContext::spot(Point point) const {
  return {static_cast<f32>(point.x) * scale.x, static_cast<f32>(point.y) * scale.y};
}

Area PaintContext::area(const Rect& rect) const {
  // A size can go through spot() like a place because the conversion only multiplies and adds no
  // offset.
  const Spot corner = spot({rect.x, rect.y}), size = spot({rect.width, rect.height});
  return {corner.x, corner.y, size.x, size.y};
}

bool PaintContext::pressed(Control control, u8 item) const {
  return std::ranges::any_of(hud.pressed_looks, [&](const ControlRect& look) { return look.same_as({control, item}); });
}

// The program's own texts are UTF-8. Names and translations of the game may be in its code page; the fonts want UTF-8.
std::string PaintContext::words(std::string_view english) const {
  return english.empty() ? "" : present::decode_game_text(translate(std::string{english}), true);
}

std::string PaintContext::caption_words(std::string_view english) const {
  const std::string own = words(english);
  return present::game_text_settings().modern_interface ? present::sentence_case_caption(own) : own;
}

i32 PaintContext::pixel_size(f32 points) const { return std::max(6, trunc_i32(std::round(pt(points)))); }

f32 PaintContext::text_width(std::string_view text, f32 points) const {
  return fonts ? static_cast<f32>(touch_paint::text_width(*fonts, text, pixel_size(points), true)) : 0;
}

f32 PaintContext::text_from(std::string_view text, f32 points, Spot left, f32 room, Rgba colour) const {
  // Written as a negation so that a room that is not a number is turned away as well.
  if (!fonts || !(room > 0)) return 0;
  const std::string cut = fit_text(*fonts, text, pixel_size(points), true, trunc_i32(room));
  const f32 width = text_width(cut, points);
  // Half the width of the cut text is added, not of the whole one, or a shortened text would start
  // too far right. A cut text 40 wide with its left at 10 is centred at 30.
  text_centred(cut, points, {left.x + width / 2, left.y}, room, colour);
  return width;
}

void PaintContext::text_centred(std::string_view text, f32 points, Spot centre, f32 room, Rgba colour) const {
  paint_centred(painter, fonts, text, pixel_size(points), centre, room, colour);
}

void PaintContext::icon(Icon which, Spot centre, f32 side, Rgba colour) const {
  draw_icon(painter, which, {centre.x - side / 2, centre.y - side / 2, side, side}, colour);
}

void PaintContext::stack(std::initializer_list<Stacked> parts, f32 gap_points, Spot centre, f32 room,
                         Rgba colour) const {
  const auto height_of = [this](const Stacked& part) {
    // An icon counts with its full side, a text only with the height of its capitals. An empty
    // part has no height and so takes no gap either.
    if (part.icon != Icon::none) return pt(part.points);
    return part.text.empty() ? 0 : capital_height * static_cast<f32>(pixel_size(part.points));
  };
  // Starts one gap short because each part adds a gap after itself. Heights of 16 and 6 pixels
  // with a gap of 3 give -3 + 19 + 9 = 25, which is 16 + 3 + 6.
  f32 whole = -pt(gap_points);
  for (const Stacked& part : parts) whole += height_of(part) > 0 ? height_of(part) + pt(gap_points) : 0;
  f32 y = centre.y - whole / 2;
  for (const Stacked& part : parts) {
    const f32 height = height_of(part);
    if (height <= 0) continue;
    icon(part.icon, {centre.x, y + height / 2}, height, colour);
    text_centred(part.text, part.points, {centre.x, y + height / 2}, room, colour);
    y += height + pt(gap_points);
  }
}

f32 PaintContext::chord_width(const Chord& buttons, f32 height) const {
  return pad_glyphs::chord_width(buttons, hud.pad.glyphs, height);
}

void PaintContext::chord(const Chord& buttons, Spot left, f32 height) const {
  // The spot given is the middle of the left edge, so the box starts half a height above it.
  pad_glyphs::draw_chord({painter, fonts, ink_colour, label_colour}, buttons, hud.pad.glyphs,
                         {left.x, left.y - height / 2, chord_width(buttons, height), height});
}

void PaintContext::panel(const Area& place, f32 radius, Rgba fill, Rgba edge, f32 edge_points) const {
  painter.fill_rounded_rect(place, radius, fill);
  // An edge colour with alpha 0 leaves the outline out.
  if (edge.a) painter.outline_rounded_rect(place, radius, pt(edge_points), edge);
}

f32 PaintContext::hint_width(const PadHint& hint, f32 points, f32 glyph_height) const {
  // Starting at x = 0 makes the end of the run its width.
  return run_hint(*this, hint, points, glyph_height, {}, false);
}

void PaintContext::paint_hint_in(const PadHint& hint, const Area& box) const {
  f32 points = 9.5f;
  // Reads the current points at each call, so badges shrink along with the text: 16 points high at
  // 9.5, about 11.8 at 7, and at most 0.8 of the box. The loop below goes down by half points
  // until the hint fits between margins of 14 points, and stops at 7 in any case.
  const auto glyph_height = [&] { return std::min(0.8f * box.height, pt(points * 16 / 9.5f)); };
  while (points > 7 && hint_width(hint, points, glyph_height()) > box.width - pt(28)) points -= 0.5f;
  // Centres the hint but keeps at least 14 points on the left. A hint 200 wide in a box of 300
  // starts 50 in.
  const f32 margin = std::max(pt(14), (box.width - hint_width(hint, points, glyph_height())) / 2);
  run_hint(*this, hint, points, glyph_height(), {box.x + margin, centre_of(box).y}, true);
}

}  // namespace zq::app::touch_paint
