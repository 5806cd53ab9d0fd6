#include "app/match/view/pointer/armed-commands.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/touch/camera-and-modifiers.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "sim/match-runtime/match.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/hud/orders/order-commands.h"

namespace zq::app {
namespace {

using sim::gameplay_input::OrderCommand;

namespace attrib = ui::gui_layout::attrib;
namespace kinds = ui::gui_layout::kinds;

struct Command {
  OrderCommand order;
  ArmedCommand armed;
  const char* button;
  const char* prompt;
};
constexpr Command commands[] = {{OrderCommand::move, ArmedCommand::move, "MOVE", "Move: click the battlefield"},
                                {OrderCommand::attack, ArmedCommand::attack, "ATTACK", "Attack: click an enemy"},
                                {OrderCommand::blast, ArmedCommand::blast, "BLAST", "D-Gun: click an enemy"},
                                {OrderCommand::unload, ArmedCommand::unload, "UNLOAD", "Unload: click the battlefield"},
                                {OrderCommand::load, ArmedCommand::load, "LOAD", "Load: click a unit"},
                                {OrderCommand::defend, ArmedCommand::defend, "DEFEND", "Guard: click a unit"},
                                {OrderCommand::repair, ArmedCommand::repair, "REPAIR", "Repair: click a damaged unit"},
                                {OrderCommand::patrol, ArmedCommand::patrol, "PATROL", "Patrol: click the battlefield"},
                                {OrderCommand::reclaim, ArmedCommand::reclaim, "RECLAIM", "Reclaim: click a unit"},
                                {OrderCommand::capture, ArmedCommand::capture, "CAPTURE", "Capture: click an enemy"}};

// Of the order buttons, STOP alone gives an order at once.
ui::hud::HudEvents stopping_events(Runtime& runtime) {
  ui::hud::HudEvents events = order_panel_events(runtime);
  events.state_order = [](void* user, const char*, i32) {
    Runtime& owner = *static_cast<Runtime*>(user);
    for (const u16 unit : selected_local_ids(owner)) owner.match->issue_stop(unit);
  };
  return events;
}

bool run_command(Runtime& runtime, const char* name, bool on) {
  if (!ui::hud::order_panel_command(runtime.match->world, name, on, stopping_events(runtime))) return false;
  CommandState& state = command_state(runtime);
  state.armed = ArmedCommand::none;
  state.build_type = 0;
  state.queues = false;
  runtime.state.status_text = std::string_view{name}.find("STOP") != std::string_view::npos ? "Stop" : "";
  const OrderCommand order = sim::gameplay_input::pointer_command(runtime.match->world);
  for (const Command& command : commands) {
    if (command.order != order) continue;
    state.armed = command.armed;
    runtime.state.status_text = command.prompt;
  }
  return true;
}

void light_alone(HudPage& page, std::size_t gadget, bool lit) {
  const auto& gadgets = page.resources.layout;
  const u8 group = gadgets[gadget].common.assoc;
  for (std::size_t i = 1; i < page.states.size() && group != 0; ++i) {
    if (gadgets[i].common.id == kinds::button && gadgets[i].common.assoc == group) page.states[i].status = 0;
  }
  page.states[gadget].status = lit;
}

bool is_armed(Runtime& runtime, OrderCommand order) {
  for (const Command& command : commands) {
    if (command.order == order) return command_state(runtime).armed == command.armed;
  }
  return false;
}

// The key itself. Fingers and gamepads hold theirs for one order only.
bool shift_key_held(const Runtime& runtime) {
  return (runtime.state.event_modifiers.value_or(SDL_GetModState()) & SDL_KMOD_SHIFT) != 0;
}

// Whether any selected unit can carry out what is armed.
bool armed_for_somebody(Runtime& runtime) {
  const std::vector<u16> selected = selected_local_ids(runtime);
  const ArmedCommand armed = command_state(runtime).armed;
  if (armed == ArmedCommand::place_building) {
    return std::ranges::any_of(selected, [&](u16 unit) { return builds_pending(runtime, unit); });
  }
  const Command* command = std::ranges::find(commands, armed, &Command::armed);
  return !selected.empty() && order_command_available(runtime, command->button);
}

}  // namespace

CommandState& command_state(Runtime& runtime) { return runtime.command.make(); }

bool press_match_command_button(Runtime& runtime, std::size_t gadget) {
  HudPage& page = hud_page(runtime);
  if (gadget >= page.states.size() || !runtime.match) return false;
  const auto& common = page.resources.layout[gadget].common;
  const bool on = (common.attribs & attrib::toggle) && page.states[gadget].status == 0;
  if (!run_command(runtime, common.name.c_str(), on)) return false;
  light_alone(page, gadget, on && command_state(runtime).armed != ArmedCommand::none);  // STOP waits for no click
  return true;
}

bool arm_match_command(Runtime& runtime, std::string_view name, bool toggle) {
  const ui::hud::OrderButton* button = ui::hud::order_button_of(name);
  if (!runtime.match || !button || button->name != name || !order_command_available(runtime, name)) return false;
  const bool armed = is_armed(runtime, button->command);
  if (armed && !toggle) return true;
  HudPage& page = hud_page(runtime);
  for (std::size_t i = 1; i < page.states.size(); ++i) {
    const auto& common = page.resources.layout[i].common;
    if (common.id != kinds::button || (common.attribs & attrib::art_cycle) ||
        ui::hud::order_button_of(common.name) != button)
      continue;
    page.states[i].status = armed;
    return press_match_command_button(runtime, i);
  }
  return run_command(runtime, std::string{name}.c_str(), !armed);
}

bool match_command_lit(Runtime& runtime, std::size_t gadget) {
  const HudPage& page = hud_page(runtime);
  if (gadget >= page.states.size()) return false;
  const auto& common = page.resources.layout[gadget].common;
  return common.id == kinds::button && (common.attribs & (attrib::radio | attrib::toggle)) &&
         !(common.attribs & attrib::art_cycle) && page.states[gadget].status != 0;
}

bool queueing(Runtime& runtime) { return runtime.match && (runtime.match->world.key_state & held_shift) != 0; }

void reset_match_command(Runtime& runtime) {
  CommandState& command = command_state(runtime);
  command.armed = ArmedCommand::none;
  command.build_type = command.builder_type = 0;
  command.queues = false;
  command.tool.line_active = command.tool.ring_active = false;
  if (runtime.match) sim::gameplay_input::set_pointer_command(runtime.match->world, OrderCommand::click);
  HudPage* page = runtime.hud_page.get();
  if (!page) return;
  const auto& gadgets = page->resources.layout;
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
  if (queueing(runtime)) {
    command_state(runtime).queues = shift_key_held(runtime);
  } else {
    reset_match_command(runtime);
  }
}

void drop_idle_command(Runtime& runtime) {
  const CommandState& command = command_state(runtime);
  if (!runtime.match || command.armed == ArmedCommand::none) return;
  const bool let_go = command.queues && !shift_key_held(runtime);
  if (let_go || !armed_for_somebody(runtime)) reset_match_command(runtime);
}

}  // namespace zq::app
