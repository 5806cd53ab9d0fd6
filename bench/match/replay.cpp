// A replay without a window: how many times faster than play it runs, and how large its file is.
#include <benchmark/benchmark.h>

#include "base/measures.h"
#include "netgame/linked-matches.h"
#include "netgame/recording/playback.h"
#include "netgame/recording/recording-writer.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/commands.h"
#include "support/places.h"

namespace zq {
namespace {

using namespace test;
using namespace session::demo;

constexpr u8 machines = 4;
constexpr i32 plots = 512, ticks = 900;

MatchSetup setup_for(i32 each) {
  MatchSetup setup = flat_setup(plots);
  setup.units_per_player = static_cast<u16>(each);
  setup.players = machines;
  return setup;
}

// Allied armies that drive to and fro.
std::vector<u8> record(i32 each) {
  // Declared first and so destroyed last, after the writer and the stream that use a file in it.
  const TemporaryFolder folder;
  LinkedMatches all{machines, setup_for(each)};
  const World& world = all[0].game->world;
  RecordingHeader header;
  header.spacing = net::player_state_spacing;
  header.unit_limit = static_cast<u16>(each);
  // Seats and setups have to be in the header before the writer is made from it.
  std::copy_n(world.players, machines, header.seats.begin());
  std::copy_n(world.setups, machines, header.setups.begin());
  RecordingWriter writer{folder / "armies.bmd", header};
  // Set before alliances and orders go out, so that they reach the recording too. Each passage is
  // stamped with the tick that the first machine has reached at that moment.
  all[0].net.host.observe = [&](const net::Passage& passage, net::Bytes bytes) {
    writer.add(world.game_tick, passage.sender, bytes);
  };
  for (u8 m = 0; m < machines; ++m) {
    for (u8 other = 0; other < machines; ++other) net_match_send_alliance(all[m].net, m, other, 1);
    for (i32 i = 0; i < each; ++i) {
      // Each machine's columns start 8 plots east of the last one's. With 250 units each, machine
      // 0 fills columns 6 and 10 and machine 1 fills 14 and 18, so no two units share a place.
      const i32 x = (6 + i / 125 * 4 + m * 8) * plot_size, z = (i % 125 * 4 + 6) * plot_size;
      // The goal is the mirrored x in the same row: a unit from plot 6 drives to plot 506. Each
      // machine orders only its own units, in its own game.
      issue_patrol(*all[m].game, all.add(m, type_tank, x, z), point_at(plots * plot_size - x, z), false);
    }
  }
  all.tick(ticks);
  // The recording has to be finished before its file is read back.
  writer.finish(world.game_tick);
  std::ifstream file{writer.file(), std::ios::binary};
  return {std::istreambuf_iterator<char>{file}, {}};
}

void replay(benchmark::State& state) {
  const auto each = static_cast<i32>(state.range(0) / machines);
  const std::vector<u8> file = record(each);
  // Made from the same setup as the recorded match; with another one the two would not play out
  // alike.
  MatchFixture game{setup_for(each)};
  disable_scenario(*game);
  for (u8 i = 0; i < machines; ++i) game->world.players[i].controller = controller::remote;
  for (auto _ : state) {
    std::string error;
    const auto session = demo_load(file, error);
    if (!session) return state.SkipWithError(error.c_str());
    demo_begin(*session, {}, {});
    net_match_attach(session->net, *game);
    // Messages are applied once before the first tick and again after each one, so that a tick
    // always finds what is due already in place.
    for (demo_apply_due(*session); !demo_session_finished(*session); demo_apply_due(*session)) game.tick();
    // Speed counts only if the replay came out clean; otherwise the benchmark reports an error.
    if (!(demo_session_verdict(*session, false) & verdict_clean)) state.SkipWithError(session->last_error.c_str());
    net_match_detach(session->net);
  }
  // The rate divides these seconds by the time spent, which gives the factor over play. They cover
  // a single pass, so more iterations would need them multiplied.
  constexpr double seconds = double{ticks} / ticks_a_second;
  state.counters["times play"] = {seconds, benchmark::Counter::kIsRate};
  state.counters["KB a second"] = static_cast<double>(file.size()) / 1000 / seconds;
}
// The argument is the total of all four armies, so 200 means 50 each. Only one iteration, because
// the game is played to its end and isn't set back.
BENCHMARK(replay)->Arg(200)->Arg(1000)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zq

BENCHMARK_MAIN();
