// Orders: how a unit gets one.
//
// Unit numbers outside the pool select slot 0. A refusal answers `refused_order`.
#pragma once

#include <memory>
#include <span>

#include "base/numbers.h"
#include "sim/match-runtime/unit-ref.h"

namespace zq {
struct FixedVec3;
}
namespace zq::sim::combat_state {
struct AttackOrderRequest;
struct AttackSource;
}  // namespace zq::sim::combat_state
namespace zq::sim::simulation_state {
struct Order;
}

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

// What an order is about. Each may be missing.
struct OrderAim {
  UnitRef target{};
  const FixedVec3* ground = nullptr;   // where the unit is to go or to work
  const FixedVec3* feature = nullptr;  // the middle of what can be reclaimed there
};

// Gives an order of the kind that a command became. False when the aim lacks what it is about, or the match refuses it.
bool give_order(Match& match, u16 unit, u8 kind, const OrderAim& aim, bool queued);

// An order of its own in no queue yet. None, with a fault for an unknown kind, when the slot is free.
RuntimeOrder* new_order(Match& match, u16 unit, u8 kind);
RuntimeOrder* owned_extra(Match& match, simulation_state::Order& order);
RuntimeOrder* runtime_order(Match& match, simulation_state::Order* order);  // null when the match does not own it
const RuntimeOrder* runtime_order(const Match& match, const simulation_state::Order* order);
RuntimeOrder& refused_order(Match& match);  // freshly reset
RuntimeOrder& store_order(Match& match, std::unique_ptr<RuntimeOrder> order);
void free_order(Match& match, simulation_state::Order& order);
RuntimeOrder& issue_order(Match& match, u16 unit, u8 kind, bool queued, u16 target, const FixedVec3* point, i32 value,
                          i32 second_value);
RuntimeOrder& issue_queued_command(Match& match, u16 unit, u8 kind, const FixedVec3& point, bool queued);
RuntimeOrder& insert_ground_order(Match& match, u16 unit, u8 kind, const FixedVec3* point, i32 value, u16 target);
RuntimeOrder& issue_state_order(Match& match, u16 unit, u8 kind, i32 value);
RuntimeOrder& issue_ground_move(Match& match, u16 unit, const FixedVec3& point, bool queued);
bool takes_move_order(Match& match, u16 unit);
// At the head of its queue. When the old head was the unit's own idea, the new one counts as one, too.
void link_first(Match& match, RuntimeOrder& order);
// Behind the order given last, and so before those that its mission added since.
void link_latest(Match& match, RuntimeOrder& order);
void link_last(RuntimeOrder& order);
bool may_request_attack(u8 kind);  // whether units may take it up by themselves when they attack
bool commit_attack_orders(Match& match, const combat_state::AttackSource& source,
                          std::span<const combat_state::AttackOrderRequest> requests);

}  // namespace zq::sim::match_runtime
