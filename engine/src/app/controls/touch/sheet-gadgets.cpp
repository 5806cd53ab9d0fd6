/*
 * Chooses which of the HUD page's buttons the touch sheets offer, as indices into hud_gadgets().
 * All lists start from the visible buttons, which are then parted into build buttons, by their
 * attributes, and toggles and orders, by their names. The indices hold only for the current page,
 * so they are to be fetched anew when it changes. The last functions tell whether the primary unit
 * builds and how many build pages it has.
 */
#include "app/controls/touch/sheet-gadgets.h"

#include <algorithm>

#include "app/controls/touch/touch-state.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/orders/build-buttons.h"
#include "ui/hud/orders/order-commands.h"

namespace zq::app {
namespace {

using ui::hud::builds_unit, ui::hud::builds_weapon;

bool has(std::string_view name, std::string_view word) { return name.find(word) != std::string_view::npos; }

std::vector<u16> shown_buttons(Runtime& runtime) {
  std::vector<u16> buttons;
  // With the match menu up no button is offered, which empties every list made from this one.
  if (match_menu_shown(runtime)) return buttons;
  const auto& gadgets = hud_gadgets(runtime);
  // Starts at 1 because gadget 0 is the panel and not a button on it.
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    const auto& common = gadgets[i].common;
    if (common.id == 1 && common.active && common.width > 0 && common.height > 0)
      buttons.push_back(static_cast<u16>(i));
  }
  return buttons;
}

SheetGadgets order_gadgets(Runtime& runtime, std::span<const touch_hud::RailSlot> left_out) {
  std::vector<u16> buttons = shown_buttons(runtime);
  // Build buttons must go before the search below, which looks for words anywhere in a name.
  std::erase_if(buttons, [&](u16 gadget) { return is_build_button(runtime, gadget); });  // such as ARMREPAIR
  const auto name = [&](u16 gadget) -> const std::string& { return hud_gadgets(runtime)[gadget].common.name; };
  const auto usable = [&](u16 gadget) { return !hud_page(runtime).states[gadget].grayedout; };
  SheetGadgets found;
  // The result follows the order of standing_toggles, not that of the page. A greyed-out toggle is
  // left out.
  for (const std::string_view word : standing_toggles) {
    const auto toggle = std::ranges::find_if(buttons, [&](u16 gadget) { return has(name(gadget), word); });
    if (toggle != buttons.end() && usable(*toggle)) found.toggles.push_back(*toggle);
  }
  for (const touch_hud::Order order : touch_hud::orders_by_priority()) {
    // An order already on the rail isn't offered twice. The slot that stands for "more" has no
    // order that counts here.
    if (std::ranges::any_of(left_out, [order](const auto& slot) { return !slot.more && slot.order == order; }))
      continue;
    const auto button = std::ranges::find_if(buttons, [&](u16 gadget) {
      return order_word(name(gadget)) == touch_hud::order_name(order) && usable(gadget);
    });
    if (button != buttons.end()) found.orders.push_back(*button);
  }
  return found;
}

std::vector<u16> at_most_a_sheet(std::vector<u16> gadgets) {
  // The minimum means that this only cuts and never pads with zeros.
  gadgets.resize(std::min(gadgets.size(), touch_hud::most_cells));
  return gadgets;
}

const UnitDef* primary_definition(const sim::match_runtime::Match* match, const PointerState& pointer) {
  const u16 unit = pointer.primary_unit;
  // Unit 0 stands for no unit.
  if (!match || unit == 0) return nullptr;
  return definition_of(match->world, match->world.units[unit]);
}

}  // namespace

SheetGadgets more_sheet_gadgets(Runtime& runtime) {
  const touch_hud::HudState& hud = touch_state(runtime).hud;
  // Only the first rail_count slots are in use.
  return order_gadgets(runtime, {hud.rail.data(), hud.rail_count});
}

std::vector<u16> drawer_sheet_gadgets(Runtime& runtime) {
  if (!touch_state(runtime).hud.drawer_orders) return build_page_gadgets(runtime);
  SheetGadgets found = order_gadgets(runtime, {});
  // Toggles come first, so when the sheet is too small, the orders of lowest priority are the ones
  // cut off.
  found.toggles.insert(found.toggles.end(), found.orders.begin(), found.orders.end());
  return at_most_a_sheet(std::move(found.toggles));
}

std::vector<u16> build_page_gadgets(Runtime& runtime) {
  std::vector<u16> buttons = shown_buttons(runtime);
  std::erase_if(buttons, [&](u16 gadget) { return !is_build_button(runtime, gadget); });
  return at_most_a_sheet(std::move(buttons));
}

std::string_view order_word(std::string_view gadget_name) {
  const auto* const button = ui::hud::order_button_of(gadget_name);
  const auto named = [gadget_name](std::string_view word) { return has(gadget_name, word); };
  // Empty for names without an order button and for the standing toggles, which are listed on
  // their own.
  return !button || std::ranges::any_of(standing_toggles, named) ? std::string_view{} : button->name;
}

bool is_build_button(Runtime& runtime, std::size_t gadget) {
  const auto& gadgets = hud_gadgets(runtime);
  // An index past the end is simply no build button, so callers may pass one unchecked.
  return gadget < gadgets.size() && (gadgets[gadget].common.commonattribs & (builds_unit | builds_weapon)) != 0;
}

bool primary_unit_builds(const sim::match_runtime::Match* match, const PointerState& pointer) {
  const UnitDef* definition = primary_definition(match, pointer);
  return definition && (definition->unit_flags & unit_flag_builder) != 0;
}

i32 primary_unit_build_pages(const sim::match_runtime::Match* match, const PointerState& pointer) {
  // The game counts the orders as a page. A silo is no builder, but has a page with its rockets.
  const UnitDef* definition = primary_definition(match, pointer);
  // A count of 3 means 2 build pages. A count of 0 would give -1 and is held at 0.
  return definition ? std::max(0, definition->gui_page_count - 1) : 0;
}

}  // namespace zq::app
