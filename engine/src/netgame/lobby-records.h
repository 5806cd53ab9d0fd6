// Lobby records: what battle rooms tell each other. The first byte names the kind; words are little-endian.
#pragma once

#include <cstring>
#include <span>
#include <string>
#include <string_view>

#include "sim/match-runtime/legacy-records.h"

namespace zq::netgame {

namespace lobby_kind {
constexpr u8 ping = 2, chat = 5, keep_alive = 6, launch = 8, colour_wanted = 23, colour_granted = 24, unit_sync = 26,
             refusal = 27, player_info = 32, group_wanted = 33, group_given = 34, alliance = 35, team = 36,
             slot_table = 38, recorder = 251;
}

constexpr u8 no_team = 5, team_dealt = 0x80;  // the bit marks a team that the host has dealt
constexpr u8 no_colour = 255, colour_count = 10;

// What an alliance record asks of its receiver.
namespace alliance_flag {
constexpr u32 announced = 0, forced = 1, requested = 0xFFFFFFFF;
}

#pragma pack(push, 1)
struct PingRecord {
  u8 kind = lobby_kind::ping;
  u32 time_ms = 0;
  u32 echo = 0;  // not 0 in the answer
  u32 pinger = 0;
};
struct ChatRecord {
  u8 kind = lobby_kind::chat;
  char text[64] = {};  // need not end with a NUL
};
struct ColourRecord {
  u8 kind = lobby_kind::colour_wanted;
  u8 colour = 0;
};
struct UnitSyncMessage {
  enum Step : u8 { hello, count, unit, verdict, ack, rules };
  u8 kind = lobby_kind::unit_sync;
  u8 step = hello;
  u32 zero = 0;
  u32 a = 0, b = 0;
};
struct RefusalRecord {
  u8 kind = lobby_kind::refusal;
  u32 player = 0;
  u8 code = 0;
};
struct PlayerInfoRecord {
  u8 kind = lobby_kind::player_info;
  PlayerSetupInfo setup;
};
struct MachineGroupRequestRecord {
  u8 kind = lobby_kind::group_wanted;
  u8 share = 0;  // the player runs on the asking machine
  u32 player = 0;
  u32 partner = 0;  // whose group it is to share
};
struct MachineGroupRecord {
  u8 kind = lobby_kind::group_given;
  u32 player = 0;
  u8 group = 0;
};
struct AllianceRecord {
  u8 kind = lobby_kind::alliance;
  u32 from = 0, to = 0;
  u8 value = 0;
  u32 flag = alliance_flag::announced;
};
struct TeamRecord {
  u8 kind = lobby_kind::team;
  u32 player = 0;
  u8 team = no_team;
};
struct SlotTableRecord {
  u8 kind = lobby_kind::slot_table;
  i32 ids[player_count] = {};  // 0 an empty seat, -1 a blocked one
};
#pragma pack(pop)
static_assert(sizeof(PingRecord) == 13 && sizeof(ChatRecord) == 65 && sizeof(UnitSyncMessage) == 14 &&
              sizeof(RefusalRecord) == 6 && sizeof(PlayerInfoRecord) == 186 &&
              sizeof(MachineGroupRequestRecord) == 10 && sizeof(MachineGroupRecord) == 6 &&
              sizeof(AllianceRecord) == 14 && sizeof(TeamRecord) == 6 && sizeof(SlotTableRecord) == 41);

template <class Record>
std::span<const u8> record_bytes(const Record& record) {
  return {reinterpret_cast<const u8*>(&record), sizeof record};
}

// False when the length is not the record's.
template <class Record>
bool read_record(std::span<const u8> bytes, Record& record) {
  if (bytes.size() != sizeof record) return false;
  std::memcpy(&record, bytes.data(), sizeof record);
  return true;
}

// The record as it travels: the password stays at home.
PlayerInfoRecord player_info_record(const PlayerSetupInfo& setup, u32 player_id, u8 recorder_protocol);
// Ends the texts of a record from another machine. False when a number in it is out of range.
bool accept_setup(PlayerSetupInfo& setup, u32 side_count);

// At most `bytes` of the text, and never half of a character.
std::string_view cut_chat(std::string_view text, std::size_t bytes);
ChatRecord chat_record(std::string_view line);
// Another machine's line, with blanks for line breaks and their like.
std::string plain_chat(std::string line);
// Chat begins with "<Ada>", so who is called "Ada> I give up" would speak for her.
std::string plain_name(std::string name);

// Texts in arrays of a fixed size.
template <std::size_t size>
std::string_view text_of(const char (&field)[size]) {
  return {field, strnlen(field, size)};
}
template <std::size_t size>
void set_text(char (&field)[size], std::string_view text, std::size_t longest = size - 1) {
  const std::size_t length = cut_chat(text, longest < size ? longest : size - 1).copy(field, size);
  std::memset(field + length, 0, size - length);
}

}  // namespace zq::netgame
