// Gameplay input: what a command means for a unit, for the cursor and for its orders.
#pragma once

#include <optional>
#include <span>

#include "base/numbers.h"
#include "data/match-rules-view.h"
#include "data/mission-types.h"
#include "data/order-command.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::unit_movement {
struct Terrain;
}

namespace zq::sim::gameplay_input {

// Each may be absent.
struct OrderCursorHooks {
  void* user_data = nullptr;
  bool (*point_mapped)(void* user, World&, const FixedVec3& position) = nullptr;
  const FeatureDef* (*feature_at)(void* user, World&, const FixedVec3& position) = nullptr;
  bool (*weapon_reaches_unit)(void* user, World&, Unit&, Unit& target) = nullptr;
  bool (*weapon_reaches_point)(void* user, World&, Unit&, const FixedVec3& position) = nullptr;
  bool (*has_movement)(void* user, World&, const Unit&) = nullptr;
  data::match_rules::MatchRulesView rules;
  u8 air_pad_cursor = 0;
  bool right_click_interface = false;  // the right button gives the orders
};

bool unit_accepts_order(const World& world, const Unit& unit);
bool can_reclaim_unit(const World& world, const Unit& unit, const Unit& target);
bool can_repair_unit(const World& world, const Unit& unit, const Unit& target);
bool can_load_unit(const World& world, const Unit& transport, const Unit& target);
// Where the feature lies that is pointed at, if any. In the sea it shows further up than the surface above it.
std::optional<FixedVec3> feature_place(const World& world, const FixedVec3& pointed_at);
const FeatureDef* feature_at_position(const World& world, const FixedVec3& pointed_at);

OrderCursor order_cursor(World& world, OrderCommand command, Unit& unit, Unit* target, const FixedVec3& position,
                         const OrderCursorHooks& hooks);
// The kind of order that the command becomes for this unit; none when it can't carry it out there.
data::mission_types::Kind unit_order(World& world, OrderCommand command, Unit& unit, Unit* target,
                                     const FixedVec3* position, const OrderCursorHooks& hooks);

bool order_keeps_group_shape(data::mission_types::Kind order);
bool command_binds_cursor_unit(OrderCommand command);

struct SelectionOrder {
  Unit* unit = nullptr;
  data::mission_types::Kind order = data::mission_types::none;
  FixedVec3 point{};  // the unit's own place in the group
};

// What the selected units make of a command at the unit or the place that is pointed at. Answers how many it wrote.
u32 selection_orders(World& world, OrderCommand command, UnitRef pointed_at, const FixedVec3& point,
                     const OrderCursorHooks& hooks, std::span<SelectionOrder> out);

// The ground that is seen at a point of the picture, which shows heights by half.
FixedVec3 terrain_intersection(const unit_movement::Terrain& terrain, i32 screen_x, i32 screen_row, i32 width,
                               i32 height);

}  // namespace zq::sim::gameplay_input
