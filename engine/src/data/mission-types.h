// Kinds of orders: all that units can be told to do. A new one is a name in `Kind`, a row in the source, and its steps
// in `sim/orders`.
#pragma once

#include <span>
#include <string_view>

#include "base/numbers.h"
#include "data/order-command.h"
#include "data/order-flags.h"

namespace zq::data::mission_types {

// Saved games, recordings and other machines know these numbers: new kinds stand at the end.
enum Kind : u8 {
  none,
  activate,
  air_strike,
  air_to_air,
  air_to_ground,
  air_to_ground_hover,
  attack_chase,
  attack_kamikaze,
  attack_no_move,
  attack_special,
  attack_unit_type,
  be_carried,
  building_build,
  build_weapon,
  capture,
  cloak_off,
  cloak_on,
  deactivate,
  follow_ground,
  get_built,
  ground_pickup,
  ground_unload,
  guard_no_move,
  help_build,
  make_selectable,
  mobile_build,
  move_ground,
  paralyze,
  park,
  patrol,
  queued_move,
  queued_patrol,
  reclaim,
  reclaim_unit,
  repair_patrol,
  repair_unit,
  repair_unit_no_move,
  resurrect,
  self_destruct,
  self_destruct_fg,
  self_repair,
  standby,
  standby_mine,
  standing_fire_order,
  standing_move_order,
  stop,
  suppress,
  teleport,
  vtol_evade,
  vtol_follow,
  vtol_get_repaired,
  vtol_help_build,
  vtol_land_if_can,
  vtol_landing,
  vtol_mobile_build,
  vtol_move,
  vtol_patrol,
  vtol_pickup,
  vtol_reclaim,
  vtol_reclaim_unit,
  vtol_repair_patrol,
  vtol_repair_unit,
  vtol_seek_attack,
  vtol_seek_guard,
  vtol_standby,
  vtol_unload,
  wait,
  wait_for_attack,
  mission_type_count  // stays last
};

struct OrderBits {
  u8 queue = 0, order = 0, kind_class = 0;
  u8 mission = 0;  // 1 for kinds that older saved games do not count
};

// How players give an order: with a button or its key, and then mostly a click on the battlefield.
struct OrderButton {
  sim::gameplay_input::OrderCommand command = {};  // 0 when players can't give the order like this
  sim::gameplay_input::OrderCursor cursor = {};
  u32 ability = 0;                     // of the units that take it, as in `ability_flags`; 0 for all
  std::string_view name = {};          // part of its gadget's name
  std::string_view command_word = {};  // of programs that play through the control channel
  const char* sound = "";
  char key = 0;  // a capital, for orders that the game's own pages have no button for
};

struct OrderWords {
  constexpr OrderWords(const char* status, const char* given = "") : status(status), given(given) {}

  const char* status;  // of a unit that carries it out
  const char* given;   // once the player has given it, where that is not its name
};

// What players read on the button and about it.
struct OrderTexts {
  const char* label = "";           // on the engine's own buttons
  const char* prompt = "";          // while the order waits for its click
  std::string_view help = {};       // of the button
  std::string_view ring_help = {};  // of its place in the ring that opens where a finger is held
};

struct OrderKind {
  Kind kind = none;
  u8 number = 0;  // by which other programs know it, as a `UnitOrder`; new kinds that need one get it by themselves
  std::string_view name = {};  // in definitions, missions and saved games
  OrderWords words = "";
  OrderBits bits = {};
  Kind by_air = none;  // what aircraft do in its place, if not the same
  OrderButton button = {};
  OrderTexts texts = {};
};

std::span<const OrderKind, mission_type_count> order_kinds();
const OrderKind& order_kind(u8 kind);  // that of no order for an unknown kind
// What players give with the command; no order for one that nobody knows.
const OrderKind& order_kind_of(sim::gameplay_input::OrderCommand command);
bool needs_a_click(const OrderKind& kind);  // on its target or its place

// Derived from the same rows.
std::span<const std::string_view, mission_type_count> registered_names();
std::span<const OrderButton> order_buttons();
std::span<const u32, mission_type_count> order_kind_flags();  // the bytes of `OrderBits`, the first one lowest
u32 mission_flags(u8 kind);

// 0 for a name that nobody registered. Reads `name` up to its first zero byte.
u8 index_for_name(std::string_view name);

}  // namespace zq::data::mission_types
