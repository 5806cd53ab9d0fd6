// Build menu: which of its pages a unit shows in the side column. It is kept in the unit's own state.
//
// Page 0 is that of the orders, which units without build pages have alone.
#pragma once

#include <string>
#include <string_view>

#include "data/legacy-defs.h"

namespace zq::ui::hud {

// Each answers the new `state_flags`. `through_orders`: the orders page has its turn after the last build page.
u32 build_menu_forward(u32 state, u8 pages, bool through_orders);
u32 build_menu_back(u32 state, u8 pages, bool through_orders);
u32 build_menu_select(u32 state, u8 pages, u32 page);

u32 build_menu_page(u32 state);  // also while the orders page is shown
bool build_menu_shown(u32 state);

// Names of panel layouts.
std::string format_build_page_name(const UnitDef& definition, u32 page);
std::string format_general_page_name(std::string_view side_prefix);

}  // namespace zq::ui::hud
