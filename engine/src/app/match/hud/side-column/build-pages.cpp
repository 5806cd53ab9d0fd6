/*
 * Decides which page the side column shows for the selection and carries out presses on its
 * gadgets. The page a unit keeps lives in bits of its state_flags: the handlers for turning pages
 * change those bits and then call apply_match_hud_for_selection, which reads them through
 * match_panel_page and opens the orders or a build page. activate_match_hud takes presses on
 * gadgets, and press_match_quick_key leads into it. HudPage records what is open, and
 * refresh_build_page rewrites its captions and greying.
 */
#include "app/match/hud/side-column/build-pages.h"

#include <algorithm>
#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/suspended-input.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/sound/sounds.h"
#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/carry.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/hud/orders/build-buttons.h"
#include "ui/hud/orders/build-menu.h"

namespace zq::app {
namespace {

using ui::hud::BuildPanelClick;

// Both pointers are borrowed from the match. The test asks for both, so code behind it may use the
// definition unchecked, and a unit without a definition is treated as none there.
struct PanelUnit {
  Unit* unit = nullptr;
  const UnitDef* definition = nullptr;
  explicit operator bool() const { return unit && definition; }
};

// Looks at the primary unit alone, whatever the size of the selection; panel_unit adds the rule
// about groups.
PanelUnit shown_unit(const sim::match_runtime::Match* match, const PointerState& pointer) {
  const ui::hud::UnitTable table = order_panel_table(match);
  Unit* unit = table.unit(pointer.primary_unit);
  return {unit, unit ? table.definition(unit->type_index) : nullptr};
}

// A group has only its orders.
PanelUnit panel_unit(Runtime& runtime) {
  if (!runtime.match || selected_local_ids(runtime).size() > 1) return {};
  return shown_unit(runtime.match.get(), pointer_state(runtime));
}

bool has_quick_key(const ui::gui_layout::Gadget& gadget, char key) {
  const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadget.fields);
  // A quickkey of 0 means that the button has none, so it never matches. Both sides are lowered,
  // which makes B and b press the same button.
  return button && button->quickkey && base::lower(static_cast<char>(button->quickkey)) == base::lower(key);
}

void arm_building(Runtime& runtime, u16 type, const std::string& button) {
  CommandState& command = command_state(runtime);
  command.build_type = type;
  // The shown unit is used without a check, so callers must have made sure of one, as
  // activate_match_hud does before it comes here.
  command.builder_type = shown_unit(runtime.match.get(), pointer_state(runtime)).unit->type_index;
  arm_command(runtime, OrderCommand::build_site);
  runtime.state.status_text = "Place " + button + ": click the map";
}

// Orders that run_match_order_button hands to toggle_order_button before it tries the press as a
// command.
bool is_state_order(std::string_view action) {
  return action == "ONOFF" || action == "CLOAK" || action == "FIREORD" || action == "MOVEORD";
}

// The match is held while the player reads.
void open_briefing(Runtime& runtime) {
  if (!campaign_state(runtime).session_active) return;
  // The menu has to be up first, because the gadget activated next belongs to it.
  show_match_pause_menu(runtime);
  activate_pause_gadget(runtime, "MISSION");
}

}  // namespace

void apply_match_hud_for_selection(Runtime& runtime) {
  if (!runtime.match || match_menu_shown(runtime)) return;
  // Set before a page is opened, because open_match_build_page starts from this HudPage.
  hud_page(runtime).of_group = selected_local_ids(runtime).size() > 1;
  const u32 page = match_panel_page(runtime);
  if (page != 0) {
    open_match_build_page(runtime, static_cast<i32>(page));
  } else {
    show_match_orders_page(runtime);
  }
}

const Unit* match_panel_unit(Runtime& runtime) { return panel_unit(runtime).unit; }

