// Order panel host: how the rules of the side column reach the open page, the match and the sounds.
#pragma once

#include <string_view>

#include "ui/hud/orders/order-panel.h"

namespace zq {
struct WorldView;
}
namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;
struct HudPage;

// Each is good for the call that it is handed to.
ui::hud::UnitTable order_panel_table(const sim::match_runtime::Match*);
ui::hud::PanelControls order_panel_controls(Runtime&);
ui::hud::HudEvents order_panel_events(Runtime&);
ui::hud::PanelLoader order_panel_loader(Runtime&);
ui::hud::BuildPanelHost build_panel_host(Runtime&);

// The state lies partly in the match, where the rules of selection change it.
ui::hud::OrderPanelState order_panel_load(const WorldView&, const HudPage&);
void order_panel_store(WorldView&, HudPage&, const ui::hud::OrderPanelState& state);
ui::hud::SelectionSummary summarize_order_panel(const sim::match_runtime::Match&, ui::hud::OrderPanelState& state);

void show_match_orders_page(Runtime&);
void toggle_order_button(Runtime&, const std::string& name);  // of a standing order or a switch, shown or not

std::string_view match_hud_action(std::string_view gadget);  // its name without that of the side
bool order_command_available(Runtime&, std::string_view command);

// A change of a standing order or a switch; false for an order that the unit doesn't know.
bool give_state_order(Runtime&, u16 unit, const char* order, i32 value);
// Any kind of order, as the console gives it: to the selected units, at the unit under the pointer if it takes one.
void issue_group_mission(Runtime&, u8 kind, i32 value, i32 second_value);

}  // namespace zq::app
