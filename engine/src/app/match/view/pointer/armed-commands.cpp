/*
 * Arms and disarms the command that the next click carries out, and keeps the lights of the side
 * column's buttons in step with it. A pressed gadget and a command asked for by name both end in
 * run_command, which passes the button's name to the order panel. The armed command itself is read
 * from the world view, while the building to be placed and its tool are kept in CommandState. Once
 * an order is given, finish_issued_command disarms, unless Shift is held.
 */
#include "app/match/view/pointer/armed-commands.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/view/selection/selection-orders.h"
#include "sim/match-runtime/match.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/hud/orders/build-buttons.h"
#include "ui/hud/orders/order-commands.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace attrib = ui::gui_layout::attrib;
namespace kinds = ui::gui_layout::kinds;

// Some buttons wait for no click, as STOP.
ui::hud::HudEvents ordering_events(Runtime& runtime) {
  // Takes the panel's usual events and replaces one, so that such a button orders the selected
  // units at once, with no target and no place. The callback reads `user` as the Runtime, so
  // order_panel_events has to pass it as that.
  ui::hud::HudEvents events = order_panel_events(runtime);
  events.state_order = [](void* user, const char* name, i32) {
    Runtime& owner = *static_cast<Runtime*>(user);
    issue_selection_orders(owner, ui::hud::order_button_of(name)->command, 0, {}, queueing(owner));
  };
  return events;
}

// Nothing changes when the panel refuses the name. Once it accepts, an armed building is dropped,
// as the new command takes its place.
bool run_command(Runtime& runtime, const char* name, bool on) {
  if (!ui::hud::order_panel_command(*runtime.view, name, on, ordering_events(runtime))) return false;
  command_state(runtime).build_type = 0;
  const ui::hud::OrderButton& button = *ui::hud::order_button_of(name);
  // The prompt shows for a command that was switched on or given at once; one that was taken back
  // empties the status line.
  runtime.state.status_text =
      on || ui::hud::given_at_once(button) ? data::mission_types::order_kind_of(button.command).texts.prompt : "";
  return true;
}

// Puts out the other buttons of the gadget's group before setting its own light. Group 0 stands
// for no group, so there only the gadget itself changes. Gadget 0 is passed over, as in the other
// loops here.
void light_alone(HudPage& page, std::size_t gadget, bool lit) {
  const auto& gadgets = page.resources.layout;
  const u8 group = gadgets[gadget].common.assoc;
  for (std::size_t i = 1; i < page.states.size() && group != 0; ++i) {
    if (gadgets[i].common.id == kinds::button && gadgets[i].common.assoc == group) page.states[i].status = 0;
  }
  page.states[gadget].status = lit;
}

}  // namespace

CommandState& command_state(Runtime& runtime) { return runtime.command.make(); }

OrderCommand armed_command(const Runtime& runtime) {
  return runtime.match ? sim::gameplay_input::pointer_command(*runtime.view) : OrderCommand::click;
}

void arm_command(Runtime& runtime, OrderCommand command) {
  sim::gameplay_input::set_pointer_command(*runtime.view, command);
}

bool press_match_command_button(Runtime& runtime, std::size_t gadget) {
  HudPage& page = hud_page(runtime);
  if (gadget >= page.states.size() || !runtime.match) return false;
  const auto& common = page.resources.layout[gadget].common;
  // An unlit toggle is switched on and a lit one off; for a button without the toggle attribute
  // this stays false.
  const bool on = (common.attribs & attrib::toggle) && page.states[gadget].status == 0;
  if (!run_command(runtime, common.name.c_str(), on)) return false;
  light_alone(page, gadget, on);
  return true;
}

bool arm_match_command(Runtime& runtime, std::string_view name, bool toggle) {
  const ui::hud::OrderButton* button = ui::hud::order_button_of(name);
  // The lookup may give a button whose name differs from the one asked for, hence the comparison:
  // only the exact name arms.
  if (!runtime.match || !button || button->name != name || !order_command_available(runtime, name)) return false;
  const bool armed = armed_command(runtime) == button->command;
  if (armed && !toggle) return true;
  HudPage& page = hud_page(runtime);
  for (std::size_t i = 1; i < page.states.size(); ++i) {
    const auto& common = page.resources.layout[i].common;
    const bool of_unit = common.commonattribs & ui::hud::builds_unit;  // which may be named like an order: ARMREPAIR
    if (common.id != kinds::button || of_unit || (common.attribs & attrib::art_cycle) ||
        ui::hud::order_button_of(common.name) != button)
      continue;
    // The press flips the state that it finds, so the light is first set to the truth: on a toggle
    // button, an armed command gets 1 and is taken back, an unarmed one gets 0 and is armed.
    page.states[i].status = armed;
    return press_match_command_button(runtime, i);
  }
  // The open page has no button for this command, so it runs without a light to change.
  return run_command(runtime, std::string{name}.c_str(), !armed);
}

bool match_command_lit(Runtime& runtime, std::size_t gadget) {
  const HudPage& page = hud_page(runtime);
  if (gadget >= page.states.size()) return false;
  const auto& common = page.resources.layout[gadget].common;
  return common.id == kinds::button && (common.attribs & (attrib::radio | attrib::toggle)) &&
         !(common.attribs & attrib::art_cycle) && page.states[gadget].status != 0;
}

bool queueing(Runtime& runtime) { return runtime.match && (runtime.view->key_state & held_shift) != 0; }

// Clears the building, both drag tools and the armed command, then the lights. The page is fetched
// with get() because there may be none, and then no lights are left to put out.
void reset_match_command(Runtime& runtime) {
  CommandState& command = command_state(runtime);
  command.build_type = command.builder_type = 0;
  command.tool.line_active = command.tool.ring_active = false;
  if (runtime.match) arm_command(runtime, OrderCommand::click);
  HudPage* page = runtime.hud_page.get();
  if (!page) return;
  const auto& gadgets = page->resources.layout;
  // The order buttons are recognised by sharing the group of the first gadget with STOP in its
  // name. Without such a gadget the loop below does not run and the lights stay as they are.
  const auto stop = std::ranges::find_if(
      gadgets, [](const auto& gadget) { return gadget.common.name.find("STOP") != std::string::npos; });
  for (std::size_t i = 1; i < page->states.size() && stop != gadgets.end(); ++i) {
    const auto& common = gadgets[i].common;
    if (common.id == kinds::button && common.assoc == stop->common.assoc && !(common.attribs & attrib::art_cycle)) {
      page->states[i].status = 0;
    }
  }
}

void finish_issued_command(Runtime& runtime) {
  if (!queueing(runtime)) reset_match_command(runtime);
}

}  // namespace zq::app
