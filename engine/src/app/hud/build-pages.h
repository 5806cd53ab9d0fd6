// Build pages: what the shown unit can build, page by page, and what a press on the side column does.
#pragma once

#include <cstddef>

#include "base/numbers.h"

namespace zq {
struct Unit;
}

namespace zq::app {

class Runtime;

void apply_match_hud_for_selection(Runtime&);  // opens the page of the primary unit

const Unit* match_panel_unit(Runtime&);  // null with several units selected
u32 match_panel_page(Runtime&);          // 0: the orders
void open_match_build_page(Runtime&, i32 page);
void show_match_page_by_key(Runtime&, u32 page);
void turn_match_panel_page(Runtime&, bool forward);  // past the last one to the orders
bool press_match_quick_key(Runtime&, char key);      // of a button of the column

// A press on a gadget of the column.
void activate_match_hud(Runtime&, std::size_t gadget, bool left);
bool run_match_order_button(Runtime&, std::size_t gadget);
bool match_gadget_usable(Runtime&, std::size_t gadget);

void refresh_build_captions(Runtime&);

}  // namespace zq::app
