// Order commands: all that a player tells units to do with a button and a click. A new one is a row in the source.
#pragma once

#include <span>
#include <string_view>

#include "sim/orders/selection/order-command.h"
#include "ui/hud/orders/order-summary.h"

namespace zq::ui::hud {

struct OrderButton {
  std::string_view name;                      // part of its gadget's name
  sim::gameplay_input::OrderCommand command;  // `stop` waits for no click
  u16 ability;                                // `order_bit`; 0 for the special attack
  const char* sound;
  const char* prompt;          // while it waits for its click
  std::string_view label;      // on the engine's own buttons
  std::string_view help;       // of the button
  std::string_view ring_help;  // of its place in the ring that opens where a finger is held
};
std::span<const OrderButton> order_buttons();
// The first that occurs in a gadget's name; null for other gadgets.
const OrderButton* order_button_of(std::string_view gadget);
const OrderButton* order_button_of(sim::gameplay_input::OrderCommand command);

bool order_offered(const OrderPanelState& selected, const OrderButton& button);

// `pressed` false takes the command back. False for a gadget that is no such button.
bool order_panel_command(World& world, const char* gadget, bool pressed, const HudEvents& events);

}  // namespace zq::ui::hud
