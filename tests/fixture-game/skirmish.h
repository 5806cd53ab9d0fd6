// Skirmish: the small game's two commanders on one of its maps, with all rules that a match in the program has.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "data/mods/mod-profile.h"
#include "data/mods/mod-resolver.h"
#include "formats/tdf.h"
#include "sim/match-runtime/land/offline-effects.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/small-game.h"

namespace zq::test {

inline constexpr u32 second = 30, minute = 60 * second;  // ticks
inline constexpr i32 easy = 0, medium = 1, hard = 2;
inline constexpr const char* first_map = "embar plateau";

struct Spot {
  i32 x = 0, z = 0;  // whole world units
  FixedVec3 point() const { return {x * 65536, 0, z * 65536}; }
};
inline Spot spot_of(const zq::Unit& unit) { return {unit.x >> 16, unit.z >> 16}; }
inline f64 distance(Spot a, Spot b) { return std::hypot(a.x - b.x, a.z - b.z); }
inline u16 type(std::string_view name) { return small_game().type(name); }

inline std::array<Spot, 2> starts_of(const std::string& map) {
  formats::tdf::OwnedDocument document;
  std::array<Spot, 2> starts;
  if (!document.parse(small_game().text("maps/" + map + ".ota"))) return starts;
  const std::function<void(const formats::tdf::Block&)> search = [&](const formats::tdf::Block& block) {
    const std::string_view what = formats::tdf::find_text(&block, "specialwhat");
    const std::size_t place = what == "StartPos1" ? 0 : what == "StartPos2" ? 1 : starts.size();
    if (place < starts.size()) {
      starts[place] = {std::atoi(formats::tdf::find_value(&block, "XPos")),
                       std::atoi(formats::tdf::find_value(&block, "ZPos"))};
    }
    for (u32 i = 0; i < block.child_count; ++i) search(*block.children[i]);
  };
  search(document.root);
  return starts;
}

inline MatchSetup setup_of(const std::string& map, u32 seed) {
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
  return setup;
}

// Two commanders at their starts. Player 1 is a computer, player 0 only on request, and ARM unless asked otherwise.
struct Skirmish : MatchFixture, private sim::unit_effects::Sink {
  Skirmish(const std::string& map, u32 seed, i32 difficulty, bool only_computers = false, bool as_core = false)
      : MatchFixture(setup_of(map, seed)), starts(starts_of(map)) {
    effects.bind(*match);
    services.effects = &effects;
    for (const u8 p : {0, 1}) {
      zq::Player& player = match->world.players[p];
      player.energy = player.metal = player.start_energy_storage = player.start_metal_storage = 1000;
      player.start_storage_granted = 1;
      if (p == 1 || only_computers) player.controller = controller::computer;
      commanders[p] = add(p, type((p == 0) != as_core ? "ARMCOM" : "CORCOM"), starts[p].x, starts[p].z);
    }
    match->world.ai_difficulty = difficulty;
    EXPECT_TRUE(sim::ai::configure_match_computer_players(*match, small_game().text("ai/default.txt"),
                                                          small_game().text("gamedata/sidedata.tdf"), false));
  }
  ~Skirmish() { effects.unbind(); }
  void effect(const sim::unit_effects::Event&) override {}

  bool alive(u8 player) { return unit(commanders[player]).type_index != 0; }
  bool over() { return !alive(0) || !alive(1); }
  void tell(const std::string& map, u32 seed) {
    if (!std::getenv("ZQ_FULL_LENGTH")) return;
    std::printf("%-14s %u  %4.1f minutes  %s\n", map.c_str(), seed, match->world.game_tick / f64{minute},
                !over()    ? "undecided"
                : alive(0) ? "player 0 wins"
                           : "player 1 wins");
  }

  std::array<Spot, 2> starts;
  std::array<u16, 2> commanders{};
  sim::unit_effects::OfflineEffects effects{*this};
};

}  // namespace zq::test
