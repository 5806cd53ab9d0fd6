// Relay client: one participant's link to the relay of a room, which outlives lost connections.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include "network/relay/frames.h"
#include "network/rooms/session-file.h"

namespace kry::network {

enum class RelayState : u8 {
  idle,
  connecting,  // and never welcomed
  joined,
  recovering,  // the room is paused, or a lost connection is being resumed
  failed,
  closed
};

// Each may be empty. They run inside `pump` only.
struct RelayCallbacks {
  std::function<void(u32 sender, std::span<const u8> payload, bool reliable)> on_delivery;
  std::function<void(std::string_view room)> on_room;
  std::function<void(u32 participant)> on_departed;
  std::function<void()> on_notice;
};

using RelayClock = std::function<std::chrono::steady_clock::time_point()>;

class RelayClient {
 public:
  RelayClient(RelayConfig config, RelayCallbacks callbacks, RelayClock clock = std::chrono::steady_clock::now);
  ~RelayClient();  // tells nobody

  bool connect();
  // Waits at most 50 ms. Nothing leaves it: what is thrown inside fails the client. Inside itself it does nothing.
  void pump(u32 budget_ms);
  void reconnect();  // drops the connection, to resume on a new one
  // Leaves the room, and hears no more of it. False while the link is lost: then each `pump` goes on trying to say so,
  // until the client has failed.
  bool leave();
  void close();

  bool knows_server() const;  // false until its name has an answer
  RelayState state() const;
  const std::string& error() const;
  const std::string& notice() const;

  // Target 0 is everybody else. A reliable payload arrives once and in order, over however many connections.
  bool send(u32 target, std::span<const u8> payload, bool reliable);
  // Whether `send` could keep a reliable payload now; one that it cannot keep fails the client.
  bool has_room() const;
  // A room command. Throws `std::runtime_error` for a text that is no JSON object.
  bool control(std::string_view text);

  // Recovery: all tell their tick, run to the highest, wait until nothing is under way, and prove that they agree.
  void acknowledge_pause(u64 tick);
  bool frozen() const;
  bool replay_drained() const;
  bool submit_recovery_proof(u64 tick, std::string_view digest);
  u64 recovery_epoch() const;
  u64 recovery_revision() const;  // rises whenever a proof may have gone stale
  u64 recovery_target_tick() const;

  struct Impl;

 private:
  std::unique_ptr<Impl> impl_;
};

}  // namespace kry::network
