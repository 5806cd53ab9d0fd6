// The rings of orders, of buildings and of groups, and the one that fills while a button is held.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/controls/touch/layer/paint-controls.h"
#include "base/enum-rows.h"
#include "present/world/viewport.h"

namespace zq::app::touch_paint {
namespace {

constexpr f32 pi = std::numbers::pi_v<f32>;

// The measures of one ring in pixels of the layer, with the painting the rings share. Wedge 0 is
// centred straight up and the others follow clockwise. It keeps a reference to the context, so it
// must not outlive it.
struct Ring {
  const PaintContext& c;
  Spot centre;
  f32 inner, outer;
  std::size_t wedges;

  // Both radii are scaled by the horizontal scale alone, which keeps the ring a circle even if the
  // two scales differ slightly.
  Ring(const PaintContext& context, Point middle, i32 from, i32 to, std::size_t count)
      : c(context), centre(c.spot(middle)), inner(c.spot({from, 0}).x), outer(c.spot({to, 0}).x), wedges(count) {}

  // Half the angle of a wedge, so the count must not be 0. With 8 wedges it is 22.5 degrees, and
  // wedge 2 points to 90 degrees, straight right.
  f32 half_wedge() const { return pi / static_cast<f32>(wedges); }
  f32 direction(std::size_t wedge) const { return 2 * half_wedge() * static_cast<f32>(wedge); }
  f32 caption_room() const { return 1.1f * (outer - inner); }
  f32 hub() const { return inner - c.pt(3); }

