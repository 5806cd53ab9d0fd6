// One tick of a match with 5,000 units: all standing, all on their way, all looking for targets that they cannot
// reach, and all fighting.
#include <benchmark/benchmark.h>

#include "sim/match-fixture.h"

namespace {

using namespace zq;
using namespace zq::test;

constexpr u32 plots = 512;  // a map of 8,192 world units a side
constexpr u8 players = 10;
constexpr u16 units_each = 500;
constexpr i32 spacing = 64, camp = 25 * spacing;  // world units

enum class Scene : i64 { peace, march, standoff, war };

std::unique_ptr<MatchFixture> crowd(Scene scene) {
  MatchSetup setup = flat_setup(plots);
  setup.players = players;
  setup.units_per_player = units_each;
  FixtureKind& tank = setup.kinds[type_tank];
  tank.definition.max_damage = 30000;  // nobody leaves early
  if (scene < Scene::standoff) tank.definition.unit_flags &= ~unit_flag_fire_order;
  if (scene == Scene::standoff) {
    tank.definition.unit_flags &= ~unit_flag_move_order;
    setup.weapons[0].range = 10;
  }
  auto match = std::make_unique<MatchFixture>(std::move(setup));
  for (u8 player = 0; player < players; ++player) {
    // Camps lie in two rows, and in a war so close that enemies stand among each other.
    const i32 distance = scene >= Scene::standoff ? camp / 4 : camp;
    const i32 left = 100 + player % 5 * distance, top = 100 + player / 5 * distance * 2;
    for (i32 i = 0; i < units_each; ++i) {
      const u16 unit = match->add(player, i % 10 ? type_tank : type_builder, left + i % 25 * spacing + player * 6,
                                  top + i / 25 * spacing + player * 6);
      if (unit != 0 && scene == Scene::march) {
        (*match)->issue_ground_move(unit, {(8000 - left - i % 25 * spacing) << 16, 0, (8000 - top) << 16}, false);
      }
    }
  }
  match->tick(60);
  return match;
}

void tick_match(benchmark::State& state) {
  auto match = crowd(static_cast<Scene>(state.range(0)));
  for (auto _ : state) match->tick();
  i64 alive = 0;
  for (const zq::Unit& unit : (*match)->state.units) alive += unit.type_index != 0;
  state.counters["units"] = static_cast<double>(alive);
  state.counters["shots"] = (*match)->world.projectile_count;
}
BENCHMARK(tick_match)
    ->ArgName("scene")
    ->Arg(static_cast<i64>(Scene::peace))
    ->Arg(static_cast<i64>(Scene::march))
    ->Arg(static_cast<i64>(Scene::standoff))
    ->Arg(static_cast<i64>(Scene::war))
    ->Iterations(600)
    ->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
