/*
 * Translates between orders, taps, ring wedges and cursors, and keeps the latches. An order, its
 * tap and its wedge share one number, so a cast leads from one to the other, and numbers from 0xF0
 * up stand for other actions. A cursor is matched against the orders by priority. Each latch has
 * one record that press, used and release pass on, so that release can tell a short press from one
 * that served.
 */
#include "ui/touch/hud-controls.h"

#include <algorithm>
#include <vector>

#include "ui/hud/orders/order-commands.h"

namespace zq::ui::touch_hud {
namespace {

using data::mission_types::order_kind_of;
using sim::gameplay_input::OrderCursor;

}  // namespace

DeviceClass classify_device(i32 width, i32 height) {
  // The shorter side decides, so turning the device keeps its class: 800 by 459 is a phone, 800 by
  // 460 a tablet.
  constexpr i32 smallest_tablet = 460;
  return std::min(width, height) < smallest_tablet ? DeviceClass::phone : DeviceClass::tablet;
}

std::span<const Order> orders_by_priority() {
  // Built on the first call and kept, so the span stays valid. Buttons not in the fixed list
  // follow in their own order, without repeats.
  static const std::vector<Order> all = [] {
    std::vector<Order> orders{Order::move,    Order::attack,  Order::patrol, Order::defend, Order::stop, Order::repair,
                              Order::reclaim, Order::capture, Order::load,   Order::unload, Order::blast};
    for (const hud::OrderButton& button : hud::order_buttons()) {
      if (std::ranges::find(orders, button.command) == orders.end()) orders.push_back(button.command);
    }
    return orders;
  }();
  return all;
}

std::string_view order_name(Order order) { return order_kind_of(order).button.name; }
std::string_view order_label(Order order) { return order_kind_of(order).texts.label; }
std::string_view order_ring_help(Order order) { return order_kind_of(order).texts.ring_help; }

std::optional<Order> radial_order(RadialItem item) {
  return item < RadialItem::info ? std::optional{static_cast<Order>(item)} : std::nullopt;
}

std::optional<Order> order_of(TapAction action) {
  if (action == TapAction::assist) return Order::repair;
  const auto order = static_cast<Order>(action);
  return order_name(order).empty() ? std::nullopt : std::optional{order};
}

// Most cursors are those of the orders.
TapAction tap_action_of(OrderCursor cursor) {
  switch (cursor) {
    case OrderCursor::air_strike:
    case OrderCursor::too_far:
      return tap_action(Order::attack);
    case OrderCursor::revive:
      return tap_action(Order::repair);
    case OrderCursor::pickup:
      return tap_action(Order::load);
    case OrderCursor::teleport:
      return tap_action(Order::move);
    case OrderCursor::select:
      return TapAction::select;
    case OrderCursor::find_site:
      return TapAction::build;
    default:
      break;
  }
  // Where orders share a cursor, the first by priority that needs a click wins.
  for (const Order order : orders_by_priority()) {
    const data::mission_types::OrderKind& kind = order_kind_of(order);
    if (kind.button.cursor == cursor && needs_a_click(kind)) return tap_action(order);
  }
  return TapAction::none;
}

TapAction armed_tap_action(Order armed) {
  const bool waits = order_of(tap_action(armed)) && needs_a_click(order_kind_of(armed));
  return waits || armed == Order::build_site ? tap_action(armed) : TapAction::none;
}

// Not called by the engine.
ActionClass action_class(TapAction action) {
  return action == TapAction::select ? ActionClass::selection : ActionClass::order;
}

Latch latch_for(ActionClass action) {
  if (action == ActionClass::selection) return Latch::add;
  return action == ActionClass::order ? Latch::queue : Latch::times_five;
}

std::optional<Latch> control_latch(Control control) {
  if (control == Control::queue) return Latch::queue;
  if (control == Control::add) return Latch::add;
  if (control == Control::times_five) return Latch::times_five;
  return {};
}

void Latches::press(Latch latch, u64 now_ms) { record(latch) = {latched(latch), true, false, now_ms}; }

void Latches::release(Latch latch, u64 now_ms, u32 hold_ms) {
  Record& state = record(latch);
  // With a press at 1000 and hold_ms 300, a release at 1299 switches the latch and one at 1300
  // leaves it. After a cancel, held is false, so a late release changes nothing. The call to
  // cancel comes last because it wipes the fields read here.
  if (state.held && !state.used && now_ms < state.pressed_ms + hold_ms) state.latched = !state.latched;
  cancel(latch);
}

void Latches::cancel(Latch latch) { record(latch) = {latched(latch)}; }

void Latches::used(ActionClass action, LatchMode mode) {
  Record& state = record(latch_for(action));
  // Marks a running press as having served, so its release won't switch the latch. With one_action
  // the latch drops at once, yet active stays true while the press is held.
  state.used = state.held;
  if (mode == LatchMode::one_action) state.latched = false;
}

}  // namespace zq::ui::touch_hud
