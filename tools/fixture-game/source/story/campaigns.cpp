// Campaigns: their lists of missions, with briefings and narrations.
#include <algorithm>
#include <map>
#include <set>

#include "paint/noise.h"
#include "story/missions.h"

namespace fixture {
namespace {

// Gathered while the list is read and written out at the end, since its file needs the missions
// together.
struct Campaign {
  std::string side, name, map_word, brief_word;
  bool drill = false;
  std::vector<Block> missions;  // as its file lists them
  std::set<std::string> lands;  // planets that a briefing has told of
};

// Two digits at least: "AC" and 1 give "AC01", "AC" and 12 give "AC12".
std::string numbered(const std::string& word, int number) {
  return word + (number < 10 ? "0" : "") + std::to_string(number);
}

// The word given here is the stem of both the briefing and its narration, so it must be the one
// that add_mission() names their files by. The header has to be complete before add_to() hands the
// plan to the game.
void add_map(Game& game, MapPlan& plan, const Mission& mission, const std::string& words) {
  const bool first_plain = mission.map == "AC01";
  plan.header.set("missionname", mission.title), plan.header.set("missiondescription", mission.stake);
  plan.header.set("brief", words), plan.header.set("narration", words);
  plan.header.set("glamour", first_plain ? "Arm01.pcx" : "onward.pcx"), plan.header.set("glamoursound", "fxdone");
  plan.header.set("maxunits", 200), plan.header.set("mapping", 1), plan.header.set("lineofsight", 1);
  plan.add_to(game);
}

std::string land_report(const std::string& planet) {
  static const std::map<std::string, std::string> reports = {
      {"Green planet",
       "Woods and meadows, good for walking and for hiding. Dry wood burns; keep your fire away from your own cover."},
      {"Archipelago", "Water on most sides. What cannot swim, fly or float must know where the land ends."},
      {"Wet Desert", "Sand with shallow pools. Wheels slip, hulls ground. Take the high spots first."},
      {"Desert", "Open sand under a hard sun. You see far here, and so do they."},
      {"Lava",
       "Ash, rock and open fire. Walkers and tanks go round the molten ground. Only a commander wades through it."},
      {"Red Planet", "Thin air and strong wind. Wind wheels pay for themselves within minutes."},
      {"Lunar", "No air and little weight. Shells fly further than you are used to, and wind wheels stand still."},
      {"Metal", "A floor of plates. Ore lies where they are broken; who digs first grows first."}};
  // A planet that isn't in the table throws, so a new one needs its report here, spelt as in the
  // list of campaigns.
  return reports.at(planet);
}

// The last one has no end, or behind a full page of a briefing came an empty one.
std::string text_of_lines(const std::vector<std::string>& lines) {
  // Needs at least one line; both callers begin with some.
  std::string out = lines.front();
  for (std::size_t i = 1; i < lines.size(); ++i) out += "\r\n" + lines[i];
  return out;
}

void add_steps(std::vector<std::string>& lines, const std::vector<std::string>& steps, const auto& say) {
  lines.push_back(say("HOW TO GO ABOUT IT"));
  // The number is put before the translated step, so the dictionaries hold steps without numbers
  // and a step may move.
  for (int number = 1; const std::string& step : steps) lines.push_back(std::to_string(number++) + ". " + say(step));
}

struct News {
  bool commander = false, land = false;  // the missions before haven't told of them
};

// Without the colours that briefings may have: the engine lets coloured words blink.
std::string briefing(const Mission& mission, const Battlefield& field, const News& news, const Words& words) {
  const bool arm = mission.side == "ARM";
  // Texts are looked up whole by their English words. Whoever changes a sentence here has to
  // change it in the dictionaries too, or it loses its translation.
  const auto say = [&words](const std::string& text) { return said(words, text); };
  std::vector<std::string> lines = {say(mission.stake), "", say("YOUR GOAL"), say(field.goal), ""};
  add_steps(lines, field.steps, say);
  // An empty line stands before each part, not behind it, so that the text doesn't end with one.
  if (news.land) lines.insert(lines.end(), {"", say("THE LAND"), say(land_report(mission.planet))});
  if (news.commander) {
    const char* about = arm ? "The Marshal leads you himself. Keep him away from the front: if he falls, all is lost."
                            : "The Regent has come in person. Keep her away from the front: if she falls, all is lost.";
    const char* parting = arm ? "Good luck. Bring them home." : "Do your work. The rest follows.";
    lines.insert(lines.end(), {"", say("YOUR COMMANDER"), say(about), "", say(parting)});
  }
  return text_of_lines(lines);
}

// "{tank}" is the laser tank of the player's side, "{commander}" its leader.
std::string lesson(const Battlefield& field, const Words& words, const std::string& tank, const std::string& leader) {
  const auto say = [&](const std::string& text) {
    std::string out = said(words, text);
    // Marks are filled in after the translation, so translated texts must keep them as they are.
    // Of each mark the first one in a text is replaced, a second would stay.
    for (const auto& [mark, name] : {std::pair<std::string_view, std::string>{"{tank}", tank}, {"{commander}", leader}})
      if (const auto at = out.find(mark); at != out.npos) out.replace(at, mark.size(), name);
    return out;
  };
  std::vector<std::string> lines = {say("YOUR GOAL"), say(field.goal), ""};
  add_steps(lines, field.steps, say);
  return text_of_lines(lines);
}

// A short phrase of tones, another one for each mission. It is heard over the menu's music.
std::vector<float> narration(const Game& game, const Campaign& campaign, int number) {
  constexpr int words = 6;
  const std::vector<std::string> voices = campaign.side == "ARM"
                                              ? std::vector<std::string>{"fxheroselect", "fxherook", "fxwalkok"}
                                              : std::vector<std::string>{"fxrollselect", "fxstandok", "fxstandselect"};
  std::vector<float> out;
  // The seed depends on the number and on the length of the side's name: mission 1 gives 31 + 3 =
  // 34 for ARM and 31 + 4 = 35 for CORE. A new run thus makes the same phrase again.
  Dice dice(static_cast<std::uint32_t>(number) * 31 + campaign.side.size());
  for (std::size_t i = 0; i < words; ++i) {
    const std::vector<float>& word = game.sounds.at(voices[static_cast<std::size_t>(dice.below(3))]);
    // A word begins every quarter of a second, the last at 1.25 seconds, whether or not the one
    // before has ended.
    const std::size_t start = i * sound_rate / 4;
    // Grows with silence and doesn't shrink: a short word can end before a long one that began
    // earlier. Adding instead of copying lets the two sound together.
    out.resize(std::max(out.size(), start + word.size()));
    for (std::size_t k = 0; k < word.size(); ++k) out[start + k] += 1.7f * word[k];
  }
  return out;
}

void add_mission(Game& game, Campaign& campaign, const Mission& mission,
                 const std::map<std::string, Words>& languages) {
  Battlefield field = battlefield_of(game, mission);
  // The header keeps the name as it is, file names have it in lower case.
  const std::string name = campaign.brief_word + std::to_string(mission.number), words = "camps/briefs/" + lower(name);
  const std::string number = std::to_string(mission.number) + ": ";
  // An empty list means no limit, and then the header doesn't name one. The name has to be set
  // before add_map(), which passes the plan on.
  if (!field.allowed.empty()) {
    std::vector<Block> allowed;
    for (const std::string& unit : field.allowed) allowed.push_back({unit, {}, {}});
    game.text("camps/useonly/" + lower(name) + ".tdf", text_of(allowed));
    field.plan.header.set("UseOnlyUnits", name);
  }
  add_map(game, field.plan, mission, name);
  // Gives the player's own machine its name in the language asked for. Both units must be in
  // game.units, as the search isn't checked.
  const auto name_of = [&](const char* arm, const char* core, const std::string& language) {
    return unit_name(*std::ranges::find(game.units, mission.side == "ARM" ? arm : core, &Block::name), language);
  };
  News news;
  // Braces are worked out from left to right, and that counts here: lands is asked whether it is
  // empty before the planet goes in. Desert, Desert, Lava tell of the commander in the first
  // mission and of the land in the first and third. Lessons leave lands alone.
  if (!field.lesson) news = {campaign.lands.empty(), campaign.lands.insert(mission.planet).second};
  // Called once for English and again for each language. News is settled before, because the
  // insertion succeeds just the first time.
  const auto brief = [&](const Words& known, const std::string& language) {
    return field.lesson
               ? lesson(field, known, name_of("ARMFLASH", "FXCTANK", language), name_of("ARMCOM", "CORCOM", language))
               : briefing(mission, field, news, known);
  };
  game.text(words + ".txt", brief({}, ""));
  game.packed[words + ".wav"] = wave_file(narration(game, campaign, mission.number));
  // Entries count from 0, missions from 1.
  Block entry{"MISSION" + std::to_string(mission.number - 1), {}, {}};
  entry.set("missionfile", mission.map + ".ota");
  entry.set("missionname", number + mission.title);
  for (const auto& [language, known] : languages) {
    // The stake stands for the whole mission: a language without it gets neither title nor
    // briefing here.
    if (!known.contains(mission.stake)) continue;
    entry.set(language + "missionname", number + said(known, mission.title));
    game.text("camps/briefs-" + lower(language) + "/" + lower(name) + ".txt", brief(known, language));
  }
  campaign.missions.push_back(std::move(entry));
}

}  // namespace

// The list is read from top to bottom, and a mission goes to the campaign last named above it.
// Units and sounds must be in the game before, as names, briefings and narrations draw on them.
void add_campaigns(Game& game) {
  std::vector<Campaign> campaigns;
  const std::map<std::string, Words> languages = other_languages(game);
  for (const Line& line : read_lines(game.sources / "campaigns.txt")) {
    if (line.word(0) == "campaign" || line.word(0) == "drill") {
      // The two empty braces are the missions and lands, which add_mission() fills.
      campaigns.push_back({line.word(1), line.word(2), line.word(3), line.word(4), line.word(0) == "drill", {}, {}});
      continue;
    }
    // Catches unknown words as well as a mission before the first campaign, for which back() below
    // would have nothing to give.
    if (line.word(0) != "mission" || campaigns.empty()) line.fail("a mission belongs to a campaign");
    Campaign& campaign = campaigns.back();
    // The number comes from the place in the list, so a mission put in between renames the maps
    // and briefings behind it. It relies on add_mission() adding exactly one entry.
    const int number = static_cast<int>(campaign.missions.size()) + 1;
    add_mission(game, campaign,
                {campaign.side, numbered(campaign.map_word, number), line.word(1), line.word(2), line.word(3), number,
                 campaign.drill},
                languages);
  }
  for (const Campaign& campaign : campaigns) {
    // The header has to come first, so the list begins with one block and the missions are put
    // behind it.
    std::vector<Block> file(1);
    file[0].name = "HEADER", file[0].set("campaignside", campaign.side);
    file.insert(file.end(), campaign.missions.begin(), campaign.missions.end());
    game.text("camps/" + campaign.name + ".tdf", text_of(file));
  }
  // The sound that add_map() names as glamoursound for the maps.
  game.packed["camps/briefs/fxdone.wav"] = wave_file(game.sounds.at("fxdone"));
  std::vector<Block> allowed;
  for (const Block& unit : game.units)
    if (unit.name != "ARMWIN") allowed.push_back({unit.name, {}, {}});
  game.text("camps/useonly/fxall.tdf", text_of(allowed));
}

}  // namespace fixture
