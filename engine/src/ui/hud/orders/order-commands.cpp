#include "ui/hud/orders/order-commands.h"

namespace zq::ui::hud {
namespace {

using sim::gameplay_input::OrderCommand;

constexpr u8 radar_scroll_flag = 8;  // of the pointer

// UNLOAD stands before LOAD, which its name contains.
constexpr OrderButton buttons[] = {
    {"MOVE", OrderCommand::move, "immediateorders"},     {"STOP", OrderCommand::click, "immediateorders"},
    {"ATTACK", OrderCommand::attack, "immediateorders"}, {"BLAST", OrderCommand::blast, "immediateorders"},
    {"DEFEND", OrderCommand::defend, "immediateorders"}, {"REPAIR", OrderCommand::repair, "specialorders"},
    {"PATROL", OrderCommand::patrol, "immediateorders"}, {"RECLAIM", OrderCommand::reclaim, "specialorders"},
    {"CAPTURE", OrderCommand::capture, "specialorders"}, {"UNLOAD", OrderCommand::unload, "specialorders"},
    {"LOAD", OrderCommand::load, "immediateorders"}};

}  // namespace

const OrderButton* order_button_of(std::string_view gadget) {
  for (const OrderButton& button : buttons) {
    if (gadget.find(button.name) != gadget.npos) return &button;
  }
  return nullptr;
}

bool order_panel_command(World& world, const char* gadget, bool pressed, const HudEvents& events) {
  const OrderButton* button = gadget ? order_button_of(gadget) : nullptr;
  if (!button) return false;
  using namespace sim::gameplay_input;
  set_pointer_flags(world, static_cast<u8>(pointer_flags(world) & ~radar_scroll_flag));
  set_pointer_command(world, pressed ? button->command : OrderCommand::click);
  if (button->name == "STOP") tell(events.state_order, events.user_data, "STOP", 0);
  tell(events.play, events.user_data, button->sound);
  return true;
}

}  // namespace zq::ui::hud
