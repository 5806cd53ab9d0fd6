// Machines: several ends of one session in one thread, over real sockets on the loopback interface.
#pragma once

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <chrono>
#include <list>

#include "netgame/session/engine.h"
#include "netgame/session/session-lobby.h"
#include "netgame/session/sockets.h"
#include "support/free-port.h"

namespace zq::test {

using netgame::match::Arrival;
using Bytes = std::vector<u8>;

// Runs several ends of one session in a single thread over loopback sockets, so that a test
// decides who works and when. Machines owns the ends; its pump() lets each connection work and
// moves what arrived into that Machine's heard list, which tests read through players() and
// records(). While one end waits inside a call such as join, its while_waiting hook pumps the
// others, for no other thread would answer it. until() pumps up to a deadline, and settle() builds
// on it to wait for a marker record.
struct Machine {
  netgame::match::NetConnection* connection = nullptr;
  ui::frontend_multiplayer::LobbyNet net;
  u32 id = 0;
  bool stopped = false;  // it reads nothing
  std::vector<Arrival> heard;

  ~Machine() { net_connection_destroy(connection); }
  netgame::dplay::Engine& engine() { return *connection->driver.engine; }
  netgame::dplay::Address stream_address() { return {{127, 0, 0, 1}, engine().config.stream.port}; }
  void say(u32 to, const Bytes& record) { net.send_from(net.context, id, to, record.data(), record.size(), true); }

  // An arrival with a verdict other than 0 is a refusal and is left out, so a refused join does
  // not count as a player.
  std::vector<u32> players(Arrival::Kind kind) const {
    std::vector<u32> ids;
    for (const Arrival& arrival : heard)
      if (arrival.kind == kind && arrival.verdict == 0) ids.push_back(arrival.player);
    return ids;
  }
  std::vector<Bytes> records() const {
    std::vector<Bytes> all;
    for (const Arrival& arrival : heard)
      if (arrival.kind == Arrival::Kind::record) all.push_back(arrival.record);
    return all;
  }
};

struct Machines {
  static constexpr u8 watchers_allowed = 0x80;
  // A list, as its elements keep their addresses when more are added: tests hold references to
  // machines, and each while_waiting hook captures one.
  std::list<Machine> all;
  // All machines of one object share it, so the search of one reaches the host among the others.
  u16 enumeration_port = static_cast<u16>(free_port());
  u32 (*clock)(void*) = nullptr;  // of machines that are added next; none: the system's

  // Keeps each bound socket open as long as the machines live; closing it would free the port for
  // somebody else.
  std::vector<netgame::sock::Socket> closed_doors;

  // Nobody listens there, and nobody else is given the port meanwhile.
  netgame::dplay::Address closed_address() {
    const auto& door = closed_doors.emplace_back(::socket(AF_INET, SOCK_STREAM, 0));
    // Port 0 lets the kernel choose. The socket is bound but never listens, so a call to it is
    // refused at once.
    const sockaddr_in any_port{
        .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    EXPECT_EQ(::bind(door.handle(), reinterpret_cast<const sockaddr*>(&any_port), sizeof any_port), 0);
    return bound_address(door);
  }

  Machine& add(const char* address = "127.0.0.1") {
    netgame::match::SessionLobbyConfig config;
    config.host = {.local_ip = {127, 0, 0, 1},
                   .broadcast_ip = {127, 0, 0, 1},
                   .stream_first = 0,
                   .stream_last = 0,
                   .datagram_first = 0,
                   .datagram_last = 0,
                   .enumeration_port = enumeration_port,
                   .now_ms = clock};
    Machine& machine = all.emplace_back();
    machine.connection = net_connection_create(config);
    // Leaves out the machine that waits, which is inside its own call already; pumping it here
    // would enter it a second time.
    machine.connection->while_waiting = [this, &machine] { pump(&machine); };
    machine.net = session_lobby_net(*machine.connection);
    EXPECT_TRUE(machine.net.open(machine.net.context, nullptr, address));
    return machine;
  }

  Machine& host(const char* password = "", u32 max_players = 10) {
    Machine& machine = add();
    // Byte 2 is the low byte of the options, so this host admits watchers until a test describes
    // the game anew.
    const u8 data[16] = {0, 0, watchers_allowed};
    const ui::frontend_multiplayer::HostRequest request{"Game", "Host", password, max_players, nullptr, nullptr, data};
    EXPECT_EQ(machine.net.host(machine.net.context, &request, &machine.id), 0);
    return machine;
  }

  ui::frontend_multiplayer::SessionEntry find_game(Machine& machine) {
    ui::frontend_multiplayer::SessionEntry entry;
    EXPECT_TRUE(until([&] { return machine.net.enumerate(machine.net.context, &entry, 1) == 1; }));
    return entry;
  }

  int try_join(Machine& machine, const char* password = "", bool watch = false) {
    const auto entry = find_game(machine);
    const ui::frontend_multiplayer::JoinRequest request{entry.instance_id.data(), "Guest", password, watch, nullptr};
    return machine.net.join(machine.net.context, &request, &machine.id);
  }

  Machine& join(const char* password = "") {
    Machine& machine = add();
    EXPECT_EQ(try_join(machine, password), 0);
    return machine;
  }

  void pump(const Machine* except = nullptr) {
    for (Machine& machine : all) {
      // What is sent to a stopped machine stays unread until the flag is cleared.
      if (&machine == except || machine.stopped) continue;
      net_connection_pump(*machine.connection, except ? 0 : 1);
      for (Arrival arrival; net_connection_receive(*machine.connection, arrival);) machine.heard.push_back(arrival);
    }
  }

  template <class Done>
  [[nodiscard]] bool until(Done done) {
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes{3};
    // The condition is tried before the first pump, so one that holds already moves nothing.
    while (!done()) {
      if (std::chrono::steady_clock::now() > deadline) return false;
      pump();
    }
    return true;
  }

  // Everything that `from` has said to `to` so far has been heard afterwards.
  void settle(Machine& from, Machine& to) {
    // Relies on records of one sender arriving in order. The mark is erased from the list again,
    // so it never shows up in records().
    const Bytes mark = {200};
    from.say(to.id, mark);
    ASSERT_TRUE(until([&] { return std::erase_if(to.heard, [&](const Arrival& a) { return a.record == mark; }) > 0; }));
  }
};

}  // namespace zq::test
