// Order commands: the buttons that arm what the next click on the battlefield does.
#pragma once

#include <string_view>

#include "sim/orders/selection/gameplay-input.h"
#include "ui/hud/panel-hosts.h"

namespace zq::ui::hud {

struct OrderButton {
  std::string_view name;
  sim::gameplay_input::OrderCommand command;  // `click` for STOP, which arms nothing
  const char* sound;
};
// The first that occurs in a gadget's name; null for other gadgets.
const OrderButton* order_button_of(std::string_view gadget);

// `pressed` false takes the command back. False for a gadget that is no such button.
bool order_panel_command(World& world, const char* gadget, bool pressed, const HudEvents& events);

}  // namespace zq::ui::hud
