/*
 * Gives the order calls of Match their bodies, each of which does one thing: it passes the
 * function's own name to unwritten. No queue is read or changed and no argument is looked at,
 * which is why the parameters have no names. Calls that only ask, such as queued_build_count or
 * allied, end the same way as those that issue orders, so a caller gets no neutral answer such as
 * zero or false from them.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

// The bodies that owe a result have no return statement, so they rely on unwritten not coming
// back: running off the end of such a function is undefined behaviour. Keep that in mind when
// changing unwritten or its declaration.
RuntimeOrder& Match::issue_order(u16, u8, bool, u16, const FixedVec3*, i32, i32) { unwritten("issue_order"); }
RuntimeOrder& Match::issue_queued_command(u16, u8, const FixedVec3&, bool, u32) { unwritten("issue_queued_command"); }
RuntimeOrder& Match::insert_ground_order(u16, u8, const FixedVec3*, i32, u16) { unwritten("insert_ground_order"); }
RuntimeOrder& Match::issue_state_order(u16, u8, i32) { unwritten("issue_state_order"); }
RuntimeOrder& Match::issue_ground_move(u16, const FixedVec3&, bool) { unwritten("issue_ground_move"); }
bool Match::takes_move_order(u16) { unwritten("takes_move_order"); }
bool Match::commit_attack_orders(const combat_state::AttackSource&, std::span<const combat_state::AttackOrderRequest>) {
  unwritten("commit_attack_orders");
}
RuntimeOrder& Match::issue_cloak(u16, bool) { unwritten("issue_cloak"); }
RuntimeOrder& Match::issue_mobile_build(u16, u16, const FixedVec3&, bool, u8) { unwritten("issue_mobile_build"); }
RuntimeOrder& Match::issue_patrol(u16, const FixedVec3&, bool) { unwritten("issue_patrol"); }
RuntimeOrder& Match::issue_repair_patrol(u16, const FixedVec3&, bool) { unwritten("issue_repair_patrol"); }
RuntimeOrder& Match::issue_feature_reclaim(u16, const FixedVec3&, bool) { unwritten("issue_feature_reclaim"); }
RuntimeOrder& Match::issue_build_weapon(u16, i32, i32) { unwritten("issue_build_weapon"); }
RuntimeOrder& Match::issue_attack_special(u16, const FixedVec3&, bool, u16) { unwritten("issue_attack_special"); }
RuntimeOrder& Match::issue_building_build(u16, u16, i32, bool) { unwritten("issue_building_build"); }
RuntimeOrder& Match::issue_help_build(u16, u16, bool) { unwritten("issue_help_build"); }
RuntimeOrder& Match::issue_repair(u16, u16, bool) { unwritten("issue_repair"); }
RuntimeOrder& Match::issue_reclaim(u16, u16, bool) { unwritten("issue_reclaim"); }
RuntimeOrder& Match::issue_capture(u16, u16, bool) { unwritten("issue_capture"); }
RuntimeOrder& Match::issue_load(u16, u16, bool) { unwritten("issue_load"); }
RuntimeOrder& Match::issue_unload(u16, const FixedVec3&, bool) { unwritten("issue_unload"); }
RuntimeOrder& Match::issue_guard(u16, u16, bool) { unwritten("issue_guard"); }
RuntimeOrder& Match::issue_stop(u16) { unwritten("issue_stop"); }
// A void call like this would also compile with an empty body. Going to unwritten keeps a caller
// from believing that the orders were stopped.
void Match::stop_orders(u16) { unwritten("stop_orders"); }
i32 Match::queued_build_count(u16, i32) { unwritten("queued_build_count"); }
void Match::change_queued_count(u16, u8, u16, i32) { unwritten("change_queued_count"); }
void Match::queue_factory_build(u16, u16, i32) { unwritten("queue_factory_build"); }
bool Match::cancel_queued_order(u16, u8, u16, const FixedVec3*, bool) { unwritten("cancel_queued_order"); }
void Match::issue_or_cancel_order(u16, u8, bool, u16, const FixedVec3*, i32, i32) {
  unwritten("issue_or_cancel_order");
}
void Match::visit_primary_queue(u16, QueuedCommandVisitor, void*) const { unwritten("visit_primary_queue"); }
u32 Match::queue_records(u16, bool, std::span<OrderRecordView>) const { unwritten("queue_records"); }
void Match::note_order_target_seen(u16, u64, i16, i16) { unwritten("note_order_target_seen"); }
u8 Match::primary_order_command_flags(u16) const { unwritten("primary_order_command_flags"); }
const data::unit_definitions::UnitDefinition* Match::unit_definition(u16) const { unwritten("unit_definition"); }
std::span<const u16> Match::squad_members(u8, u32) const { unwritten("squad_members"); }
void Match::set_unit_squad(u16, i32) { unwritten("set_unit_squad"); }
void Match::destroy_player_units(u8) { unwritten("destroy_player_units"); }
bool Match::allied(u8, u8) const { unwritten("allied"); }
// A free function, unlike the Match members above: it has no match at hand, and its inputs are
// just the position and the two numbers.
FixedVec3 snap_build_position(const FixedVec3&, i16, i16) { unwritten("snap_build_position"); }

}  // namespace zq::sim::match_runtime
