#include "ui/touch/hud-controls.h"

#include <algorithm>

namespace zq::ui::touch_hud {

DeviceClass classify_device(i32 width, i32 height) {
  constexpr i32 smallest_tablet = 460;
  return std::min(width, height) < smallest_tablet ? DeviceClass::phone : DeviceClass::tablet;
}

std::string_view order_name(Order order) {
  static constexpr std::string_view names[order_count] = {"MOVE",    "ATTACK", "PATROL",  "DEFEND", "STOP",  "BLAST",
                                                          "RECLAIM", "REPAIR", "CAPTURE", "LOAD",   "UNLOAD"};
  return names[static_cast<std::size_t>(order)];
}

std::optional<Order> radial_order(RadialItem item) {
  using enum Order;
  static constexpr std::optional<Order> orders[] = {move, patrol, attack,  d_gun,  load,   capture, stop,
                                                    {},   {},     reclaim, repair, unload, guard};
  return orders[static_cast<std::size_t>(item)];
}

// Not called by the engine.
ActionClass action_class(TapAction action) {
  return action == TapAction::select ? ActionClass::selection : ActionClass::order;
}

Latch latch_for(ActionClass action) {
  if (action == ActionClass::selection) return Latch::add;
  return action == ActionClass::order ? Latch::queue : Latch::times_five;
}

std::optional<Latch> control_latch(Control control) {
  if (control == Control::queue) return Latch::queue;
  if (control == Control::add) return Latch::add;
  if (control == Control::times_five) return Latch::times_five;
  return {};
}

void Latches::press(Latch latch, u64 now_ms) { record(latch) = {latched(latch), true, false, now_ms}; }

void Latches::release(Latch latch, u64 now_ms, u32 hold_ms) {
  Record& state = record(latch);
  if (state.held && !state.used && now_ms < state.pressed_ms + hold_ms) state.latched = !state.latched;
  cancel(latch);
}

void Latches::cancel(Latch latch) { record(latch) = {latched(latch)}; }

void Latches::used(ActionClass action, LatchMode mode) {
  Record& state = record(latch_for(action));
  state.used = state.held;
  if (mode == LatchMode::one_action) state.latched = false;
}

}  // namespace zq::ui::touch_hud
