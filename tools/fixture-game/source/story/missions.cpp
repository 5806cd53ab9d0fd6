#include "story/missions.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <stdexcept>

#include "land/worlds.h"

namespace fixture {
namespace {

constexpr int cells = 128;          // larger than a usual screen
constexpr float camp_ground = 290;  // pixels of even ground around a camp
constexpr std::array<std::string_view, 3> difficulties = {"Easy", "Medium", "Hard"};
constexpr int own_player = 1, foe_player = 2;

const Block& unit_named(const Game& game, const std::string& name) {
  const auto found = std::ranges::find(game.units, name, &Block::name);
  if (found == game.units.end()) throw std::runtime_error("there is no unit " + name);
  return *found;
}

void set_goal(MapPlan& plan, const std::string& key, const std::string& value) {
  std::erase_if(plan.header.values, [](const auto& entry) { return entry.first == "KillEnemyCommander"; });
  plan.header.set(key, value);
}

// --- Missions with a file of their own ---

Spot spot_of(const Line& line, std::size_t first) { return {line.number(first), line.number(first + 1)}; }

// "own" or "foe", the type, the place, orders if it has any, and from=DIFFICULTY if the easier ones lack it.
void add_listed_unit(const Game& game, MapPlan& plan, const Line& line, const std::vector<Spot>& camps) {
  const bool own = line.word(0) == "own", moves = unit_named(game, line.word(1)).number("bmcode");
  const auto from = std::ranges::find(difficulties, line.option("from", "Easy"));
  if (from == difficulties.end()) line.fail("from is Easy, Medium or Hard");
  const Spot at = spot_of(line, 2);
  const int angle = moves ? facing(at, camps.at(own ? 1 : 0)) : facing_south;
  const bool ordered = line.words.size() > 4 && !line.word(4).starts_with("from=");
  for (auto schema = plan.header.blocks.begin() + (from - difficulties.begin()); schema != plan.header.blocks.end();
       ++schema)
    add_unit(*schema, line.word(1), own ? own_player : foe_player, at, angle)
        .set("InitialMission", ordered ? line.word(4) : "");
}

Battlefield written(const Game& game, const Mission& mission, const std::vector<Line>& lines) {
  Battlefield out{MapPlan(mission.map, mission.stake, cells), {}, {}, {}};
  MapPlan& plan = out.plan;
  Layout layout{.starts = {}, .camp = camp_ground};
  for (const Line& line : lines) {
    if (line.word(0) == "camp") layout.starts.push_back(spot_of(line, 1));
    if (line.word(0) != "land") continue;
    layout.seed = static_cast<std::uint32_t>(line.whole(1));
    layout.hills = line.number(2), layout.water = line.number(3);
  }
  settle(game, plan, mission.planet, layout);
  plan.paint();
  plan.land.grounds = nullptr;  // it belongs to this plan, not to copies
  set_goal(plan, "CommanderKilled", "1");
  for (const std::string_view difficulty : difficulties)
    plan.add_schema(std::string(difficulty), {layout.starts.at(0), layout.starts.at(1)});

  for (const Line& line : lines) {
    const std::string& kind = line.word(0);
    if (kind == "own" || kind == "foe") {
      add_listed_unit(game, plan, line, layout.starts);
    } else if (kind == "rule") {
      plan.header.set(line.word(1), line.word(2));
    } else if (kind == "enemy") {
      for (Block& schema : plan.header.blocks) schema.set("aiprofile", line.word(1));
    } else if (kind == "allow") {
      out.allowed.assign(line.words.begin() + 1, line.words.end());
    } else if (kind == "stores") {
      for (Block& schema : plan.header.blocks)
        schema.set("HumanMetal", line.whole(1)), schema.set("HumanEnergy", line.whole(2));
    } else if (kind == "wreck") {
      plan.place(game, line.word(1), spot_of(line, 2));
    } else if (kind == "goal") {
      out.goal = line.word(1);
    } else if (kind == "step") {
      out.steps.push_back(line.word(1));
    } else if (kind != "camp" && kind != "land") {
      line.fail("a mission has no " + kind);
    }
  }
  return out;
}

// Both sides learn the same, each with machines of its own.
void change_sides(std::vector<Line>& lines) {
  static constexpr std::pair<std::string_view, std::string_view> same[] = {
      {"ARMCOM", "CORCOM"},     {"ARMFAV", "CORFAV"}, {"ARMFLASH", "FXCTANK"}, {"ARMPW", "CORAK"},
      {"ARMSOLAR", "CORSOLAR"}, {"ARMMEX", "CORMEX"}, {"FXAVEHW", "FXCVEHW"},  {"FXATOWR", "FXCTOWR"}};
  for (Line& line : lines) {
    for (std::string& word : line.words) {
      const std::string name = word.substr(0, word.find(','));
      for (const auto& [arm, core] : same)
        if (name == arm || name == core) word.replace(0, name.size(), name == arm ? core : arm);
    }
  }
}

// --- All others ---

struct Army {
  std::string commander, works;
  std::vector<std::string> machines, buildings;
};

// Whoever outranges a commander fells him in a minute, so no camp begins with such machines.
Army army_of(bool arm) {
  static const Army blue{"ARMCOM",
                         "ARMLAB",
                         {"ARMPW", "ARMPW", "ARMFLASH", "ARMFAV", "ARMPW", "FXAWRIT"},
                         {"ARMSOLAR", "ARMLAB", "FXATOWR", "FXATOWR", "FXATOWR", "FXATOWR"}};
  static const Army red{"CORCOM",
                        "FXCLAB",
                        {"CORAK", "CORAK", "FXCTANK", "CORFAV", "CORCK", "CORAK"},
                        {"CORSOLAR", "FXCLAB", "FXCTOWR", "FXCTOWR", "FXCTOWR", "FXCTOWR"}};
  return arm ? blue : red;
}

// In a drill both have the same, so that those win who use them better.
Army drill_army(bool arm) {
  Army army = army_of(arm);
  army.machines = arm ? std::vector<std::string>{"ARMPW", "ARMFLASH", "ARMSAM", "ARMPW"}
                      : std::vector<std::string>{"CORAK", "FXCTANK", "CORMIST", "CORAK"};
  return army;
}

struct Camp {
  Spot middle, enemy;
  int machines, buildings;
  bool led = true;  // by a commander
};

// The machines stand in a line towards the enemy, the buildings behind them between the ore fields. Wherever a camp
// lies, it is the same for who comes from the other one.
void add_camp(Block& schema, const Army& army, int player, const Camp& camp) {
  const int angle = facing(camp.middle, camp.enemy);
  const float ahead = camp.enemy.x > camp.middle.x ? 1.0f : -1.0f, aside = camp.enemy.z < camp.middle.z ? 1.0f : -1.0f;
  auto at = [&](float forward, float side) {
    return Spot{camp.middle.x + ahead * forward, camp.middle.z + aside * side};
  };
  if (camp.led) add_unit(schema, army.commander, player, camp.middle, angle);
  for (int i = 0; i < camp.machines; ++i) {
    const float row = static_cast<float>(i % 4 * 40 - 20);
    const Spot post = at(static_cast<float>(50 + i / 4 * 45), row), front = at(250, 2 * row);
    Block& machine =
        add_unit(schema, army.machines[static_cast<std::size_t>(i) % army.machines.size()], player, post, angle);
    // Those who only stand there would watch their commander being shot. Builders are further back.
    if (player == foe_player && camp.led && i < 4)
      machine.set("InitialMission",
                  "P " + std::to_string(std::lround(front.x)) + " " + std::to_string(std::lround(front.z)));
  }
  const Spot plots[] = {at(-150, 0), at(-60, -76), at(100, -110), at(70, 140), at(170, 20), at(-20, 110)};
  for (std::size_t i = 0; i < static_cast<std::size_t>(camp.buildings); ++i)
    add_unit(schema, army.buildings[i], player, plots[i], facing_south);
}

// All missions of a planet share one land, and take its camps in turn. In an archipelago each pair of camps has a land
// of its own: nothing but one neck of it lies between them, so that ships get from one to the other.
MapPlan land_of(const Game& game, const Mission& mission, std::vector<Spot> camps, std::size_t turn) {
  static std::map<std::pair<std::string, bool>, std::map<std::size_t, MapPlan>> planets;
  const bool islands = mission.planet == "Archipelago";
  const std::size_t first = islands ? turn / 2 * 2 : 0;
  const auto [found, fresh] = planets[{mission.planet, mission.drill}].try_emplace(first, "", "", cells);
  MapPlan& plan = found->second;
  if (fresh) {
    const auto seed = 40u + static_cast<std::uint32_t>(planets.size());
    if (islands) camps = {camps[first], camps[first + 1]};
    settle(game, plan, mission.planet, {camps, 42, islands ? 1.7f : 0.6f, seed, mission.drill ? 200 : camp_ground});
    plan.paint();
    plan.land.grounds = nullptr;
  }
  return plan;
}

// The land has more ore on some sides than on others. Whose camp has less gets it where it lies around the other one.
void share_ore(const Game& game, MapPlan& plan, Spot poor, Spot rich) {
  constexpr float around = 700;
  std::vector<Spot> near_rich;
  std::size_t near_poor = 0;
  for (const PlacedFeature& feature : plan.placed) {
    if (plan.features[static_cast<std::size_t>(feature.kind)] != "FXOre") continue;
    const Spot field{(static_cast<float>(feature.column) + 1.5f) * cell_pixels,
                     (static_cast<float>(feature.row) + 1.5f) * cell_pixels};
    if (distance(field, rich) < around) near_rich.push_back(field);
    near_poor += distance(field, poor) < around;
  }
  for (const Spot& field : near_rich) {
    if (near_poor >= near_rich.size()) return;
    const float x = field.x - rich.x, z = field.z - rich.z;
    near_poor += plan.try_place(game, "FXOre", {poor.x - x, poor.z - z}) ||
                 plan.try_place(game, "FXOre", {poor.x + x, poor.z + z});
  }
}

std::string direction(Spot from, Spot to) {
  static constexpr const char* names[] = {"north", "north-west", "west", "south-west",
                                          "south", "south-east", "east", "north-east"};
  return names[(facing(from, to) + 22) / 45 % 8];
}

// 0 the commander, 1 the works, 2 all that moves.
int kind_of_goal(const Mission& mission) { return mission.drill ? 2 : (mission.number + 2) % 3; }

void choose_goal(Battlefield& field, const Mission& mission, const std::string& where) {
  const Army foe = army_of(mission.side != "ARM");
  const int kind = kind_of_goal(mission);
  if (kind == 1) {
    set_goal(field.plan, "KillAllOfType", foe.works);
    field.goal = "Destroy every works that builds their walkers. Their camp lies to the " + where + ".";
  } else if (kind == 2) {
    set_goal(field.plan, "KillAllMobileUnits", "1");
    field.goal = "Destroy all of theirs that moves. Their camp lies to the " + where + ".";
  } else {
    field.goal = "Destroy their commander. The camp lies to the " + where + ".";
  }
  if (mission.drill) field.goal = "Destroy all their machines. They stand in the " + where + ".";
}

Battlefield usual(const Game& game, const Mission& mission) {
  const std::vector<Spot> camps = mission.drill ? std::vector<Spot>{{560, 1034}, {1440, 1014}}
                                                : std::vector<Spot>{{400, 1540}, {1660, 440}, {420, 460}, {1640, 1560}};
  const auto turn = static_cast<std::size_t>(mission.drill ? 0 : mission.number % 4);
  const Spot own = camps[turn], foe = camps[turn ^ 1];
  Battlefield out{land_of(game, mission, camps, turn), {}, {}, {}};
  out.plan.name = mission.map;
  if (!mission.drill) share_ore(game, out.plan, own, foe);
  choose_goal(out, mission, direction(own, foe));
  if (mission.drill) {
    out.steps = {
        "They wait until you come. Draw a frame around your machines, send all, and fire at one enemy at a time.",
        "For a frame, hold the left button on the ground and pull."};
  } else {
    out.steps = {"Build on the nearest ore before anything else.", "Give your works more energy than they ask for.",
                 "Who builds does not fire. Leave fighters or a tower beside your commander.",
                 "Towers and patrols guard their camp. Gather at least ten machines, and send them together."};
  }
  const bool arm = mission.side == "ARM";
  // Who sends all that he has at the start is not to win by that.
  const int towers = mission.drill ? 0 : 4;
  for (int level = 0; const std::string_view difficulty : difficulties) {
    Block& schema = out.plan.add_schema(std::string(difficulty), {own, foe});
    if (mission.number == 7) schema.set("HumanMetal", 5000);  // more than the camp can store
    // Who plays a drill has no time to build, and is to win it at the first try. Six foes would not wait for him.
    const int own_machines = mission.drill ? 8 : 6 - level;
    const int foes = 3 + level + (mission.drill ? 0 : mission.number / 12);
    const auto army = mission.drill ? drill_army : army_of;
    add_camp(schema, army(arm), own_player, {own, foe, own_machines, 1});
    // A commander without a camp to lead would fall to the first shot of another, and end the drill.
    add_camp(schema, army(!arm), foe_player, {foe, own, foes, 2 + towers, !mission.drill});
    if (mission.drill) schema.set("aiprofile", "IDLE");
    ++level;
  }
  return out;
}

}  // namespace

Battlefield battlefield_of(const Game& game, const Mission& mission) {
  const std::string name = mission.drill ? "lesson" + std::to_string(mission.number) : lower(mission.map);
  const std::filesystem::path file = game.sources / "missions" / (name + ".txt");
  if (!std::filesystem::exists(file)) return usual(game, mission);
  std::vector<Line> lines = read_lines(file);
  if (mission.drill && mission.side != "ARM") change_sides(lines);
  Battlefield out = written(game, mission, lines);
  out.lesson = mission.drill;
  return out;
}

}  // namespace fixture
