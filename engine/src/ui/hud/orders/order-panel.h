// Order panel: the side column's page of orders or of buildings, its buttons, and what a click on them means.
#pragma once

#include <string_view>

#include "ui/hud/orders/order-summary.h"

namespace zq::ui::hud {

// Nothing is loaded for a unit that is still being built. `state.unit` tells whether the page was.
void load_build_page(OrderPanelState& state, const Unit& unit, const UnitDef& definition, const char* name, u32 page,
                     std::string_view side_prefix, const PanelControls& controls, const PanelLoader& loader);
// Of one unit, or without it that of the whole selection.
void load_general_page(OrderPanelState& state, const Unit* unit, const UnitDef* definition,
                       std::string_view side_prefix, const PanelControls& controls, const PanelLoader& loader);

// Lights what is on and greys what none of the units can do.
void refresh_order_buttons(const PanelControls& controls, const OrderPanelState& state, const Unit* unit,
                           const UnitDef* definition);

// Standing orders and switches. False for any other button.
bool order_panel_toggle(OrderPanelState& state, const UnitTable& table, const PanelControls& controls, i32 gadget,
                        const char* name, const HudEvents& events);
bool group_order_reaches(const char* order, const UnitDef& definition);

enum class BuildPanelClick : u8 { not_handled, previous, next, orders, build, place, queued };
struct BuildPanelPress {
  BuildPanelClick click = BuildPanelClick::not_handled;
  u16 type = 0;  // to be placed on the map
};
BuildPanelPress on_build_panel_click(OrderPanelState& state, const UnitTable& table, const char* name, bool left,
                                     const BuildPanelHost& host, const HudEvents& events);

enum class QueueChangeKind : u16 { none, weapon, mobile_build, building_build };
struct BuildQueueChange {
  QueueChangeKind kind = QueueChangeKind::none;
  u16 type = 0;
  const char* mission = nullptr;
};
BuildQueueChange classify_build_queue_change(const char* name, const Unit& unit, u8 local_player, i32 amount,
                                             const BuildPanelHost& host, const HudEvents& events);

}  // namespace zq::ui::hud
