// Orders of a match: which kinds there are, and who owns each one.
#include <array>
#include <initializer_list>

#include "data/mission-types.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

namespace {

// Builds one word of flags for each kind at compile time. A kind that no line names keeps 0.
constexpr std::array<u32, data::mission_types::mission_type_count> make_kind_flags() {
  using namespace data::mission_types;
  using namespace simulation_state::queue_flag;
  using namespace simulation_state::order_flag;
  using namespace simulation_state::class_flag;
  namespace class_flag = simulation_state::class_flag;
  std::array<u32, mission_type_count> flags{};
  // Queue flags take bits 0 to 7, order flags 8 to 15, class flags 16 to 23 and `late` the bits
  // from 24 on. For self_repair, `late` 1 sets bit 24. The word is assigned, not merged, so a kind
  // named in two lines would keep the last one only.
  const auto set = [&](std::initializer_list<Kind> kinds, u32 queue, u32 order = 0, u32 kind_class = 0, u32 late = 0) {
    for (Kind kind : kinds) flags[kind] = queue | order << 8 | kind_class << 16 | late << 24;
  };
  set({activate, cloak_off, cloak_on, deactivate, standing_fire_order, standing_move_order}, goes_first | keeps_queue,
      0, keeps_weapon_targets);
  set({air_strike, attack_kamikaze, teleport, vtol_landing, vtol_seek_attack, vtol_seek_guard}, 0,
      has_target | has_point);
  set({air_to_air, air_to_ground, air_to_ground_hover, capture, follow_ground, ground_pickup, repair_unit_no_move,
       resurrect, vtol_follow, vtol_get_repaired, vtol_pickup},
      0, has_target);
  set({attack_chase, attack_no_move}, attacks, has_target);
  set({attack_special}, attacks, has_target | has_point);
  set({attack_unit_type, make_selectable, wait}, survives_replacing);
  set({be_carried, paralyze}, survives_replacing | goes_first);
  set({building_build}, survives_replacing | builds, build, builder);
  set({build_weapon}, keeps_queue, build, secondary | builds_weapon);
  set({get_built}, survives_replacing | goes_first, has_target);
  set({ground_unload, queued_move, queued_patrol, vtol_land_if_can, vtol_unload}, 0, has_point);
  set({guard_no_move}, goes_first);
  set({help_build, vtol_help_build}, builds, has_target, builder);
  set({mobile_build, vtol_mobile_build}, builds, build | has_point, builder);
  set({move_ground, vtol_move}, moves, has_point);
  set({patrol, repair_patrol, vtol_patrol, vtol_repair_patrol}, moves | patrols, has_point);
  set({reclaim, vtol_reclaim}, 0, feature, builder);
  set({reclaim_unit, repair_unit, vtol_reclaim_unit, vtol_repair_unit}, 0, has_target, builder);
  set({self_destruct}, keeps_queue, 0, secondary);
  set({self_repair}, survives_replacing, has_target, 0, 1);
  set({data::mission_types::standby, vtol_standby}, 0, 0, class_flag::standby);
  set({standby_mine}, 0, 0, class_flag::standby, 1);
  set({suppress}, patrols, has_point);
  set({wait_for_attack}, survives_replacing, has_target);
  return flags;
}

constexpr auto kind_flags = make_kind_flags();

}  // namespace

// The fixed length is checked by the compiler: the build breaks when the number of mission types
// is no longer 68.
std::span<const u32, 68> order_kind_flags() { return kind_flags; }

// Finds the owned order behind a plain one. Places count from 1; place 0 wraps round to a huge
// number and fails the range test. The last comparison turns down an order whose place belongs to
// another. The pointer is read, so it must be null or point to a living order.
RuntimeOrder* Match::runtime_order(simulation_state::Order* order) {
  if (!order || order->owned_place - 1 >= owned_orders.size()) return nullptr;
  RuntimeOrder* owned = owned_orders[order->owned_place - 1].get();
  return owned == order ? owned : nullptr;
}

const RuntimeOrder* Match::runtime_order(const simulation_state::Order* order) const {
  return const_cast<Match*>(this)->runtime_order(const_cast<simulation_state::Order*>(order));
}

RuntimeOrder* Match::owned_extra(simulation_state::Order& order) { return runtime_order(&order); }

// Makes an order and stores it, but puts it in no queue. `flags` has the layout of the kind table,
// of which the top byte isn't copied. Null comes back for a kind outside the table, which also
// raises a fault, and for a unit without a type, which doesn't.
RuntimeOrder* Match::new_order(u16 unit, u8 kind, u32 flags) {
  if (kind >= kind_flags.size()) {
    fault.raise("order kind outside mission table");
    return nullptr;
  }
  UnitView& owner = unit_views[unit < unit_views.size() ? unit : 0];
  if (owner.legacy.type_index == 0) return nullptr;
  auto order = std::make_unique<RuntimeOrder>();
  order->owner = &owner;
  order->kind = kind;
  order->issue_tick = static_cast<u32>(world.game_tick);
  order->queue_flags = static_cast<u8>(flags);
  order->order_flags = static_cast<u8>(flags >> 8);
  order->class_flags = static_cast<u8>(flags >> 16);
  return &store_order(std::move(order));
}

// Gives callers an order to write to when there is no real one. It isn't among the owned orders,
// and the next refusal destroys it, so don't hold on to the reference.
RuntimeOrder& Match::refused_order() {
  refused = std::make_unique<RuntimeOrder>();
  return *refused;
}

// The place is the size after the push, so the first order gets 1. The reference stays good when
// the vector grows, because the orders lie on the heap.
RuntimeOrder& Match::store_order(std::unique_ptr<RuntimeOrder> order) {
  owned_orders.push_back(std::move(order));
  owned_orders.back()->owned_place = static_cast<u32>(owned_orders.size());
  return *owned_orders.back();
}

// Fills the gap with the last order instead of moving all the later ones. With three orders,
// freeing place 1 puts the third there and changes its number from 3 to 1. Links in queues aren't
// touched, so take the order out of its queue first.
void Match::free_order(simulation_state::Order& order) {
  if (!runtime_order(&order)) return;
  auto& place = owned_orders[order.owned_place - 1];
  std::swap(place, owned_orders.back());
  // This must come before the pop, which destroys `order` and its number with it.
  place->owned_place = order.owned_place;
  owned_orders.pop_back();
}

}  // namespace zq::sim::match_runtime
