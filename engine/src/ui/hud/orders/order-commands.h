// Order commands: all that a player tells units to do with a button and a click.
#pragma once

#include <string_view>

#include "data/mission-types.h"
#include "ui/hud/orders/order-summary.h"

namespace zq {
struct WorldView;
}

namespace zq::ui::hud {

using data::mission_types::order_buttons;
using data::mission_types::OrderButton;

// The first that occurs in a gadget's name; null for other gadgets.
const OrderButton* order_button_of(std::string_view gadget);
const OrderButton* order_button_of(sim::gameplay_input::OrderCommand command);

bool given_at_once(const OrderButton& button);  // without a click on the battlefield
bool order_offered(const OrderPanelState& selected, const OrderButton& button);

// `pressed` false takes the command back. False for a gadget that is no such button.
bool order_panel_command(WorldView& view, const char* gadget, bool pressed, const HudEvents& events);

}  // namespace zq::ui::hud
