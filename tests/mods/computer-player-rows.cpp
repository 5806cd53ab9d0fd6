// What rules do to computer players.
#include "data/mission-types.h"
#include "mods/rule-rows.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/rules/computer-players/ai.h"

namespace zq::test {
namespace {

namespace kinds = data::mission_types;

std::string income(ModdedGame& game) {
  game.start_skirmish();
  game.tick(90);
  // The row sets all production factors to 0, so any energy at all shows that the rule was not
  // applied.
  return game.player(1).energy_produced > 0 ? "earns energy" : "earns nothing";
}

std::string reported_difficulty(ModdedGame& game) {
  game.start_skirmish();
  game.tick(30);
  // The temporary file vanishes when fclose, the deleter, closes it.
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file{std::tmpfile(), std::fclose};
  sim::ai::write_match_computer_report(game.match(), 1, "", "", file.get());
  // The report has just been written, so reading has to go back to the beginning.
  std::rewind(file.get());
  char line[200];
  // The label is 17 characters long, and the six after it are kept. They include the opening
  // quote, so MEDIUM is cut to 'MEDIU while 'HARD' fits with both quotes.
  while (std::fgets(line, sizeof line, file.get()))
    if (std::string{line}.starts_with("Challenge level: ")) return std::string{line}.substr(17, 6);
  return "";
}

Tree hungry_radar() { return changed_unit("FXCRADR", "energyuse=40;"); }

std::string without_energy(ModdedGame& game, const char* structure) {
  game.start_skirmish();
  const u16 radar = game.add(1, structure, game.point(1, 250, 250));
  for (int i = 0; i < 300; ++i) {
    // Set anew before each tick, so that income cannot lift the energy and spending cannot use up
    // the metal.
    game.player(1).energy = 100;
    game.player(1).metal = 900;
    game.tick();
  }
  return game.unit(radar).activation & activation_bit::active ? "stays on" : "is switched off";
}

std::string hungry_radar_without_energy(ModdedGame& game) { return without_energy(game, "FXCRADR"); }

// Turns a defence tower into something that uses energy and can be switched off, so it can be
// tested in the same way as the radar.
Tree hungry_tower() { return changed_unit("FXCTOWR", "makesmetal=1; energyuse=40; onoffable=1; activatewhenbuilt=1;"); }

std::string hungry_tower_without_energy(ModdedGame& game) { return without_energy(game, "FXCTOWR"); }

std::string commander_beside_a_builder(ModdedGame& game) {
  game.start_skirmish();
  game.add(1, "CORCK", game.point(1, 100, 100));
  // Looks after every 30 ticks, 600 in all, since the commander may take a while to decide. A
  // building order given and finished between two looks would go unseen.
  for (int i = 0; i < 20; ++i) {
    game.tick_richly(30);
    if (game.order_of(game.commander(1)) == kinds::mobile_build) return "builds";
  }
  return "leaves it to others";
}

std::string commander_under_fire(ModdedGame& game) {
  game.start_skirmish();
  const u16 commander = game.commander(1);
  for (int i = 0; i < 20; ++i) {
    // Struck again in each round before the look, so the commander does not get 30 ticks without
    // damage.
    apply_damage_event(game.match(), game.match().slots[commander], nullptr, 1, 1, 0);
    game.tick_richly(30);
    if (game.order_of(commander) == kinds::mobile_build) return "builds";
  }
  return "holds back";
}

std::string five_tanks(ModdedGame& game) {
  game.start_skirmish();
  u16 tank = 0;
  // Five tanks in a line, more than the four that the rule asks for. The last one's order stands
  // for the group.
  for (i32 i = 0; i < 5; ++i) tank = game.add(1, "FXCTANK", game.point(1, -100 + 30 * i, 250));
  for (int i = 0; i < 30; ++i) {
    game.tick(30);
    if (game.order_of(tank) == kinds::attack_chase) return "attack";
  }
  return "wait for more";
}

bool on_the_edge(const World& world, const FixedVec3& point) {
  // Positions carry 16 bits of fraction, which the shift drops. A point is on the edge at 0 or
  // below, or within the last 17 units: from 4,079 on a map 4,096 long.
  const auto edge = [](i32 at, i32 length) { return at >> 16 <= 0 || at >> 16 >= length - 17; };
  return edge(point.x, world.map_width) || edge(point.z, world.map_height);
}

std::string patrol_of(ModdedGame& game, u16 aircraft) {
  for (int i = 0; i < 60; ++i) {
    game.tick(30);
    FixedVec3 point;
    // order_of also fills in the destination. Other orders are passed over, and the first patrol
    // found decides.
    if (game.order_of(aircraft, &point) != kinds::vtol_patrol) continue;
    return on_the_edge(game.world(), point) ? "roams the edges" : "goes to a place";
  }
  return "does not patrol";
}

std::string three_fighters(ModdedGame& game) {
  game.start_skirmish();
  u16 fighter = 0;
  // One fighter more than the rule's group size of two.
  for (i32 i = 0; i < 3; ++i) fighter = game.add(1, "FXCFIGH", game.point(1, -200 + 60 * i, 250));
  return patrol_of(game, fighter);
}

// Its commander was captured, and the game goes on.
std::string fighters_without_a_base(ModdedGame& game) {
  // goes_on is needed because the commander is given away below.
  game.start_skirmish({.goes_on = true});
  u16 fighter = 0;
  for (i32 i = 0; i < 3; ++i) fighter = game.add(1, "FXCFIGH", game.point(1, -200 + 60 * i, 250));
  // Done before the first tick of patrol_of, so any patrol seen there was ordered without the
  // commander.
  transfer_unit(game.match(), game.commander(1), 0, nullptr);
  return patrol_of(game, fighter);
}

std::string unarmed_vehicle(ModdedGame& game) {
  game.start_skirmish();
  const u16 keg = game.add(1, "FXABLOW", game.point(1, 200, 250));
  game.tick(90);
  // Squad 0 means that the computer has put the unit into no group.
  return game.unit(keg).squad != 0 ? "joins the army" : "is left alone";
}

// In the lake, nearer than all that stands on land, and in range from the shore.
std::string submarine_before_tanks(ModdedGame& game) {
  game.start_skirmish();
  const i32 x = 3680 - 1024, z = 410 - 1024;
  game.add(0, "FXASUB", x, z);
  u16 tank = 0;
  // Two rows of four tanks, placed from player 0's side like the submarine. The nearest is about
  // 638 away from it: 540 along x and 340 along z.
  for (i32 i = 0; i < 8; ++i)
    tank = game.add(1, "FXCTANK", game.point(0, x - 540 - 40 * (i % 4), z + 340 + 40 * (i / 4)));
  for (int i = 0; i < 30; ++i) {
    game.tick(30);
    // A chase shows that the tank found an enemy to go for; after 900 ticks without one it counts
    // as held up by the submarine.
    if (game.order_of(tank) == kinds::attack_chase) return "look for another enemy";
  }
  return "stand before the water";
}

}  // namespace

// The two rows about switching off share one scenario with different buildings, because each rule
// reaches another kind of structure. The tower and the radar need their changed data in the last
// column, as the energy use comes from there.
std::vector<RuleRow> computer_player_rows() {
  return {
      {"ai.income-multipliers", "{production: [0, 0, 0]}", "earns energy", "earns nothing", income},
      {"ai.difficulty-names", "{names: [Hard, Hard, Hard]}", "'MEDIU", "'HARD'", reported_difficulty},
      {"ai.squad5-factory-tick", "true", "stays on", "is switched off", hungry_tower_without_energy, hungry_tower},
      {"ai.factory-tick-filter", "true", "stays on", "is switched off", hungry_radar_without_energy, hungry_radar},
      {"ai.builder-withhold-threshold", "{builders: 2}", "builds", "leaves it to others", commander_beside_a_builder},
      {"ai.commander-keeps-orders-when-damaged", "true", "holds back", "builds", commander_under_fire},
      {"ai.attack-wave-size", "{units: 4}", "wait for more", "attack", five_tanks},
      {"ai.patrol-group-size", "{units: 2}", "goes to a place", "roams the edges", three_fighters},
      {"ai.patrol-null-enemy-skip", "true", "goes to a place", "roams the edges", fighters_without_a_base},
      {"ai.squad-assignment", "true", "is left alone", "joins the army", unarmed_vehicle},
      {"ai.nearest-enemy-filter", "true", "stand before the water", "look for another enemy", submarine_before_tanks},
  };
}

}  // namespace zq::test
