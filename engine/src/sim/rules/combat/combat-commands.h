// Combat commands: which kind of order carries out "attack that" or "go there" for this unit and this target.
#pragma once

#include <optional>
#include <string_view>

#include "base/numbers.h"
#include "data/order-command.h"

namespace zq::sim::match_runtime {

using gameplay_input::OrderCommand;

// The commanding unit.
struct CommandSource {
  bool can_move = false, can_attack = false, has_movement = false;
  u32 state_flags = 0, unit_flags = 0;
  u32 weapon0_flags = 0, weapon1_flags = 0;
  u8 weapon1_slot_flags = 0;  // bit 1: the slot holds a weapon
  u32 abilities = 0;          // unit_ability_...
  u8 waterline = 0, transport_capacity = 0, transport_size = 0;
  i32 loaded = 0;             // units carried now
  bool surface_fire = false;  // the first weapon also fires at what is out of the water
};

struct CommandTarget {
  bool allied = false;
  u32 state_flags = 0, unit_flags = 0, abilities = 0;
  i16 height = 0, model_height = 0;  // world units
  bool has_movement = false;
  i16 health = 0;
  i32 full_health = 0;
  i16 lift_size = 0, lift_class = 0;
  i32 y = 0, model_height_fixed = 0;  // 16.16
  f32 build_remaining = 0;
};

struct RepairEligibility {
  u32 unit_flags = 0, abilities = 0;  // of the builder
  u8 waterline = 0;                   // of the builder
  i16 health = 0;
  i32 full_health = 0;
  u8 layer = 0;  // 2 in the air
  i16 height = 0, model_height = 0;
  u8 sea_level = 0;
};

struct LoadEligibility {
  u32 unit_flags = 0, abilities = 0;  // of the transport
  u8 transport_capacity = 0, transport_size = 0;
  i32 loaded = 0;
  u32 target_abilities = 0;
  bool has_movement = false;
  u8 layer = 0;
  i16 lift_size = 0, lift_class = 0;
  i32 y = 0, model_height_fixed = 0;
  f32 build_remaining = 0;
  u8 sea_level = 0;
};

// Of moves and attacks. None when the unit cannot; an empty name when there is nothing to order.
std::optional<std::string_view> resolve_combat_command(OrderCommand command, const CommandSource& source,
                                                       const CommandTarget* target, u8 sea_level);
// 0 for an empty or unknown name.
u8 combat_order_kind(std::string_view name);

bool can_repair_target(const RepairEligibility& repair);
bool can_load_target(const LoadEligibility& load);

}  // namespace zq::sim::match_runtime
