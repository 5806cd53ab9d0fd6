// Order summary: what the selected units can be told, and which standing orders they share.
#pragma once

#include "ui/hud/panel-hosts.h"
#include "view/world-view.h"

namespace zq::ui::hud {

// Standing orders and switches of several units: their common state, or one of these.
namespace standing {
constexpr u16 orders_differ = 3, no_orders = 4;      // move and fire orders, whose states are 0 to 2
constexpr u16 switches_differ = 2, no_switches = 3;  // activation and cloak, whose states are 0 and 1
}  // namespace standing

// Bits of `OrderPanelState::orders` above the standing orders.
namespace order_bit {
constexpr u16 move = 0x80, stop = 0x100, attack = 0x200, defend = 0x400, patrol = 0x800, load = 0x1000,
              reclaim = 0x2000, capture = 0x4000, repair = 0x8000;
}

struct OrderPanelState {
  u16 unit = 0;  // whose own panel is shown, 0 for that of the whole selection
  u16 unit_type = 0;
  u16 flags = 0;  // `hud_flag`
  u16 orders = 0;
  u16 extra = 0;  // bit 0: some unit has a special attack

  u16 move_order() const { return orders & 7; }
  u16 fire_order() const { return (flags & hud_flag::fire_mask) >> hud_flag::fire_shift; }
  u16 cloak() const { return (orders >> 3) & 3; }
  u16 activation() const { return (orders >> 5) & 3; }
  void set_move_order(u32 value);
  void set_fire_order(u32 value);
  void set_cloak(u32 value);
  void set_activation(u32 value);
  bool operator==(const OrderPanelState&) const = default;
};

struct SelectionSummary {
  u16 flags = 0, orders = 0, extra = 0;
  i32 count = 0;
  Unit* first = nullptr;
};

u16 order_bits_of(u32 abilities);

// Of the selected units from `first` to `last`.
SelectionSummary summarize_selection(const OrderPanelState& state, const UnitTable& table, u32 first, u32 last);

}  // namespace zq::ui::hud
