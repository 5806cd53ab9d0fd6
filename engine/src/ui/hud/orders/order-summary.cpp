/*
 * Boils the selected units down to one summary for the order panel: which orders at least one of
 * them can take, and which standing orders and switches they share. Each unit's abilities decide
 * which of its states are merged, so a unit that can't cloak has no say in the cloak switch. The
 * results are packed into the same words that `OrderPanelState` reads and changes through its
 * accessors, and both sides must agree on the shifts.
 */
#include "ui/hud/orders/order-summary.h"

#include <algorithm>

namespace zq::ui::hud {
namespace {

constexpr struct {
  u32 ability;
  u16 order;
} order_bits[] = {{unit_ability_stop, order_bit::stop},      {unit_ability_attack, order_bit::attack},
                  {unit_ability_guard, order_bit::defend},   {unit_ability_patrol, order_bit::patrol},
                  {unit_ability_move, order_bit::move},      {unit_ability_load, order_bit::load},
                  {unit_ability_repair, order_bit::repair},  {unit_ability_reclaim, order_bit::reclaim},
                  {unit_ability_capture, order_bit::capture}};

// `none` until the first unit with such a state, `differ` once two don't agree.
void merge(u16& common, u32 state, u16 none, u16 differ) {
  if (common == none) {
    common = static_cast<u16>(state);
  } else if (common != state) {
    // This is final: states 1 and 2 give 3 for move orders, and a further 1 leaves it at 3.
    common = differ;
  }
}

// Swaps one field and keeps the rest: 0x86 with shift 0, mask 7 and value 1 becomes 0x81. Higher
// bits of the value are cut off.
u16 replaced(u16 word, u32 shift, u32 mask, u32 value) {
  return static_cast<u16>((word & ~(mask << shift)) | ((value & mask) << shift));
}

}  // namespace

void OrderPanelState::set_move_order(u32 value) { orders = replaced(orders, 0, 7, value); }
void OrderPanelState::set_cloak(u32 value) { orders = replaced(orders, 3, 3, value); }
void OrderPanelState::set_activation(u32 value) { orders = replaced(orders, 5, 3, value); }
void OrderPanelState::set_fire_order(u32 value) { flags = replaced(flags, hud_flag::fire_shift, 7, value); }

u16 order_bits_of(u32 abilities) {
  u16 orders = 0;
  for (const auto& bit : order_bits) {
    if (abilities & bit.ability) orders |= bit.order;
  }
  return orders;
}

SelectionSummary summarize_selection(const OrderPanelState& state, const UnitTable& table, u32 first, u32 last) {
  u16 move = standing::no_orders, fire = standing::no_orders;
  u16 activation = standing::no_switches, cloak = standing::no_switches;
  u16 orders = 0;
  bool special_attack = false;
  SelectionSummary out;
  // For an empty table this wraps round to the largest number, so the loop tests for emptiness
  // before it reads a unit.
  const u32 end = std::min(last, static_cast<u32>(table.units.size()) - 1);
  for (u32 number = first; !table.units.empty() && last >= first && number <= end; ++number) {
    Unit& unit = table.units[number];
    if (unit.type_index == 0 || (unit.state_flags & unit_state::selected) == 0) continue;
    // A unit without a definition still counts and can be the first, but adds no orders.
    if (out.count++ == 0) out.first = &unit;
    const UnitDef* definition = table.definition(unit.type_index);
    if (!definition) continue;
    const u32 abilities = definition->ability_flags, flags = unit.state_flags;
    if (abilities & unit_ability_move_orders) {
      merge(move, (flags >> unit_state::move_order_shift) & 3, standing::no_orders, standing::orders_differ);
    }
    if (abilities & unit_ability_fire_orders) {
      merge(fire, (flags >> unit_state::fire_order_shift) & 3, standing::no_orders, standing::orders_differ);
    }
    if (abilities & unit_ability_on_off) {
      merge(activation, unit.activation & activation_bit::active, standing::no_switches, standing::switches_differ);
    }
    if (abilities & unit_ability_cloak) {
      merge(cloak, (flags & unit_state::cloak_wanted) != 0, standing::no_switches, standing::switches_differ);
    }
    orders |= order_bits_of(abilities);
    special_attack = special_attack || (abilities & unit_ability_special_attack) != 0;
  }
  // Only the fire order is replaced, so page requests waiting in the flags survive.
  out.flags = static_cast<u16>((fire << hud_flag::fire_shift) | (state.flags & ~hud_flag::fire_mask));
  // With nothing selected this is 4 | 0x18 | 0x60 = 0x7C, just below the order bits, which begin
  // at 0x80.
  out.orders = static_cast<u16>(orders | move | cloak << 3 | activation << 5);
  out.extra = static_cast<u16>((state.extra & 0xFFFE) | u16{special_attack});
  return out;
}

}  // namespace zq::ui::hud
