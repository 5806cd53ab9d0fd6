#include "ui/hud/orders/order-commands.h"

#include <algorithm>

#include "sim/orders/selection/gameplay-input.h"

namespace zq::ui::hud {
namespace {

using sim::gameplay_input::OrderCommand;

constexpr u8 radar_scroll_flag = 8;  // of the pointer

// UNLOAD stands before LOAD, which its name contains.
constexpr OrderButton buttons[] = {
    {"MOVE", OrderCommand::move, order_bit::move, "immediateorders", "Move: click the battlefield", "MOVE",
     "MOVE: tap to arm it, then tap where the selection goes.", "MOVE: the selection moves to the held point."},
    {"STOP", OrderCommand::stop, order_bit::stop, "immediateorders", "Stop", "STOP",
     "STOP: the selection stops at once.", "STOP: the selection stops at once."},
    {"ATTACK", OrderCommand::attack, order_bit::attack, "immediateorders", "Attack: click an enemy", "ATTACK",
     "ATTACK: tap to arm it, then tap the unit or ground to fire at.",
     "ATTACK: the selection attacks the unit or ground at the held point."},
    {"BLAST", OrderCommand::blast, 0, "immediateorders", "D-Gun: click an enemy", "D-GUN",
     "D-GUN: tap to arm it, then tap where the commander fires it.",
     "D-GUN: the commander fires the D-gun at the held point."},
    {"DEFEND", OrderCommand::defend, order_bit::defend, "immediateorders", "Guard: click a unit", "GUARD",
     "GUARD: tap to arm it, then tap the unit to guard.", "GUARD: the selection guards the unit at the held point."},
    {"REPAIR", OrderCommand::repair, order_bit::repair, "specialorders", "Repair: click a damaged unit", "REPAIR",
     "REPAIR: tap to arm it, then tap the unit to repair or help build.",
     "REPAIR: the selection repairs or helps build the unit at the held point."},
    {"PATROL", OrderCommand::patrol, order_bit::patrol, "immediateorders", "Patrol: click the battlefield", "PATROL",
     "PATROL: tap to arm it, then tap the points to patrol between.",
     "PATROL: the selection patrols to the held point."},
    {"RECLAIM", OrderCommand::reclaim, order_bit::reclaim, "specialorders", "Reclaim: click a unit", "RECLAIM",
     "RECLAIM: tap to arm it, then tap the wreck or unit to reclaim.",
     "RECLAIM: the selection reclaims the wreck or unit at the held point."},
    {"CAPTURE", OrderCommand::capture, order_bit::capture, "specialorders", "Capture: click an enemy", "CAPTURE",
     "CAPTURE: tap to arm it, then tap the unit to capture.",
     "CAPTURE: the selection captures the unit at the held point."},
    {"UNLOAD", OrderCommand::unload, order_bit::load, "specialorders", "Unload: click the battlefield", "UNLOAD",
     "UNLOAD: tap to arm it, then tap where the transport unloads.",
     "UNLOAD: the transport unloads at the held point."},
    {"LOAD", OrderCommand::load, order_bit::load, "immediateorders", "Load: click a unit", "LOAD",
     "LOAD: tap to arm it, then tap the unit to load.", "LOAD: the transport loads the unit at the held point."}};

}  // namespace

std::span<const OrderButton> order_buttons() { return buttons; }

const OrderButton* order_button_of(std::string_view gadget) {
  const auto* const found = std::ranges::find_if(
      buttons, [gadget](const OrderButton& button) { return gadget.find(button.name) != gadget.npos; });
  return found == std::end(buttons) ? nullptr : found;
}

const OrderButton* order_button_of(OrderCommand command) {
  const auto* const found = std::ranges::find(buttons, command, &OrderButton::command);
  return found == std::end(buttons) ? nullptr : found;
}

bool order_offered(const OrderPanelState& selected, const OrderButton& button) {
  if (button.command != OrderCommand::blast) return selected.orders & button.ability;
  return (selected.extra & 1) && !(selected.orders & order_bit::load);  // which has its place on the panel
}

bool order_panel_command(World& world, const char* gadget, bool pressed, const HudEvents& events) {
  const OrderButton* button = gadget ? order_button_of(gadget) : nullptr;
  if (!button) return false;
  using namespace sim::gameplay_input;
  const bool stops = button->command == OrderCommand::stop;
  set_pointer_flags(world, static_cast<u8>(pointer_flags(world) & ~radar_scroll_flag));
  set_pointer_command(world, pressed && !stops ? button->command : OrderCommand::click);
  if (stops) tell(events.state_order, events.user_data, "STOP", 0);
  tell(events.play, events.user_data, button->sound);
  return true;
}

}  // namespace zq::ui::hud
