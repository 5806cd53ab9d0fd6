/*
 * Turns a laid-out sheet into pixels on a processor canvas. paint_game_files fills the canvas with
 * the background, then paints the layout's items in their order, so a later item covers an earlier
 * one. An item's role picks its drawing, and the helpers for text, buttons, toggles and icons
 * share one painter, one scale and one font stack. Boxes and text sizes are used as pixels as they
 * stand, while line widths, corners and outlines are in points and multiplied by the scale.
 * game_files_measure hands the layout the same text widths and line heights that the painting
 * uses, so that the two agree.
 */
#include "app/files/game-files/sheet-painter.h"

#include <algorithm>
#include <cmath>

#include "app/core/window/window-icon.h"
#include "app/files/game-files/glyphs.h"
#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::app {
namespace {

using touch_paint::Area;
using touch_paint::Box;
using touch_paint::Canvas;
using touch_paint::FontStack;
using touch_paint::Painter;
using touch_paint::Rgba;
using touch_paint::with_opacity;
using ui::game_files::Glyph;
using ui::game_files::Item;
using ui::game_files::ItemRole;
using ui::game_files::Layout;

constexpr Rgba background = sheet_background, header_face{20, 22, 18, 255}, rule{58, 64, 55, 255},
               card_face{35, 39, 33, 255}, banner_face{33, 31, 22, 255}, banner_edge{90, 74, 38, 255},
               accent{156, 204, 60, 255}, light{232, 234, 228, 255}, danger{224, 108, 92, 255},
               quiet{154, 160, 148, 255}, trough{11, 12, 9, 255}, pressed_face{255, 255, 255, 31}, scrim{0, 0, 0, 148},
               shadow{0, 0, 0, 22};

// Corners are in points: at scale 1.5 the radius is 3 pixels. A smaller layout scale is raised to
// least_scale, so strokes and stripe spacing never shrink to nothing.
constexpr f32 least_scale = 0.25f, corner = 2, disabled_opacity = 0.4f;

// Decoded at the first call and kept for the program's life. A failed decode leaves an empty icon,
// which is kept as well, so there is no second try.
const WindowIcon& program_mark() {
  static const WindowIcon mark = [] {
    WindowIcon icon;
    std::string error;
    return decode_window_icon(window_icon_png(), icon, error) ? visible_part(icon) : WindowIcon{};
  }();
  return mark;
}

Box box_of(const ui::game_files::Rect& rect) { return {rect.x, rect.y, rect.width, rect.height}; }
Area area_of(const Box& box) {
  return {static_cast<f32>(box.x), static_cast<f32>(box.y), static_cast<f32>(box.width), static_cast<f32>(box.height)};
}
// Grows on all four sides: 10 wide at x 4, grown by 3, becomes 16 wide at x 1.
Area grown(const Area& area, f32 by) { return {area.x - by, area.y - by, area.width + 2 * by, area.height + 2 * by}; }
// Whole-pixel halves: a side of 10 in a width of 25 leaves 7 pixels before it and 8 after.
Box middle_square(const Box& box, i32 side) {
  return {box.x + (box.width - side) / 2, box.y + (box.height - side) / 2, side, side};
}

// Borrows the painter and the fonts for one painting. The fonts may be null, and then shapes and
// icons are still drawn.
struct SheetPainter {
  Painter& painter;
  FontStack* fonts;
  f32 scale;

  // Whole pixels and at least one, or thin lines would vanish on small scales: 1 point at 0.25
  // rounds to 0 and becomes 1, 3 points at 1.5 become 5.
  i32 line_width(f32 points) const { return std::max(static_cast<i32>(std::lround(points * scale)), 1); }

  void paint(const Item& item) {
    const Box box = box_of(item.rect);
    // The clip of the item before must go first; an empty clip on this one means that it is not
    // clipped at all.
    painter.reset_clip();
    if (!box_of(item.clip).empty()) painter.set_clip(box_of(item.clip));
    paint_role(item, box);
    if (!item.focused) return;
    // The focus ring lies 5 points outside the box, so the item's own clip could cut it off.
    painter.reset_clip();
    painter.outline_rounded_rect(grown(area_of(box), 5 * scale), 4 * scale, 2 * scale, accent);
  }

