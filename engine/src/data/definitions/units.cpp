/*
 * Turns the UNITINFO section of unit files into records of one table, in two passes. The header
 * pass takes the names and decides whether a unit is available; finalizing the catalogue then
 * drops the others, sorts by name and numbers the types, which the searches by name rely on. The
 * second pass fills in the stats through a chain of readers that share one record, some of which
 * need what earlier ones stored. It has to follow the numbering, because categories are marked by
 * type id. A single type can be read again later, and keeps its name and so its place.
 */
#include "data/definitions/units.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/measures.h"
#include "data/data-layout.h"
#include "data/data-warnings.h"
#include "data/definitions/categories.h"
#include "data/definitions/files.h"
#include "data/definitions/sounds.h"
#include "data/mission-types.h"
#include "data/text-keys.h"

namespace zq::data::defs {
namespace {

namespace tdf = formats::tdf;

// Type ids have 16 bits, so 65,536 records take the ids 0 to 65535.
constexpr u32 max_unit_types = 65'536;
// One whole unit in fixed point with 16 bits of fraction: 1.5 is stored as 98304.
constexpr f64 fixed = 65536;
constexpr u32 most_hit_points =
    32'767;  // a unit's health has 16 bits, in matches as in saved games and network records

constexpr FlagKey unit_flag_keys[] = {
    {"init_cloaked", unit_flag_init_cloaked},
    {"downloadable", unit_flag_downloadable},
    {"builder", unit_flag_builder},
    {"zbuffer", unit_flag_zbuffer},
    {"stealth", unit_flag_stealth},
    {"isairbase", unit_flag_air_base},
    {"istargetingupgrade", unit_flag_targeting_upgrade},
    {"canfly", unit_flag_can_fly},
    {"canhover", unit_flag_can_hover},
    {"immunetoparalyzer", unit_flag_immune_to_paralyzer},
    {"hidedamage", unit_flag_hide_damage},
    {"shootme", unit_flag_shoot_me},
    {"activatewhenbuilt", unit_flag_activate_when_built},
    {"floater", unit_flag_floater},
    {"upright", unit_flag_upright},
    {"amphibious", unit_flag_amphibious},
    {"isfeature", unit_flag_is_feature},
    {"noshadow", unit_flag_no_shadow},
    {"digger", unit_flag_digger},
    {"hoverattack", unit_flag_hover_attack},
    {"kamikaze", unit_flag_kamikaze},
};
// A key may set several bits, as canreclamate does for repair and reclaim. Cloaking has no key
// here; read_flag_words derives it from the cost.
constexpr FlagKey ability_keys[] = {
    {"mobilestandorders", unit_ability_move_orders},
    {"firestandorders", unit_ability_fire_orders},
    {"onoffable", unit_ability_on_off},
    {"canstop", unit_ability_stop},
    {"canattack", unit_ability_attack},
    {"canguard", unit_ability_guard},
    {"canpatrol", unit_ability_patrol},
    {"canmove", unit_ability_move},
    {"canload", unit_ability_load},
    {"canreclamate", unit_ability_repair | unit_ability_reclaim},
    {"canresurrect", unit_ability_resurrect},
    {"cancapture", unit_ability_capture},
    {"candgun", unit_ability_special_attack},
    {"showplayername", unit_ability_show_player_name},
    {"commander", unit_ability_commander},
    {"cantbetransported", unit_ability_not_transportable},
};
// In the order of UnitStats::target_categories.
constexpr const char* target_category_keys[] = {"wpri_badTargetCategory", "wsec_badTargetCategory",
                                                "wspe_badTargetCategory", "noChaseCategory"};

// Unit files carry the line of the game's maker, whoever that is.
bool has_makers_line(const TextKeys& keys) {
  constexpr std::string_view beginning = "Copyright";
  return base::same_letters(keys.text("Copyright").substr(0, beginning.size()), beginning);
}

// The rest of a unit is found by its name, its own file among it.
bool is_named_like_its_file(std::string_view path, const char* unit_name) {
  // Without a slash find_last_of gives npos, and npos + 1 is 0, so the entire path counts as the
  // file name.
  const std::string_view file = path.substr(path.find_last_of("/\\") + 1);
  char own_file[256];
  format_with_extension(unit_name, own_file, sizeof own_file, "");
  // The file name is kept up to and including its last dot, so "units/tank.ext" is compared as
  // "tank.". A name without a dot leaves an empty text.
  return base::same_letters(file.substr(0, file.rfind('.') + 1), own_file);
}

bool is_independent(const TextKeys& keys) { return base::same_letters(keys.text("ContentOrigin"), "independent"); }

void read_names(const TextKeys& keys, const std::string& prefix, UnitDef& record) {
  set_text(record.unit_name, keys.text("unitname"));
  const std::string_view object = keys.text("objectname");
  // A unit that names no model uses the one called like itself.
  set_text(record.object_name, object.empty() ? keys.text("unitname") : object);
  set_text(record.name, keys.text((prefix + "name").c_str()));
  set_text(record.description, keys.text((prefix + "description").c_str()));
  set_text(record.side, keys.text("side"));
}

// Passes on the names for each word of the sink, with the word's index to tell the languages
// apart. The texts are locals of one turn of the loop, so `add` must copy what it wants to keep.
void tell_names(const TextKeys& keys, const UnitDef& record, const UnitTextSink* sink) {
  if (!sink || !sink->add) return;
  for (std::size_t word = 0; word < sink->words.size(); ++word) {
    const std::string name{keys.text((sink->words[word] + "name").c_str())};
    const std::string description{keys.text((sink->words[word] + "description").c_str())};
    if (!name.empty() || !description.empty()) {
      sink->add(sink->context, record.unit_name, word, name.c_str(), description.c_str());
    }
  }
}

void read_body(const TextKeys& keys, UnitStats& unit) {
  unit.unit_number = keys.whole<i32>("unitnumber");
  // 0 becomes 1, and 40000 becomes 32767.
  unit.max_damage = std::clamp(keys.whole<u32>("maxdamage"), 1u, most_hit_points);  // what is left is a share of this
  unit.heal_time = keys.whole<u16>("healtime");
  unit.damage_modifier = keys.scaled<i32>("damagemodifier", fixed, 1);
  unit.build_cost_energy = static_cast<f32>(keys.whole<i32>("buildcostenergy"));
  unit.build_cost_metal = static_cast<f32>(keys.whole<i32>("buildcostmetal"));
  unit.build_time = std::max(keys.whole<i32>("buildtime"), 1);
  unit.worker_time = keys.whole<i32>("workertime");
  unit.build_distance = keys.whole<i16>("builddistance");
  unit.waterline = keys.whole<u8>("waterline");
  unit.build_angle = keys.whole<u16>("buildangle");
  unit.bmcode = keys.whole<u8>("bmcode");
  unit.makes_metal = keys.whole<u8>("makesmetal");
  unit.transport_size = keys.whole<u8>("transportsize");
  unit.transport_capacity = keys.whole<u8>("transportcapacity");
}

void read_movement(const TextKeys& keys, const MoveClassTable* classes, UnitStats& unit) {
  unit.footprint_x = std::clamp<i16>(keys.whole<i16>("footprintx", 1), 0, max_footprint);  // no shot hits what has 0
  unit.footprint_z = std::clamp<i16>(keys.whole<i16>("footprintz", 1), 0, max_footprint);
  unit.max_velocity = keys.scaled<i32>("maxvelocity", fixed);
  unit.acceleration = keys.scaled<i32>("acceleration", fixed);
  unit.brake_rate = keys.scaled<i32>("brakerate", fixed);
  unit.turn_rate = keys.whole<u16>("turnrate");
  // Without thresholds of its own a unit has one gait, at whatever speed it may reach.
  const f64 never = unit.max_velocity / fixed * 2;
  // The default is twice the top speed: a maxvelocity of 1.5 is stored as 98304, and 98304 / 65536
  // * 2 gives 3.0. The velocity must therefore be read before the thresholds.
  unit.move_rate1 = keys.scaled<i32>("moverate1", fixed, never);
  // The second default is not below the first threshold: with a top speed of 1.5 and a moverate1
  // of 5, it is 5 and not 3.
  unit.move_rate2 = keys.scaled<i32>("moverate2", fixed, std::max(never, unit.move_rate1 / fixed));
  unit.bankscale = keys.scaled<i32>("bankscale", fixed, 1);  // aircraft lean into their turns
  unit.pitchscale = keys.scaled<i32>("pitchscale", fixed);
  unit.cruise_alt = keys.whole<i16>("cruisealt");
  unit.attack_run_length = keys.whole<i16>("attackrunlength");
  unit.maneuver_leash_length = keys.whole<u16>("maneuverleashlength");
  // The fallbacks for slopes and depths are the values already in `unit`. load_unit_def hands over
  // fresh stats, so these are the defaults of UnitStats and not what an earlier load left.
  unit.max_slope = keys.whole<u8>("maxslope", unit.max_slope);
  unit.max_water_slope = keys.whole<u8>("maxwaterslope", unit.max_water_slope);
  unit.max_water_depth = keys.whole<i16>("maxwaterdepth", unit.max_water_depth);
  unit.min_water_depth = keys.whole<i16>("minwaterdepth", unit.min_water_depth);
  if (!classes) return;
  unit.movement_class = move_class_find(*classes, keys.text("movementclass"));
  // movement_class is the place + 1, hence the - 1 below. The footprint of the class replaces the
  // one from the file; its slopes and depths are not copied here. measure_box has to run after
  // this to see the final footprint.
  if (unit.movement_class) {
    const MoveClass& limits = classes->classes[unit.movement_class - 1].limits;
    unit.footprint_x = limits.footprint_x;
    unit.footprint_z = limits.footprint_z;
  }
}

void read_senses_and_economy(const TextKeys& keys, UnitStats& unit) {
  unit.sight_distance = keys.whole<i16>("sightdistance");
  unit.radar_distance = keys.whole<i16>("radardistance");
  unit.sonar_distance = keys.whole<i16>("sonardistance");
  unit.radar_distance_jam = keys.whole<i16>("radardistancejam");
  unit.sonar_distance_jam = keys.whole<i16>("sonardistancejam");
  unit.min_cloak_distance = keys.whole<i16>("mincloakdistance");
  unit.kamikaze_distance = keys.whole<i16>("kamikazedistance");
  unit.energy_make = keys.real("energymake");
  unit.energy_use = keys.real("energyuse");
  unit.metal_make = keys.real("metalmake");
  unit.extracts_metal = keys.real("extractsmetal");
  unit.wind_generator = keys.real("windgenerator");
  unit.tidal_generator = keys.real("tidalgenerator");
  unit.energy_storage = keys.real("energystorage");
  unit.metal_storage = keys.real("metalstorage");
  unit.cloak_cost = keys.real("cloakcost");
  // The fallback is the cost of standing still, so cloak_cost must be read first.
  unit.cloak_cost_moving = keys.real("cloakcostmoving", unit.cloak_cost);  // moving is not free
}

void read_flag_words(const TextKeys& keys, UnitStats& unit) {
  // A unit whose file says nothing defends itself, and comes back to where it stood.
  constexpr i32 maneuver = 1, fire_at_will = 2;
  // The flags are added to those present, which keeps unit_flag_available. The move order fills
  // bits 0 and 1 and the fire order bits 2 and 3, so the two defaults give 1 | 2 << 2, which is 9.
  unit.unit_flags |= keys.flags(unit_flag_keys) | (keys.whole<u32>("standingmoveorder", maneuver) & 3) |
                     (keys.whole<u32>("standingfireorder", fire_at_will) & 3) << 2;
  // The shift binds tighter than the |, so it moves the countdown alone. A countdown above 7
  // becomes 7 and fits three bits.
  unit.ability_flags = keys.flags(ability_keys) | std::min(keys.whole<u32>("selfdestructcountdown", 5), 7u)
                                                      << unit_ability_countdown_shift;
  // Needs the cost from read_senses_and_economy, which therefore runs earlier.
  if (unit.cloak_cost > 0) unit.ability_flags |= unit_ability_cloak;
}

void read_references(const TextKeys& keys, const UnitDefSources& sources, UnitStats& unit) {
  if (const WeaponLookup& weapons = sources.weapons; weapons.find) {
    // Weapon 0 is no weapon, and its number + 1 stands for none.
    const auto weapon = [&](const char* key) {
      const std::string_view name = keys.text(key);
      // Both a missing name and one that the lookup answers with 0 end up as 1, so a stored 1
      // doesn't tell which it was.
      return name.empty() ? 1 : std::max(weapons.find(weapons.context, name), 1u);
    };
    unit.weapon[0] = weapon("weapon1");
    unit.weapon[1] = weapon("weapon2");
    unit.weapon[2] = weapon("weapon3");
    unit.explode_as = weapon("explodeas");
    unit.self_destruct_as = weapon("selfdestructas");
    // The two explosions don't count: a unit that merely blows up has no weapons by this flag.
    for (const u32 id : unit.weapon) {
      if (id > 1) unit.unit_flags |= unit_flag_has_weapons;
    }
  }
  unit.default_mission = mission_types::index_for_name(keys.text("defaultmissiontype"));
  if (sources.sound_categories) {
    unit.sound_category = sound_category_index(*sources.sound_categories, keys.text("soundcategory"));
  }
  const std::string corpse{keys.text("corpse")};
  if (!corpse.empty() && sources.corpses.load) {
    unit.corpse = sources.corpses.load(sources.corpses.context, corpse.c_str());
  }
}

// Tells of every name that was looked up in vain, and of what a unit cannot do without.
void warn_of_mistakes(const char* path, const TextKeys& keys, const UnitDefSources& sources, const UnitStats& unit) {
  if (keys.whole<i32>("maxdamage") < 1) warn_of_data(path, "maxdamage", "the unit has no hit points; it is given one");
  if (keys.whole<u32>("maxdamage") > most_hit_points) {
    warn_of_data(path, "maxdamage",
                 "a unit has at most " + std::to_string(most_hit_points) + " hit points; it gets these");
  }
  // An empty key brings no warning, since a unit may do without the thing. A name that is given
  // but unknown does.
  const auto check = [&](const char* key, bool known, const char* consequence) {
    const std::string name{keys.text(key)};
    if (!known && !name.empty()) warn_of_data(path, key, "'" + name + "' is unknown; " + consequence);
  };
  if (const WeaponLookup& weapons = sources.weapons; weapons.find) {
    for (const char* key : unit_weapon_keys) {
      // Looks the name up again, because the record holds 1 for an unknown weapon as well as for
      // none.
      check(key, weapons.find(weapons.context, keys.text(key)) != 0, "the unit goes without this weapon");
    }
  }
  // Without a loader the corpse was not looked up, so its field says nothing about the name.
  if (sources.corpses.load) check("corpse", unit.corpse != 0xFFFF, "the unit leaves no wreck");
  check("defaultmissiontype", unit.default_mission != 0, "the unit does nothing by itself");
  // With an empty table every name would count as unknown, so the check is skipped. An index at or
  // past the end of the names means not found.
  if (const SoundCategoryTable* sounds = sources.sound_categories; sounds && !sounds->names.empty()) {
    check("soundcategory", unit.sound_category < sounds->names.size(), "the unit is silent");
  }
  if (sources.move_classes) {
    check("movementclass", unit.movement_class != 0, "the unit's own footprint, slopes and depths apply");
  }
}

void read_categories(const TextKeys& keys, CategoryRegistry& registry, UnitDef& record) {
  std::string_view names = keys.text("category");
  while (!names.empty()) {
    const std::size_t end = std::min(names.find_first_of(" \t\r\n"), names.size());
    // Zero means that the text starts with a blank, as after two blanks in a row; just that blank
    // is removed.
    if (end) {
      if (const CategoryMask* mask = category_registry_find_or_add(registry, names.substr(0, end))) {
        // The type id is the bit in the mask, so the catalogue must be finalized before categories
        // are read; ids given later would leave the bits on other types.
        category_mask_set(*mask, record.type_id);
      }
    }
    // The last name has no blank after it, and the limit keeps the removal within the text: for "A
    // B" it takes 2 characters, then 1.
    names.remove_prefix(std::min(end + 1, names.size()));
  }
  for (std::size_t i = 0; i < std::size(target_category_keys); ++i) {
    const std::string_view name = keys.text(target_category_keys[i]);
    // Each of these keys is looked up as a single name and not split at blanks. 0 stands for none.
    record.target_categories[i] = name.empty() ? 0 : category_registry_place(registry, name);
  }
}

void measure_box(const TextKeys& keys, UnitStats& unit) {
  // For other units the height stays at what `unit` already holds, and update_unit_def relies on 0
  // to know that the file gave none.
  if (is_independent(keys)) unit.model_height = keys.scaled<i32>("gameplaymodelheight", fixed);
  unit.box_max_x = half_plot * unit.footprint_x;
  unit.box_max_z = half_plot * unit.footprint_z;
  unit.box_max_y = unit.model_height;
  unit.box_min_x = -unit.box_max_x;
  unit.box_min_z = -unit.box_max_z;
  unit.box_size_x = 2 * unit.box_max_x;
  unit.box_size_y = unit.model_height;
  unit.box_size_z = 2 * unit.box_max_z;
  // A third of width plus depth: a footprint of 2 by 3 has sizes of 4 and 6 half plots, so the
  // radius is 10 / 3 half plots.
  unit.box_radius = (unit.box_size_x + unit.box_size_z) / 3;
}

void keep_texts(const TextKeys& keys, UnitDefTables& tables, UnitDef& record) {
  // text_block is the place + 1, and 0 means that the record has no texts yet. A record that has a
  // block gets it overwritten. The deque grows at its end without moving its elements, so
  // references from unit_def_texts outlast later additions.
  if (!record.text_block) {
    tables.texts.emplace_back();
    record.text_block = static_cast<u32>(tables.texts.size());
  }
  UnitTexts& texts = tables.texts[record.text_block - 1];
  texts.categories = keys.text("category");
  texts.yard_map = keys.text("yardmap");
  texts.ai_weight = keys.text("ai_weight");
  texts.ai_limit = keys.text("ai_limit");
  texts.movement_class = keys.text("movementclass");
}

// unit_defs_find compares in the same way. The two must agree, or the search misses names that are
// in the table.
bool by_name(const UnitDef& a, const UnitDef& b) { return tdf::compare_nocase(a.unit_name, b.unit_name) < 0; }

}  // namespace

// --- The table ---

// Not called by the engine.
void unit_def_tables_init(UnitDefTables& tables) { tables = {}; }
// Not called by the engine.
void unit_def_tables_free(UnitDefTables& tables) { tables = {}; }

// A refused count leaves the tables untouched. Otherwise all that they held goes, texts and build
// lists included.
bool unit_def_tables_allocate(UnitDefTables& tables, u32 count) {
  if (count < 1 || count > max_unit_types) return false;
  tables = {};
  tables.records.resize(count);
  tables.count = count;
  set_text(tables.records[0].unit_name, "None");
  tables.records[0].unit_flags = unit_flag_available;
  return true;
}

const UnitTexts& unit_def_texts(const UnitDefTables& tables, const UnitDef& record) {
  // Gives a record without texts something to refer to, so callers get empty strings and need no
  // null check.
  static const UnitTexts none;
  return record.text_block && record.text_block <= tables.texts.size() ? tables.texts[record.text_block - 1] : none;
}

bool unit_def_is_unavailable(const UnitDef& record) { return !(record.unit_flags & unit_flag_available); }

bool unit_def_stands_for_player(const UnitDef& record) {
  return (record.unit_flags & unit_flag_hide_damage) && (record.ability_flags & unit_ability_show_player_name);
}

// Works in place and doesn't shrink the array: records from the returned count on are leftovers
// that must not be used. With 5 records of which one is unavailable it answers 4, and the ids are
// 0 to 3. Ids change here, so those noted before are no longer valid. Records of equal name keep
// their order.
u32 unit_defs_finalize_catalog(UnitDef* records, u32 count) {
  if (!count) return 0;
  UnitDef* end = std::remove_if(records + 1, records + count, unit_def_is_unavailable);
  std::stable_sort(records + 1, end, by_name);
  const u32 kept = static_cast<u32>(end - records);
  for (u32 i = 0; i < kept; ++i) records[i].type_id = static_cast<u16>(i);
  return kept;
}

const UnitDef* unit_defs_find(const UnitDef* records, u32 count, std::string_view name) {
  if (count < 2) return nullptr;
  const std::string key{name};
  const UnitDef* end = records + count;
  // Finds the first record whose name is not less than the key, which may be a different name or
  // the end; the return line tests for both.
  const UnitDef* found = std::lower_bound(records + 1, end, key.c_str(), [](const UnitDef& record, const char* k) {
    return tdf::compare_nocase(record.unit_name, k) < 0;
  });
  return found != end && tdf::compare_nocase(found->unit_name, key.c_str()) == 0 ? found : nullptr;
}

UnitDef* unit_defs_find(UnitDef* records, u32 count, std::string_view name) {
  return const_cast<UnitDef*>(unit_defs_find(static_cast<const UnitDef*>(records), count, name));
}

// 0 can't be mistaken for a type that was found, because the search starts at place 1.
u16 unit_defs_type_id(const UnitDef* records, u32 count, std::string_view name) {
  const UnitDef* record = unit_defs_find(records, count, name);
  return record ? record->type_id : 0;
}

// --- Unit files ---

bool load_unit_header(const Files& files, const char* path, UnitDef& record, const UnitHeaderSources& sources,
                      bool* independent) {
  tdf::OwnedDocument document;
  if (!load_tdf_file(files, path, document)) return false;
  const TextKeys keys{tdf::find_child(&document.root, "UNITINFO")};
  if (!keys.block()) {
    warn_of_data(path, "UNITINFO", "the section is missing");
    return false;
  }
  // The names come before the checks, since the comparison with the file name uses
  // record.unit_name.
  read_names(keys, sources.key_prefix, record);
  record.unit_number = keys.whole<i32>("unitnumber");
  // Cleared up front, so that a record from an earlier read doesn't stay available when a check
  // below refuses the unit.
  record.unit_flags &= ~unit_flag_available;
  const auto leave_out = [&](const char* key, const char* reason) {
    warn_of_data(path, key, "'" + std::string(keys.text(key)) + "' " + reason + "; the unit is left out");
  };
  if (!is_independent(keys) && !has_makers_line(keys)) {
    leave_out("Copyright", "doesn't begin with 'Copyright', and ContentOrigin is not 'independent'");
  } else if (!is_named_like_its_file(path, record.unit_name)) {
    leave_out("UnitName", "is not the name of the file, of at most 31 letters and without a dot");
  } else {
    record.unit_flags |= unit_flag_available;
  }
  if (independent) *independent = is_independent(keys);
  tell_names(keys, record, sources.texts);
  // True also for a unit that is left out; callers see that from unit_flag_available.
  return true;
}

// Both failures return before `record` is touched. The unit should have been through
// load_unit_header, as the available flag is taken over here and not decided again.
bool load_unit_def(const Files& files, const char* path, UnitDef& record, const UnitDefSources& sources) {
  tdf::OwnedDocument document;
  if (!load_tdf_file(files, path, document)) return false;
  const TextKeys keys{tdf::find_child(&document.root, "UNITINFO")};
  if (!keys.block()) return false;

  // What the header, the catalogue and the match have decided stays.
  UnitStats stats;
  stats.unit_flags = record.unit_flags & unit_flag_available;
  stats.gui_page_count = record.gui_page_count;
  stats.unit_limit = record.unit_limit;
  std::copy_n(record.category_masks, std::size(record.category_masks), stats.category_masks);
  // Assigning through the base replaces just the UnitStats part, so keys that have gone from the
  // file fall back to defaults. Fields that UnitDef itself adds stay.
  static_cast<UnitStats&>(record) = stats;

  read_names(keys, sources.key_prefix, record);
  read_body(keys, record);
  read_movement(keys, sources.move_classes, record);
  read_senses_and_economy(keys, record);
  read_flag_words(keys, record);
  read_references(keys, sources, record);
  warn_of_mistakes(path, keys, sources, record);
  measure_box(keys, record);
  if (sources.categories) read_categories(keys, *sources.categories, record);
  if (sources.tables) keep_texts(keys, *sources.tables, record);
  tell_names(keys, record, sources.texts);
  return true;
}

bool update_unit_def(const Files& files, UnitDefTables& tables, u32 index, const UnitDefSources& sources,
                     const ScriptLoader& scripts) {
  if (index < 1 || index >= tables.count) return false;
  // Reads into a copy, so the record in the table stays as it was when the file can't be read.
  UnitDef record = tables.records[index];
  char path[256];
  build_variant_path(files, path, sizeof path, directory_name(DataDirectory::units), record.unit_name, unit_extension(),
                     nullptr);
  if (!load_unit_def(files, path, record, sources)) return false;
  // The table is sorted by name, so the type keeps its own; its pages and model are not read again.
  UnitDef& old = tables.records[index];
  // read_names has taken the name from the file again. A changed one would break the sorted order
  // that unit_defs_find needs.
  std::copy_n(old.unit_name, sizeof old.unit_name, record.unit_name);
  record.unit_flags |= old.unit_flags & unit_flag_build_page_0;
  // A height of 0 means that the file gave none. The old height comes back together with the two
  // box fields that measure_box had set from it.
  if (!record.model_height) {
    record.model_height = old.model_height;
    record.box_max_y = old.box_max_y;
    record.box_size_y = old.box_size_y;
  }
  old = record;
  // The new record is already in place, so false from the script loader doesn't mean that the
  // definition was left unchanged. Without a loader the answer is true.
  return !scripts.load || scripts.load(scripts.context, index);
}

}  // namespace zq::data::defs