  void fill(std::size_t wedge) const {
    c.painter.fill_sector(centre, inner, outer, direction(wedge), half_wedge(), lit_colour);
  }
  void outline(std::size_t wedge, Rgba colour) const {
    c.painter.outline_sector(centre, inner, outer, direction(wedge), half_wedge(), c.pt(2), colour);
  }
  void paint_lines() const {
    constexpr Rgba separator_colour{8, 9, 7, 255};
    for (std::size_t wedge = 0; wedge < wedges; ++wedge) {
      // A line lies half a wedge past the middle of its wedge, on the border to the next. With 4
      // wedges the first is at 45 degrees.
      const f32 angle = direction(wedge) + half_wedge();
      const auto at = [&](f32 r) { return Spot{centre.x + r * std::sin(angle), centre.y - r * std::cos(angle)}; };
      c.painter.stroke_line(at(inner), at(outer - c.pt(1)), c.pt(1.5f), separator_colour);
    }
    // Moved in by half its thickness so that the line's outer side meets the ring's edge.
    c.painter.outline_circle(centre, outer - c.pt(0.5f), c.pt(1), hairline_colour);
  }
  void paint_hub(bool lit, bool pressed) const {
    c.painter.fill_circle(centre, hub(), face_colour(lit, pressed));
    if (!lit) c.painter.outline_circle(centre, hub(), c.pt(1), hairline_colour);
  }
  // Below the ring, or above it where the layer ends.
  void paint_hint(bool build_ring) const {
    const PadHint hint = ring_hint(build_ring, c.hud.pad);
    const Spot layer{static_cast<f32>(c.painter.clip().width), static_cast<f32>(c.painter.clip().height)};
    const f32 margin = c.pt(8), height = c.pt(26);
    // The 28 points are the margins paint_hint_in keeps free, and the one pixel more keeps
    // rounding from shrinking a hint that fits. If the layer's width is the limit, paint_hint_in
    // makes the text smaller.
    const f32 width = std::min(layer.x - 2 * margin, c.hint_width(hint, 9.5f, c.pt(16)) + c.pt(28) + 1);
    const f32 below = centre.y + outer + margin;
    // Pushed back inside the layer's sides. On a layer 400 wide with a margin of 8, a box of 100
    // around x = 380 starts at 292 instead of 330.
    const Area box{std::max(margin, std::min(centre.x - width / 2, layer.x - margin - width)),
                   below + height > layer.y - margin ? centre.y - outer - margin - height : below, width, height};
    c.panel(box, height / 2, panel_colour);
    c.paint_hint_in(hint, box);
  }
};

void paint_radial(const PaintContext& c) {
  const Radial& radial = c.hud.radial;
  const Ring ring{c, radial.centre, radial.hub, radial.radius, radial.slots.size()};
  c.painter.fill_circle(ring.centre, ring.outer, panel_colour);
  ring.paint_lines();
  for (std::size_t i = 0; i < radial.slots.size(); ++i) {
    const RadialSlot& slot = radial.slots[i];
    const bool filled =
        slot.available && (c.pressed(Control::radial_wedge, static_cast<u8>(slot.item)) || c.hud.pad.radial_aim == i);
    if (filled) ring.fill(i);
    if (!filled && slot.armed) ring.outline(i, lit_colour);
    const auto order = radial_order(slot.item);
    // A slot without an order is either the info slot or gets the dashed box.
    const Icon icon = order ? order_icon(*order) : slot.item == RadialItem::info ? Icon::info : Icon::dashed_box;
    // The repair slot is captioned as assisting while a tap would assist, though its item and icon
    // stay the same.
    const bool assists = slot.item == radial_item(Order::repair) && c.hud.tap_action == TapAction::assist;
    // Dark ink is for the lit fill only. An armed slot that is unavailable keeps its lit colour at
    // 0.4 opacity.
    const Rgba colour = filled ? ink_colour : dimmed(slot.armed ? lit_colour : label_colour, !slot.available);
    c.stack({{16, "", icon}, {8.5f, c.caption_words(assists ? "ASSIST" : radial_label(slot.item))}}, 3, c.spot(slot.at),
            ring.caption_room(), colour);
  }
  ring.paint_hub(radial.queue, c.pressed(Control::radial_hub, 0));
  // The room is 0.9 of the hub's diameter, as the caption sits where the circle is already
  // narrower.
  c.stack({{15, "", Icon::house}, {8.5f, c.caption_words("QUEUE")}}, 3, ring.centre, 1.8f * ring.hub(),
          radial.queue ? ink_colour : label_colour);
  // A ring that had to move away from its point shows where its order will go.
  if (!radial_hub_hit(radial, radial.origin)) {
    // Painted after the wedges and the hub, so the mark stays visible where the ring covers it.
    c.painter.outline_circle(c.spot(radial.origin), c.pt(7), c.pt(2), label_colour);
    c.painter.fill_circle(c.spot(radial.origin), c.pt(2), label_colour);
  }
  // The aim and the hint below are for the pad only; a ring opened by touch ends here.
  if (!c.hud.pad.ring_by_pad) return;
  c.painter.fill_circle(c.spot(c.hud.pad.aim_at), c.pt(4), label_colour);
  c.painter.outline_circle(c.spot(c.hud.pad.aim_at), c.pt(4), c.pt(1), ink_colour);
  ring.paint_hint(false);
}

void paint_build_wedge(const Ring& ring, u8 index) {
  using enum Icon;
  constexpr base::EnumRow<BuildWedgeKind, Icon> icons[] = {{BuildWedgeKind::empty, none},
                                                           {BuildWedgeKind::unit, grid},
                                                           {BuildWedgeKind::page_previous, chevron_left},
                                                           {BuildWedgeKind::page_next, chevron_right},
                                                           {BuildWedgeKind::fire_orders, crosshair},
                                                           {BuildWedgeKind::move_orders, arrow},
                                                           {BuildWedgeKind::on_off, power},
                                                           {BuildWedgeKind::cloak, four_arcs},
                                                           {BuildWedgeKind::info, info},
                                                           {BuildWedgeKind::self_destruct, warning}};
  // Stops the build if the rows leave the order of the enum, so a new kind needs its row in the
  // matching place.
  static_assert(base::rows_in_order(icons));
  const PaintContext& c = ring.c;
  const BuildSlot& slot = c.hud.build_ring.slots[index];
  if (slot.kind == BuildWedgeKind::empty) return;
  const bool aimed = c.hud.pad.build_aim == index, chosen = aimed && slot.enabled;
  // An aimed wedge that is not enabled gets a dimmed outline in place of the fill, so the aim
  // stays visible but does not look like a choice.
  if (aimed) chosen ? ring.fill(index) : ring.outline(index, dimmed(lit_colour));

  // A picture takes the place of icon and caption, hence the early return. A slot without one, or
  // a context without the interface surface, goes on to the icon below.
  if (const auto& picture = c.pictures[index]; c.interface && !empty(picture.canvas)) {
    const Rect& from = picture.source;
    c.painter.draw_rgb(c.interface->pixels, static_cast<i32>(c.interface->width), static_cast<i32>(c.interface->height),
                       {from.x, from.y, from.width, from.height}, c.area(picture.canvas), slot.enabled ? 1 : 0.4f);
    if (chosen) c.painter.outline_rounded_rect(c.area(picture.canvas), c.pt(2), c.pt(2), label_colour);
    return;
  }
  std::string caption = c.caption_words(control_label(Control::build_wedge, index, c.hud));
  // The number queued stands in only when the wedge has no caption of its own; 0 is not shown.
  if (caption.empty() && slot.queued != 0) caption = std::to_string(slot.queued);
  c.stack({{18, "", base::said_of(icons, slot.kind)}, {8.5f, caption}}, 3, centre_of(c.area(slot.rect)),
          ring.caption_room(), chosen ? ink_colour : dimmed(label_colour, !slot.enabled));
}

void paint_build_ring(const PaintContext& c) {
  const BuildRing& build = c.hud.build_ring;
  const Ring ring{c, build.centre, build.hub, build.radius, build.slots.size()};
  c.painter.fill_circle(ring.centre, ring.outer, panel_colour);
  ring.paint_lines();
  // The counter is a u8, so the ring must have fewer than 256 slots for the loop to end.
  for (u8 i = 0; i < build.slots.size(); ++i) paint_build_wedge(ring, i);
  ring.paint_hub(false, false);
  c.text_centred(c.caption_words(build.orders ? "ORDERS" : "BUILD"), 8.5f, ring.centre, 1.8f * ring.hub(),
                 muted_colour);
  ring.paint_hint(true);
}

void paint_group_ring(const PaintContext& c) {
  const GroupRing& groups = c.hud.pad.group_ring;
  const Ring ring{c, groups.centre, groups.inner, groups.outer, group_count};
  // Half an angle of pi to each side gives the whole ring and leaves its middle open, as this ring
  // has no hub.
  c.painter.fill_sector(ring.centre, ring.inner, ring.outer, 0, pi, panel_colour);
  ring.paint_lines();
  // Groups count from 1 and wedges from 0, so group 3 fills wedge 2. The sizes are looked up by
  // the group's own number and need an entry for group_count itself.
  for (u8 group = 1; group <= group_count; ++group) {
    const bool aimed = groups.aimed == group;
    if (aimed) ring.fill(group - 1u);
    if (!aimed && c.hud.selection_group == group) ring.outline(group - 1u, lit_colour);
    const u16 units = c.hud.group_sizes[group];
    // An empty group passes an empty second line, which takes no height in the stack, so its
    // number stands alone in the middle and is dimmed.
    c.stack({{12, std::to_string(group)}, {7, units ? std::to_string(units) : ""}}, 2,
            c.spot(group_wedge_point(groups, group)), ring.outer - ring.inner,
            dimmed(aimed ? ink_colour : label_colour, units == 0));
  }
}

void paint_hold_ring(const PaintContext& c) {
  const Spot centre = c.spot(c.hud.pad.hold_at);
  const f32 half_angle = pi * std::min(c.hud.pad.hold_progress, 1.0f);
  c.painter.outline_circle(centre, c.pt(22), c.pt(4), with_opacity(danger_colour, 0.35f));
  // Middle and half width of the arc are the same angle, so it starts at the top and grows
  // clockwise. At a progress of 0.25 both are 45 degrees and the arc runs from 0 to 90. Progress
  // above 1 was cut to 1 so that it ends at a full circle.
  c.painter.stroke_arc(centre, c.pt(22), half_angle, half_angle, c.pt(4), danger_colour);
}

}  // namespace

void paint_rings(const PaintContext& c) {
  // These are separate tests, not a choice: if several are set, the later ring lies on top.
  if (c.hud.radial_open) paint_radial(c);
  if (c.hud.build_ring_open) paint_build_ring(c);
  if (c.hud.pad.group_ring_shown) paint_group_ring(c);
  if (c.hud.pad.hold_progress > 0) paint_hold_ring(c);
}

}  // namespace zq::app::touch_paint
