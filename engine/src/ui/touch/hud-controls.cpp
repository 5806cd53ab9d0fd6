#include "ui/touch/hud-controls.h"

#include <algorithm>

#include "base/enum-rows.h"
#include "ui/hud/orders/order-commands.h"

namespace zq::ui::touch_hud {
namespace {

using data::mission_types::order_kind_of;
using sim::gameplay_input::OrderCommand;
using sim::gameplay_input::OrderCursor;

struct OrderRow {
  Order order;
  OrderCommand command;
  TapAction tap = TapAction::none;
};
constexpr OrderRow order_rows[] = {{Order::move, OrderCommand::move, TapAction::move},
                                   {Order::attack, OrderCommand::attack, TapAction::attack},
                                   {Order::patrol, OrderCommand::patrol, TapAction::patrol},
                                   {Order::guard, OrderCommand::defend, TapAction::guard},
                                   {Order::stop, OrderCommand::stop},
                                   {Order::d_gun, OrderCommand::blast, TapAction::d_gun},
                                   {Order::reclaim, OrderCommand::reclaim, TapAction::reclaim},
                                   {Order::repair, OrderCommand::repair, TapAction::repair},
                                   {Order::capture, OrderCommand::capture, TapAction::capture},
                                   {Order::load, OrderCommand::load, TapAction::load},
                                   {Order::unload, OrderCommand::unload, TapAction::unload}};
static_assert(std::size(order_rows) == order_count && base::rows_in_order(order_rows, &OrderRow::order));
static_assert(static_cast<std::size_t>(RadialItem::info) == order_count);

template <typename Value>
std::optional<Order> order_with(Value OrderRow::*field, Value value) {
  const auto* const row = std::ranges::find(order_rows, value, field);
  return row == std::end(order_rows) ? std::nullopt : std::optional{static_cast<Order>(row - order_rows)};
}

OrderCommand command_of(Order order) { return order_rows[static_cast<std::size_t>(order)].command; }

}  // namespace

DeviceClass classify_device(i32 width, i32 height) {
  constexpr i32 smallest_tablet = 460;
  return std::min(width, height) < smallest_tablet ? DeviceClass::phone : DeviceClass::tablet;
}

std::string_view order_name(Order order) { return hud::order_button_of(command_of(order))->name; }
std::string_view order_label(Order order) { return order_kind_of(command_of(order)).texts.label; }
std::string_view order_ring_help(Order order) { return order_kind_of(command_of(order)).texts.ring_help; }

bool order_wants_unit(Order order) {
  return order_kind_of(command_of(order)).bits.order & data::mission_types::order_flag::has_target;
}

std::optional<Order> radial_order(RadialItem item) {
  return item < RadialItem::info ? std::optional{static_cast<Order>(item)} : std::nullopt;
}

std::optional<Order> order_of(TapAction action) {
  if (action == TapAction::none) return {};
  return action == TapAction::assist ? Order::repair : order_with(&OrderRow::tap, action);
}

// Most cursors are those of the orders.
TapAction tap_action_of(OrderCursor cursor) {
  switch (cursor) {
    case OrderCursor::air_strike:
    case OrderCursor::too_far:
      return TapAction::attack;
    case OrderCursor::revive:
      return TapAction::repair;
    case OrderCursor::pickup:
      return TapAction::load;
    case OrderCursor::teleport:
      return TapAction::move;
    case OrderCursor::select:
      return TapAction::select;
    case OrderCursor::find_site:
      return TapAction::build;
    default:
      break;
  }
  const auto* const row = std::ranges::find(
      order_rows, cursor, [](const OrderRow& order) { return order_kind_of(order.command).button.cursor; });
  return row == std::end(order_rows) ? TapAction::none : row->tap;
}

TapAction armed_tap_action(OrderCommand armed) {
  if (armed == OrderCommand::build_site) return TapAction::build;
  const auto order = order_with(&OrderRow::command, armed);
  return order ? order_rows[static_cast<std::size_t>(*order)].tap : TapAction::none;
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
  if (state.held && !state.used && now_ms < state.pressed_ms + hold_ms) state.latched = !state.latched;
  cancel(latch);
}

void Latches::cancel(Latch latch) { record(latch) = {latched(latch)}; }

void Latches::used(ActionClass action, LatchMode mode) {
  Record& state = record(latch_for(action));
  state.used = state.held;
  if (mode == LatchMode::one_action) state.latched = false;
}

}  // namespace zq::ui::touch_hud
