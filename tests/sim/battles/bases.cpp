// Bases: two computers with towers, hungry stores and builders to spare; one takes the seat of somebody who has left.
#include "data/match-rules.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/small-game.h"

namespace zq::test {

void change_bases(MatchSetup& setup) {
  for (FixtureKind& kind : setup.kinds) {
    const std::string_view name = kind.definition.unit_name;
    if (name == "ARMMSTOR" || name == "CORMSTOR") kind.definition.makes_metal = 1;
  }
  setup.rules.ai_commander_keeps_orders_when_damaged.on = false;
}

void keep_bases(Field& f, u32 tick) {
  auto& match = f.match;
  if (tick == 0) {
    const char* const ours[] = {"ARMCOM",  "FXAWRIT",  "FXAWRIT", "FXAWRIT", "FXAWRIT",
                                "FXAWRIT", "ARMMSTOR", "FXATOWR", "FXATOWR", "ARMSOLAR"};
    const char* const theirs[] = {"CORCOM", "CORCK",    "CORCK",   "CORCK",   "CORCK",
                                  "CORCK",  "CORMSTOR", "FXCTOWR", "FXCTOWR", "CORSOLAR"};
    for (i32 i = 0; i < 10; ++i) {
      const u16 one = f.add(0, ours[i], 600 + 70 * (i % 5), 700 + 100 * (i / 5));
      f.add(1, theirs[i], 700 + 70 * (i % 5), 950 + 100 * (i / 5));
      if (i == 0) f.named["marshal"] = one;
    }
    for (i32 i = 0; i < 5; ++i) f.add(i % 2, i % 2 ? "FXCTANK" : "ARMFLASH", 500 + 240 * i, 1300);
    for (i32 i = 0; i < 7; ++i) f.add(0, "ARMPW", 300 + 190 * (i % 4), 500 + 500 * (i / 4));  // far from each other
    match.world.players[1].controller = controller::human;
    follow_player_alliances(match, 1);
  }
  if (tick == 40) {  // whoever is far from the middle of his squad goes back to those who wait
    constexpr i32 attackers = 2;
    for (const zq::Unit& unit : match.state.units) {
      if (unit.type_index == f.type("ARMPW")) set_unit_squad(match, unit.index, attackers);
    }
  }
  if (tick == 40) {  // the last of its squads fires where it has seen most
    constexpr i32 bombers = 9;
    for (const u16 gun : {f.add(0, "ARMWAR", 640, 900), f.add(0, "FXATOWR", 960, 860)})
      set_unit_squad(match, gun, bombers);
  }
  if (tick == 100) match.world.players[1].controller = controller::computer;
  if (tick == 220) apply_damage_event(match, match.slots[f.named["marshal"]], nullptr, 1200, 1, 0);
  if (tick == 400) {
    EXPECT_TRUE(sim::ai::reload_match_computer_profiles(match, "plan ai\nweight ARMSOLAR 5\nlimit FXCTOWR 3\n"));
  }
  if (tick % 150 == 0) f.pay();
  // The stores make metal of energy while there is much of it.
  if (tick == 240 || tick == 420) match.world.players[0].metal = match.world.players[1].metal = 900;
}

}  // namespace zq::test
