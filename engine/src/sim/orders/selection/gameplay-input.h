// Gameplay input: what a click on the battlefield means, for the cursor and for each selected unit.
#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"
#include "data/match-rules-view.h"
#include "data/order-command.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/models/model-runtime.h"
#include "sim/orders/selection/unit-order.h"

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
};

OrderCommand pointer_command(const Game& game);
void set_pointer_command(Game& game, OrderCommand command);
u8 pointer_flags(const Game& game);
void set_pointer_flags(Game& game, u8 flags);
FixedVec3 pointer_position(const Game& game);
void set_pointer_position(Game& game, const FixedVec3& position);
void set_pointer_area(Game& game, bool over_radar, bool over_battlefield);
u8 right_press(Game& game);
bool start_left_radar_scroll(Game& game);
bool start_radar_scroll(Game& game, bool right_button, bool forced);
bool can_start_radar_scroll(const Game& game, bool right_button, bool forced);
bool end_radar_scroll(Game& game, bool right_button);

bool unit_accepts_order(const World& world, const Unit& unit);
bool can_reclaim_unit(const World& world, const Unit& unit, const Unit& target);
bool can_repair_unit(const World& world, const Unit& unit, const Unit& target);
bool can_load_unit(const World& world, const Unit& transport, const Unit& target);
const FeatureDef* feature_at_position(const World& world, const FixedVec3& position);

OrderCursor order_cursor(World& world, OrderCommand command, Unit& unit, Unit* target, const FixedVec3& position,
                         const OrderCursorHooks& hooks);
OrderCursor selection_order_cursor(World& world, OrderCommand command, const OrderCursorHooks& hooks);
bool pointer_cursor(World& world, const OrderCursorHooks& hooks, OrderCursor& cursor);
UnitOrder unit_order(World& world, OrderCommand command, Unit& unit, Unit* target, const FixedVec3* position,
                     const OrderCursorHooks& hooks);
u8 click_action(const World& world, OrderCommand command, OrderCursor cursor);
u32 collect_selected_units(World& world, std::span<Unit*> out);

struct SelectionOrder {
  Unit* unit = nullptr;
  UnitOrder order = UnitOrder::none;
  FixedVec3 point{};
};

bool order_keeps_group_shape(UnitOrder order);
u32 selection_orders(World& world, OrderCommand command, const OrderCursorHooks& hooks, std::span<SelectionOrder> out);
bool command_binds_cursor_unit(u8 command);

// --- Picking ---

struct ScreenPoint {
  i32 x = 0, y = 0;
};

struct Camera {  // whole world units
  i32 x = 0, z = 0;
};

struct PickUnit {
  u16 index = 0;
  i32 x = 0, y = 0, z = 0;
  model_runtime::RotationWords rotation;
  const formats::objects3d::Model* model = nullptr;
};

ScreenPoint project(const FixedVec3& offset, const FixedVec3& position, const Camera& camera);
bool inside_clockwise(std::span<const ScreenPoint> polygon, ScreenPoint point);
bool hits_root_bounds(const PickUnit& unit, const Camera& camera, ScreenPoint point);
std::vector<u16> hit_candidates(std::span<const PickUnit> units, const Camera& camera, ScreenPoint point);
FixedVec3 terrain_intersection(const unit_movement::Terrain& terrain, i32 screen_x, i32 screen_row, i32 width,
                               i32 height);

}  // namespace zq::sim::gameplay_input
