// Lobby net: all that the multiplayer screens know of a network, as a table of operations.
#pragma once

#include <array>
#include <cstddef>
#include <string>

#include "base/numbers.h"

namespace zq {
struct Player;
}

namespace zq::ui::frontend_multiplayer {

constexpr u32 everybody = 0, nobody = 0xFFFFFFFF;  // in place of a player's id
constexpr std::size_t max_lobby_message = 186, max_listed_sessions = 20;

using Guid = std::array<u8, 16>;  // its first three words little-endian
using SessionData = std::array<u8, 16>;

inline constexpr Guid kProviderGuidIpx{0x00, 0xC4, 0x5B, 0x68, 0x2C, 0x9D, 0xCF, 0x11,
                                       0xA9, 0xCD, 0x00, 0xAA, 0x00, 0x68, 0x86, 0xE3};
inline constexpr Guid kProviderGuidTcpip{0xE0, 0x5E, 0xE9, 0x36, 0x77, 0x85, 0xCF, 0x11,
                                         0x96, 0x0C, 0x00, 0x80, 0xC7, 0x53, 0x4E, 0x82};
inline constexpr Guid kProviderGuidModem{0x60, 0xA7, 0xEA, 0x44, 0x68, 0xCB, 0xCF, 0x11,
                                         0x9C, 0x4E, 0x00, 0xA0, 0xC9, 0x05, 0x42, 0x5E};
inline constexpr Guid kProviderGuidSerial{0x60, 0x68, 0x1D, 0x0F, 0xD9, 0x88, 0xCF, 0x11,
                                          0x9C, 0x4E, 0x00, 0xA0, 0xC9, 0x05, 0x42, 0x5E};

enum class ProviderKind : u8 { modem, tcpip, ipx, serial, other };

struct Provider {
  char name[64] = {};
  Guid guid{};
  ProviderKind kind = ProviderKind::modem;
};

// Bits of `SessionEntry::flags`.
namespace session_flag {
constexpr u32 listed = 4, in_play = 0x20;
}

struct SessionEntry {
  Guid instance_id{};
  char name[32] = {};   // 16 characters of the game's name, then 15 of the map's
  u32 max_players = 0;  // 0: no limit
  u32 current_players = 0;
  u32 flags = 0;
  SessionData session_data{};  // the host's setup record from `memory` to `version_minor`
};

struct HostRequest {
  const char* game_name = "";
  const char* player_name = "";
  const char* password = "";
  u32 max_players = 10;
  const Player* players = nullptr;     // the ten seats; they stay where they are while the session lasts
  const char* session_name = nullptr;  // listed in place of the game's name
  const u8* session_data = nullptr;    // 16 bytes
};

struct JoinRequest {
  const u8* session_id = nullptr;  // 16 bytes
  const char* player_name = "";
  const char* password = "";
  bool watch = false;
  const Player* players = nullptr;
};

// Why a player is not, or no longer, in a game.
namespace refusal {
constexpr u8 none = 0, rejected = 1, left = 2, closed = 3, wrong_password = 4, full = 5, connection_lost = 6,
             missing_unit = 7, old_version = 8, no_watching = 9, host_left = 10, no_computers = 11;
}

enum class LobbyEventKind : u8 { none, joined, left, message, session_lost };

// Whoever joins a session hears `joined` of everyone who is there already, before any message of theirs.
// `add_player` is answered with `joined` too.
struct LobbyEvent {
  LobbyEventKind kind = LobbyEventKind::none;
  u32 player_id = 0;  // of a message: its sender, for whom the network vouches
  u32 to = 0;         // the player whom a message is for; no player's id when it is for all
  char name[32] = {};
  u8 verdict = refusal::none;
  u16 length = 0;
  u8 payload[max_lobby_message] = {};
  // With `joined`, so that nobody can speak for another:
  u32 machine = 0;     // the same for all players of one machine; 0 when the network can't tell
  bool hosts = false;  // that machine hosts the session
};

// Every operation may be missing. Results of type int are 0 on success.
struct LobbyNet {
  void* context = nullptr;
  int (*providers)(void* context, Provider* out, int capacity) = nullptr;  // how many
  bool (*open)(void* context, const Provider* provider, const char* address) = nullptr;
  int (*enumerate)(void* context, SessionEntry* out, int capacity) = nullptr;  // how many; below 0 when not open
  int (*host)(void* context, const HostRequest* request, u32* player_id) = nullptr;
  int (*join)(void* context, const JoinRequest* request, u32* player_id) = nullptr;  // else a refusal
  void (*send)(void* context, u32 to, const u8* bytes, std::size_t length) = nullptr;
  bool (*receive)(void* context, LobbyEvent* event) = nullptr;
  void (*describe)(void* context, const char* name, const u8* session_data, u32 flags, u32 max_players) = nullptr;
  void (*leave)(void* context) = nullptr;
  void (*close)(void* context) = nullptr;
  int (*add_player)(void* context, const char* name, const char* password, u32* player_id) = nullptr;
  void (*remove_player)(void* context, u32 player_id) = nullptr;
  // `alone`: in a packet of its own, at once.
  void (*send_from)(void* context, u32 from, u32 to, const u8* bytes, std::size_t length, bool alone) = nullptr;
  void (*flush)(void* context) = nullptr;
};

}  // namespace zq::ui::frontend_multiplayer
