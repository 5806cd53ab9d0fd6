// A gameplay command: read as a whole, checked for each of its actors, and only then given to any of them.
#pragma once

#include "control/adapter/ground.h"
#include "sim/orders/selection/gameplay-input.h"

namespace zq::app::local_control {

enum class Verb : u8 {
  order,  // as the player's pointer gives it
  build,
  factory_build,
  factory_cancel,
  stockpile,
  stockpile_cancel,
  state,
};

enum class UnitSwitch : u8 { fire, move, active, cloak, self_destruct };

struct Command {
  std::string_view name;
  Verb verb = Verb::order;
  std::optional<sim::gameplay_input::OrderCommand> pointer_command;  // the one that a player would use for it
  std::span<const Node> actors;                                      // handles
  bool append = false;
  Unit* target = nullptr;
  std::optional<FixedVec3> point;
  Site site;
  u16 type = 0;  // to be built
  i32 count = 0, weapon_slot = 0;
  UnitSwitch state = UnitSwitch::fire;
  i32 value = 0;  // of the state
};

struct Actor {
  Unit* unit = nullptr;
  data::mission_types::Kind order = data::mission_types::none;
  FixedVec3 destination;  // its own place in the group
};

// The first two throw a `Refusal`, and leave the match as it is.
Command read_command(const AdapterState& adapter, const Node& params);              // command-reading.cpp
std::vector<Actor> preflight(const AdapterState& adapter, const Command& command);  // command-preflight.cpp
Result give_orders(const AdapterState& adapter, const Command& command,
                   std::span<const Actor> actors);  // command-orders.cpp

}  // namespace zq::app::local_control
