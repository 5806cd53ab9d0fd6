// Unit definitions: the unit files as one table, sorted by name.
#pragma once

#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/definitions/weapons.h"
#include "data/legacy-defs.h"
#include "data/limits.h"
#include "data/match-rules-view.h"

namespace zq::data::defs {

struct CategoryRegistry;
struct Files;
struct SoundCategoryTable;

constexpr i16 max_footprint = 64;  // plots each way

// --- Movement classes ---

struct MoveClassTable {
  struct Entry {
    std::string name;
    MoveClass limits;
  };
  std::vector<Entry> classes;
};
void move_class_table_init(MoveClassTable& table);
bool load_move_classes(const Files& files, MoveClassTable& table);
u32 move_class_find(const MoveClassTable& table, std::string_view name);  // place + 1, 0 when unknown

// --- The table ---

// Texts of a unit type that its record has no room for.
struct UnitTexts {
  std::string categories;  // parted by blanks
  std::string yard_map;
  std::string ai_weight, ai_limit;
  std::string movement_class;
};

// Build buttons that one download adds to builders' menus.
struct DownloadMenu {
  struct Entry {
    u16 builder = 0;  // type id
    u8 menu = 0;      // the build page, counted from 1
    u8 button = 0;    // the place on it
    char unit_name[33] = {};
  };
  i32 count = 0;
  Entry entries[5];
};

struct UnitDefTables {
  std::vector<UnitDef> records;  // place 0 is "None"
  u32 count = 0;                 // records in use
  std::deque<UnitTexts> texts;
  std::deque<std::vector<u16>> build_lists;
  std::vector<DownloadMenu> download_menus;  // one for each download file
};

void unit_def_tables_init(UnitDefTables& tables);
void unit_def_tables_free(UnitDefTables& tables);
bool unit_def_tables_allocate(UnitDefTables& tables, u32 count);  // 1 to 65,536
const UnitTexts& unit_def_texts(const UnitDefTables& tables, const UnitDef& record);

// Keeps place 0 and the available types, sorts them by name and answers how many there are.
u32 unit_defs_finalize_catalog(UnitDef* records, u32 count);
bool unit_def_is_unavailable(const UnitDef& record);
bool unit_def_stands_for_player(const UnitDef& record);  // with the two signs of a commander

// These take a sorted table. Place 0 is never found.
UnitDef* unit_defs_find(UnitDef* records, u32 count, std::string_view name);
const UnitDef* unit_defs_find(const UnitDef* records, u32 count, std::string_view name);
u16 unit_defs_type_id(const UnitDef* records, u32 count, std::string_view name);  // 0 when unknown

// --- Unit files ---

// Takes the names of units in the languages of `words`.
struct UnitTextSink {
  void* context = nullptr;
  std::span<const std::string> words;
  void (*add)(void* context, const char* unit, std::size_t word, const char* name, const char* description) = nullptr;
};

struct UnitHeaderSources {
  std::string key_prefix;  // before "name" and "description"; empty for the plain keys
  const WeaponTdfSet* weapon_files = nullptr;
  u8 network_version[2] = {3, 1};
  const UnitTextSink* texts = nullptr;
};

// Reads who the unit is and whether it may be used at all. False for a file that can't be read.
bool load_unit_header(const Files& files, const char* path, UnitDef& record, const UnitHeaderSources& sources,
                      bool* independent = nullptr);

// Yard maps of structures without one, and of units that move.
struct YardMapRules {
  bool skip_empty = false;
  bool mobile_units = false;
};

struct CorpseLoader {
  void* context = nullptr;
  u16 (*load)(void* context, const char* feature) = nullptr;  // the feature's id, 0xFFFF for none
};

// What a unit file refers to. All of it outlives the call; what is null leaves its fields as they are.
struct UnitDefSources {
  std::string key_prefix;
  const MoveClassTable* move_classes = nullptr;
  WeaponLookup weapons;
  const SoundCategoryTable* sound_categories = nullptr;
  CategoryRegistry* categories = nullptr;
  UnitDefTables* tables = nullptr;  // takes the longer texts
  CorpseLoader corpses;
  YardMapRules yard_maps;
  const UnitTextSink* texts = nullptr;
};

bool load_unit_def(const Files& files, const char* path, UnitDef& record, const UnitDefSources& sources);

// Loads a unit's script again. Answers whether it could.
struct ScriptLoader {
  void* context = nullptr;
  bool (*load)(void* context, u32 type) = nullptr;
};
// Reads the file of one type again, for the console.
bool update_unit_def(const Files& files, UnitDefTables& tables, u32 index, const UnitDefSources& sources,
                     const ScriptLoader& scripts);

// --- Keys that a mod binds to rules ---

struct UnitDataKeys {
  std::string veterancy_thresholds, veterancy_accuracy_rate, build_facings;
  bool any() const;
};

struct UnitPreviewDataKeys {
  std::string pieces, pieces_by_facing, object, face_opponent;
  bool any() const;
};

// How a type is shown while it is being placed; texts of at most 255 characters.
struct UnitPreviewKeys {
  std::string pieces;
  std::string pieces_by_facing[4];  // south, east, north, west
  std::string object;
  bool face_opponent = false;
};

enum class RuleKeyProblem : u8 { none, missing, not_a_number, out_of_range, not_ascending, unknown_facing };
std::string_view rule_key_problem_text(RuleKeyProblem problem);

// One entry for each of the unit data keys. Keys that are bound to nothing have no problems.
struct RuleKeyIssues {
  RuleKeyProblem problems[3] = {};
};
bool load_unit_rule_keys(const Files& files, const char* path, const UnitDataKeys& keys,
                         const UnitPreviewDataKeys& preview_keys, match_rules::UnitTypeRules& rules,
                         UnitPreviewKeys& previews, RuleKeyIssues& issues);

// --- What units build ---

bool load_build_lists(const Files& files, UnitDefTables& tables, const limits::BuildListEntries& limits);

bool load_download_menu(const Files& files, UnitDefTables& tables, const limits::BuildListEntries& limits);

// Its build options as type ids, 0 an empty place.
std::span<const u16> unit_def_build_ids(const UnitDefTables& tables, const UnitDef& record);

}  // namespace zq::data::defs
