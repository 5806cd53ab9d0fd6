/*
 * Works out where rings lie and which wedge a point means. Each ring gets a centre that fits the
 * view first, and the places of its wedges follow from that. slot_point turns a slot into a point
 * and wedge_at turns a point back into a slot; both count clockwise from the top and must agree,
 * or a finger would choose a wedge other than the one under it. Hits here go by angle and
 * distance, not by the slots' squares.
 */
#include "ui/touch/hud-rings.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace zq::ui::touch_hud {
namespace {

constexpr f64 turn = 2 * std::numbers::pi;

// As near to `wanted` as a ring of that radius fits.
Point fitting_centre(Point wanted, i32 radius, const Viewport& view) {
  Rect area = radial_area(view);
  if (std::min(area.width, area.height) < 2 * radius) area = view.safe_area();
  const auto along = [radius](i32 at, i32 start, i32 extent) {
    // With radius 128 in 0 to 1000, 50 becomes 128 and 990 becomes 872. An extent of 200 is too
    // small and gives its middle, 100; this case must come first, as std::clamp needs a lower
    // bound that isn't above the upper.
    return extent < 2 * radius ? (2 * start + extent) / 2 : std::clamp(at, start + radius, start + extent - radius);
  };
  return {along(wanted.x, area.x, area.width), along(wanted.y, area.y, area.height)};
}

RingShape shape_at(Point origin, const Viewport& view) {
  return {origin, fitting_centre(origin, view.pt(128), view), view.pt(44), view.pt(128)};
}

Point slot_point(const RingShape& ring, std::size_t slot, std::size_t count, const Viewport& view) {
  // Halfway between the hub at 44 and the rim at 128. Slot 3 of 12 is a quarter turn, so it lies
  // 86 points to the right of the centre.
  constexpr f64 orbit = 86;  // points
  const f64 angle = turn * static_cast<f64>(slot) / static_cast<f64>(count);
  return {ring.centre.x + view.pt(static_cast<f32>(std::round(std::sin(angle) * orbit))),
          ring.centre.y - view.pt(static_cast<f32>(std::round(std::cos(angle) * orbit)))};
}

f64 distance_from(const RingShape& ring, Point point) {
  return std::hypot(point.x - ring.centre.x, point.y - ring.centre.y);
}

// A finger just outside the ring still means it.
std::optional<u8> wedge_at(const RingShape& ring, Point point, u8 count, const Viewport& view) {
  const f64 distance = distance_from(ring, point);
  // The edge of the hub belongs to the hub, as radial_hub_hit takes it too. A ring that was never
  // made has radius 0 and no wedges to hit.
  if (ring.radius <= 0 || distance <= ring.hub || distance > ring.radius + 22.0 * view.unit()) return {};
  // The angle is 0 at the top and grows clockwise; adding 1 keeps it positive, and 0.5 rounds to
  // the nearest wedge. With 12 wedges, straight right gives 1.25 * 12 + 0.5 = 15.5, and 15 % 12 is
  // 3. Just left of the top wraps to 0.
  const f64 turns = std::atan2(point.x - ring.centre.x, ring.centre.y - point.y) / turn + 1;
  return static_cast<u8>(static_cast<i32>(turns * count + 0.5) % count);
}

}  // namespace

const RadialSlot* Radial::slot_of(RadialItem item) const {
  const auto found = std::ranges::find(slots, item, &RadialSlot::item);
  return found == slots.end() ? nullptr : &*found;
}

Radial make_radial(Point origin, const RadialAvailability& availability, const Viewport& view) {
  using enum RadialItem;
  const auto offers = [&](Order order) {
    return std::ranges::find(availability.orders, order) != availability.orders.end();
  };
  // The index is the place on the ring, so an order that isn't available still keeps its place.
  // Slot 3 is shared: load gives way while blast is offered.
  const RadialItem items[] = {radial_item(Order::move),
                              radial_item(Order::patrol),
                              radial_item(Order::attack),
                              radial_item(offers(Order::blast) ? Order::blast : Order::load),
                              radial_item(Order::capture),
                              radial_item(Order::stop),
                              info,
                              type,
                              radial_item(Order::reclaim),
                              radial_item(Order::repair),
                              radial_item(Order::unload),
                              radial_item(Order::defend)};
  static_assert(std::extent_v<decltype(items)> == std::tuple_size_v<decltype(Radial::slots)>);
  Radial radial{shape_at(origin, view)};
  for (std::size_t i = 0; i < radial.slots.size(); ++i) {
    const RadialItem item = items[i];
    const auto order = radial_order(item);
    const bool available = order ? offers(*order) : item == info ? availability.info : availability.type;
    const Point at = slot_point(radial, i, radial.slots.size(), view);
    radial.slots[i] = {item, available, availability.armed == item, square_around(at, view.pt(44)), at};
  }
  return radial;
}

std::optional<RadialItem> radial_hit(const Radial& radial, Point point, const Viewport& view) {
  const auto slot = wedge_at(radial, point, static_cast<u8>(radial.slots.size()), view);
  return slot ? std::optional{radial.slots[*slot].item} : std::nullopt;
}

bool radial_hub_hit(const Radial& radial, Point point) { return distance_from(radial, point) <= radial.hub; }

BuildRing make_build_ring(Point origin, const BuildRingContent& content, const Viewport& view) {
  BuildRing ring{shape_at(origin, view), content};
  for (std::size_t i = 0; i < ring.slots.size(); ++i) {
    BuildSlot& slot = ring.slots[i];
    slot.enabled = slot.enabled && slot.kind != BuildWedgeKind::empty;
    slot.rect = square_around(slot_point(ring, i, ring.slots.size(), view), view.pt(56));
  }
  return ring;
}

// Not called by the engine.
std::optional<u8> build_ring_hit(const BuildRing& ring, Point point, const Viewport& view) {
  const auto slot = wedge_at(ring, point, static_cast<u8>(ring.slots.size()), view);
  return slot && ring.slots[*slot].kind != BuildWedgeKind::empty ? slot : std::nullopt;
}

GroupRing make_group_ring(const Viewport& view) {
  const i32 outer = view.pt(84);
  const PhoneGeometry phone = phone_geometry(view, false);
  // Its lower left corner: beside the left column, above the row of groups.
  const Point corner = view.phone
                           ? Point{phone.column_right + view.pt(12), phone.bottom_row - view.pt(8)}
                           : Point{view.field().x + view.pt(100), bottom(view.field()) - 2 * view.pt(8) - view.pt(52)};
  // The corner is the lower left one, so the top is two radii up. The change of sides happens
  // here, since mirror in the layout leaves rings alone.
  const Rect place = view.handed({corner.x, corner.y - 2 * outer, 2 * outer, 2 * outer});
  return {fitting_centre(middle(place), outer, view), view.pt(28), outer};
}

Point group_wedge_point(const GroupRing& ring, u8 group) {
  // Group 1 is at the top and each next one 40 degrees on. With inner 28 and outer 84 the radius
  // is 56, so group 4, at 120 degrees, lies 48 right of the centre and 28 below it.
  const f64 angle = turn * (group - 1) / group_count, radius = (ring.inner + ring.outer) / 2.0;
  return {ring.centre.x + static_cast<i32>(std::lround(std::sin(angle) * radius)),
          ring.centre.y - static_cast<i32>(std::lround(std::cos(angle) * radius))};
}

}  // namespace zq::ui::touch_hud
