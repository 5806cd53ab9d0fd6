// Reads the description of a mission.
#include <algorithm>

#include "base/ascii.h"
#include "data/campaigns/campaign.h"
#include "data/data-layout.h"
#include "data/data-warnings.h"
#include "data/text-keys.h"
#include "formats/ota.h"

namespace zq::data::campaign {
namespace {

namespace tdf = formats::tdf;
using defs::TextKeys;

constexpr const char* difficulty_words[] = {"Easy", "Medium", "Hard"};
constexpr std::size_t longest_text = 128;
// 10 * 6553 = 65,530 still fits into 16 bits, while 10 * 6554 = 65,540 would not.
constexpr u16 most_units_per_player = 6553;  // those of ten players are counted with 16 bits

void tell_of_mission(const CampaignEnv& env, const std::string& text) {
  if (env.files->message) env.files->message(env.files->user, text.c_str());
}

// A mission names its map with an extension, whatever that is. In another name a dot may be part of it.
std::string stem_of(std::string_view map, SessionKind kind, const CampaignFiles& files) {
  // Without a dot rfind gives npos, which min turns into the size, so the later substr calls stay
  // in range and the supposed extension is empty.
  const std::size_t dot = std::min(map.rfind('.'), map.size());
  const auto ends_with = [&](const char* extension) { return base::same_letters(map.substr(dot), extension); };
  const auto exists = [&] {
    return campaign_file_exists(files, build_variant_path(&files, "maps", std::string(map) + ".OTA", "OTA"));
  };
  // In a campaign "m01.xyz" becomes "m01" unless maps has a description for the full name. In
  // other games "v1.5" stays whole, while "v1.5.ota" becomes "v1.5". The files are asked only when
  // the ending has not settled it.
  const bool extension = ends_with(".ota") || ends_with(".tnt") || (kind == SessionKind::campaign && !exists());
  return std::string(map.substr(0, extension ? dot : map.size()));
}

// The first schema whose type is as wanted.
const tdf::Block* first_schema(const tdf::Block* header, auto wanted) {
  for (u32 i = 0; i < tdf::child_count(header); ++i) {
    const tdf::Block* section = tdf::child_at(header, i);
    // Only the first six letters count, in either case, so "SCHEMA 2" is a schema too.
    if (base::same_letters(std::string_view(section->name).substr(0, 6), "Schema") &&
        wanted(tdf::find_text(section, "Type"))) {
      return section;
    }
  }
  return nullptr;
}

const tdf::Block* schema_of_type(const tdf::Block* header, std::string_view type) {
  return first_schema(header, [&](std::string_view own) { return base::same_letters(own, type); });
}

// Missions have a schema for each difficulty; a mission with fewer is played by its first.
const tdf::Block* choose_schema(const tdf::Block* header, const std::string& text, SessionKind kind,
                                const CampaignEnv& env) {
  if (kind == SessionKind::campaign) {
    // The difficulty is a position in the table of names, and the entry there picks the word.
    // Clamping keeps the position within 0 to 2, and an entry above 2 counts as "Hard".
    const u8 name = env.difficulty_names.names[std::clamp(env.difficulty, 0, 2)];
    if (const tdf::Block* schema = schema_of_type(header, difficulty_words[std::min<u8>(name, 2)])) return schema;
    // "Network 1" and the like are for skirmishes, and hardly ever have a mission's units.
    const auto of_mission = [](std::string_view own) { return !base::same_letters(own.substr(0, 7), "Network"); };
    // The fallbacks go from narrow to wide: the first schema that is not for the network, then the
    // first of whatever type. A campaign thus fails here only if the header has no schema at all.
    if (const tdf::Block* schema = first_schema(header, of_mission)) return schema;
    return first_schema(header, [](std::string_view) { return true; });
  }
  // The text is parsed a second time because the choice works on the map format's own types. Its
  // result must then be led back to a section of the header, from which the callers read the keys.
  const auto map = formats::ota::parse(text);
  if (!map) return nullptr;
  // A negative count becomes 0 before the cast, which would otherwise make it a huge unsigned
  // number.
  const auto* schema =
      formats::ota::select_multiplayer_schema(*map.value, static_cast<u32>(std::max(env.player_count, 0)));
  if (!schema) return nullptr;
  // Index 1 looks for "Schema 1". If no section has that name, the first one of the same type
  // serves instead.
  const tdf::Block* section = tdf::find_child(header, ("Schema " + std::to_string(schema->index)).c_str());
  return section ? section : schema_of_type(header, schema->type);
}

MissionUnit read_unit(const TextKeys& keys) {
  MissionUnit unit;
  unit.unit_name = keys.text("Unitname");
  unit.ident = keys.text("Ident");
  unit.initial_mission = keys.text("InitialMission");
  // Positions become 16.16 fixed point: 2 is stored as 131,072.
  unit.x = keys.scaled<i32>("XPos", 65536);
  unit.y = keys.scaled<i32>("YPos", 65536);
  unit.z = keys.scaled<i32>("ZPos", 65536);
  // Degrees become 65,536ths of a turn: 90 gives 16,384, while 270 gives 49,152, which wraps to
  // -16,384 in 16 bits and means the same direction. The product is taken in 64 bits, since a
  // large angle would overflow 32.
  unit.angle = static_cast<i16>(keys.whole<i32>("Angle") * i64{65536} / 360);
  unit.health_percent = keys.whole<i16>("HealthPercentage", 100);
  unit.creation_countdown = keys.whole<i32>("CreationCountdown");
  unit.build_priority = keys.whole<i16>("BuildPriority");
  // Players count from 1 here, so a 0 in the file goes to player 1.
  unit.player = std::max<u8>(keys.whole<u8>("Player"), 1);
  // The group has only the low four bits. Without the mask a group of 18 would set bit 4 and make
  // the unit critical; with it, 2 remains.
  unit.unit_flags = keys.whole<u8>("InitialGroup") & mission_unit_group;
  constexpr std::pair<const char*, u8> flags[] = {{"MissionCriticalUnit", mission_unit_critical},
                                                  {"AiIgnore", mission_unit_ai_ignore},
                                                  {"AiPriorityTarget", mission_unit_ai_priority_target},
                                                  {"Immunity", mission_unit_immune}};
  for (const auto& [key, flag] : flags) {
    if (keys.flag(key)) unit.unit_flags |= flag;
  }
  return unit;
}

void read_schema(const tdf::Block* schema, CampaignFile& file) {
  const TextKeys keys{schema};
  file.schema_name = schema->name;
  file.metal[0] = keys.real("HumanMetal");
  file.metal[1] = keys.real("ComputerMetal");
  file.energy[0] = keys.real("HumanEnergy");
  file.energy[1] = keys.real("ComputerEnergy");

  // A section called "units" goes before the name that the data layout gives, which is asked for
  // only when the first is absent.
  const tdf::Block* units = tdf::find_child(schema, "units");
  if (!units) units = tdf::find_child(schema, defs::data_layout().map_units_section.c_str());
  for (u32 i = 0; i < tdf::child_count(units); ++i) file.units.push_back(read_unit(TextKeys{tdf::child_at(units, i)}));

  const tdf::Block* specials = tdf::find_child(schema, "specials");
  for (u32 i = 0; i < tdf::child_count(specials); ++i) {
    const TextKeys special{tdf::child_at(specials, i)};
    const std::string what{special.text("SpecialWhat")};
    // A match proves that there are at least eight characters, so the pointer eight further on is
    // at worst at the terminator. "StartPos3" is read as 3 and stored as player 2, since files
    // count from 1 and entries from 0.
    if (!base::same_letters(std::string_view(what).substr(0, 8), "StartPos")) continue;
    const i32 number = tdf::parse_int(what.c_str() + 8);
    // A special without a usable number is dropped, as its player would be negative.
    if (number < 1) continue;
    file.starts.push_back({StartKind::player, number - 1, special.whole<i16>("XPos"), special.whole<i16>("ZPos")});
  }

  const tdf::Block* features = tdf::find_child(schema, "features");
  for (u32 i = 0; i < tdf::child_count(features); ++i) {
    const TextKeys feature{tdf::child_at(features, i)};
    file.features.push_back({feature.text("FeatureName", 127), feature.whole<i32>("XPos"), feature.whole<i32>("ZPos")});
  }
}

void read_header(const tdf::Block* header, const CampaignFiles& files, CampaignFile& file) {
  const TextKeys keys{header};
  const std::string name{keys.text("missionname")};
  const std::string word = files.language_word ? files.language_word : "";
  // The language word is put before the key, so a word "german" looks for "germanmissionname".
  // Without a word this reads the plain name.
  file.localized_name = keys.text((word + "missionname").c_str());
  // The translation table is asked when the header has no name in the player's language, or when
  // no language is set. If it has no answer either, the plain name stays.
  if (file.localized_name.empty() || word.empty()) {
    const char* translated = files.translation ? files.translation(files.user, name.c_str()) : nullptr;
    file.localized_name = translated ? translated : name;
  }
  file.planet = keys.text("planet");
  file.no_movie = keys.whole<i32>("nomovie");
  file.memory = keys.text("memory", longest_text);
  file.num_players = keys.text("numplayers", longest_text);
  file.min_wind_speed = keys.whole<i32>("minwindspeed");
  file.max_wind_speed = keys.whole<i32>("maxwindspeed");
  file.gravity = keys.whole<i32>("gravity");
  file.mapping = keys.whole<i32>("mapping");
  file.line_of_sight = keys.whole<i32>("lineofsight");
  // A limit of 0 leaves the default of the fresh description in place, and 10,000 is cut to 6553.
  if (const u16 limit = keys.whole<u16>("maxunits")) {  // nobody can play without units
    file.unit_limit = std::min(limit, most_units_per_player);
  }
  file.kill_multiplier = keys.real("killmul");
  file.time_multiplier = keys.real("timemul");
  file.header_hash = header->hash;
}

// Must run after the schema is chosen: most names come from the header, but the computer's profile
// comes from the schema and can differ between the schemas of one map.
void find_files(const tdf::Block* header, const tdf::Block* schema, const CampaignFiles& files, const std::string& map,
                CampaignFile& file) {
  const auto set = [&](CampaignPath path, std::string text) {
    file.paths[static_cast<std::size_t>(path)] = std::move(text);
  };
  const TextKeys keys{header};
  const auto named = [&](const char* folder, const char* key, const char* extension) {
    return build_variant_path(&files, folder, keys.text(key), extension);
  };
  set(CampaignPath::terrain, build_variant_path(&files, "maps", map + ".TNT", "TNT"));
  set(CampaignPath::briefing, named("camps/briefs", "brief", "TXT"));
  set(CampaignPath::narration, named("camps/briefs", "narration", "WAV"));
  set(CampaignPath::use_only_units, named("camps/useonly", "UseOnlyUnits", "TDF"));
  set(CampaignPath::glamour_picture, std::string(keys.text("glamour")));
  set(CampaignPath::glamour_sound, named("camps/briefs", "glamoursound", "WAV"));
  // A schema without a profile gets the one called "Default".
  const std::string_view profile = tdf::find_text(schema, "aiprofile");
  set(CampaignPath::computer_profile, build_variant_path(&files, defs::directory_name(defs::DataDirectory::ai),
                                                         profile.empty() ? "Default" : profile, "TXT"));
}

// What a campaign says of itself stays while its missions come and go.
CampaignFile without_mission(CampaignFile& file) {
  CampaignFile result;
  result.kind = file.kind;
  result.campaign_name = std::move(file.campaign_name);
  result.campaign = std::move(file.campaign);
  return result;
}

}  // namespace

// Returns false with a message to the player if the description is missing, unreadable or has no
// fitting schema. All these checks come before the file is changed, so after a failure it still
// holds the former mission.
bool campaign_load_mission_info(CampaignFile& file, const CampaignEnv& env, std::string_view map) {
  if (!env.files) return false;
  const std::string stem = stem_of(map, file.kind, *env.files);
  // Machines that play together compare their descriptions, whatever language each of them speaks.
  const CampaignFiles* const languages = file.kind == SessionKind::multiplayer ? nullptr : env.files;
  const std::string path = build_variant_path(languages, "maps", stem + ".OTA", "OTA");
  const auto text = campaign_file_text(*env.files, path);
  tdf::OwnedDocument document;
  tdf::ParseError error;
  if (!text) {
    tell_of_mission(env, "The map description " + path + " does not exist.");
    return false;
  }
  if (!document.parse(*text, &error)) {
    tell_of_mission(env, "The map description " + path + " cannot be read: " + tdf::describe(error) + ".");
    return false;
  }
  warn_of_swallowed_keys(path, document.root);
  const tdf::Block* header = tdf::find_child(&document.root, "GlobalHeader");
  const tdf::Block* schema = choose_schema(header, *text, file.kind, env);
  if (!schema) {
    tell_of_mission(env, "The map description " + path + " has no schema for this kind of game.");
    return false;
  }
  // Starting from a fresh description keeps the units, starts and features of the former mission
  // from piling up, as read_schema only appends to those lists. The kind survives, and with it the
  // rule by which the schema was chosen.
  file = without_mission(file);
  read_header(header, *env.files, file);
  read_schema(schema, file);
  find_files(header, schema, *env.files, stem, file);
  file.mission_name = stem;
  // Needs the path that find_files has just set. A briefing that cannot be read leaves the text
  // empty and does not fail the mission.
  if (const std::string* briefing = campaign_path(&file, CampaignPath::briefing)) {
    file.briefing_text = campaign_file_text(*env.files, *briefing).value_or("");
  }
  return true;
}

}  // namespace zq::data::campaign
