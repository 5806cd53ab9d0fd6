// Rings: menus around a point of the battlefield. Their wedges are counted clockwise from the top.
#pragma once

#include <string>
#include <vector>

#include "ui/touch/viewport.h"

namespace zq::ui::touch_hud {

struct RingShape {
  Point origin;  // where it was asked for
  Point centre;  // where there was room
  i32 hub = 0, radius = 0;
  bool operator==(const RingShape&) const = default;
};

// --- Orders ---

struct RadialAvailability {
  std::vector<Order> orders;
  bool info = false, type = false;
  std::optional<RadialItem> armed = {};  // what a tap would give
};
struct RadialSlot {
  RadialItem item = radial_item(Order::move);
  bool available = false, armed = false;
  Rect rect;
  Point at;
  bool operator==(const RadialSlot&) const = default;
};
struct Radial : RingShape {
  std::array<RadialSlot, 12> slots{};
  u16 unit = 0;        // under the origin
  bool queue = false;  // switched with the hub
  const RadialSlot* slot_of(RadialItem item) const;
  bool operator==(const Radial&) const = default;
};
Radial make_radial(Point origin, const RadialAvailability& availability, const Viewport& view);
std::optional<RadialItem> radial_hit(const Radial& radial, Point point, const Viewport& view);  // available or not
bool radial_hub_hit(const Radial& radial, Point point);

// --- What a unit builds, or its standing orders ---

struct BuildSlot {
  BuildWedgeKind kind = BuildWedgeKind::empty;
  i16 gadget = -1;  // of the side column, that it presses
  u16 queued = 0;
  bool enabled = false;
  Rect rect = {};
  bool operator==(const BuildSlot&) const = default;
};
struct BuildRingContent {
  std::array<BuildSlot, 8> slots{};
  bool orders = false;
  bool operator==(const BuildRingContent&) const = default;
};
struct BuildRing : RingShape, BuildRingContent {
  bool operator==(const BuildRing&) const = default;
};
BuildRing make_build_ring(Point origin, const BuildRingContent& content, const Viewport& view);
std::optional<u8> build_ring_hit(const BuildRing& ring, Point point, const Viewport& view);

// --- The nine groups ---

inline constexpr u8 group_count = 9;
struct GroupRing {
  Point centre;
  i32 inner = 0, outer = 0;
  u8 aimed = 0;  // a group, 0 for none
  bool operator==(const GroupRing&) const = default;
};
GroupRing make_group_ring(const Viewport& view);
Point group_wedge_point(const GroupRing& ring, u8 group);

}  // namespace zq::ui::touch_hud
