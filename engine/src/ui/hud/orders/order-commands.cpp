/*
 * Finds the order behind a panel button, then either gives it at once or arms the pointer so that
 * it waits for a click. Lookups by gadget name and by command share one search over the order
 * table, in which the first match wins.
 */
#include "ui/hud/orders/order-commands.h"

#include <algorithm>

#include "sim/orders/selection/gameplay-input.h"
#include "view/pointer.h"

namespace zq::ui::hud {
namespace {

using sim::gameplay_input::OrderCommand;

template <class Test>
const OrderButton* find_button(Test test) {
  const auto buttons = order_buttons();
  const auto found = std::ranges::find_if(buttons, test);
  return found == buttons.end() ? nullptr : &*found;
}

}  // namespace

const OrderButton* order_button_of(std::string_view gadget) {
  return find_button([gadget](const OrderButton& button) { return gadget.find(button.name) != gadget.npos; });
}

const OrderButton* order_button_of(OrderCommand command) {
  return find_button([command](const OrderButton& button) { return button.command == command; });
}

bool given_at_once(const OrderButton& button) {
  return !needs_a_click(data::mission_types::order_kind_of(button.command));
}

bool order_offered(const OrderPanelState& selected, const OrderButton& button) {
  // A button without an ability of its own is offered to any selection.
  if (button.command != OrderCommand::blast) return !button.ability || selected.orders & order_bits_of(button.ability);
  return (selected.extra & 1) && !(selected.orders & order_bit::load);  // which has its place on the panel
}

bool order_panel_command(WorldView& view, const char* gadget, bool pressed, const HudEvents& events) {
  const OrderButton* button = gadget ? order_button_of(gadget) : nullptr;
  if (!button) return false;
  using namespace sim::gameplay_input;
  const bool at_once = given_at_once(*button);
  set_pointer_flags(view, static_cast<u8>(pointer_flags(view) & ~pointer_flag::radar_locked));
  // An order given at once puts the pointer back to a plain click, so a command armed earlier
  // doesn't linger. The same happens when a button is released.
  set_pointer_command(view, pressed && !at_once ? button->command : OrderCommand::click);
  if (at_once) tell(events.state_order, events.user_data, button->name.data(), 0);
  tell(events.play, events.user_data, button->sound);
  return true;
}

}  // namespace zq::ui::hud
