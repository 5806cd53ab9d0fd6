#include "app/controls/touch/layer/paint-controls.h"

#include <algorithm>

#include "app/controls/touch/layer/drawer-heading.h"
#include "present/text/game-text.h"

namespace zq::app::touch_paint {
namespace {

constexpr f32 title_points = 11.5f, hint_points = 9.5f;

// Its last parts are left out before a word is cut.
std::string whole_parts(const PaintContext& c, std::string hint, f32 room) {
  constexpr std::string_view between = " · ";
  while (c.text_width(hint, c.fitting_points(hint, hint_points, room)) > room) {
    const std::size_t last = hint.rfind(between);
    if (last == std::string::npos) break;
    hint.resize(last);
  }
  return hint;
}

void paint_two_lines(const PaintContext& c, const std::string& title, const std::string& whole_hint, const Spot& centre,
                     f32 room) {
  const std::string hint = whole_parts(c, whole_hint, room);
  c.text_centred(title, c.fitting_points(title, title_points, room), {centre.x, centre.y - c.pt(7)}, room,
                 label_colour);
  c.text_centred(hint, c.fitting_points(hint, hint_points, room), {centre.x, centre.y + c.pt(7.5f)}, room, lit_colour);
}

// The hint gives way to the title, and goes below it where there is room.
void paint_title_and_hint(const PaintContext& c, std::string_view english_title, std::string_view english_hint,
                          const Area& pill, f32 end) {
  constexpr f32 two_lines = 34;  // points
  const std::string title = c.caption_words(english_title), whole_hint = c.caption_words(english_hint);
  const f32 start = pill.x + c.pt(14), y = centre_of(pill).y;
  if (pill.height >= c.pt(two_lines) &&
      c.text_width(title, title_points) + c.pt(10) + c.text_width(whole_hint, hint_points) > end - start) {
    return paint_two_lines(c, title, whole_hint, {(start + end) / 2, y}, end - start);
  }
  const f32 title_width = std::min(c.text_width(title, title_points), end - start);
  const f32 hint_at = title.empty() ? 0 : title_width + c.pt(10), room = end - start - hint_at;
  const std::string hint = whole_parts(c, whole_hint, room);
  const f32 points = c.fitting_points(hint, hint_points, room);
  const f32 hint_width = room > c.pt(24) ? std::min(c.text_width(hint, points), room) : 0;
  const f32 x = (start + end - (hint_width > 0 ? hint_at + hint_width : title_width)) / 2;
  c.text_from(title, title_points, {x, y}, title_width, label_colour);
  c.text_from(hint, points, {x + hint_at, y}, hint_width, lit_colour);
}

// What came of the last order stands first, and alone where there is no room for both.
PadHint with_status(const PaintContext& c, PadHint hint) {
  if (c.status.empty()) return hint;
  PadHint both{{{}, c.status}};
  if (!hint.empty()) both.push_back({{}, "·"});
  both.insert(both.end(), hint.begin(), hint.end());
  const bool fits = c.hint_width(both, hint_points, c.pt(16)) <= c.area(c.frame.hint).width - c.pt(28);
  return fits ? both : PadHint{both.front()};
}

PadHint pad_hint(const PaintContext& c) {
  const HudState& hud = c.hud;
  if (hud.pad.missed) return {{{}, "The gamepad is disconnected: connect it again to go on with it"}};
  if (hud.chat_open) return chat_hint(hud.pad.map);
  if (hud.pad.in_menus || hud.sheet == Sheet::select) {
    return menu_hint({.back = true,
                      .pages = hud.options_open,
                      .settings = hud.menu_settings,
                      .changes = hud.options_open,
                      .writes = hud.menu_writes,
                      .sideways = hud.menu_sideways},
                     hud.pad.map);
  }
  PadHint hint = pad_status_hint(hud);
  if (c.unit_info_open && !hint.empty()) hint.push_back({{}, "·"});
  if (c.unit_info_open) hint.push_back({chord_for(hud.pad.map, ui::pad_controls::Action::clear), "CLOSE"});
  return with_status(c, std::move(hint));
}

void paint_status(const PaintContext& c) {
  const HudState& hud = c.hud;
  if (hud.pad.hud && (hud.radial_open || hud.build_ring_open)) return;  // a ring has its own
  const bool with_pad = hud.pad.hud || hud.pad.missed;
  const PadHint hint = with_pad ? pad_hint(c) : PadHint{};
  if (with_pad && hint.empty()) return;
  const Area pill = c.area(c.frame.hint);
  c.panel(pill, pill.height / 2, panel_colour);
  if (with_pad) return c.paint_hint_in(hint, pill);
  paint_title_and_hint(c, c.status.empty() ? hud.selection_label : c.status,
                       status_hint(hud.tap_action, hud.enemy_action, hud.takes_back), pill,
                       pill.x + pill.width - c.pt(14));
}

void paint_banner(const PaintContext& c) {
  const Area pill = c.area(c.frame.banner);
  c.panel(pill, pill.height / 2, panel_colour, lit_colour, 1.5f);
  const ControlRect* cancel = c.frame.find(Control::cancel_order);
  paint_title_and_hint(c, c.status.empty() ? c.hud.banner.title : c.status, c.hud.banner.hint, pill,
                       cancel ? c.area(cancel->rect).x - c.pt(4) : pill.x + pill.width - c.pt(14));
}

// Below the pictures of the build buttons.
void paint_offers(const PaintContext& c) {
  const auto cells = c.frame.drawer_cells.all();
  for (std::size_t i = 0; i < std::min(cells.size(), c.hud.drawer_offers.size()); ++i) {
    const Area cell = c.area(cells[i]);
    const Spot below{centre_of(cell).x, cell.y + cell.height};
    const std::string name = c.caption_words(c.hud.drawer_offers[i].name);
    const f32 room = cell.width + c.pt(3);  // of the gap between two of them
    c.text_centred(name, c.fitting_points(name, 8.5f, room), {below.x, below.y + c.pt(7)}, room, label_colour);
    c.text_centred(c.hud.drawer_offers[i].costs, 8, {below.x, below.y + c.pt(17)}, cell.width, muted_colour);
  }
}

void paint_sheet(const PaintContext& c) {
  constexpr Rgba cell_colour{36, 40, 32, 230};
  c.panel(c.area(c.frame.sheet), c.pt(6), panel_colour);
  const auto cells = (c.hud.sheet == Sheet::more ? c.frame.more_cells : c.frame.drawer_cells).all();
  for (std::size_t i = 0; i < cells.size(); ++i) {
    i < c.hud.sheet_orders.size() ? paint_sheet_order(c, c.hud.sheet_orders[i], cells[i])
                                  : c.panel(c.area(cells[i]), c.pt(6), cell_colour);
  }
  if (c.hud.sheet == Sheet::drawer) paint_drawer_heading(c);
  if (c.frame.offers_named) paint_offers(c);
}

void paint_sheet_focus(const PaintContext& c) {
  if (c.hud.sheet != Sheet::select || !c.hud.sheet_focus) return;
  if (const ControlRect* item = c.frame.find(Control::menu_item, *c.hud.sheet_focus)) {
    c.painter.outline_rounded_rect(c.area(item->rect), c.pt(6), c.pt(2), lit_colour);
  }
}

// Only the name before the colon is written like a caption.
std::string tip_words(const PaintContext& c) {
  const std::string tip = present::decode_game_text(c.translate(c.hud.tip.text), true);
  const std::size_t colon = tip.find(':');
  if (colon == tip.npos || !present::game_text_settings().modern_interface) return c.caption_words(c.hud.tip.text);
  return present::sentence_case_caption(tip.substr(0, colon)) + tip.substr(colon);
}

void paint_tip(const PaintContext& c) {
  const Area box = c.area(c.frame.tip);
  c.panel(box, c.pt(6), panel_colour, lit_colour);
  if (!c.fonts) return;
  const std::string text = tip_words(c);
  for (f32 points = 10;; --points) {
    auto lines = wrap_text(*c.fonts, text, c.pixel_size(points), true, trunc_i32(box.width - c.pt(16)));
    const f32 line_height = 1.25f * static_cast<f32>(c.pixel_size(points));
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
  return control == Control::radial_wedge || control == Control::radial_hub || control == Control::build_wedge ||
         control == Control::group_wedge;
}

}  // namespace

void paint_controls(const PaintContext& c) {
  if (!empty(c.frame.top_bar)) c.panel(c.area(c.frame.top_bar), c.pt(4), panel_colour);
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