  void paint_role(const Item& item, const Box& box) {
    const Area area = area_of(box);
    const Rgba colour{item.colour.red, item.colour.green, item.colour.blue, 255};
    switch (item.role) {
      case ItemRole::header:
        painter.fill_rect(box, header_face);
        // The rule takes the lowest pixels of the header itself: in a box 60 high at scale 1 it is
        // row 59.
        return painter.fill_rect({box.x, box.y + box.height - line_width(1), box.width, line_width(1)}, rule);
      case ItemRole::mark:
        return paint_glyph_or_mark(Glyph::mark, box, colour);
      case ItemRole::header_text:
      case ItemRole::version:
      case ItemRole::title:
      case ItemRole::text:
        return paint_lines(item.lines, item, box, colour, false, false);
      case ItemRole::panel:
        painter.fill_rounded_rect(area, corner * scale, card_face);
        return painter.outline_rounded_rect(area, corner * scale, scale, rule);
      case ItemRole::icon: {
        // For an icon, `on` asks for a frame around it; the glyph gets 60 percent of the shorter
        // side, so 24 pixels in a box of 40 by 50.
        if (item.on) painter.outline_rounded_rect(area, corner * scale, scale, rule);
        const f32 side = 0.6f * std::min(area.width, area.height);
        const Area middle{area.x + (area.width - side) / 2, area.y + (area.height - side) / 2, side, side};
        return paint_game_files_glyph(painter, item.glyph, middle, colour);
      }
      case ItemRole::banner:
        painter.fill_rect(box, banner_face);
        painter.outline_rect(box, line_width(1), banner_edge);
        // Comes after the outline, so that the coloured strip covers the outline's left edge.
        return painter.fill_rect({box.x, box.y, line_width(3), box.height}, colour);
      case ItemRole::row:
        painter.fill_rect(box, card_face);
        return paint_pressed(item, area);
      case ItemRole::divider:
        return painter.fill_rect(box, rule);
      case ItemRole::toggle:
        return paint_toggle(item, box);
      case ItemRole::primary_button:
        painter.fill_rounded_rect(area, corner * scale, with_opacity(accent, opacity(item)));
        // Dark text suits the full accent. A disabled button's accent is faded, so its text turns
        // light.
        return paint_button(item, box, item.enabled ? background : light);
      case ItemRole::secondary_button:
        painter.outline_rounded_rect(area, corner * scale, scale, with_opacity(rule, opacity(item)));
        return paint_button(item, box, colour);
      case ItemRole::danger_button:
        painter.outline_rounded_rect(area, corner * scale, scale, with_opacity(danger, opacity(item)));
        return paint_button(item, box, danger);
      case ItemRole::progress_track:
        painter.fill_rect(box, trough);
        return painter.outline_rect(box, line_width(1), rule);
      case ItemRole::progress_fill:
        return painter.fill_rect(box, accent);
      case ItemRole::progress_busy:
        return paint_busy_bar(box);
      case ItemRole::scrim:
        return painter.fill_rect(box, scrim);
      case ItemRole::sheet:
        // Four faint layers make a soft shadow. They overlap near the sheet and thin out away from
        // it: 1 point outside all four add up, 7 points outside just the widest is left. The
        // corner radius grows with the reach, which keeps the curves parallel.
        for (const f32 reach : {8, 6, 4, 2}) {
          painter.fill_rounded_rect(grown(area, reach * scale), (4 + reach) * scale, shadow);
        }
        painter.fill_rounded_rect(area, 4 * scale, background);
        return painter.outline_rounded_rect(area, 4 * scale, 2 * scale, rule);
    }
  }

  static f32 opacity(const Item& item) { return item.enabled ? 1 : disabled_opacity; }

  // Lays a thin white over what is there, so it must follow the item's face and precede its text.
  // A disabled item shows no press.
  void paint_pressed(const Item& item, const Area& area) {
    if (item.pressed && item.enabled) painter.fill_rounded_rect(area, corner * scale, pressed_face);
  }

  // The mark is a picture with its own colours, so `colour` counts for the other glyphs alone.
  void paint_glyph_or_mark(Glyph glyph, const Box& box, Rgba colour) {
    if (glyph != Glyph::mark) return paint_game_files_glyph(painter, glyph, area_of(box), colour);
    const WindowIcon& mark = program_mark();
    const Box square = middle_square(box, std::min(box.width, box.height));
    // An empty square must stop here: its width is about to become an unsigned size.
    if (square.empty()) return;
    const auto side = static_cast<u32>(square.width);
    // Resampled to the very size at which it is drawn, so that drawing it needs no further
    // scaling.
    const auto picture = ui::frontend_renderer::resample_picture({mark.width, mark.height, mark.pixels}, side, side);
    painter.draw_picture(picture, square.width, square.height, square.x, square.y);
  }

  // Paints lines that are already broken; nothing is wrapped or shortened here. Text starts at the
  // top of the box, or is shifted down by half of the free height: two lines of 15 in a box of 40
  // start 5 pixels lower.
  void paint_lines(std::span<const std::string> lines, const Item& item, const Box& box, Rgba colour, bool centred,
                   bool in_the_middle) {
    if (!fonts || lines.empty() || item.text_size <= 0) return;
    const auto metrics = touch_paint::line_metrics(*fonts, item.text_size, item.bold);
    const i32 height = metrics.ascent + metrics.descent;
    i32 baseline = box.y + metrics.ascent;
    if (in_the_middle) baseline += (box.height - static_cast<i32>(lines.size()) * height) / 2;
    for (const std::string& line : lines) {
      // Taking the box's width for text that isn't centred makes the offset below zero, which
      // aligns it left without measuring.
      const i32 width = centred ? touch_paint::text_width(*fonts, line, item.text_size, item.bold) : box.width;
      touch_paint::paint_text(painter, *fonts, line, item.text_size, item.bold, box.x + (box.width - width) / 2,
                              baseline, colour);
      baseline += height;
    }
  }