u32 match_panel_page(Runtime& runtime) {
  // gui_page_count includes the orders as page 0, so 2 stands for a single build page and anything
  // less for none.
  const PanelUnit shown = panel_unit(runtime);
  // Keys turn the pages even of a unit that has none to show.
  if (!shown || shown.definition->gui_page_count < 2) return 0;
  if (!ui::hud::build_menu_shown(shown.unit->state_flags)) return 0;
  return ui::hud::build_menu_page(shown.unit->state_flags);
}

void open_match_build_page(Runtime& runtime, i32 page) {
  const PanelUnit shown = runtime.match ? shown_unit(runtime.match.get(), pointer_state(runtime)) : PanelUnit{};
  if (!shown) {
    runtime.state.status_text = "Select a builder to open the build menu";
    return;
  }
  // A unit that is itself still being built gets the orders page.
  if (shown.unit->build_remaining != 0) return show_match_orders_page(runtime);
  const u32 number = static_cast<u32>(std::max(page, 1));
  const std::string name = ui::hud::format_build_page_name(*shown.definition, number);
  auto state = order_panel_load(*runtime.view, hud_page(runtime));
  summarize_order_panel(*runtime.match, state);
  // Cleared as a marker: the load counts as done only if the state names the shown unit
  // afterwards.
  state.unit = 0;
  HudPage& open = hud_page(runtime);
  // The new page is entered before the load and the old values are kept, so that a failure can put
  // HudPage back to the page that was open.
  const i32 page_before = std::exchange(open.build_page, static_cast<i32>(number));
  const u16 unit_before = std::exchange(open.build_page_unit, shown.unit->index);
  ui::hud::load_build_page(state, *shown.unit, *shown.definition, name.c_str(), number,
                           match_side_name_prefix(runtime.match.get(), side_table(runtime)),
                           order_panel_controls(runtime), order_panel_loader(runtime));
  if (state.unit != shown.unit->index) {
    open.build_page = page_before;
    open.build_page_unit = unit_before;
    return show_unsupported(runtime.state, runtime.options, runtime.sdl.window,
                            "Build GUI " + name + " is not available.");
  }
  // Reached only after a successful load, so a page that isn't available never gets stored in the
  // view.
  order_panel_store(*runtime.view, open, state);
  runtime.state.status_text = "Build page " + std::to_string(number);
}

// Works the turn out on a flag word of its own and leaves the unit's flags alone, so the page that
// the unit keeps doesn't change.
void show_match_build_page(Runtime& runtime, i32 page) {
  const PanelUnit shown = shown_unit(runtime.match.get(), pointer_state(runtime));
  const HudPage& open = hud_page(runtime);
  // A page opened for another unit says nothing about this one, which then starts from 0.
  const i32 current = shown && shown.unit->index == open.build_page_unit ? open.build_page : 0;
  const u8 pages = shown ? std::max<u8>(shown.definition->gui_page_count, 2) : u8{2};
  // The clamp holds the page number to three bits before it is shifted into the flag word.
  u32 state =
      static_cast<u32>(std::clamp(current, 0, 7)) << unit_state::build_page_shift | unit_state::build_page_shown;
  // A step to a neighbour goes through the turning functions, which handle the ends. With 4 pages
  // and page 3 open, a request for 4 is a turn forward from 3, not the choice of a page 4 that
  // doesn't exist.
  if (page == current + 1) {
    state = ui::hud::build_menu_forward(state, pages, false);
  } else if (page == current - 1) {
    state = ui::hud::build_menu_back(state, pages, false);
  } else {
    state = ui::hud::build_menu_select(state, pages, static_cast<u32>(std::max(page, 0)));
  }
  open_match_build_page(runtime, static_cast<i32>(ui::hud::build_menu_page(state)));
}

void show_match_page_by_key(Runtime& runtime, u32 page) {
  const PanelUnit shown = panel_unit(runtime);
  // Pages run from 0 to gui_page_count - 1; a key beyond that does nothing and makes no sound.
  if (!shown || page >= shown.definition->gui_page_count) return;
  u32& state = shown.unit->state_flags;
  // Written to the unit's own flags, so the choice is still there when the unit is selected again.
  state = ui::hud::build_menu_select(state, shown.definition->gui_page_count, page);
  apply_match_hud_for_selection(runtime);
  play_interface_sound(runtime, "nextbuildmenu");
}

