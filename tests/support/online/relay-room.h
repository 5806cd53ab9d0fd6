// Relay room: the rules of one room of the relay for tests, from the first hello to the end of a recovery.
#pragma once

#include <deque>
#include <set>

#include "network/rooms/online-json.h"
#include "support/online/quic-server.h"

namespace zq::test {

struct Participant {
  u32 id = 0;
  std::string name, token;
  bool admitted = true, spectator = false;
};

// What a test may ask about afterwards.
struct RoomHistory {
  std::string state = "lobby";
  std::vector<std::pair<u32, std::string>> commands;  // by whom, and its text
  u64 epoch = 0, recoveries = 0;                      // begun, and ended well
  u64 welcomes = 0;
  std::string failure;

  std::size_t count(std::string_view type) const;
};

class RelayRoom {
 public:
  using Node = kry::network::json::Node;
  using Moment = kry::network::Moment;

  RelayRoom(std::string id, std::string fingerprint) : id_{std::move(id)}, fingerprint_{std::move(fingerprint)} {}

  void add(const Participant& participant);  // the first is the host
  std::vector<Participant> participants() const;
  const RoomHistory& history() const { return history_; }

  bool hello(QuicServer::Peer& peer, const Node& message, Moment now);
  bool has(const QuicServer::Peer& peer) { return member_at(peer) != nullptr; }
  void frame(QuicServer::Peer& peer, const Node& message, const std::string& text);
  void datagram(QuicServer::Peer& peer, std::span<const u8> bytes);
  void link_ended(QuicServer::Peer& peer, Moment now);
  void hang_up_on(u32 participant);  // a lost link, without the eight seconds until it is noticed
  void after_pass(Moment now);

  // Sees each reliable payload on its way to one receiver, and may change it.
  std::function<void(u32 sender, u32 receiver, std::vector<u8>& payload)> tamper;

 private:
  struct Member : Participant {
    QuicServer::Peer* peer = nullptr;
    bool ready = false, acceptance_due = false;
    u64 accepted = 0, acknowledged = 0;
    std::deque<std::string> kept{};  // the deliveries above `acknowledged`
    std::optional<u64> pause_tick{};
    std::string proof{};
    std::optional<Moment> lost{};  // since when it has no link, once it had one
  };

  Member* member_at(const QuicServer::Peer& peer);
  void tell_all(const Node& message);
  void tell_room();
  void tell_barrier(const char* type);
  void take_data(Member& sender, const Node& message);
  void take_acknowledgement(Member& member, const Node& message);
  void take_barrier_word(Member& member, const Node& message, std::string_view type);
  bool take_command(Member& member, const Node& message, std::string_view type);
  void depart(u32 id);
  void give_up_the_lost(Moment now);
  void pause(Moment now);
  void advance_recovery(Moment now);
  void fail_recovery(const char* reason);

  std::string id_, fingerprint_;
  std::map<u32, Member> members_;
  std::set<u32> departed_;
  u32 host_ = 0;
  RoomHistory history_;
  bool frozen_ = false, drained_ = false;
  u64 target_tick_ = 0;
  Moment deadline_;
};

}  // namespace zq::test
