/*
 * Recognises missions of four known campaigns and maps each to its briefing picture.
 * presentation_briefing_asset checks the kind and index of a mission, then looks for the table
 * entry whose name, title, planet and file paths all agree with it. The index alone then selects
 * the picture, by arithmetic on the enumerators of PresentationAsset. The remaining functions
 * classify such an asset by side and by where its text stands, so they depend on the same
 * enumerator order.
 */
#include "ui/campaign/briefing-pictures.h"

#include <algorithm>
#include <cstdio>

#include "base/ascii.h"
#include "data/campaigns/campaign.h"

namespace zq::ui::campaign {
namespace {

using base::same_letters;
using data::campaign::CampaignFile;
using data::campaign::CampaignPath;
using frontend_renderer::PresentationAsset;

// The length of both title tables and the limit for a mission index. The planet counts of each
// campaign below add up to it as well.
constexpr i32 missions = 25;

struct Planet {
  const char* name;
  i32 missions;  // one after the other
};
// What a mission has to match, except for its index, which fills the patterns and selects the
// planet and title.
struct Campaign {
  const char *name, *map, *briefing;  // of files; # stands for the mission's number, ## for two digits, $ for its title
  bool core;
  std::array<Planet, 11> planets;
  const char* const* titles;  // null: whatever they are called
};

constexpr const char* coalition[missions] = {
    "The Last Beacon",          "Power Beneath the Ash",      "A Relay with No Crew",      "The Foothold Pays",
    "The First Open Route",     "Cold Water Passage",         "Soundings in the Dark",     "A Sky Without Signals",
    "Heat in the Empty City",   "The Toll of the Junction",   "Familiar Machines",         "The Listening Convoy",
    "Where the Hulls Vanished", "The Constructor in the Pit", "The Lattice Answers",       "The Returning Fire",
    "The Gunline Beyond Reach", "A World Spent Twice",        "The Yard Across the Flood", "Three Fronts at Once",
    "A Gate Turned Against Us", "The Broken Air Road",        "The Last Useful Deposit",   "Every Open Gate",
    "A Narrow Survival"};
constexpr const char* dominion[missions] = {
    "Writ in Ash",          "Cold Capacity",     "Return Address",        "The Surviving Surveyor",
    "Quiet Foundry",        "Empty Veins",       "Saltwater Mandate",     "Broken Seal",
    "Furnace Debt",         "The Return Lane",   "Orders Without Owners", "Black Reservoir",
    "The Borrowed Foundry", "No Reply",          "The Lattice Wakes",     "Narrow Authority",
    "The Last Smelter",     "A Sea of Commands", "Dead Switchyards",      "The Convergence",
    "Owned Ground",         "A Cost in Steel",   "Cut the Reply",         "The Authority We Keep",
    "The Partition"};

// Campaigns with fewer than 11 planets leave the rest of the array zeroed. Such entries count 0
// missions, so planet_of passes over them and never returns their null names.
constexpr Campaign campaigns[] = {
    {"CoalitionRecovery",
     "maps/coalition-##-$.tnt",
     "camps/briefs/coalition-##.txt",
     false,
     {{{"Vesper", 2},
       {"Halcyon", 3},
       {"Pelagos", 2},
       {"Nacre", 3},
       {"Orison", 2},
       {"Ravel", 2},
       {"Morrow", 3},
       {"Kestrel", 3},
       {"Lacuna", 3},
       {"Threshold", 2}}},
     coalition},
    {"dominion_reclamation",
     "maps/dominion_##.tnt",
     "camps/briefs/dominion_##.txt",
     true,
     {{{"Veyr", 5}, {"Sere", 3}, {"Dross", 2}, {"Tarn", 3}, {"Ilex", 3}, {"Karth", 4}, {"Mordant", 5}}},
     dominion},
    {"Core Campaign",
     "maps/cc##.tnt",
     "camps/briefs/corecampaign#.txt",
     true,
     {{{"Metal", 4},
       {"Lava", 4},
       {"Wet Desert", 4},
       {"Red Planet", 4},
       {"Archipelago", 4},
       {"Lunar", 1},
       {"Green planet", 4}}},
     nullptr},
    {"Arm Campaign",
     "maps/ac##.tnt",
     "camps/briefs/armcampaign#.txt",
     false,
     {{{"Green planet", 5},
       {"Archipelago", 3},
       {"Desert", 3},
       {"Lava", 3},
       {"Red Planet", 5},
       {"Lunar", 1},
       {"Metal", 5}}},
     nullptr},
};

// Number 1 with the title "The Last Beacon" turns "maps/coalition-##-$.tnt" into
// "maps/coalition-01-The-Last-Beacon.tnt".
std::string file_name(std::string_view pattern, i32 number, std::string_view title) {
  std::string name;
  for (; !pattern.empty(); pattern.remove_prefix(1)) {
    if (pattern.starts_with("##")) {
      // Only the leading zero is written here. One # is dropped, and the other falls through to
      // the branch below, which writes the number: 7 gives "07" and 12 gives "12".
      name += number < 10 ? "0" : "";
      pattern.remove_prefix(1);
    }
    if (pattern[0] == '#') {
      name += std::to_string(number);
    } else if (pattern[0] == '$') {
      for (const char letter : title) name += letter == ' ' ? '-' : letter;
    } else {
      name += pattern[0];
    }
  }
  return name;
}

bool path_is(const CampaignFile& mission, CampaignPath which, std::string_view expected) {
  const std::string* named = campaign_path(&mission, which);
  if (!named) return false;  // a mission may lack a briefing
  std::string path = *named;
  // The patterns use forward slashes, while a mission may name its files with backslashes.
  std::ranges::replace(path, '\\', '/');
  return same_letters(path, expected);
}

// Takes an index from 0 and subtracts the planets passed on the way. In the Arm campaign index 9
// becomes 4 after "Green planet" and 1 after "Archipelago", which is less than the 3 of "Desert".
const char* planet_of(const Campaign& campaign, i32 mission) {
  for (const Planet& planet : campaign.planets) {
    if (mission < planet.missions) return planet.name;
    mission -= planet.missions;
  }
  return "";
}

// The index must already lie from 0 to 24, because it is used on the title table unchecked. A
// campaign without titles accepts any mission name but still has to agree in everything else.
bool made_for(const Campaign& campaign, const CampaignFile& mission) {
  const i32 index = mission.mission_index;
  const std::string_view title = campaign.titles ? campaign.titles[index] : "";
  return same_letters(mission.campaign_name, campaign.name) &&
         (title.empty() || same_letters(mission.mission_name, title)) &&
         same_letters(mission.planet, planet_of(campaign, index)) &&
         path_is(mission, CampaignPath::terrain, file_name(campaign.map, index + 1, title)) &&
         path_is(mission, CampaignPath::briefing, file_name(campaign.briefing, index + 1, title));
}

// The first picture of a side is named separately; the others are counted from the second, so
// index 4 is three after it. This holds only while the 24 later pictures of a side stay
// consecutive in PresentationAsset.
PresentationAsset picture_of(const Campaign& campaign, i32 mission) {
  if (mission == 0) return campaign.core ? PresentationAsset::briefing_core_01 : PresentationAsset::briefing_arm_01;
  const auto second = campaign.core ? PresentationAsset::briefing_core_02 : PresentationAsset::briefing_arm_02;
  return static_cast<PresentationAsset>(static_cast<i32>(second) + mission - 1);
}

}  // namespace

std::optional<PresentationAsset> presentation_briefing_asset(const CampaignFile& mission) {
  const i32 index = mission.mission_index;
  // This check has to come before the search, since made_for indexes the titles with the value.
  if (mission.kind != data::campaign::SessionKind::campaign || index < 0 || index >= missions) return std::nullopt;
  const auto campaign = std::ranges::find_if(campaigns, [&](const Campaign& one) { return made_for(one, mission); });
  if (campaign == std::end(campaigns)) return std::nullopt;
  return picture_of(*campaign, index);
}

// Takes everything from briefing_core_02 up to single_player as Core, so an enumerator inserted
// between them would count as a Core picture too.
bool is_core_picture(PresentationAsset asset) {
  return asset == PresentationAsset::briefing_core_01 ||
         (asset >= PresentationAsset::briefing_core_02 && asset < PresentationAsset::single_player);
}

// briefing_core_02 and the two after it give 0 to 2 and return false. The other Core pictures
// return true, and those that aren't Core return false.
bool text_on_the_right(PresentationAsset asset) {
  constexpr i32 pictures_with_room = 3;  // on the left, from the second mission on
  const i32 from_second = static_cast<i32>(asset) - static_cast<i32>(PresentationAsset::briefing_core_02);
  return is_core_picture(asset) && (from_second < 0 || from_second >= pictures_with_room);
}

}  // namespace zq::ui::campaign
