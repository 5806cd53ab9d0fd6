/*
 * Keeps the build menu inside a unit's flag word: three bits hold the page number and a separate
 * bit tells whether a build page or the orders page shows. The functions that turn pages read both
 * and answer a new word with the other bits unchanged, which the caller has to store.
 */
#include "ui/hud/orders/build-menu.h"

#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {
namespace {

using unit_state::build_page_shift;
using unit_state::build_page_shown;

u32 with_page(u32 state, u32 page) { return (state & ~(7u << build_page_shift)) | (page & 7) << build_page_shift; }

}  // namespace

u32 build_menu_page(u32 state) { return (state >> build_page_shift) & 7; }
bool build_menu_shown(u32 state) { return (state & build_page_shown) != 0; }

u32 build_menu_forward(u32 state, u8 pages, bool through_orders) {
  const u32 page = build_menu_page(state);
  // Page numbers count the orders page as 0, so with 3 pages the last is 2. From there the menu
  // goes to the orders or wraps to 1.
  const bool last = page + 1 == pages;
  if (through_orders && !build_menu_shown(state)) return with_page(state, 1) | build_page_shown;
  if (through_orders && last) return state & ~build_page_shown;
  return with_page(state, last ? 1 : page + 1) | build_page_shown;
}

u32 build_menu_back(u32 state, u8 pages, bool through_orders) {
  const u32 page = build_menu_page(state), last = pages - 1u;
  if (!through_orders) return with_page(state, page >= 2 ? page - 1 : last) | build_page_shown;
  if (!build_menu_shown(state)) return with_page(state, last) | build_page_shown;
  return page == 1 ? state & ~build_page_shown : with_page(state, page - 1);
}

u32 build_menu_select(u32 state, u8 pages, u32 page) {
  if (static_cast<i32>(page) >= pages) return state;
  return page == 0 ? state & ~build_page_shown : with_page(state, page) | build_page_shown;
}

std::string format_build_page_name(const UnitDef& definition, u32 page) {
  return std::string{definition.unit_name} + std::to_string(page) + ".GUI";
}

std::string format_general_page_name(std::string_view side_prefix) { return std::string{side_prefix} + "GEN.GUI"; }

}  // namespace zq::ui::hud
