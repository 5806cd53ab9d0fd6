// What the touch controls are painted with: their colours, and texts and shapes whose sizes are given in points.
#pragma once

#include <functional>

#include "app/controls/touch/painter-icons.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/painting/painter-text.h"
#include "ui/touch/hud-layout.h"
#include "ui/touch/hud-texts.h"

namespace zq::app::touch_paint {

using namespace ui::touch_hud;

inline constexpr Rgba label_colour{242, 244, 238, 255}, ink_colour{27, 30, 25, 255}, muted_colour{180, 185, 174, 255};
inline constexpr Rgba lit_colour{156, 204, 60, 255}, danger_colour{192, 57, 43, 255};
inline constexpr Rgba panel_colour{20, 22, 18, 248}, hairline_colour{255, 255, 255, 34};
inline Rgba dimmed(Rgba colour, bool dim = true) { return dim ? with_opacity(colour, 0.4f) : colour; }
Rgba face_colour(bool lit, bool pressed);
Icon order_icon(Order order);

inline Spot centre_of(const Area& area) { return {area.x + area.width / 2, area.y + area.height / 2}; }

// An icon or a line of text, as one of several that stand below each other.
struct Stacked {
  f32 points = 0;
  std::string text = {};
  Icon icon = Icon::none;
};

// Spots, areas and widths are in pixels of the layer, which may be finer than the canvas.
struct PaintContext {
  Painter& painter;
  FontStack* fonts;  // without them no text shows
  Spot scale;        // pixels of the layer to one of the canvas
  f32 unit;          // to a point
  std::function<std::string(const std::string&)> translate;
  const HudState& hud;
  const Frame& frame;
  const present::world_renderer::Surface* interface = nullptr;  // where the build ring's pictures are
  BuildRingPictures pictures = {};

  f32 pt(f32 points) const { return points * unit; }
  Spot spot(Point point) const;
  Area area(const Rect& rect) const;
  bool pressed(Control control, u8 item) const;

  std::string words(std::string_view english) const;  // in the player's language
  std::string caption_words(std::string_view english) const;
  i32 pixel_size(f32 points) const;
  f32 text_width(std::string_view text, f32 points) const;
  // Both cut the text to `room`. The first answers how wide it is.
  f32 text_from(std::string_view text, f32 points, Spot left, f32 room, Rgba colour) const;
  void text_centred(std::string_view text, f32 points, Spot centre, f32 room, Rgba colour) const;
  void icon(Icon which, Spot centre, f32 side, Rgba colour) const;
  void stack(std::initializer_list<Stacked> parts, f32 gap_points, Spot centre, f32 room, Rgba colour) const;
  void chord(const Chord& buttons, Spot left, f32 height) const;
  f32 chord_width(const Chord& buttons, f32 height) const;

  void panel(const Area& place, f32 radius, Rgba fill, Rgba edge = hairline_colour, f32 edge_points = 1) const;
  f32 hint_width(const PadHint& hint, f32 points, f32 glyph_height) const;
  void paint_hint_in(const PadHint& hint, const Area& box) const;
};

}  // namespace zq::app::touch_paint
