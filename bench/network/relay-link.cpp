// The relay client: how long it takes to join, to come back after a cut link, and to find that nothing has happened.
#include <benchmark/benchmark.h>

#include "support/online/bad-link.h"
#include "support/online/relay-service.h"
#include "support/places.h"

namespace {

using namespace kry::network;
using namespace zq::test;
using Clock = std::chrono::steady_clock;

bool pump_to(RelayClient& client, RelayState wanted) {
  while (client.state() != wanted && client.state() != RelayState::failed) client.pump(20);
  return client.state() == wanted;
}

void connect_to_joined(benchmark::State& state) {
  TemporaryFolder folder;
  OnlineRoom room{folder.path()};
  const RelayConfig config = room.invite("Player");
  for (auto _ : state) {
    RelayClient client{config, {}};
    if (!client.connect() || !pump_to(client, RelayState::joined)) state.SkipWithError(client.error().c_str());
  }
}
BENCHMARK(connect_to_joined)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(50);

void idle_pump(benchmark::State& state) {
  TemporaryFolder folder;
  OnlineRoom room{folder.path()};
  RelayClient client{room.invite("Player"), {}};
  if (!client.connect() || !pump_to(client, RelayState::joined)) state.SkipWithError(client.error().c_str());
  for (auto _ : state) client.pump(0);
}
BENCHMARK(idle_pump)->Unit(benchmark::kMicrosecond);

// From the link's return until play goes on, after a cut of so many seconds.
void back_after_a_cut(benchmark::State& state) {
  TemporaryFolder folder;
  OnlineRoom room{folder.path()};
  RelayConfig config = room.invite("Player");
  BadLink link{config.port};
  config.port = link.port();
  RelayClient client{config, {}};
  if (!client.connect() || !pump_to(client, RelayState::joined)) return state.SkipWithError(client.error().c_str());
  client.control(R"({"type":"ready","ready":true})");
  client.control(R"({"type":"start"})");
  while (room.history().state != "playing") client.pump(20);
  for (auto _ : state) {
    link.cut = true;
    for (const auto end = Clock::now() + std::chrono::seconds{state.range(0)}; Clock::now() < end;) client.pump(20);
    link.cut = false;
    const auto returned = Clock::now();
    while (client.state() == RelayState::recovering) {
      client.acknowledge_pause(0);
      client.submit_recovery_proof(0, std::string(64, '0'));
      client.pump(20);
    }
    if (client.state() != RelayState::joined) state.SkipWithError(client.error().c_str());
    state.SetIterationTime(std::chrono::duration<double>{Clock::now() - returned}.count());
  }
}
BENCHMARK(back_after_a_cut)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Arg(12)->Arg(16)->Arg(20);

// The longest that one pass holds the game up while the server's name is looked up. A name server that never answers
// makes it a proof: nameserver 192.0.2.1 in /etc/resolv.conf.
void longest_pass_without_a_name(benchmark::State& state) {
  TemporaryFolder folder;
  OnlineRoom room{folder.path()};
  RelayConfig config = room.invite("Player");
  config.host = "nowhere.invalid";
  RelayClient client{config, {}};
  client.connect();
  for (auto _ : state) {
    std::chrono::duration<double> longest{};
    const auto began = Clock::now();
    while (client.state() != RelayState::failed && Clock::now() - began < std::chrono::seconds{15}) {
      const auto before = Clock::now();
      client.pump(16);
      longest = std::max<std::chrono::duration<double>>(longest, Clock::now() - before);
    }
    state.counters["looked_up_for_s"] = std::chrono::duration<double>{Clock::now() - began}.count();
    state.SetIterationTime(longest.count());
  }
}
BENCHMARK(longest_pass_without_a_name)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);

}  // namespace

BENCHMARK_MAIN();
