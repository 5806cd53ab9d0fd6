#include "ui/hud/orders/order-commands.h"

#include <algorithm>

#include "base/ascii.h"
#include "sim/orders/selection/gameplay-input.h"

namespace zq::ui::hud {
namespace {

using sim::gameplay_input::OrderCommand;

constexpr u8 radar_scroll_flag = 8;  // of the pointer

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

const OrderButton* order_button_with(char key) {
  return find_button(
      [key](const OrderButton& button) { return button.key && base::lower(button.key) == base::lower(key); });
}

bool order_offered(const OrderPanelState& selected, const OrderButton& button) {
  if (button.command != OrderCommand::blast) return !button.ability || selected.orders & order_bits_of(button.ability);
  return (selected.extra & 1) && !(selected.orders & order_bit::load);  // which has its place on the panel
}

bool order_panel_command(World& world, const char* gadget, bool pressed, const HudEvents& events) {
  const OrderButton* button = gadget ? order_button_of(gadget) : nullptr;
  if (!button) return false;
  using namespace sim::gameplay_input;
  const bool stops = button->command == OrderCommand::stop;
  set_pointer_flags(world, static_cast<u8>(pointer_flags(world) & ~radar_scroll_flag));
  set_pointer_command(world, pressed && !stops ? button->command : OrderCommand::click);
  if (stops) tell(events.state_order, events.user_data, "STOP", 0);
  tell(events.play, events.user_data, button->sound);
  return true;
}

}  // namespace zq::ui::hud
