// Campaigns: missions on shared lands, with their forces, briefings and narrations.
#include <cmath>
#include <map>

#include "noise.h"
#include "worlds.h"

namespace fixture {
namespace {

constexpr int cells = 64;
// A side's first campaign with missions needs at least this many if a drill is to borrow from it.
constexpr int drill_missions = 3;
const Spot west{262, 520}, east{760, 500};

struct Campaign {
  std::string side, name, map_word, brief_word;
  std::vector<Block> missions;  // as its file lists them
};

struct Mission {
  std::string planet, title, stake;
  int number = 1;
};

// Two lands for each planet are enough: forces and aims differ.
MapPlan land_of(const Game& game, const std::string& planet, int number) {
  // Kept between calls, so each land is settled and painted once. Odd and even mission numbers
  // pick the variant: missions 1 and 3 on "Lava" share "Lava1", mission 2 gets "Lava0".
  static std::map<std::string, MapPlan> lands;
  const int variant = number % 2;
  const auto [found, fresh] = lands.emplace(planet + std::to_string(variant), MapPlan("", "", cells));
  MapPlan& plan = found->second;
  if (fresh) {
    // The new land is already counted in lands.size(), so the first one gets 41, the next 42. The
    // numbers thus depend on the order in which campaigns.txt first names each land.
    settle(game, plan, planet, {{west, east}, 42, 0.6f, 40u + static_cast<std::uint32_t>(lands.size())});
    plan.paint();
    plan.land.grounds = nullptr;  // it belongs to this plan, not to copies
  }
  return plan;
}

const std::vector<std::string>& forces_of(const std::string& side) {
  static const std::vector<std::string> arm = {"ARMPW", "ARMPW", "ARMFLASH", "ARMSAM", "ARMWAR", "ARMFAV"};
  static const std::vector<std::string> core = {"CORAK", "CORAK", "CORMIST", "CORFAV", "CORCK", "CORAK"};
  return side == "ARM" ? arm : core;
}
const std::vector<std::string>& buildings_of(const std::string& side) {
  static const std::vector<std::string> arm = {"ARMSOLAR", "ARMLAB", "FXATOWR", "ARMMEX"},
                                        core = {"CORSOLAR", "FXCLAB", "FXCTOWR", "CORMEX"};
  return side == "ARM" ? arm : core;
}

// Player 1 faces east from the western camp, the other player west. Walkers stand 70 ahead of the
// commander in a row 30 apart, buildings 96 behind him and 105 apart.
void add_camp(Block& schema, const std::string& side, int player, Spot middle, int walkers, int buildings) {
  const int facing = player == 1 ? 90 : 270;
  add_unit(schema, side == "ARM" ? "ARMCOM" : "CORCOM", player, middle, facing);
  const float ahead = player == 1 ? 1.0f : -1.0f;
  // The index wraps after six, the length of both force lists.
  for (int i = 0; i < walkers; ++i)
    add_unit(schema, forces_of(side)[static_cast<std::size_t>(i) % 6], player,
             {middle.x + ahead * 70, middle.z - 60 + 30 * static_cast<float>(i)}, facing);
  // This index does not wrap, so no more than four buildings may be asked for; add_map asks for
  // three at most.
  for (int i = 0; i < buildings; ++i)
    add_unit(schema, buildings_of(side)[static_cast<std::size_t>(i)], player,
             {middle.x - ahead * 96, middle.z - 110 + 105 * static_cast<float>(i)}, 0);
}

// Pads to two digits: 7 becomes "07", 12 stays "12".
std::string numbered(const std::string& word, int number) {
  return word + (number < 10 ? "0" : "") + std::to_string(number);
}

void add_map(Game& game, const Campaign& campaign, const Mission& mission) {
  const std::string enemy = campaign.side == "ARM" ? "CORE" : "ARM";
  // A copy, so the name, header and schemas set below do not get into the cached land.
  MapPlan plan = land_of(game, mission.planet, mission.number);
  plan.name = numbered(campaign.map_word, mission.number);
  // Not padded, unlike the map name. add_mission has to build its file names from the same word
  // and number, or the header would name a briefing and narration that do not exist.
  const std::string words = campaign.brief_word + std::to_string(mission.number);
  plan.header.set("missionname", mission.title), plan.header.set("missiondescription", mission.stake);
  plan.header.set("brief", words), plan.header.set("narration", words),
      plan.header.set("glamour", mission.number == 1 ? "Arm01.pcx" : "onward");
  plan.header.set("glamoursound", "fxdone"), plan.header.set("maxunits", 200), plan.header.set("numplayers", 2);
  plan.header.set("mapping", 1), plan.header.set("lineofsight", 1);
  // Names the list that add_campaigns writes to camps/useonly/fxall.tdf.
  if (mission.number == 1) plan.header.set("UseOnlyUnits", "fxall");
  // Each level takes one walker from the player and gives one to the enemy: 6 against 3 on Easy, 4
  // against 5 on Hard. From mission 9 the enemy has a third building, and from mission 12 one more
  // walker.
  int level = 0;
  for (const char* difficulty : {"Easy", "Medium", "Hard"}) {
    Block& schema = plan.add_schema(difficulty, {west, east});
    if (mission.number == 7) schema.set("HumanMetal", 5000);  // more than the camp can store
    add_camp(schema, campaign.side, 1, west, 6 - level, 1);
    add_camp(schema, enemy, 2, east, 3 + level + mission.number / 12, 2 + (mission.number > 8));
    ++level;
  }
  plan.add_to(game);
}

std::string land_report(const std::string& planet) {
  static const std::map<std::string, std::string> reports = {
      {"Green planet",
       "Woods and meadows, good for walking and for hiding. Dry wood burns; keep your fire away from your own cover."},
      {"Archipelago", "Water on most sides. What cannot swim, fly or float must know where the land ends."},
      {"Wet Desert", "Sand with shallow pools. Wheels slip, hulls ground. Take the high spots first."},
      {"Desert", "Open sand under a hard sun. You see far here, and so do they."},
      {"Lava", "Ash, rock and open fire. Vents give more energy than any sun; whoever builds on them builds last."},
      {"Red Planet", "Thin air and strong wind. Wind wheels pay for themselves within minutes."},
      {"Lunar",
       "No air and little weight. Shells fly further than you are used to, and stones fall without a warning."},
      {"Metal", "A floor of plates. Metal lies everywhere; the one who digs first grows first."}};
  // at() throws for a planet not listed above, so a new planet in campaigns.txt needs a report
  // here.
  return reports.at(planet);
}

// Spans between '&' signs are coloured: G green, Y yellow.
std::string briefing(const Campaign& campaign, const Mission& mission) {
  const bool arm = campaign.side == "ARM";
  std::vector<std::string> lines = {
      "&GMission " + std::to_string(mission.number) + ": " + mission.title + "&",
      "",
      mission.stake,
      "",
      "&YThe land&",
      land_report(mission.planet),
      "",
      "&YYour forces&",
      arm ? "The Marshal leads you himself. Runners stand ready, and behind them the heavier machines that the last "
            "transport brought."
          : "The Regent has come in person. Lancers form the line, and a Mason will raise what the plan asks for.",
      "",
      "&YThe enemy&",
      "Their commander has been seen near the eastern camp, with towers and a works around him. On harder days he has "
      "more friends.",
      "",
      "&YWhat to do&",
      "Build on the nearest ore before anything else.",
      "Give your works more energy than they ask for.",
      "Scout before you march. Maps are older than walls.",
      "Keep your own commander away from the front. If he falls, all is lost.",
      "The battle ends when theirs is gone.",
      "",
      arm ? "Good luck. Bring them home." : "Do your work. The rest follows.",
  };
  std::string out;
  // Every line ends in \r\n, the last one too.
  for (const std::string& line : lines) out += line + "\r\n";
  return out;
}

// A short phrase of tones, another one for each mission.
std::vector<float> narration(const Game& game, const Campaign& campaign, int number) {
  constexpr int words = 6;
  const std::vector<std::string> voices = campaign.side == "ARM"
                                              ? std::vector<std::string>{"fxheroselect", "fxherook", "fxwalkok"}
                                              : std::vector<std::string>{"fxrollselect", "fxstandok", "fxstandselect"};
  std::vector<float> out(sound_rate * 3 / 2);
  // Seeded by the mission number and the length of the side's name, so every run gives the same
  // phrase, and campaigns of one side share it for equal numbers.
  Dice dice(static_cast<std::uint32_t>(number) * 31 + campaign.side.size());
  for (std::size_t i = 0; i < words; ++i) {
    const std::vector<float>& word = game.sounds.at(voices[static_cast<std::size_t>(dice.below(3))]);
    // Six starts, evenly spread. A word longer than its share runs on into the next and is mixed
    // with it; what passes the end of the buffer is cut off.
    const std::size_t start = i * out.size() / words;
    for (std::size_t k = 0; k < word.size() && start + k < out.size(); ++k) out[start + k] += 0.6f * word[k];
  }
  return out;
}

void add_mission(Game& game, Campaign& campaign, const Mission& mission) {
  add_map(game, campaign, mission);
  const std::string words = "camps/briefs/" + lower(campaign.brief_word) + std::to_string(mission.number);
  game.text(words + ".txt", briefing(campaign, mission));
  game.packed[words + ".wav"] = wave_file(narration(game, campaign, mission.number));
  // Entries count from 0 while titles and files count from 1: mission 1 is MISSION0.
  Block entry{"MISSION" + std::to_string(mission.number - 1), {}, {}};
  entry.set("missionfile", numbered(campaign.map_word, mission.number) + ".ota");
  entry.set("missionname", std::to_string(mission.number) + ": " + mission.title);
  campaign.missions.push_back(std::move(entry));
}

}  // namespace

// Needs game.sounds and game.units filled beforehand: narration looks its voices up with at(),
// which throws if one is missing, and the list of allowed units is made from what is there.
void add_campaigns(Game& game) {
  std::vector<Campaign> campaigns;
  for (const Line& line : read_lines(game.sources / "campaigns.txt")) {
    if (line.word(0) == "campaign") {
      campaigns.push_back({line.word(1), line.word(2), line.word(3), line.word(4), {}});
      continue;
    }
    if (line.word(0) != "mission" || campaigns.empty()) line.fail("a mission belongs to a campaign");
    Campaign& campaign = campaigns.back();
    // Missions are numbered by their order within the campaign, so moving a line in campaigns.txt
    // renames maps and briefings and changes land variants and forces.
    add_mission(game, campaign,
                {line.word(1), line.word(2), line.word(3), static_cast<int>(campaign.missions.size()) + 1});
  }
  // Runs after all lines are read. The first campaign of the same side in file order lends its
  // missions, so a drill has to be listed after it. The entries are copied whole and lead to the
  // same map files; no new maps are made.
  for (Campaign& campaign : campaigns) {
    // A drill has no missions of its own: it repeats the first ones of its side.
    for (const Campaign& other : campaigns)
      if (campaign.missions.empty() && other.side == campaign.side)
        campaign.missions.assign(other.missions.begin(), other.missions.begin() + drill_missions);
    std::vector<Block> file(1);
    file[0].name = "HEADER", file[0].set("campaignside", campaign.side);
    file.insert(file.end(), campaign.missions.begin(), campaign.missions.end());
    game.text("camps/" + lower(campaign.name) + ".tdf", text_of(file));
  }
  // All units but ARMWIN, as blocks with a name and nothing else.
  std::vector<Block> allowed;
  for (const Block& unit : game.units)
    if (unit.name != "ARMWIN") allowed.push_back({unit.name, {}, {}});
  game.text("camps/useonly/fxall.tdf", text_of(allowed));
}

}  // namespace fixture
