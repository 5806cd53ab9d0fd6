// How long ten machines take to agree on their units once the last has joined: real rooms, sockets and time.
#include <benchmark/benchmark.h>

#include <thread>

#include "assets/store/asset-store.h"
#include "netgame/session/connection.h"
#include "netgame/session/session-lobby.h"
#include "support/places.h"
#include "support/player/machine.h"
#include "ui/multiplayer/screen-host.h"

namespace zq {
namespace {

namespace net = netgame::match;
using namespace ui::frontend_multiplayer;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// The connection is declared before the screens that are bound to it, so it is destroyed after
// them.
struct Room {
  std::unique_ptr<net::NetConnection, void (*)(net::NetConnection*)> connection{nullptr, net::net_connection_destroy};
  ScreenHost screens;

  // The first one hosts. False when it did not get into the battle room.
  bool enter(const AssetStore& assets, u16 port, Room* first) {
    net::SessionLobbyConfig config;
    std::ranges::copy(std::array<u8, 4>{127, 0, 0, 1}, config.host.local_ip);
    config.host.enumeration_port = port;
    connection.reset(net_connection_create(config));
    // All rooms share one thread, so while a joining room waits for an answer, it has to pump the
    // host's connection itself. Otherwise the host could not reply. The host gets no such hook.
    if (first != this) connection->while_waiting = [first] { net_connection_pump(*first->connection, 0); };
    multiplayer_bind_net(session_lobby_net(*connection), screens);
    multiplayer_bind_assets(&assets, screens);
    screens.hooks.read_address = [] { return "127.0.0.1"; };
    set_text(screens.lobby.session.game_name, "Benchmark");
    set_text(screens.lobby.session.nickname, "Player");
    multiplayer_open(screens);
    // The same path through the menus for all, but for the third button, where the first room
    // starts a game and the others join it.
    for (const char* button : {"SELECT", "OK", first == this ? "STARTNEW" : "JOINGAME", "OK"})
      multiplayer_click(button, left_button, screens);
    return screens.screen == MultiplayerScreen::battle_room;
  }
};

// The worst case: no room has had a pass before the last machine joins.
void ten_machines_agree(benchmark::State& state) {
  AssetStore assets{test::program_folder() / "Content", 10'000};
  assets.discover("", {});
  for (auto _ : state) {
    // A port of its own for each pass, so that it doesn't depend on the one used before.
    const u16 port = static_cast<u16>(test::free_port());
    // Made at full size at once and never grown: the joining rooms keep a pointer to the first
    // element, which a reallocation would leave dangling.
    std::vector<Room> rooms(player_count);
    for (Room& room : rooms) {
      if (!room.enter(assets, port, rooms.data()))
        return state.SkipWithError(("no seat: " + room.screens.message).c_str());
    }
    const Lobby& host = rooms.front().screens.lobby;
    // The clock starts only when all are seated, so joining isn't counted.
    const auto began = Clock::now();
    // The host isn't among its own peers, so ten rooms mean nine peers. The count is checked as
    // well, so that the wait can't end while the host still knows too few of them.
    while (host.sync.peers.size() + 1 < rooms.size() || !unit_sync_complete(host)) {
      if (Clock::now() - began > 60s) return state.SkipWithError("they never agreed");
      // Every room gets a pass in turn, the host included, since agreeing takes messages both
      // ways. The sleep between rounds is part of the measured time, so results are no finer than
      // about 2 ms.
      for (Room& room : rooms) multiplayer_tick(room.screens);
      std::this_thread::sleep_for(2ms);
    }
    // With manual time, this is the only time that counts for the pass; setting up the rooms stays
    // out of it.
    state.SetIterationTime(std::chrono::duration<double>(Clock::now() - began).count());
    state.counters["units"] = static_cast<double>(host.sync.records.size());
  }
}
BENCHMARK(ten_machines_agree)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zq

BENCHMARK_MAIN();
