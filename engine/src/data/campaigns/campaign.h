// Campaign: missions that follow each other, and what the map of a mission asks of its match.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/campaigns/campaign-files.h"
#include "data/campaigns/mission-records.h"
#include "data/match-rules-view.h"
#include "formats/tdf.h"

namespace zq::data::campaign {

enum class SessionKind : u8 { none, campaign, skirmish, multiplayer };

constexpr std::size_t max_missions = 256;
constexpr std::size_t mission_players = 10;

// Files that a mission names.
enum class CampaignPath : u8 {
  none,
  terrain,
  briefing,
  narration,
  use_only_units,
  computer_profile,
  glamour_picture,  // a name, not a path
  glamour_sound,
  count
};

struct CampaignEnv {
  const CampaignFiles* files = nullptr;
  void* match = nullptr;
  i32 difficulty = 0;    // 0 to 2
  i32 player_count = 0;  // 0 for missions
  match_rules::AiDifficultyNames difficulty_names;
};

// A campaign with the mission that is bound, or the scenario of a map.
struct CampaignFile {
  SessionKind kind = SessionKind::none;
  std::string campaign_name;  // empty while none is loaded
  formats::tdf::OwnedDocument campaign;

  std::string mission_name;
  i32 mission_index = 0;
  std::string localized_name, planet, briefing_text;
  std::string paths[static_cast<std::size_t>(CampaignPath::count)];
  std::string memory, num_players;  // what the map says it needs
  i32 min_wind_speed = 0, max_wind_speed = 0, gravity = 0;
  i32 mapping = 0, line_of_sight = 0, no_movie = 0;
  u16 unit_limit = 250;
  f32 kill_multiplier = 0, time_multiplier = 0;
  u32 header_hash = 0;   // of the map description's GlobalHeader
  u32 terrain_hash = 0;  // kept here by whoever has computed it

  std::string schema_name;          // of its section, such as "Schema 3"
  f32 metal[mission_players] = {};  // 0 the human player, 1 the computer
  f32 energy[mission_players] = {};
  std::vector<MissionUnit> units;
  std::vector<StartEntry> starts;
  std::vector<FeaturePlacement> features;
};

void campaign_file_init(CampaignFile& file);
void campaign_file_construct(CampaignFile& file, SessionKind kind, const CampaignEnv& env);
void campaign_file_free(CampaignFile& file);

// --- Campaigns ---

// Of one side, "ARM" or "CORE", by name.
std::vector<std::string> campaign_load_names(const CampaignFiles& files, std::string_view side);
i32 campaign_count_files(const CampaignFiles& files);
// What fails here and below is told through the message hook.
bool campaign_load_file(CampaignFile& file, const CampaignEnv& env, std::string_view name);

i32 campaign_count_missions(const CampaignFile& file);
bool campaign_has_next_mission(const CampaignFile& file, i32 index);
std::optional<std::string> campaign_mission_file(const CampaignFile& file, i32 index);
// In the language that the game's data calls `language`, if it has the title.
std::optional<std::string> campaign_mission_title(const CampaignFile& file, i32 index, std::string_view language);
std::vector<std::string> campaign_load_mission_titles(const CampaignFile& file, std::string_view language);

// --- Missions ---

bool campaign_bind_mission(CampaignFile& file, const CampaignEnv& env, i32 index);
bool campaign_select_mission(CampaignFile& file, const CampaignEnv& env, std::string_view name);
bool campaign_advance_next_mission(CampaignFile& file, const CampaignEnv& env);
// Reads the map description of that name, with or without its extension.
bool campaign_load_mission_info(CampaignFile& file, const CampaignEnv& env, std::string_view map);

// A missing file is none, 0 or empty.
SessionKind campaign_kind(const CampaignFile* file);
const std::string* campaign_name_if_loaded(const CampaignFile* file);
std::string_view campaign_mission_name(const CampaignFile* file);
i32 campaign_mission_index(const CampaignFile* file);
std::string_view campaign_localized_name(const CampaignFile* file);
std::string_view campaign_planet(const CampaignFile* file);
const std::string* campaign_briefing_text(const CampaignFile* file);
const std::string* campaign_path(const CampaignFile* file, CampaignPath path);
// Four rules of the session: 0, mapping, line of sight, 1.
void campaign_session_record(const CampaignFile& file, i32 (&record)[4]);

}  // namespace zq::data::campaign
