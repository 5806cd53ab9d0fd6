// The controls that fingers and gamepads find over a match, and the latches that stand in for Shift.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>

#include "base/numbers.h"
#include "data/order-command.h"
#include "ui/display-layout/layout-mapping.h"
#include "ui/engine-settings/choices.h"

namespace zq::ui::touch_hud {

using display_layout::Point;
using display_layout::Rect;

enum class DeviceClass : u8 { tablet, phone };
DeviceClass classify_device(i32 width, i32 height);  // in points

using Order = sim::gameplay_input::OrderCommand;

// What a tap does, and what a wedge of the order ring does: give the order of the same number, or one of these.
enum class TapAction : u8 { none, build = static_cast<u8>(Order::build_site), select = 0xF0, assist, place };
enum class RadialItem : u8 { info = 0xF0, type };
constexpr TapAction tap_action(Order order) { return TapAction{static_cast<u8>(order)}; }
constexpr RadialItem radial_item(Order order) { return RadialItem{static_cast<u8>(order)}; }

// clang-format off
enum class Control : u8 {
  none, queue, add, times_five, clear, select, store, group, pause, speed, chat, centre, follow, next,
  info, menu, build, zoom_out, zoom_in, rail_order, more, build_tab, orders_tab, close_drawer, page_previous, page_next,
  cancel_placement, cancel_order, menu_item, more_action, radial_wedge, radial_hub,
  dismiss,  // all that lies outside an open sheet or ring
  force, build_wedge, group_wedge
};
enum class BuildWedgeKind : u8 {
  empty, unit, page_previous, page_next, fire_orders, move_orders, on_off, cloak, info, self_destruct
};
// clang-format on
enum class Sheet : u8 { none, select, speed, phone_menu, more, drawer };
enum class MenuAction : u8 { none, game_menu, slower, faster, chat };

std::span<const Order> orders_by_priority();  // where room is short, the first ones are offered
std::string_view order_name(Order order);     // of the game's own button
std::string_view order_label(Order order);
std::string_view order_ring_help(Order order);
std::optional<Order> radial_order(RadialItem item);
std::optional<Order> order_of(TapAction action);
TapAction tap_action_of(sim::gameplay_input::OrderCursor cursor);
TapAction armed_tap_action(sim::gameplay_input::OrderCommand armed);  // none while nothing is armed

struct ControlRect {
  Control control = Control::none;
  u8 item = 0;  // which group, menu item, slot or wedge
  Rect rect = {};
  bool same_as(const ControlRect& other) const { return control == other.control && item == other.item; }
  bool self_destructs() const { return control == Control::more_action && item == 1; }
  bool operator==(const ControlRect&) const = default;
};

enum class ActionClass : u8 { selection, order, build_button };
enum class Latch : u8 { queue, add, times_five };
using LatchMode = engine_settings::TouchLatches;
ActionClass action_class(TapAction action);
Latch latch_for(ActionClass action);
std::optional<Latch> control_latch(Control control);

// A short press switches a latch on or off. A long one, or one during which it served, counts only while it lasts.
class Latches {
 public:
  void press(Latch latch, u64 now_ms);
  void release(Latch latch, u64 now_ms, u32 hold_ms);
  void cancel(Latch latch);  // of a press
  void used(ActionClass action, LatchMode mode);
  void clear() { *this = {}; }

  bool active(Latch latch) const { return latched(latch) || held(latch); }
  bool latched(Latch latch) const { return records_[static_cast<std::size_t>(latch)].latched; }
  bool held(Latch latch) const { return records_[static_cast<std::size_t>(latch)].held; }
  bool operator==(const Latches&) const = default;

 private:
  struct Record {
    bool latched = false, held = false, used = false;
    u64 pressed_ms = 0;
    bool operator==(const Record&) const = default;
  };
  Record& record(Latch latch) { return records_[static_cast<std::size_t>(latch)]; }
  std::array<Record, 3> records_{};
};

inline bool empty(const Rect& rect) { return rect.width < 1 || rect.height < 1; }
inline i32 right(const Rect& rect) { return rect.x + rect.width; }
inline i32 bottom(const Rect& rect) { return rect.y + rect.height; }
inline Point middle(const Rect& rect) { return {rect.x + rect.width / 2, rect.y + rect.height / 2}; }
inline bool contains(const Rect& rect, Point p) {
  return p.x >= rect.x && p.x < right(rect) && p.y >= rect.y && p.y < bottom(rect);
}
inline bool holds(const Rect& outer, const Rect& inner) {
  return inner.x >= outer.x && inner.y >= outer.y && right(inner) <= right(outer) && bottom(inner) <= bottom(outer);
}
inline bool overlap(const Rect& a, const Rect& b) {
  return !empty(a) && !empty(b) && a.x < right(b) && b.x < right(a) && a.y < bottom(b) && b.y < bottom(a);
}
inline Rect grown(const Rect& rect, i32 by) {
  return {rect.x - by, rect.y - by, rect.width + 2 * by, rect.height + 2 * by};
}
inline Rect square_around(Point centre, i32 side) { return {centre.x - side / 2, centre.y - side / 2, side, side}; }

}  // namespace zq::ui::touch_hud
