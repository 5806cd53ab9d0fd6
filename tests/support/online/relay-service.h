// Relay service: the server of online rooms, for tests. It runs on a thread of its own; every call here may be made
// from any thread.
#pragma once

#include <mutex>
#include <thread>

#include "support/online/relay-room.h"

namespace zq::test {

class RelayService {
 public:
  // A session file names one port: a room service beside this one must listen on the same number. 0 is any.
  explicit RelayService(const Certificate& certificate, u16 port = 0,
                        kry::network::RelayClock clock = std::chrono::steady_clock::now);
  u16 port() const { return server_.port(); }

  void open_room(const std::string& room_id, const std::string& fingerprint);
  // Runs `work` on the room while the service stands still, and answers a copy of what it answers.
  template <class Work>
  auto with_room(const std::string& room_id, Work work) {
    const std::lock_guard lock{mutex_};
    return work(rooms_.at(room_id));
  }

 private:
  RelayRoom* room_of(const QuicServer::Peer& peer);
  void take_frame(QuicServer::Peer& peer, const std::string& text);
  void pass();

  kry::network::RelayClock clock_;
  QuicServer server_;
  std::map<std::string, RelayRoom, std::less<>> rooms_;
  std::mutex mutex_;
  std::jthread thread_;
};

// A service with one room, and all that a client needs to get in: for tests that have no use for a room service.
class OnlineRoom {
 public:
  explicit OnlineRoom(std::filesystem::path folder, kry::network::RelayClock clock = std::chrono::steady_clock::now);

  // The first is the host.
  kry::network::RelayConfig invite(const std::string& name, bool admitted = true);
  std::filesystem::path write_session_file(const kry::network::RelayConfig& config) const;
  RoomHistory history();
  template <class Work>
  auto with_room(Work work) {
    return service_.with_room(id_, work);
  }

 private:
  std::filesystem::path folder_;
  const std::string id_ = std::string(32, 'a'), fingerprint_ = std::string(64, 'f');
  Certificate root_ = make_authority("Test root");
  RelayService service_;
  u32 invited_ = 0;
};

}  // namespace zq::test
