// Messages: what the session engines of two machines say to each other, as bytes.
#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

#include "netgame/session/addresses.h"

namespace zq::netgame::dplay {

// On a stream everything begins with 20 bytes: the length under a marker, and the sender as a socket address. A system
// message goes on with "play", its command and the version; game data with the two players, from and to. A datagram is
// either a system message of that form, or the two players, the sender's secret and the data.
inline constexpr std::size_t stream_header_bytes = 28;
inline constexpr std::size_t datagram_header_bytes = 16;
inline constexpr std::size_t stream_players_offset = 20;
inline constexpr std::size_t max_message_bytes = 69632;
inline constexpr std::size_t max_name_bytes = 31;
inline constexpr std::size_t max_engine_players = 32;
inline constexpr u16 protocol_version = 24;

// No id reaches this, so that none reads as "play" or as a length under its marker.
inline constexpr u32 player_id_limit = 1u << 30;

enum Command : u16 {
  enum_sessions_reply = 1,
  enum_sessions = 2,
  request_player_id = 5,
  request_player_reply = 7,
  create_player = 8,
  delete_player = 11,
  player_data_changed = 15,
  player_name_changed = 16,
  add_forward_request = 19,
  ping = 22,
  ping_reply = 23,
  you_are_dead = 24,
  session_desc_changed = 26,
  add_forward_reply = 36,
  super_enum_players_reply = 41,
  add_forward = 46,
  i_am_name_server = 53,
  out_of_reach = 60
};

// The numbers are those of the battle room's refusals.
enum Refusal : u8 {
  admitted = 0,
  refused = 1,
  game_closed = 3,
  wrong_password = 4,
  game_full = 5,
  connection_lost = 6,
  version_differs = 8,
  no_watching = 9,
  host_has_left = 10
};

using InstanceId = std::array<u8, 16>;

struct SessionDescription {
  InstanceId instance{};
  std::string name;
  u32 max_players = 0;  // 0: as many as there are seats
  u32 current_players = 0;
  u32 flags = 0;
  std::array<u8, 16> data{};  // the battle room's own
};

inline constexpr u32 system_player_flag = 1;
inline constexpr u32 session_started_flag = 0x20;

struct AnnouncedPlayer {
  u32 id = 0;
  bool has_addresses = false;
  Address stream, datagram;
  u32 flags = 0;
  u32 machine = 0;  // the id of its machine's system player
  std::string name;
};

struct PlayerRequest {
  InstanceId instance{};
  bool new_machine = false;  // else one more player for a machine of the session
  bool watch = false;
  u16 datagram_port = 0;
  std::string name, password;
};

// Each command uses the fields that name it.
struct Message {
  Address sender;
  u16 command = 0;
  u16 version = protocol_version;
  u32 player_id = 0;                     // 11, 15, 16; 7: the id granted; 41: the receiver's system player
  u32 result = 0;                        // 7: a `Refusal`
  AnnouncedPlayer announced;             // 8, 19, 46
  PlayerRequest request;                 // 5
  u64 secret = 0;                        // 22: by which the sender's datagrams are known
  bool after_host = false;               // 22: the sender's last word through the host comes before his next here
  std::string apart;                     // 60: who can't reach whom without the host
  SessionDescription session;            // 1, 26, 41
  std::vector<AnnouncedPlayer> players;  // 41; the first is the host's system player
};

Message message_of(Command command, u32 player_id = 0);

enum DecodeResult : int { decoded, too_short, no_marker, wrong_length, no_signature, bad_address, bad_body };

// A `DecodeResult`. Whatever was read before a failure stays in `message`.
int decode_message(const u8* bytes, std::size_t length, Message* message);
std::vector<u8> encode_message(const Message& message);

// The length that the first four bytes announce; 0 when they announce none.
u32 stream_message_size(const u8* bytes);
// The sender that a header of `stream_header_bytes` names.
Address stream_message_sender(const u8* bytes);

std::vector<u8> encode_stream_data(const Address& sender, u32 from, u32 to, std::span<const u8> data);
std::vector<u8> encode_datagram_data(u32 from, u32 to, u64 secret, std::span<const u8> data);

}  // namespace zq::netgame::dplay
