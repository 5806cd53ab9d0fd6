// What a battle room keeps beside its seats: names, limits, the host's rules, what was said.
#pragma once

#include "base/numbers.h"

namespace zq::ui::frontend_multiplayer {

// The lines said in the battle room.
struct ChatRing {
  static constexpr u16 line_count = 30, line_bytes = 72;
  char lines[line_count][line_bytes] = {};
  u16 head = 0;  // the next line to write
  u16 tail = 0;  // the oldest line shown
};

// The host's rules as the room hands them to the match.
struct StartRecord {
  u32 commander_mode = 0;
  u32 mapping = 0, line_of_sight = 0, altitude_sight = 0;  // 0 or 1
  u32 second_commander_mode = 0;
};

struct SessionRecord {
  char game_name[17] = {}, nickname[17] = {}, password[11] = {};
  u8 provider[16] = {};  // the way of connecting that was chosen
  u16 player_count = 0;
  i32 player_limit = 0;
  u16 unit_limit = 0, default_unit_limit = 0;
  u32 screen_width = 0, screen_height = 0;
  u16 options = 0;  // bit 0: a launcher has fixed them
  bool from_launcher = false;
  bool machines_shared = false;  // some machine has several players
  i32 slot_table[10] = {};       // the host's order of the players, by network id
  i32 player_timeout = 0;        // seconds of silence after which a player is named
  StartRecord start;
  ChatRing chat;
};

}  // namespace zq::ui::frontend_multiplayer
