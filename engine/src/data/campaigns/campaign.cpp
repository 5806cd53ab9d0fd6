/*
 * Lists the campaigns of a side, loads one and binds its missions. `campaign_file_construct` sets
 * the kind of session, `campaign_load_file` parses the campaign into the same `CampaignFile`, and
 * binding or selecting a mission then has `campaign_load_mission_info` read its map. Missions are
 * looked up in the parsed document each time, by sections numbered from MISSION0, so questions
 * about them need a loaded campaign. The accessors at the end accept a null file; the pointers and
 * views they return point into the file and last only until it changes.
 */
#include "data/campaigns/campaign.h"

#include <algorithm>

#include "base/ascii.h"
#include "data/data-warnings.h"

namespace zq::data::campaign {
namespace {

namespace tdf = formats::tdf;

constexpr const char* unnamed_mission = "Error -- Unnamed Mission";

void tell(const CampaignEnv& env, const std::string& text) {
  if (env.files && env.files->message) env.files->message(env.files->user, text.c_str());
}

const tdf::Block* mission_section(const CampaignFile& file, i32 index) {
  // The upper bound also ends the loops that count missions until a section is missing.
  if (index < 0 || index >= static_cast<i32>(max_missions)) return nullptr;
  return tdf::find_child(&file.campaign.root, ("MISSION" + std::to_string(index)).c_str());
}

// A dot is part of the name.
std::string campaign_file_path(const CampaignFiles& files, std::string_view name) {
  // The added extension is the one that `build_variant_path` takes off again. Without it "v1.2"
  // would lose its ".2" and become "camps/v1.TDF".
  return build_variant_path(&files, "camps", std::string(name) + ".TDF", "TDF");
}

std::vector<std::string> campaign_file_names(const CampaignFiles& files) {
  const DirectoryFind find{files.user, files.find};
  std::vector<std::string> names = list_directory_entries(find, "camps/*.TDF", false, true, ListSort::none);
  // Sorting comes first because `unique` drops only neighbours. Both disregard case, so "Core" and
  // "CORE" end up side by side and one of them goes.
  sort_paired_lists(names);
  // Several archives may hold the same campaign.
  names.erase(std::unique(names.begin(), names.end(), base::same_letters), names.end());
  return names;
}

}  // namespace

void campaign_file_init(CampaignFile& file) { file = {}; }
// Not called by the engine.
void campaign_file_free(CampaignFile& file) { file = {}; }

void campaign_file_construct(CampaignFile& file, SessionKind kind, const CampaignEnv&) {
  file = {};
  file.kind = kind;
}

// --- Campaigns ---

std::vector<std::string> campaign_load_names(const CampaignFiles& files, std::string_view side) {
  std::vector<std::string> names = campaign_file_names(files);
  // Each campaign is read and parsed just to learn its side, so this costs far more than
  // `campaign_count_files`.
  std::erase_if(names, [&](const std::string& name) {
    const std::string path = campaign_file_path(files, name);
    const auto text = campaign_file_text(files, path);
    tdf::OwnedDocument document;
    tdf::ParseError error;
    if (!text) return true;
    if (!document.parse(*text, &error)) {
      warn_of_data(path, {}, tdf::describe(error) + "; the campaign is left out");
      return true;
    }
    const std::string_view owner = tdf::find_text(tdf::find_child(&document.root, "HEADER"), "campaignside");
    // The comparison is exact: "Arm" gets the warning, and as it equals neither "ARM" nor "ALL" it
    // is then left out below.
    if (owner != "ARM" && owner != "CORE" && owner != "ALL") {
      warn_of_data(path, "campaignside",
                   "'" + std::string(owner) + "' is not ARM, CORE or ALL in capitals; the campaign is left out");
    }
    return owner != side && owner != "ALL";
  });
  return names;
}

i32 campaign_count_files(const CampaignFiles& files) {
  // Opens nothing, so the number covers both sides and also files that `campaign_load_names` would
  // leave out.
  return files.count ? files.count(files.user, "camps/*.TDF") : 0;
}

bool campaign_load_file(CampaignFile& file, const CampaignEnv& env, std::string_view name) {
  // Only the kind outlives the reset, since it was set at construction and decides how missions
  // are selected. Everything else is gone even when loading then fails, a bound mission included.
  const SessionKind kind = file.kind;
  file = {};
  file.kind = kind;
  const auto text =
      env.files && !name.empty() ? campaign_file_text(*env.files, campaign_file_path(*env.files, name)) : std::nullopt;
  if (!text || !file.campaign.parse(*text)) {
    const std::string shown{name.empty() ? "(null)" : name};
    tell(env, "The requested campaign file, " + shown + ", does not exist.");
    return false;
  }
  // Set last, because a name that isn't empty is what `campaign_name_if_loaded` takes as the sign
  // of a loaded campaign.
  file.campaign_name = name;
  return true;
}

// Counts up to the first gap: with MISSION0, MISSION1 and MISSION3 the answer is 2.
i32 campaign_count_missions(const CampaignFile& file) {
  i32 count = 0;
  while (mission_section(file, count)) ++count;
  return count;
}

// Asks about `index` itself, not the one after it; the caller adds the 1.
bool campaign_has_next_mission(const CampaignFile& file, i32 index) { return mission_section(file, index) != nullptr; }

std::optional<std::string> campaign_mission_file(const CampaignFile& file, i32 index) {
  const std::string_view name = tdf::find_text(mission_section(file, index), "missionfile");
  return name.empty() ? std::nullopt : std::optional<std::string>(name);
}

// Nothing is returned only when the mission doesn't exist. One without a title gets the text for
// unnamed missions, so a caller can go on until nothing comes back.
std::optional<std::string> campaign_mission_title(const CampaignFile& file, i32 index, std::string_view language) {
  const tdf::Block* section = mission_section(file, index);
  if (!section) return std::nullopt;
  const std::string translated = std::string(language) + "missionname";
  // For the language "german" the keys are "germanmissionname" and then "missionname". An empty
  // language makes both the same.
  for (const std::string& key : {translated, std::string("missionname")}) {
    if (const std::string_view title = tdf::find_text(section, key.c_str()); !title.empty()) return std::string(title);
  }
  return unnamed_mission;
}

std::vector<std::string> campaign_load_mission_titles(const CampaignFile& file, std::string_view language) {
  std::vector<std::string> titles;
  // The number of titles so far is the next index, so the title at position n belongs to mission
  // n.
  while (auto title = campaign_mission_title(file, static_cast<i32>(titles.size()), language)) {
    titles.push_back(std::move(*title));
  }
  return titles;
}

// --- Missions ---

bool campaign_bind_mission(CampaignFile& file, const CampaignEnv& env, i32 index) {
  const auto map = campaign_mission_file(file, index);
  if (!map) {
    // Indices start at 0, but the message counts from 1.
    tell(env, "Mission " + std::to_string(index + 1) + " of the campaign " + file.campaign_name + " names no map.");
    return false;
  }
  if (!campaign_load_mission_info(file, env, *map)) return false;
  // The index and title are set here only after the map has loaded, so a failed load doesn't move
  // the campaign on to this mission.
  file.mission_index = index;
  file.mission_name = campaign_mission_title(file, index, "").value_or(unnamed_mission);
  return true;
}

bool campaign_select_mission(CampaignFile& file, const CampaignEnv& env, std::string_view name) {
  // Without a campaign there are no missions to search, and the name is that of the map.
  if (file.kind != SessionKind::campaign) return campaign_load_mission_info(file, env, name);
  for (i32 i = 0; i < campaign_count_missions(file); ++i) {
    // Matches the title without a language, or the map's name, in any case. The first match wins,
    // so of two missions with the same title the later one is reached only by its map.
    if (base::same_letters(campaign_mission_title(file, i, "").value_or(""), name) ||
        base::same_letters(campaign_mission_file(file, i).value_or(""), name)) {
      return campaign_bind_mission(file, env, i);
    }
  }
  tell(env, "The campaign " + file.campaign_name + " has no mission " + std::string(name) + ".");
  return false;
}

// Not called by the engine.
bool campaign_advance_next_mission(CampaignFile& file, const CampaignEnv& env) {
  // The check comes first so that the end of the campaign is a quiet false; binding a mission that
  // isn't there would send a message.
  return campaign_has_next_mission(file, file.mission_index + 1) &&
         campaign_bind_mission(file, env, file.mission_index + 1);
}

// Not called by the engine.
SessionKind campaign_kind(const CampaignFile* file) { return file ? file->kind : SessionKind::none; }

const std::string* campaign_name_if_loaded(const CampaignFile* file) {
  return file && !file->campaign_name.empty() ? &file->campaign_name : nullptr;
}

// Not called by the engine.
std::string_view campaign_mission_name(const CampaignFile* file) {
  return file ? std::string_view(file->mission_name) : std::string_view();
}
// A missing file gives 0, which is also the index of the first mission.
i32 campaign_mission_index(const CampaignFile* file) { return file ? file->mission_index : 0; }
std::string_view campaign_localized_name(const CampaignFile* file) {
  return file ? std::string_view(file->localized_name) : std::string_view();
}
std::string_view campaign_planet(const CampaignFile* file) {
  return file ? std::string_view(file->planet) : std::string_view();
}
const std::string* campaign_briefing_text(const CampaignFile* file) {
  return file && !file->briefing_text.empty() ? &file->briefing_text : nullptr;
}

const std::string* campaign_path(const CampaignFile* file, CampaignPath path) {
  // `count` is the length of `paths`, so this check keeps the index below inside the array.
  if (!file || path >= CampaignPath::count) return nullptr;
  const std::string& text = file->paths[static_cast<std::size_t>(path)];
  return text.empty() ? nullptr : &text;
}

void campaign_session_record(const CampaignFile& file, i32 (&record)[4]) {
  record[0] = 0;
  record[1] = file.mapping;
  record[2] = file.line_of_sight;
  record[3] = 1;
}

}  // namespace zq::data::campaign
