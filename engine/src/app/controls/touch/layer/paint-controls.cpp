/*
 * Paints one frame of the touch controls from back to front: status line, banner, sheet, the
 * controls outside the rings, the focus outline, the rings and last the tip. Areas the layout left
 * empty are skipped. The order matters, since each step may cover what earlier ones painted. All
 * state comes from the context, and nothing is kept between calls.
 */
#include "app/controls/touch/layer/paint-controls.h"

#include <algorithm>

#include "app/controls/touch/layer/drawer-heading.h"
#include "present/text/game-text.h"

namespace zq::app::touch_paint {
namespace {

constexpr f32 title_points = 11.5f, hint_points = 9.5f;

// The hint gives way to the title.
void paint_title_and_hint(const PaintContext& c, std::string_view english_title, std::string_view english_hint,
                          const Area& pill, f32 end) {
  const std::string title = c.words(english_title), hint = c.words(english_hint);
  const f32 start = pill.x + c.pt(14), y = centre_of(pill).y;
  const f32 title_width = std::min(c.text_width(title, title_points), end - start);
  // The hint's offset is counted from the start of the title and includes a gap of 10 points,
  // unless there is no title.
  const f32 hint_at = title.empty() ? 0 : title_width + c.pt(10), room = end - start - hint_at;
  // With 24 points or less to spare the hint is dropped instead of being cut to a stump. Its width
  // of 0 then makes text_from paint nothing.
  const f32 hint_width = room > c.pt(24) ? std::min(c.text_width(hint, hint_points), room) : 0;
  // Centres title and hint as one piece. At one pixel to a point, from 14 to 286, a title of 60
  // and a hint of 100 take 170 with the gap: the title starts at 65 and the hint at 135.
  const f32 x = (start + end - (hint_width > 0 ? hint_at + hint_width : title_width)) / 2;
  c.text_from(title, title_points, {x, y}, title_width, label_colour);
  c.text_from(hint, hint_points, {x + hint_at, y}, hint_width, lit_colour);
}

void paint_status(const PaintContext& c) {
  const HudState& hud = c.hud;
  const Area pill = c.area(c.frame.hint);
  c.panel(pill, pill.height / 2, panel_colour);
  if (hud.pad.hud) return c.paint_hint_in(pad_status_hint(hud), pill);
  paint_title_and_hint(c, hud.selection_name, status_hint(hud.tap_action, hud.enemy_action), pill,
                       pill.x + pill.width - c.pt(14));
}

void paint_banner(const PaintContext& c) {
  const Area pill = c.area(c.frame.banner);
  c.panel(pill, pill.height / 2, panel_colour, lit_colour, 1.5f);
  const ControlRect* cancel = c.frame.find(Control::cancel_order);
  // The text ends 4 points before the cancel button, or 14 points before the pill's end when the
  // frame has no such button.
  paint_title_and_hint(c, c.hud.banner.title, c.hud.banner.hint, pill,
                       cancel ? c.area(cancel->rect).x - c.pt(4) : pill.x + pill.width - c.pt(14));
}

void paint_sheet(const PaintContext& c) {
  constexpr Rgba cell_colour{36, 40, 32, 230};
  c.panel(c.area(c.frame.sheet), c.pt(6), panel_colour);
  for (const Cells* cells : {&c.frame.more_cells, &c.frame.drawer_cells}) {
    // Only the backs of the cells are painted here; the controls come later and lie on top.
    for (const Rect& cell : cells->all()) c.panel(c.area(cell), c.pt(6), cell_colour);
  }
  if (c.hud.sheet == Sheet::drawer) paint_drawer_heading(c);
}

void paint_sheet_focus(const PaintContext& c) {
  if (c.hud.sheet != Sheet::select || !c.hud.sheet_focus) return;
  // The focused item may be missing from the frame, and then no outline is painted.
  if (const ControlRect* item = c.frame.find(Control::menu_item, *c.hud.sheet_focus)) {
    c.painter.outline_rounded_rect(c.area(item->rect), c.pt(6), c.pt(2), lit_colour);
  }
}

void paint_tip(const PaintContext& c) {
  const Area box = c.area(c.frame.tip);
  c.panel(box, c.pt(6), panel_colour, lit_colour);
  if (!c.fonts) return;
  const std::string text = c.words(c.hud.tip.text);
  // Tries 10, 9, 8 and 7 points. At 7 the lines that still do not fit are cut off, which also ends
  // the loop.
  for (f32 points = 10;; --points) {
    auto lines = wrap_text(*c.fonts, text, c.pixel_size(points), true, trunc_i32(box.width - c.pt(16)));
    const f32 line_height = 1.25f * static_cast<f32>(c.pixel_size(points));
    // Held at 0 because a box lower than its margin would turn a negative number into an unsigned
    // count.
    const auto fitting = static_cast<std::size_t>(std::max(0.0f, (box.height - c.pt(8)) / line_height));
    if (lines.size() > fitting && points > 7) continue;
    lines.resize(std::min(lines.size(), fitting));
    Spot at{centre_of(box).x, centre_of(box).y - line_height * (static_cast<f32>(lines.size()) - 1) / 2};
    for (const std::string& line : lines) {
      c.text_centred(line, points, at, box.width, label_colour);
      at.y += line_height;
    }
    return;
  }
}

bool of_ring(Control control) {
  // These controls belong to paint_rings; without this test paint_controls would paint them a
  // second time.
  return control == Control::radial_wedge || control == Control::radial_hub || control == Control::build_wedge ||
         control == Control::group_wedge;
}

}  // namespace

void paint_controls(const PaintContext& c) {
  if (!empty(c.frame.hint)) paint_status(c);
  if (!empty(c.frame.banner)) paint_banner(c);
  // The layout has left out all that would lie below the sheet.
  if (!empty(c.frame.sheet)) paint_sheet(c);
  for (const ControlRect& control : c.frame.all()) {
    if (!empty(control.rect) && !of_ring(control.control)) paint_control(c, control);
  }
  paint_sheet_focus(c);
  paint_rings(c);
  if (!empty(c.frame.tip)) paint_tip(c);
}

}  // namespace zq::app::touch_paint