  // Without a glyph each line is centred by itself. With one, glyph, gap and text are centred as a
  // group and the lines align left beside the glyph. With text size 15, no glyph size and text 60
  // wide, the side is 15, the gap 8 and the content 83; in a box 103 wide the glyph starts at 10
  // and the text at 33.
  void paint_button(const Item& item, const Box& box, Rgba text_colour) {
    const Rgba colour = with_opacity(text_colour, opacity(item));
    paint_pressed(item, area_of(box));
    if (item.glyph == Glyph::none) return paint_lines(item.lines, item, box, colour, true, true);
    i32 text_width = 0;
    for (const std::string& line : item.lines) {
      if (fonts) text_width = std::max(text_width, touch_paint::text_width(*fonts, line, item.text_size, item.bold));
    }
    const i32 side = item.glyph_size > 0 ? item.glyph_size : item.text_size, gap = (item.text_size + 1) / 2;
    // The gap counts only beside text, so a lone glyph, or one without fonts, sits in the exact
    // middle.
    const i32 content = side + (text_width > 0 ? gap + text_width : 0);
    const i32 left = box.x + (box.width - content) / 2;
    paint_glyph_or_mark(item.glyph, {left, box.y + (box.height - side) / 2, side, side}, colour);
    paint_lines(item.lines, item, {left + side + gap, box.y, text_width, box.height}, colour, false, true);
  }

  void paint_toggle(const Item& item, const Box& box) {
    const Box left{box.x, box.y, box.width / 2, box.height};
    // Takes the odd pixel, so the halves meet without a seam: a width of 61 splits into 30 and 31.
    const Box right{box.x + left.width, box.y, box.width - left.width, box.height};
    painter.fill_rect(item.on ? right : left, with_opacity(item.on ? accent : rule, opacity(item)));
    painter.outline_rect(box, line_width(1), with_opacity(rule, opacity(item)));
    paint_pressed(item, area_of(box));
    // The first label belongs to off and the second to on. With fewer than two the toggle is
    // painted without text.
    if (item.lines.size() < 2) return;
    const std::span<const std::string> lines{item.lines};
    // The label on the filled half gets the stronger contrast, dark on the accent or light on the
    // rule colour; the other one is quiet.
    const Rgba off_colour = item.on ? quiet : light, on_colour = item.on ? background : quiet;
    paint_lines(lines.subspan(0, 1), item, left, with_opacity(off_colour, opacity(item)), true, true);
    paint_lines(lines.subspan(1, 1), item, right, with_opacity(on_colour, opacity(item)), true, true);
  }

  void paint_busy_bar(const Box& box) {
    painter.fill_rect(box, trough);
    // Kept to be put back: the stripes are cut to the box, but must also stay within the item's
    // own clip.
    const Box clip = painter.clip();
    painter.set_clip(intersect(clip, box));
    const Area area = area_of(box);
    // At least 4 pixels apart: at scale 0.25 the 12 points would be 3 pixels.
    const f32 spacing = std::max(4.0f, 12 * scale);
    // Each stripe leans right by the box's height, so they start one height before the left edge
    // and go on past the right one; otherwise the corners would stay bare.
    for (f32 x = area.x - area.height; x < area.x + area.width + area.height; x += spacing) {
      painter.stroke_line({x, area.y + area.height}, {x + area.height, area.y}, 5 * scale,
                          with_opacity(accent, disabled_opacity));
    }
    painter.set_clip(clip);
    // Last, so that the frame covers the ends of the stripes.
    painter.outline_rect(box, line_width(1), rule);
  }
};

}  // namespace

void paint_game_files(Canvas& canvas, const Layout& layout, FontStack* fonts) {
  Painter painter{canvas};
  painter.fill_rect({0, 0, canvas.width, canvas.height}, background);
  SheetPainter sheet{painter, fonts, std::max(layout.scale, least_scale)};
  for (const Item& item : layout.items) sheet.paint(item);
}

ui::game_files::TextMeasure game_files_measure(FontStack* fonts) {
  if (!fonts) return {};
  return {
      [fonts](std::string_view text, i32 size, bool bold) { return touch_paint::text_width(*fonts, text, size, bold); },
      [fonts](i32 size, bool bold) {
        // Must stay the line height of paint_lines, or laid-out boxes would no longer fit their
        // text.
        const auto metrics = touch_paint::line_metrics(*fonts, size, bold);
        return metrics.ascent + metrics.descent;
      }};
}

}  // namespace zq::app
