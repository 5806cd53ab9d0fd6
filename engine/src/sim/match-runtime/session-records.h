// What the battle room and the network keep beside the world. Digests, state words and saved games leave it out.
#pragma once

#include "base/numbers.h"

namespace zq {

// Bits of `SessionRecord::frontend_flags`.
namespace frontend_flag {
constexpr u8 room_changed = 1, from_launcher = 0x10;
}
// Bits of `SessionRecord::run_flags`. The first two together choose the overlay's large font.
namespace run_flag {
constexpr u8 debug_keys = 1, debug_line = 2, leave_game = 4;
}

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
  u16 options = 0;          // bit 0: a launcher has fixed them
  u32 machines_shared = 0;  // not 0: some machine has several players
  i32 slot_table[10] = {};  // the host's order of the players, by network id
  StartRecord start;
  ChatRing chat;

  u8 frontend_flags = 0;
  u8 frontend_state = 0;  // 17 the match starts, 3 the room was left
  i32 app_mode = 0;
  u8 run_flags = 0;

  i32 player_timeout = 0;  // seconds of silence after which a player is named
  u32 send_error = 0;      // percent of the frames that are dropped on purpose
  bool no_drop = false;    // nobody is named for silence
  u8 compression_off = 0;
  u32 show_bandwidth = 0;
  u8 overlay_text_colour = 0;
  bool pumping = false;  // a match is reading the network
  bool paused = false;

  // What nobody owns (meteors, damage to features) is decided by another machine, or by a recording.
  bool judged_elsewhere = false;
};

}  // namespace zq
