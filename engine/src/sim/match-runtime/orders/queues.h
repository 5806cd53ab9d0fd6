// Queues: what a unit is to do, one order after the other.
#pragma once

#include <span>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq {
struct FixedVec3;
}
namespace zq::data::unit_definitions {
struct UnitDefinition;
}

namespace zq::sim::match_runtime {

class Match;

void stop_orders(Match& match, u16 unit);
i32 queued_build_count(Match& match, u16 unit, i32 type);
void change_queued_count(Match& match, u16 unit, u8 kind, u16 type, i32 delta);
void queue_factory_build(Match& match, u16 unit, u16 type, i32 delta);
bool cancel_queued_order(Match& match, u16 unit, u8 kind, u16 target, const FixedVec3* point, bool coarse);
void issue_or_cancel_order(Match& match, u16 unit, u8 kind, bool queued, u16 target, const FixedVec3* point, i32 value,
                           i32 second_value);

struct QueuedCommandView {
  u8 kind = 0;
  FixedVec3 point;
  u32 value = 0;  // unit type of orders to build
};

using QueuedCommandVisitor = void (*)(void* user, const QueuedCommandView&);
void visit_primary_queue(const Match& match, u16 unit, QueuedCommandVisitor visitor, void* user);

struct OrderRecordView {
  u8 kind = 0;
  u8 queue_flags = 0, order_flags = 0, class_flags = 0;
  UnitRef target{};
  FixedVec3 point;
  u32 value = 0;  // unit type of orders to build
  i32 count = 0;
  u32 sighting_cell = 0;  // x in the low half, z in the high one
  u32 issue_tick = 0;
};

u32 queue_records(const Match& match, u16 unit, bool secondary, std::span<OrderRecordView> out);
void note_order_target_seen(Match& match, u16 unit, u64 index, i16 cell_x, i16 cell_z);
u8 primary_order_command_flags(const Match& match, u16 unit);
const data::unit_definitions::UnitDefinition* unit_definition(const Match& match, u16 type);
std::span<const u16> squad_members(const Match& match, u8 player, u32 squad);
void set_unit_squad(Match& match, u16 unit, i32 squad);
void destroy_player_units(Match& match, u8 player);
bool allied(const Match& match, u8 a, u8 b);  // `a` counts `b` as an ally

}  // namespace zq::sim::match_runtime
