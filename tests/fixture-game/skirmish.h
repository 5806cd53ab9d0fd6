// Skirmish: the small game's two commanders on one of its maps, with all rules that a match in the program has.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "data/mods/mod-profile.h"
#include "data/mods/mod-resolver.h"
#include "formats/ota.h"
#include "sim/match-runtime/land/offline-effects.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/small-game.h"

namespace zq::test {

inline constexpr u32 second = ticks_a_second, minute = 60 * second;
inline constexpr i32 easy = 0, medium = 1, hard = 2;
inline constexpr const char* first_map = "embar plateau";

struct Spot {
  i32 x = 0, z = 0;  // whole world units
  // Positions in the match carry 16 bits of fraction, hence the factor 65536. Whole units must
  // stay within -32768 to 32767, or the product leaves an i32. The height is left at 0.
  FixedVec3 point() const { return {x * 65536, 0, z * 65536}; }
};
// Drops the fraction: a raw 98304 is 1.5 units and gives 1.
inline Spot spot_of(const zq::Unit& unit) { return {unit.x >> 16, unit.z >> 16}; }
// Measured flat on the map; height plays no part.
inline f64 distance(Spot a, Spot b) { return std::hypot(a.x - b.x, a.z - b.z); }
inline u16 type(std::string_view name) { return small_game().type(name); }

// The number in the file decides the place in the list, so the file may name the starts in any
// order and player p finds his at index p. A number beyond the count makes at() throw.
inline std::vector<Spot> starts_of(const std::string& map, std::size_t players) {
  const auto description = formats::ota::parse(small_game().text("maps/" + map + ".ota"));
  const auto* schema = formats::ota::select_multiplayer_schema(*description.value, static_cast<u32>(players));
  std::vector<Spot> starts(schema->starts.size());
  for (const auto& start : schema->starts) starts.at(static_cast<std::size_t>(start.number)) = {start.x, start.z};
  return starts;
}

// Reads a map and the rules once and keeps them for later matches, as tests play the same map many
// times. Callers get a copy, so the seed and the number of players of one match do not leak into
// the next.
inline MatchSetup setup_of(const std::string& map, u32 seed, std::size_t players) {
  static std::map<std::string, MatchSetup> maps;
  if (!maps.contains(map)) {
    MatchSetup& fresh = maps[map] = small_game().whole_setup(map);
    const std::string text = small_game().text("gamedata/rules.yaml");
    const auto rules =
        data::mod_profile::resolve_profile({reinterpret_cast<const u8*>(text.data()), text.size()}, "", {});
    fresh.rules = rules.resolution.value().profile.match_rules;
    fresh.units_per_player = 200;
  }
  MatchSetup setup = maps[map];
  setup.seed = seed;
  setup.players = static_cast<u8>(players);
  return setup;
}

using Teams = std::vector<u8>;  // the team of each player
inline const Teams duel_teams = {0, 1};

// Commanders at their starts. All are computers but player 0, who is one only on request, and ARM unless asked
// otherwise.
struct Skirmish : MatchFixture, private sim::unit_effects::Sink {
  Skirmish(const std::string& map, u32 seed, i32 difficulty, bool only_computers = false, bool as_core = false,
           const Teams& given_teams = duel_teams)
      : MatchFixture(setup_of(map, seed, given_teams.size())),
        starts(starts_of(map, given_teams.size())),
        teams(given_teams) {
    effects.bind(*match);
    services.effects = &effects;
    for (u8 p = 0; p < teams.size(); ++p) {
      sim::match_runtime::AllianceRow allies{};
      // A player is his own ally here too, as his team equals itself.
      for (std::size_t other = 0; other < teams.size(); ++other) allies[other] = teams[other] == teams[p];
      configure_player_alliances(*match, p, allies);
      zq::Player& player = match->world.players[p];
      player.energy = player.metal = player.start_energy_storage = player.start_metal_storage = 1000;
      player.start_storage_granted = 1;
      if (p != 0 || only_computers) player.controller = controller::computer;
      // Team 0 is ARM and the others CORE, and as_core turns that round: for team 1 with as_core,
      // false != true gives ARM.
      const bool arm = (teams[p] == 0) != as_core;
      // Pushed in the order of the players, so that commanders[p] belongs to player p; alive
      // depends on it.
      commanders.push_back(add(p, type(arm ? "ARMCOM" : "CORCOM"), starts.at(p).x, starts.at(p).z));
    }
    match->world.ai_difficulty = difficulty;
    // Comes after the loop, when each player has his controller, his allies and his commander.
    EXPECT_TRUE(sim::ai::configure_match_computer_players(*match, small_game().text("ai/default.txt"),
                                                          small_game().text("gamedata/sidedata.tdf"), false));
  }
  // Runs before the members are destroyed, so effects still exists while it is taken off the
  // match.
  ~Skirmish() { effects.unbind(); }
  void effect(const sim::unit_effects::Event&) override {}

  // A commander counts as alive while the entry with his number still holds a commander's type.
  bool alive(u8 player) {
    const u16 kind = unit(commanders[player]).type_index;  // of the next unit that took its number, perhaps
    return kind == type("ARMCOM") || kind == type("CORCOM");
  }
  bool fights(u8 team) {
    for (u8 p = 0; p < teams.size(); ++p) {
      if (teams[p] == team && alive(p)) return true;
    }
    return false;
  }
  // True as soon as one of the two teams has no commander left, and also when both fall together.
  // Who won has to be asked with alive.
  bool over() { return !fights(0) || !fights(1); }
  void tell(const std::string& map, u32 seed) {
    if (!std::getenv("ZQ_FULL_LENGTH")) return;
    // Dividing by a floating minute keeps the tenths that whole ticks would lose.
    std::printf("%-14s %u  %4.1f minutes  %s\n", map.c_str(), seed, match->world.game_tick / f64{minute},
                !over()    ? "undecided"
                : alive(0) ? "player 0 wins"
                           : "player 1 wins");
  }

  std::vector<Spot> starts;
  Teams teams;
  std::vector<u16> commanders;
  sim::unit_effects::OfflineEffects effects{*this};
};

}  // namespace zq::test