// Changes the page bits of the shown unit and reopens the panel from them. `through_orders` is
// true for keys, whose turns take in the orders page, and false for the column's own buttons.
// Clicks that don't concern pages are ignored.
static void press_match_panel_page(Runtime& runtime, BuildPanelClick click, bool through_orders) {
  const PanelUnit shown = panel_unit(runtime);
  if (!shown) return;
  u32& state = shown.unit->state_flags;
  const u8 pages = shown.definition->gui_page_count;
  switch (click) {
    case BuildPanelClick::orders:
      // Only the shown flag goes. The page number stays, so a unit that left page 3 for its orders
      // comes back to page 3 on the next press of build.
      state &= ~unit_state::build_page_shown;
      return apply_match_hud_for_selection(runtime);
    case BuildPanelClick::build:
      // A unit whose pages were never turned begins with the first.
      state = ui::hud::build_menu_page(state) == 0 ? ui::hud::build_menu_select(state, pages, 1)
                                                   : state | unit_state::build_page_shown;
      return apply_match_hud_for_selection(runtime);
    case BuildPanelClick::previous:
      state = ui::hud::build_menu_back(state, pages, through_orders);
      return apply_match_hud_for_selection(runtime);
    case BuildPanelClick::next:
      state = ui::hud::build_menu_forward(state, pages, through_orders);
      return apply_match_hud_for_selection(runtime);
    default:
      return;
  }
}

void turn_match_panel_page(Runtime& runtime, bool forward) {
  play_interface_sound(runtime, "nextbuildmenu");
  press_match_panel_page(runtime, forward ? BuildPanelClick::next : BuildPanelClick::previous, true);
}

bool press_match_quick_key(Runtime& runtime, char key) {
  const auto& gadgets = hud_gadgets(runtime);
  // The first gadget with the key wins. The key then counts as used, even if activate_match_hud
  // turns the press down because the button is greyed.
  const auto button = std::ranges::find_if(gadgets, [key](const auto& gadget) { return has_quick_key(gadget, key); });
  if (button == gadgets.end()) return false;
  hud_page(runtime).quick_key = base::lower(key);
  activate_match_hud(runtime, static_cast<std::size_t>(button - gadgets.begin()), true);
  return true;
}

void activate_match_hud(Runtime& runtime, std::size_t gadget, bool left) {
  const auto& gadgets = hud_gadgets(runtime);
  if (gadget >= gadgets.size() || !runtime.match || !gadget_command_available(runtime, gadget)) return;
  // A copy, since the press may load another page and replace the gadgets that the name came from.
  const std::string name = gadgets[gadget].common.name;
  // Handled before the tests for a unit and for suspended input, because the briefing needs
  // neither a selection nor orders.
  if (match_hud_action(name) == "MISSION") return open_briefing(runtime);
  if (!shown_unit(runtime.match.get(), pointer_state(runtime)) || net_input_suspended(runtime)) return;
  auto state = order_panel_load(*runtime.view, hud_page(runtime));
  const auto press = ui::hud::on_build_panel_click(state, order_panel_table(runtime.match.get()), name.c_str(), left,
                                                   build_panel_host(runtime), order_panel_events(runtime));
  switch (press.click) {
    case BuildPanelClick::previous:
    case BuildPanelClick::next:
      play_interface_sound(runtime, "nextbuildmenu");
      return press_match_panel_page(runtime, press.click, false);
    case BuildPanelClick::orders:
    case BuildPanelClick::build:
      return press_match_panel_page(runtime, press.click, false);
    case BuildPanelClick::place:
      return arm_building(runtime, press.type, name);
    case BuildPanelClick::not_handled:
    case BuildPanelClick::queued:
      return;
  }
}

