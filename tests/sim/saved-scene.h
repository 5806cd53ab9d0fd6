// Saved scene: a busy little match, and how it is loaded without a program around it.
#pragma once

#include <gtest/gtest.h>

#include "base/measures.h"
#include "saves/continuity.h"
#include "saves/saved-game.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::test {

inline MatchSetup ford_setup() {
  MatchSetup setup = ridge_setup();
  setup.units_per_player = 12;
  u32 identity = 0;  // files have one of their own
  for (auto& kind : setup.kinds) {
    if (kind.script) kind.script->identity = ++identity;
  }
  FeatureDef& wreck = setup.features.emplace_back(FeatureDef{.name = "Wreck"});
  wreck.footprint_x = wreck.footprint_z = 2;
  wreck.damage = 500;
  setup.kinds[type_tank].definition.corpse = 0;
  return setup;
}

// Two players build, move, carry and fight.
inline void fight_over_the_ford(MatchFixture& match) {
  const u16 builder = match.add(0, type_builder, 200, 200);
  const u16 factory = match.add(1, type_factory, 800, 700);
  issue_mobile_build(*match, builder, type_factory, {320 * whole, 20 * whole, 320 * whole}, false, 0);
  queue_factory_build(*match, factory, type_tank, 3);
  for (i32 i = 0; i < 6; ++i) {
    const u16 tank = match.add(0, type_tank, 100 + 48 * i, 120);
    issue_patrol(*match, tank, {880 * whole, 0, (600 + 40 * i) * whole}, false);
    match.add(1, i % 2 ? type_aircraft : type_tank, 700 + 40 * i, 600);
  }
  const u16 first = match.add(0, type_builder, 100, 300), second = match.add(0, type_builder, 150, 300);
  for (const u16 passenger : {second, first}) set_carry_link(*match, passenger, builder, -1, 0);
  kill_unit(*match, match.add(0, type_tank, 100, 400), sim::match_runtime::DeathKind::left_wreck);
}

// Ends between two ticks of a search for a way.
inline void wait_for_a_search(MatchFixture& match) {
  match->routes->search_jobs.jobs.budget = 200;
  const auto& jobs = match->routes->search_jobs;
  EXPECT_TRUE(match.run_until([&] { return jobs.controller.unit && jobs.worker.heap.heap.size() > 20; }, 600));
}

// The program saves the players and the clock; here they come from `saved`. Answers how many things were lost.
inline u32 load_into(sim::match_runtime::Match& match, data::persist::Bank& bank, const World& saved) {
  const auto copy_players = [&] { std::copy_n(saved.players, player_count, match.world.players); };
  data::persist::save_check_match(bank);
  const auto continuity = data::persist::save_read_continuity(bank);
  match.world.game_tick = saved.game_tick;
  copy_players();
  const auto feature_type = [&](const char* name) {
    for (u32 i = 0; i < match.world.feature_def_count; ++i) {
      if (std::string_view(match.world.feature_defs[i].name) == name) return static_cast<u16>(i);
    }
    return feature_word::none;
  };
  const u32 failures = save_read_match(match, bank, continuity, feature_type);
  copy_players();
  apply_continuity(match, continuity);
  return failures;
}

}  // namespace zq::test
