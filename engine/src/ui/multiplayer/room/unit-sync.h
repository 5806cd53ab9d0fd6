// Unit synchronisation: the host finds out which units every machine holds alike, and tells all what is allowed.
#pragma once

#include <deque>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "netgame/lobby-records.h"

namespace zq::ui::frontend_multiplayer {

struct Lobby;

constexpr std::size_t max_synced_units = 1024;
constexpr i32 no_unit_limit = -1;

struct LobbyUnit {
  u32 id = 0;
  std::string file_name;  // by which all else names the type
  std::string name, description;
  f32 energy = 0, metal = 0;
  bool unrestrictable = false;  // stays out of the restrictions panel
  bool restricted = false;      // starts with a limit of 0
  u32 seed = 0;                 // checksum of its definition and weapons
  u32 checksum = 0;             // of all its files; 0 until someone asks
};

struct UnitSyncRecord {
  u32 id = 0;
  u32 checksum = 0;      // the host's own
  bool enabled = false;  // the host allows it
  bool agreed = false;   // every machine holds it alike
  i32 limit = 0;
};

// A machine that the host follows.
struct UnitSyncPeer {
  u32 player_id = 0;
  u32 units_expected = 0;
  std::map<u32, u32> units_got{};  // checksums by id
  u32 sent = 0, acknowledged = 0;
  std::optional<u32> rules{};  // digest of those it plays by
  bool other_rules = false;    // they are not the host's
};

struct UnitSync {
  bool is_host = false;
  u32 received = 0;
  u32 next_unit = 0;  // of the catalogue, to be reported
  std::optional<u32> rules_told{};
  std::map<u32, UnitSyncRecord> records{};
  std::deque<u32> changed{};
  std::vector<UnitSyncPeer> peers{};
};

void unit_sync_create(Lobby& lobby, bool hosts);
void unit_sync_destroy(Lobby& lobby);
void unit_sync_tick(Lobby& lobby);
void unit_sync_receive(Lobby& lobby, std::span<const u8> message, i32 sender_seat);

bool unit_sync_complete(const Lobby& lobby);
bool unit_sync_peer_complete(const Lobby& lobby, u32 player_id);      // false on a guest
std::optional<std::string> unit_sync_diagnostic(const Lobby& lobby);  // only the host has one

// --- For the restrictions panel ---

std::optional<UnitSyncRecord> unit_sync_pop_changed(Lobby& lobby);
UnitSyncRecord unit_sync_lookup(const Lobby& lobby, u32 id);
bool unit_sync_set_enabled(Lobby& lobby, u32 id, bool enabled);  // is it in the match now?
void unit_sync_set_limit(Lobby& lobby, u32 id, i32 limit);

// --- For the match and its recording ---

// Writes availability and limit into all definitions but the first.
void unit_sync_mark_units(const UnitSync& sync, std::span<UnitDef> definitions);
std::vector<netgame::UnitSyncMessage> unit_sync_verdicts(const UnitSync& sync);
// False when the message is no verdict, or there is no room for it.
bool unit_sync_take_verdict(UnitSync& sync, std::span<const u8> message);

}  // namespace zq::ui::frontend_multiplayer