// Tries the button as a state order, then as a command, then as self-destruct, and returns whether
// one of them took it. `gadget` indexes the page unchecked, so it must come from the page now
// open.
bool run_match_order_button(Runtime& runtime, std::size_t gadget) {
  if (net_input_suspended(runtime)) return false;
  const std::string name = hud_gadgets(runtime)[gadget].common.name;
  const std::string_view action = match_hud_action(name);
  if (is_state_order(action)) {
    toggle_order_button(runtime, name);
    return true;
  }
  if (press_match_command_button(runtime, gadget)) return true;
  if (action != "DESTRUCT" && action != "SELFD") return false;
  // Applies to the whole selection, not just the primary unit.
  toggle_self_destruct(*runtime.match, selected_local_ids(runtime));
  runtime.state.status_text = "Self-destruct";
  return true;
}

bool is_build_page_nav(std::string_view gadget) {
  const std::string_view action = match_hud_action(gadget);
  return action == "PREVIOUS" || action == "PREV" || action == "NEXT";
}

bool build_page_nav_shown(const sim::match_runtime::Match* match, const PointerState& pointer) {
  const PanelUnit shown = shown_unit(match, pointer);
  // The orders count as one page, so 3 is the least that leaves two build pages to turn between.
  return shown && shown.definition->gui_page_count > 2;
}

bool mission_button_hidden(const CampaignState& campaign, std::string_view gadget) {
  return match_hud_action(gadget) == "MISSION" && !campaign.session_active;
}

bool gadget_command_available(Runtime& runtime, std::size_t gadget) {
  const auto& states = hud_page(runtime).states;
  // `states` runs parallel to the page's gadgets, so an index past its end belongs to no gadget.
  return gadget < states.size() && !states[gadget].grayedout;
}

bool match_gadget_usable(Runtime& runtime, std::size_t gadget) {
  // A button whose picture shows its state is found even while greyed.
  if (match_gadget_state(hud_page(runtime), gadget)) return true;
  const std::string& name = hud_gadgets(runtime)[gadget].common.name;
  if (is_build_page_nav(name) && !build_page_nav_shown(runtime.match.get(), pointer_state(runtime))) return false;
  return !mission_button_hidden(campaign_state(runtime), name) && gadget_command_available(runtime, gadget);
}

void refresh_build_page(Runtime& runtime, bool validate) {
  constexpr u8 builds = ui::hud::builds_unit | ui::hud::builds_weapon;
  HudPage& page = hud_page(runtime);
  // Emptied before the early return, so that no counts of an earlier page or unit stay on the
  // buttons.
  page.captions.assign(page.states.size(), {});
  const PanelUnit shown = shown_unit(runtime.match.get(), pointer_state(runtime));
  if (!shown || page.build_page == 0) return;
  const auto& gadgets = page.resources.layout;
  std::vector<ui::hud::BuildPageRecord> records(gadgets.size());
  // Records keep the gadgets' indices, which lets the results be written back by position. Gadget
  // 0 is the page's own panel, and whatever isn't a build button keeps an empty record.
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    const auto& common = gadgets[i].common;
    if (common.id != ui::gui_layout::kinds::button || !(common.commonattribs & builds)) continue;
    // The record borrows the gadget's name, so the layout must not be replaced while the records
    // are in use.
    records[i] = {common.name.c_str(), common.commonattribs, page.states[i].grayedout, {}};
  }
  const ui::hud::QueueCounts counts{&runtime, build_panel_host(runtime).type_index,
                                    [](void* user, const Unit& unit, u16 type) {
                                      return queued_build_count(*static_cast<Runtime*>(user)->match, unit.index, type);
                                    }};
  format_build_counts(records, *shown.unit, counts);
  if (validate) update_build_button_validity(records, counts);
  for (std::size_t i = 1; i < records.size(); ++i) {
    // Only records filled above have attribs, so the greying of orders and other gadgets is left
    // as it was.
    if (validate && records[i].attribs) grey_match_gadget(page, i, records[i].invalid);
    page.captions[i] = std::move(records[i].text);
  }
}

}  // namespace zq::app
