// Machines on a network of their own: two namespaces of the kernel with a cable between them, where that is allowed.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "netgame/session/session-lobby.h"

namespace zq::test {
namespace {

using namespace netgame::match;

struct Place {
  int handle = -1;
  // Enters a new namespace.
  bool enter_new() { return unshare(CLONE_NEWNET) == 0 && (handle = open("/proc/thread-self/ns/net", O_RDONLY)) >= 0; }
  void enter() const { ASSERT_EQ(setns(handle, CLONE_NEWNET), 0); }
  std::string path() const { return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(handle); }
  ~Place() { close(handle); }
};

bool run(const std::string& command) { return std::system((command + " 2>&1").c_str()) == 0; }

struct End {
  NetConnection* connection = nullptr;
  ui::frontend_multiplayer::LobbyNet net;
  u32 id = 0;

  End() {
    SessionLobbyConfig config;
    connection = net_connection_create(config);
    net = session_lobby_net(*connection);
    EXPECT_TRUE(net.open(net.context, nullptr, ""));
  }
  ~End() { net_connection_destroy(connection); }
};

// A switch and two PCs: there is an address, and no way to anywhere else.
void find_and_join() {
  Place ada, brian;
  if (!ada.enter_new() || !brian.enter_new()) GTEST_SKIP() << "this machine allows no networks of one's own";
  ASSERT_TRUE(run("ip link add cable type veth peer name cable netns " + ada.path()));
  ASSERT_TRUE(run("ip addr add 10.77.0.2/24 brd + dev cable && ip link set cable up"));
  ada.enter();
  ASSERT_TRUE(run("ip addr add 10.77.0.1/24 brd + dev cable && ip link set cable up"));

  End host;
  const ui::frontend_multiplayer::HostRequest request{"Game", "Ada", "", 4};
  ASSERT_EQ(host.net.host(host.net.context, &request, &host.id), 0);
  brian.enter();
  End guest;
  guest.connection->while_waiting = [&] { net_connection_pump(*host.connection, 1); };
  ui::frontend_multiplayer::SessionEntry game;
  int found = 0;
  // A busy kernel may need a while until the cable carries something.
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes{2};
  while (found == 0 && std::chrono::steady_clock::now() < deadline) {
    found = guest.net.enumerate(guest.net.context, &game, 1);
    net_connection_pump(*host.connection, 1);
  }
  ASSERT_EQ(found, 1);
  const ui::frontend_multiplayer::JoinRequest wish{.session_id = game.instance_id.data(), .player_name = "Brian"};
  EXPECT_EQ(guest.net.join(guest.net.context, &wish, &guest.id), 0);
}

TEST(LocalNetwork, AGameIsFoundWithoutADefaultRoute) {
  // A namespace belongs to a thread, and other tests are to keep theirs.
  std::thread{find_and_join}.join();
}

}  // namespace
}  // namespace zq::test
