// Sheet gadgets: which buttons of the side column a phone shows in its sheets, and a gamepad in its ring.
#pragma once

#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;
struct PointerState;

// Of the open page; at most twelve in each list.
struct SheetGadgets {
  std::vector<u16> toggles, orders;
};
SheetGadgets more_sheet_gadgets(Runtime&);  // without the orders that the rail has
std::vector<u16> drawer_sheet_gadgets(Runtime&);
std::vector<u16> build_page_gadgets(Runtime&);

inline constexpr std::string_view standing_toggles[] = {"FIREORD", "MOVEORD", "ONOFF", "CLOAK"};
std::string_view order_word(std::string_view gadget_name);  // empty for what is no order
bool is_build_button(Runtime&, std::size_t gadget);
bool primary_unit_builds(const sim::match_runtime::Match*, const PointerState&);
i32 primary_unit_build_pages(const sim::match_runtime::Match*, const PointerState&);

}  // namespace zq::app
