// Build pages: what the shown unit can build, page by page, and what a press on the side column does.
#pragma once

#include <cstddef>
#include <string_view>

#include "base/numbers.h"

namespace zq::sim::match_runtime {
class Match;
}
namespace zq {
struct Unit;
}

namespace zq::app {

class Runtime;
struct CampaignState;
struct PointerState;

void apply_match_hud_for_selection(Runtime&);  // opens the page of the primary unit

const Unit* match_panel_unit(Runtime&);  // null for a group
u32 match_panel_page(Runtime&);          // 0: the orders
void open_match_build_page(Runtime&, i32 page);
void show_match_build_page(Runtime&, i32 page);  // the same, but beyond either end the pages go round

// These change the page that the unit keeps.
void show_match_page_by_key(Runtime&, u32 page);
void turn_match_panel_page(Runtime&, bool forward);  // by key: past the last one to the orders

// A press on a gadget of the column.
void activate_match_hud(Runtime&, std::size_t gadget, bool left);
bool press_match_quick_key(Runtime&, char key);
bool run_match_order_button(Runtime&, std::size_t gadget);

bool is_build_page_nav(std::string_view gadget);
bool build_page_nav_shown(const sim::match_runtime::Match*, const PointerState&);  // there is another page to turn to
bool mission_button_hidden(const CampaignState&, std::string_view gadget);  // it leads to a briefing, and there is none
bool gadget_command_available(Runtime&, std::size_t gadget);
bool match_gadget_usable(Runtime&, std::size_t gadget);  // the pointer finds it

// The captions of the buttons. `validate` also greys those of units that the match doesn't have.
void refresh_build_page(Runtime&, bool validate);

}  // namespace zq::app
