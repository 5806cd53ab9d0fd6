// Driver state: the record behind the relay driver, shared by its pieces, its validation and its publishing.
#pragma once

#include <map>

#include "netgame/session/engine.h"
#include "network/relay/relay-driver.h"
#include "network/rooms/online-json.h"
#include "sim/match-runtime/legacy-records.h"

namespace kry::network {

namespace dplay = zq::netgame::dplay;

// The engine sees participant p as 10.254.(p / 256).(p % 256).
inline constexpr u16 synthetic_port = 2300;
inline constexpr u32 all_participants = 0, no_participant = UINT32_MAX;
dplay::Address address_of_participant(u32 participant);
u32 participant(const dplay::Address& address);

struct Assembly {
  std::vector<u8> bytes;
  u32 total = 0;
  u8 kind = 0;
};

struct Driver {
  struct Setup {
    zq::PlayerSetupInfo record;
    u8 team = 0;
  };
  struct Grant {
    u32 player = 0, participant = 0;
  };
  struct HeldPiece {
    u32 target = 0;
    std::vector<u8> bytes;
  };

  dplay::Engine engine;
  RelayConfig config;
  RelayClock clock;
  std::unique_ptr<RelayClient> client;
  std::chrono::steady_clock::time_point opened_at;
  std::string error;
  u32 owner_participant = 0;
  bool joined = false;

  std::map<u32, Assembly> assemblies;  // by sender
  std::map<u32, u32> refused;          // messages, by sender
  std::vector<Grant> granted_players;  // oldest first
  // A dead link is noticed after eight seconds, in which a game says more than the client's window holds.
  std::deque<HeldPiece> held;
  std::size_t held_bytes = 0;

  std::map<u32, Setup> setups;  // by player
  u32 own_player_id = 0;
  std::string published_settings, published_player;
  std::optional<bool> published_ready;
  bool ready = false, start_requested = false, start_sent = false;
  bool publishing_suspended = false, admitted = false, everyone_ready = false;

  bool owns_room() const { return config.participant_id == owner_participant; }
  u32 now_ms() const;

  // relay-driver.cpp
  bool open(const zq::netgame::sock::HostConfig& host);
  void close();
  void pump(u32 budget_ms);
  void follow_client();
  void on_departed(u32 who);

  // driver-pieces.cpp
  bool send(const dplay::Address& to, std::span<const u8> message, bool stream);
  void send_held();
  void on_delivery(u32 sender, std::span<const u8> payload, bool reliable);
  bool take(u32 sender, std::span<const u8> payload, bool reliable);  // false when it is dropped

  // driver-validation.cpp
  void note_grant(u32 target, std::span<const u8> message);
  bool validate(u32 sender, std::span<const u8> message, bool stream) const;

  // driver-publishing.cpp
  void on_room(std::string_view text);
  void on_notice();
  void publish_anew();  // with the room's next news
  void observe(u32 player, bool local, u8 team, std::span<const u8> message);
  void publish_setup();
  bool send_control(const json::Node& command);
};

std::string validation_failure(u32 sender, std::span<const u8> message);

}  // namespace kry::network
