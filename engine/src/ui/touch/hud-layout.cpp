/*
 * Turns the viewport and the HUD state into a Frame of rectangles. lay_out picks one arrangement,
 * for a pad, a phone or a tablet, which fills a shared FrameBuilder; then the rings go on top, a
 * left-handed view is mirrored, and covered controls are dropped. A tip is placed last, against
 * the finished frame. The order matters, because each step reads the rectangles that the earlier
 * ones left behind.
 */
#include "ui/touch/hud-layout.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <span>
#include <vector>

#include "ui/touch/frame-builder.h"

namespace zq::ui::touch_hud {
namespace {

void add_rings(FrameBuilder& b) {
  const HudState& hud = b.hud;
  if (hud.radial_open) {
    // The item of the control is the RadialItem here, the slot index for the build ring, and the
    // group number, from 1, for the groups.
    for (const RadialSlot& slot : hud.radial.slots) {
      b.add(Control::radial_wedge, slot.rect, Anchor::ring, static_cast<i32>(slot.item));
    }
    b.add(Control::radial_hub, square_around(hud.radial.centre, 2 * hud.radial.hub), Anchor::ring);
  }
  for (u8 i = 0; hud.build_ring_open && i < hud.build_ring.slots.size(); ++i) {
    const BuildSlot& slot = hud.build_ring.slots[i];
    if (slot.kind != BuildWedgeKind::empty) b.add(Control::build_wedge, slot.rect, Anchor::ring, i);
  }
  const GroupRing& groups = hud.pad.group_ring;
  for (u8 group = 1; hud.pad.group_ring_shown && groups.inner < groups.outer && group <= group_count; ++group) {
    b.add(Control::group_wedge, square_around(group_wedge_point(groups, group), b.pt(32)), Anchor::ring, group);
  }
}

// Panels change sides as a whole, so that what is in them still reads from left to right.
void mirror(FrameBuilder& b) {
  Frame& frame = b.frame;
  // How far a panel moves: if handed takes the sheet from x 500 to 20, a button in it goes from
  // 520 to 40. The panels themselves must move last, or the shifts would be taken from places
  // already changed. Ring controls match no case below and stay where they are.
  const auto shift_of = [&b](const Rect& rect) { return b.view.handed(rect).x - rect.x; };
  for (std::size_t i = 0; i < frame.count; ++i) {
    Rect& rect = frame.controls[i].rect;
    if (b.anchors[i] == Anchor::free) rect = b.view.handed(rect);
    if (b.anchors[i] == Anchor::banner) rect.x += shift_of(frame.banner);
    if (b.anchors[i] == Anchor::placement) rect.x += shift_of(frame.placement);
    if (b.anchors[i] == Anchor::sheet) rect.x += shift_of(frame.sheet);
  }
  for (Cells* cells : {&frame.drawer_cells, &frame.more_cells}) {
    for (std::size_t i = 0; i < cells->count; ++i) cells->rects[i].x += shift_of(frame.sheet);
  }
  if (!empty(frame.drawer_area)) frame.drawer_area.x += shift_of(frame.sheet);
  for (Rect* rect : {&frame.minimap, &frame.top_bar, &frame.hint, &frame.banner, &frame.sheet, &frame.placement,
                     &frame.inner, &frame.overlay}) {
    *rect = b.view.handed(*rect);
  }
}

bool hidden(const FrameBuilder& b, std::size_t index) {
  const Rect& rect = b.frame.controls[index].rect;
  // Lying partly outside the safe area is enough to drop a control, even a wedge. Past that test
  // ring controls stay, while others go when a ring overlaps them or, unless they belong to the
  // sheet, when the sheet does.
  if (!holds(b.view.safe_area(), rect)) return true;
  if (b.anchors[index] == Anchor::ring) return false;
  if (b.anchors[index] != Anchor::sheet && overlap(rect, b.frame.sheet)) return true;
  for (std::size_t i = 0; i < b.frame.count; ++i) {
    if (b.anchors[i] == Anchor::ring && overlap(rect, b.frame.controls[i].rect)) return true;
  }
  return false;
}

Frame without_hidden_controls(const FrameBuilder& b) {
  Frame frame = b.frame;
  // Emptied, not just overwritten, as operator== on Frame also compares the entries past count.
  // The order is kept, so later ones still lie on top.
  frame.controls = {};
  frame.count = 0;
  for (std::size_t i = 0; i < b.frame.count; ++i) {
    if (!hidden(b, i)) frame.controls[frame.count++] = b.frame.controls[i];
  }
  return frame;
}

Rect tip_rect(const Viewport& view, Point at) {
  const Rect room = grown(view.safe_area(), -view.pt(8));
  const i32 width = std::min(view.pt(360), room.width), height = view.pt(56);
  // Above the point if there is room, else below: at one pixel per point and room.y 8, at.y 200
  // gives 128, while 70 would give -2 and so becomes 86.
  const i32 above = at.y - view.pt(16) - height, y = above < room.y ? at.y + view.pt(16) : above;
  return {std::max(room.x, std::min(at.x - width / 2, right(room) - width)),
          std::max(room.y, std::min(y, bottom(room) - height)), width, height};
}

// The nearest place that leaves all of `pictures` free.
std::optional<Rect> beside(const Rect& tip, std::span<const Rect> pictures, const Rect& room, i32 gap) {
  // Candidates are the tip's own x and y and those just clear of each picture's sides, tried in
  // every pairing. The tip's own place has distance 0, so it is kept if it is free and inside the
  // room.
  std::vector<i32> xs{tip.x}, ys{tip.y};
  for (const Rect& picture : pictures) {
    if (empty(picture)) continue;
    xs.insert(xs.end(), {right(picture) + gap, picture.x - gap - tip.width});
    ys.insert(ys.end(), {bottom(picture) + gap, picture.y - gap - tip.height});
  }
  std::optional<Rect> nearest;
  const auto way = [&tip](const Rect& at) { return std::abs(at.x - tip.x) + std::abs(at.y - tip.y); };
  for (const i32 x : xs) {
    for (const i32 y : ys) {
      const Rect at{x, y, tip.width, tip.height};
      const bool hidden = std::ranges::any_of(pictures, [&at](const Rect& picture) { return overlap(at, picture); });
      if (!hidden && holds(room, at) && (!nearest || way(at) < way(*nearest))) nearest = at;
    }
  }
  return nearest;
}

// The game's own pictures are drawn over it.
Rect place_tip(const Viewport& view, const Frame& frame, Point at) {
  const Rect column{0, 0, view.phone ? 0 : view.side_width, view.height}, tip = tip_rect(view, at);
  const auto beside_sheet = [&](i32 top, i32 end) {
    const Rect sheet{frame.sheet.x, top, frame.sheet.width, end - top};
    const std::array pictures{sheet, column, frame.top_bar, frame.minimap};
    return beside(tip, pictures, view.safe_area(), view.pt(8));
  };
  const auto more = frame.more_cells.all();
  // With no sheet that picture is empty and ignored. If no place is free, the tip keeps its first
  // place and may be covered.
  if (more.empty()) return beside_sheet(frame.sheet.y, bottom(frame.drawer_area)).value_or(tip);
  // The two buttons below those pictures are covered only where no other place is free.
  const auto free = beside_sheet(more.front().y, bottom(frame.sheet));
  return free ? *free : beside_sheet(more.front().y, bottom(more.back())).value_or(tip);
}

}  // namespace

// A pad needs no buttons on the screen, only to be told what is latched.
void arrange_gamepad(FrameBuilder& b) {
  const Rect field = b.view.field();
  const auto centred = [&](i32 width) { return b.view.centred(field.x, right(field), width); };
  const i32 width = std::min(b.pt(420), field.width - b.pt(16));
  b.frame.hint = {centred(width), field.y + b.pt(8), width, b.pt(28)};

  constexpr Control chips[] = {Control::queue, Control::add, Control::force};
  // Three chips at one pixel per point take 3 * 94 - 6 = 276 pixels, as the last has no gap after
  // it.
  const i32 count = b.hud.pad.force_shown ? 3 : 2, step = b.pt(88) + b.pt(6), y = bottom(b.frame.hint) + b.pt(4);
  for (i32 i = 0; i < count; ++i) b.add(chips[i], {centred(count * step - b.pt(6)) + i * step, y, b.pt(88), b.pt(30)});

  const Rect row{field.x + b.pt(12), bottom(field) - b.pt(8) - b.pt(40), field.width - 2 * b.pt(12), b.pt(40)};
  // A result equal to row.x is taken to mean that no chips were added, and then the overlay may
  // reach down into that row.
  const bool groups = b.add_group_chips(row, 52, 4) != row.x;
  const i32 top = y + b.pt(30) + b.pt(8), floor = (groups ? row.y : bottom(row)) - b.pt(8);
  b.set_overlay(field.x, top, right(field), floor);

  Rect panel = b.menu_panel(field.width, floor - top);
  panel.x = centred(panel.width);
  panel.y = b.view.centred(top, floor, panel.height);
  b.add_menu(panel, top, floor);
}

Frame lay_out(const Viewport& view, const HudState& hud) {
  if (!hud.active || view.width <= 0 || view.height <= 0) return {};
  FrameBuilder builder{view, hud};
  (hud.pad.hud ? arrange_gamepad : view.phone ? arrange_phone : arrange_tablet)(builder);
  add_rings(builder);
  if (view.left_handed) mirror(builder);
  Frame frame = without_hidden_controls(builder);
  if (hud.tip.until_ms != 0) frame.tip = place_tip(view, frame, hud.tip.at);
  return frame;
}

}  // namespace zq::ui::touch_hud
