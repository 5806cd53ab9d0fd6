// A single touch control: its face, its icon and caption, and the button of a pad that does the same.
#include <algorithm>

#include "app/controls/touch/layer/paint-controls.h"

namespace zq::app::touch_paint {
namespace {

// How a control looks at this moment. Lit picks the ink colour for the caption, and dimming is
// applied on top of either colour.
struct ControlLook {
  bool pressed = false, lit = false, dimmed = false;
  Rgba caption_colour() const { return touch_paint::dimmed(lit ? ink_colour : label_colour, dimmed); }
};

// How icon and caption share the face. Text only is drawn by the same path as stacked, with no
// icon to show.
enum class Arrangement : u8 { stacked, beside, icon_only, text_only };

// What goes on the face once its size is known. The second line is drawn only in the stacked and
// text-only arrangements, and a tall face gets a larger icon there.
struct Content {
  Icon icon = Icon::none;
  std::string caption = {}, second_line = {};
  Arrangement arrangement = Arrangement::beside;
  f32 points = 11;
  bool tall = false;
};

// The remainder keeps an item beyond the rail inside the array.
const RailSlot& rail_slot(const HudState& hud, u8 item) { return hud.rail[item % hud.rail.size()]; }

// While the pad's pointer is over a build button, the queue control stands for times five, so it
// shows that latch.
std::optional<Latch> shown_latch(const HudState& hud, Control control) {
  return control == Control::queue && hud.pad.hud && hud.pad.over_build_button ? Latch::times_five
                                                                               : control_latch(control);
}

// clang-format off
bool is_lit(const HudState& hud, const ControlRect& control) {
  // A control with a latch is lit by the latch alone and never reaches the cases below.
  if (const auto latch = shown_latch(hud, control.control)) return hud.latches.active(*latch);
  switch (control.control) {
    case Control::select: return hud.sheet == Sheet::select;
    case Control::pause: return hud.paused;
    case Control::speed: return hud.sheet == Sheet::speed;
    case Control::chat: return hud.chat_open;
    case Control::follow: return hud.following;
    case Control::menu: return hud.menu_open || hud.sheet == Sheet::phone_menu;
    case Control::build: return hud.sheet == Sheet::drawer;
    case Control::rail_order: return rail_slot(hud, control.item).armed;
    case Control::more: return hud.sheet == Sheet::more;
    case Control::build_tab: return !hud.drawer_orders;
    case Control::orders_tab: return hud.drawer_orders;
    case Control::force: return hud.force_held || hud.pad.force_active;
    default: return false;
  }
}

bool is_dimmed(const HudState& hud, const ControlRect& control) {
  switch (control.control) {
    case Control::info: case Control::more_action: return !hud.has_selection;
    case Control::rail_order: return !rail_slot(hud, control.item).available;
    case Control::page_previous: return hud.drawer_page == 0;
    // Pages count from 0, so with three pages the button is dimmed on page 2. With no pages it is
    // dimmed as well.
    case Control::page_next: return hud.drawer_page + 1 >= hud.build_pages;
    default: return false;
  }
}

// A control without an icon here ends up as text only, since its arrangement follows from this
// answer.
Icon control_icon(const HudState& hud, const ControlRect& control) {
  switch (control.control) {
    case Control::queue: return Icon::house;
    case Control::add: case Control::store: return Icon::plus;
    case Control::clear: case Control::cancel_placement: return Icon::cross;
    case Control::select: return Icon::dashed_box;
    case Control::pause: return Icon::pause;
    case Control::speed: return Icon::gauge;
    case Control::chat: return Icon::speech;
    case Control::centre: return Icon::crosshair;
    case Control::follow: return Icon::eye;
    case Control::next: return Icon::double_chevron;
    case Control::info: case Control::more_action: return Icon::info;
    case Control::menu: return Icon::menu;
    case Control::build: return Icon::grid;
    case Control::zoom_out: return Icon::zoom_out;
    case Control::zoom_in: return Icon::zoom_in;
    case Control::more: return Icon::dots;
    case Control::close_drawer: case Control::page_previous: return Icon::chevron_left;
    case Control::page_next: return Icon::chevron_right;
    case Control::rail_order:
      return rail_slot(hud, control.item).more ? Icon::dots : order_icon(rail_slot(hud, control.item).order);
    default: return Icon::none;
  }
}
// clang-format on

Arrangement arrangement_of(const PaintContext& c, Control control, const Content& content, const Area& area) {
  // Sizes are compared in points, so the limits hold at whatever scale the HUD is drawn.
  const f32 width = area.width / c.unit, height = area.height / c.unit;
  const Arrangement by_size = height >= 40 ? Arrangement::stacked : Arrangement::beside;
  if (content.icon == Icon::none) return Arrangement::text_only;
  switch (control) {
    case Control::store:
      return width < 56 ? Arrangement::icon_only : by_size;
    case Control::pause:
    case Control::menu:
      // These two adapt most. At 50 by 60 the face is narrow but tall enough to stack. At 70 by 50
      // it is wide enough to set the caption beside the icon, provided the caption takes no more
      // than 40 points; a longer one is stacked, and on a face under 40 high it is dropped.
      if (width < 56 && height < 56) return Arrangement::icon_only;
      if (width < 1.3f * height) return Arrangement::stacked;
      if (c.pt(22) + c.text_width(content.caption, 11) <= area.width - c.pt(8)) return Arrangement::beside;
      return height >= 40 ? Arrangement::stacked : Arrangement::icon_only;
    case Control::build:
    case Control::cancel_placement:
    case Control::more_action:
      return Arrangement::beside;
    case Control::zoom_out:
    case Control::zoom_in:
    case Control::close_drawer:
    case Control::page_previous:
    case Control::page_next:
      return Arrangement::icon_only;
    default:
      return by_size;
  }
}

// The steps build on each other: the arrangement needs the icon and caption, and the text size
// needs the arrangement. The fixed sizes for certain controls come afterwards and override it.
Content content_of(const PaintContext& c, const ControlRect& control, const Area& area) {
  const Control kind = control.control;
  Content content{control_icon(c.hud, control), c.caption_words(control_label(kind, control.item, c.hud))};
  // Half a pixel of slack keeps a face of 50 points tall after rounding.
  content.tall = area.height >= c.pt(50) - 0.5f;
  content.arrangement = arrangement_of(c, kind, content, area);
  if (content.arrangement == Arrangement::stacked) content.points = content.tall ? 10 : 9;
  if (kind == Control::times_five) content.points = 14;
  if (kind == Control::build_tab || kind == Control::orders_tab) content.points = 10.5f;
  // The second line tells a latch that is latched from one that is merely active, as the lit face
  // alone would not.
  if (const auto latch = control_latch(kind); latch && c.hud.latches.latched(*latch)) {
    content.second_line = c.caption_words("LATCHED");
  }
  // Those that open something say so, where there is room.
  if (kind == Control::select || kind == Control::build) {
    const std::string marked = content.caption + (kind == Control::select ? " ▾" : " ▸");
    // For the build button the 30 points are the 22 for its icon and the 8 of padding that the
    // painting takes off, so a marked caption that passes here fits there. If it doesn't fit, the
    // plain caption stays.
    const f32 room = area.width - c.pt(kind == Control::build ? 30 : 8);
    if (c.text_width(marked, content.points) <= room) content.caption = marked;
  }
  return content;
}

// Works in whatever area it is given, which may be the part left under a badge, and keeps 4 points
// clear on either side.
void paint_content(const PaintContext& c, const Content& content, const Area& area, Rgba colour) {
  const Spot centre = centre_of(area);
  const f32 room = area.width - c.pt(8);
  if (content.arrangement == Arrangement::icon_only) {
    // The icon takes 0.55 of the shorter side, up to 22 points: a side of 30 gives 16.5, while 44
    // would give 24.2 and is held at 22.
    return c.icon(content.icon, centre, std::min(0.55f * std::min(area.width, area.height), c.pt(22)), colour);
  }
  if (content.arrangement == Arrangement::beside) {
    // The 22 points are an icon of 16 and a gap of 6. Icon and text are centred as one, and a
    // caption that is too long is held to the room left, so it can't push the icon out.
    const f32 text = std::min(c.text_width(content.caption, content.points), room - c.pt(22));
    const f32 left = centre.x - (c.pt(22) + text) / 2;
    c.icon(content.icon, {left + c.pt(8), centre.y}, c.pt(16), colour);
    c.text_from(content.caption, content.points, {left + c.pt(22), centre.y}, text, colour);
    return;
  }
  // The second line is left out when it is too wide.
  const std::string second = c.text_width(content.second_line, 7) <= room ? content.second_line : "";
  c.stack({{content.tall ? 18.0f : 15.0f, "", content.icon}, {content.points, content.caption}, {7, second}}, 3, centre,
          room, colour);
}

// Answers what is left of the control below it.
Area paint_badge(const PaintContext& c, const ControlRect& control, const Area& area) {
  const PadLook& pad = c.hud.pad;
  const bool group = control.control == Control::group;
  // A group's button of the pad works only while the pad's layer for groups is on, so its badge
  // appears only then.
  auto chord =
      pad.badges && (!group || pad.groups_layer) ? control_badge(control.control, control.item, pad.map) : std::nullopt;
  if (!chord) return area;
  if (group) chord->modifier = {};  // it is being held
  const f32 height = std::min(0.3f * area.height, c.pt(14)), width = c.chord_width(*chord, height);
  // A badge that would not fit is skipped, and the content keeps the whole face.
  if (width > area.width - c.pt(4)) return area;
  c.chord(*chord, {area.x + area.width - c.pt(2) - width, area.y + c.pt(2) + height / 2}, height);
  // The content moves below the badge: on a face 50 points high the badge is 14, held from 15, and
  // with its inset of 2 it leaves 34.
  return {area.x, area.y + c.pt(2) + height, area.width, area.height - c.pt(2) - height};
}

// Shows the group's number above its count of units. A wide chip also spells out the word for
// units, and the selected group gets a thicker outline in the lit colour.
void paint_group_chip(const PaintContext& c, const ControlRect& control, const Area& area, bool pressed) {
  const bool selected = control.item == c.hud.selection_group, wide = area.width >= c.pt(64) - 0.5f;
  c.panel(area, c.pt(6), face_colour(false, pressed), selected ? lit_colour : hairline_colour, selected ? 2 : 1);
  const Spot centre = centre_of(paint_badge(c, control, area));
  const u16 units = c.hud.group_sizes[control.item % c.hud.group_sizes.size()];
  std::string count = std::to_string(units);
  if (wide) count = units == 1 ? c.caption_words("1 UNIT") : count + " " + c.caption_words("UNITS");
  const f32 points = wide ? 17 : 15, room = area.width - c.pt(8);
  // Each line is shifted by half of the other line's height plus half the gap of 5 points. That
  // centres the pair as a whole although the two text sizes differ.
  const auto half_line = [&c](f32 size) {
    return (capital_height * static_cast<f32>(c.pixel_size(size)) + c.pt(5)) / 2;
  };
  c.text_centred(std::to_string(control.item), points, {centre.x, centre.y - half_line(8)}, room,
                 selected ? lit_colour : label_colour);
  c.text_centred(count, 8, {centre.x, centre.y + half_line(points)}, room, label_colour);
}

// The caption and the pad's button are centred together as one line. The button keeps its width,
// and the caption is cut to what remains.
void paint_pad_chip(const PaintContext& c, const ControlRect& control, const Area& area, Rgba colour) {
  const std::string caption = c.caption_words(control_label(control.control, 0, c.hud));
  const auto chord = c.hud.pad.badges ? control_badge(control.control, 0, c.hud.pad.map) : std::nullopt;
  const f32 height = std::min(area.height - c.pt(8), c.pt(16));
  const f32 tail = chord ? c.pt(6) + c.chord_width(*chord, height) : 0;
  const f32 text = std::min(c.text_width(caption, 11), area.width - c.pt(8) - tail);
  const Spot left{centre_of(area).x - (text + tail) / 2, centre_of(area).y};
  c.text_from(caption, 11, left, text, colour);
  if (chord) c.chord(*chord, {left.x + text + c.pt(6), left.y}, height);
}

// A face that fills from the left as the hold progresses. The resting face goes down first, then
// the filled part, and the outline last so that the fill doesn't cover it.
void paint_self_destruct(const PaintContext& c, const ControlRect& control, const Area& area, bool pressed) {
  constexpr Rgba resting_face{42, 21, 18, 235}, danger_label_colour{240, 140, 128, 255};
  const f32 progress = std::min(c.hud.self_destruct_progress, 1.0f);
  c.painter.fill_rounded_rect(area, c.pt(6), pressed ? face_colour(false, true) : resting_face);
  if (progress > 0) {
    // The full rounded shape is drawn through a clip, so the left corners stay round while the
    // fill's edge is straight. At a progress of 0.25 a face 120 pixels wide is filled for 30. The
    // clip has to be reset before the outline, or that would be cut as well.
    c.painter.set_clip({trunc_i32(area.x), trunc_i32(area.y), trunc_i32(std::round(area.width * progress)),
                        trunc_i32(area.height + 1)});
    c.painter.fill_rounded_rect(area, c.pt(6), danger_colour);
    c.painter.reset_clip();
  }
  c.painter.outline_rounded_rect(area, c.pt(6), c.pt(1), danger_colour);
  const std::string caption = c.caption_words(control_label(control.control, control.item, c.hud));
  paint_content(c, {.icon = Icon::warning, .caption = caption, .points = 10}, area,
                progress > 0 ? label_colour : danger_label_colour);
}

}  // namespace

// Groups, self-destruct and the cross that cancels an order have faces of their own and must leave
// before the common panel is drawn.
void paint_control(const PaintContext& c, const ControlRect& control) {
  const Control kind = control.control;
  const Area area = c.area(control.rect);
  const ControlLook look{c.pressed(kind, control.item), is_lit(c.hud, control), is_dimmed(c.hud, control)};
  if (kind == Control::group) return paint_group_chip(c, control, area, look.pressed);
  if (control.self_destructs()) return paint_self_destruct(c, control, area, look.pressed);
  if (kind == Control::cancel_order) {
    const f32 side = std::min(area.width, area.height);
    // The cross has no face at rest; a circle appears behind it only while it is pressed.
    if (look.pressed) c.painter.fill_circle(centre_of(area), 0.45f * side, face_colour(false, true));
    return c.icon(Icon::cross, centre_of(area), std::min(0.6f * side, c.pt(14)), label_colour);
  }
  c.panel(area, c.pt(6), face_colour(look.lit, look.pressed), look.lit ? Rgba{} : hairline_colour);
  // With the pad's HUD shown, these three turn into chips that name the pad's button next to the
  // caption, so they get no badge in the corner.
  if (c.hud.pad.hud && (kind == Control::queue || kind == Control::add || kind == Control::force)) {
    return paint_pad_chip(c, control, area, look.caption_colour());
  }
  // The arrangement is chosen from the whole face, but the content is then drawn in the part the
  // badge leaves free.
  paint_content(c, content_of(c, control, area), paint_badge(c, control, area), look.caption_colour());
}

}  // namespace zq::app::touch_paint
