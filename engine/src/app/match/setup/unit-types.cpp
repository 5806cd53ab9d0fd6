/*
 * Builds the match's weapon and unit tables from the game's files, with the limits and extra keys
 * of the mod profile in force. Weapons go into a registry first; the catalogue then reads a header
 * for each unit file and settles the count; a TypeLoader fills in definition, metadata, model and
 * script type by type; the last step ties the finished tables together with pointers. The unit
 * tables share one index, the type number, and entry 0 is a blank, which is why the loops over
 * types start at 1.
 */
#include "app/match/setup/unit-types.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <stdexcept>

#include "app/core/clocks/loading-phase.h"
#include "app/core/runtime/runtime.h"
#include "app/files/game-folder/mods/unit-files.h"
#include "app/match/battle-panels/loading-screen.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/match-source-hosts.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/mission-services.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "data/asset-files.h"
#include "data/data-layout.h"
#include "data/data-warnings.h"
#include "data/definitions/weapons.h"
#include "data/languages.h"
#include "data/mods/mod-profile.h"
#include "formats/decoded.h"
#include "formats/objects3d.h"
#include "formats/tdf.h"
#include "sim/match-runtime/match-lookups.h"

namespace zq::app {
namespace {

using namespace data::defs;
namespace unit_definitions = data::unit_definitions;

constexpr u32 types_between_reports = 20;

[[noreturn]] void fail(const std::string& text) { throw std::runtime_error(text); }

// The values are matched by position, so their order must follow the members of WeaponDataKeys.
// The three functions below fill their structs likewise, and each gives defaults when there is no
// mod profile.
WeaponDataKeys weapon_keys(const Runtime& runtime) {
  const auto* profile = mod_profile(runtime);
  if (!profile) return {};
  const auto& keys = profile->data_keys;
  return {keys.weapon_not_to_air, keys.weapon_surface_fire, keys.weapon_not_to_underwater, keys.weapon_no_map_alert};
}

UnitDataKeys unit_keys(const Runtime& runtime) {
  const auto* profile = mod_profile(runtime);
  if (!profile) return {};
  const auto& keys = profile->data_keys;
  return {keys.veterancy_thresholds, keys.veterancy_accuracy_rate, keys.build_facings};
}

UnitPreviewDataKeys preview_keys(const Runtime& runtime) {
  const auto* profile = mod_profile(runtime);
  if (!profile) return {};
  const auto& keys = profile->data_keys;
  return {keys.preview_pieces, keys.preview_pieces_by_facing, keys.preview_object, keys.preview_face_opponent};
}

YardMapRules yard_map_rules(const Runtime& runtime) {
  const auto* profile = mod_profile(runtime);
  if (!profile) return {};
  return {profile->match_rules.units_skip_empty_yardmap.on, profile->match_rules.units_mobile_unit_yardmap.on};
}

data::limits::Limits limits_of(const Runtime& runtime) {
  const auto* profile = mod_profile(runtime);
  return profile ? profile->limits : data::limits::Limits{};
}

// The lookup keeps the registry's address, so the registry must outlive it and stay in place.
WeaponLookup registry_lookup(const sim::combat_state::WeaponRegistry& registry) {
  return {&registry,
          [](const void* context, std::string_view name) -> u32 {
            const auto* weapon = static_cast<const sim::combat_state::WeaponRegistry*>(context)->find(name);
            // Moved up by one so that 0 is free to mean no such weapon: id 0 answers 1, id 7
            // answers 8.
            return weapon ? weapon->id + 1u : 0;
          },
          [](const void* context, u32 weapon) {
            return static_cast<const sim::combat_state::WeaponRegistry*>(context)->name(static_cast<u8>(weapon));
          }};
}

std::string unit_path(const Files& files, std::string_view name) {
  char path[256];
  build_variant_path(files, path, sizeof path, directory_name(DataDirectory::units), name, unit_extension(), nullptr);
  return path;
}

// The match does without a unit that can't be read, and tells what is wrong with each.
void read_headers(const Files& files, const WeaponTdfSet& weapon_files, const std::vector<std::string>& names,
                  UnitDef* records, const UnitTextSink* texts) {
  UnitHeaderSources headers;
  headers.weapon_files = &weapon_files;
  std::copy_n(data_layout().network_version, 2, headers.network_version);
  headers.texts = texts;
  // The first name goes to records[1] and so on, so `records` must have room for one more than
  // there are names. Record 0 isn't touched here.
  for (std::size_t i = 0; i < names.size(); ++i) read_unit_header(files, names[i], headers, records[i + 1]);
}

// Reads through the program's reader and notes how long that takes.
struct TimedAssets final : sim::unit_spawn::AssetReader {
  explicit TimedAssets(sim::unit_spawn::AssetReader& reader) : inner(reader) {}
  std::optional<std::vector<u8>> read(std::string_view path) override {
    const auto start = std::chrono::steady_clock::now();
    auto bytes = inner.read(path);
    elapsed += std::chrono::steady_clock::now() - start;
    ++reads;
    return bytes;
  }
  void tell() const {
    std::printf("loading unit_asset_reads=%llu elapsed_ms=%g\n", static_cast<unsigned long long>(reads),
                std::chrono::duration<f64, std::milli>(elapsed).count());
  }

  sim::unit_spawn::AssetReader& inner;
  std::chrono::steady_clock::duration elapsed{};
  u64 reads = 0;
};

// All that one kind of unit is made of, in the order in which it is read.
class TypeLoader {
 public:
  TypeLoader(Runtime& owner, sim::unit_spawn::AssetReader& reader)
      : runtime_(owner),
        reader_(reader),
        feature_host_(feature_def_host(owner)),
        corpses_{content_.features, content_.feature_documents, feature_host_} {
    sources_.move_classes = &content_.move_classes;
    sources_.weapons = weapons_;
    sources_.sound_categories = &sounds(owner).categories;
    sources_.categories = &content_.categories;
    sources_.tables = &content_.units;
    // The corpse loader travels as a bare pointer with a function that casts it back. So
    // `sources_` points into this object, and a copied loader would still call the first one's
    // `corpses_`.
    sources_.corpses = {&corpses_, [](void* corpses, const char* feature) {
                          return static_cast<CorpseFeatures*>(corpses)->load(feature);
                        }};
    sources_.yard_maps = yard_map_rules(owner);
    sources_.texts = data::languages::unit_text_sink();
  }

  // Call this for types in rising order, starting right after the blank entry 0: `define` and
  // `make_type` append to their tables, and only that order puts each entry at its type's number.
  // `make_type` in turn picks up the definition and metadata that `define` has just appended.
  void load(u32 type) {
    UnitDef& record = content_.units.records[type];
    const std::string path = unit_path(files_, record.unit_name);
    if (!load_unit_def(files_, path.c_str(), record, sources_)) fail("cannot load unit definition " + path);
    load_rules(type, path);
    define(record);
    make_type(record);
  }

  // Definition and script. The model and the pages stay.
  bool reload(u32 type) {
    if (!update_unit_def(files_, content_.units, type, sources_, {})) return false;
    load_script(content_.loaded_types[type], reader_);
    // `types` holds its own copy of the type, so the new script has to be put there too.
    content_.types[type].script = content_.loaded_types[type].type.script;
    return true;
  }

 private:
  void load_rules(u32 type, const std::string& path) {
    // The tables have a size only when the mod profile names such keys, so without them the unit's
    // file isn't gone through again.
    if (content_.unit_rules.empty() && content_.previews.empty()) return;
    data::match_rules::UnitTypeRules rules;
    UnitPreviewKeys previews;
    RuleKeyIssues issues;
    if (!load_unit_rule_keys(files_, path.c_str(), keys_, preview_keys_, rules, previews, issues)) {
      fail("cannot load unit definition " + path);
    }
    // Names the keys in the order of `issues.problems`. The loop takes its length from that array,
    // so a problem added there needs a key here.
    const std::string* keys[] = {&keys_.veterancy_thresholds, &keys_.veterancy_accuracy_rate, &keys_.build_facings};
    for (std::size_t i = 0; i < std::size(issues.problems); ++i) {
      if (issues.problems[i] == RuleKeyProblem::none) continue;
      const std::string_view problem = rule_key_problem_text(issues.problems[i]);
      std::fprintf(stderr, "%s: %s: %.*s; the mod profile's default applies\n", path.c_str(), keys[i]->c_str(),
                   static_cast<int>(problem.size()), problem.data());
    }
    if (!content_.unit_rules.empty()) content_.unit_rules[type] = rules;
    if (!content_.previews.empty()) content_.previews[type] = previews;
  }

  void define(const UnitDef& record) {
    auto& definition = content_.definitions.emplace_back(unit_definitions::unit_definition_from(
        record, {&content_.move_classes, &weapons_, &sounds(runtime_).categories, &content_.units}));
    auto resolved =
        unit_definitions::resolve_runtime_metadata(record, content_.move_classes, content_.units, sources_.yard_maps);
    if (!resolved.metadata) {
      fail("cannot resolve runtime metadata for '" + definition.unit_name + "': " + resolved.reason);
    }
    content_.metadata.push_back(std::move(*resolved.metadata));
  }

  void make_type(UnitDef& record) {
    const auto& definition = content_.definitions.back();
    const auto& metadata = content_.metadata.back();
    sim::unit_spawn::RuntimeBindings bindings;
    bindings.weapon_bits = sim::combat_state::bind_unit_weapons(
                               content_.weapons, {definition.weapons[0], definition.weapons[1], definition.weapons[2]})
                               .has_weapon;
    bindings.weapons_resolved = bindings.spawnable = bindings.footprint_resolved = true;
    bindings.unit_limit = -1;
    bindings.default_mission = record.default_mission;
    // The x size goes in the low 16 bits and the z size in the high 16: 3 by 2 gives 0x00020003.
    // The casts to u16 keep a negative number from spilling into the other half.
    bindings.footprint = static_cast<u16>(metadata.footprint_x) | u32{static_cast<u16>(metadata.footprint_z)} << 16;

    auto loaded = sim::unit_spawn::load_runtime_type(definition, bindings, reader_);
    // A refusal ends the load, while a broken or absent script is only reported, and the unit then
    // plays without one.
    if (!loaded.refusal.empty()) fail(loaded.refusal);
    if (loaded.script_failure) {
      std::fprintf(stderr, "zaqmire: invalid unit script %s: %s; %s plays without a script\n",
                   loaded.script_path.c_str(), loaded.script_failure->message, loaded.name.c_str());
    } else if (!loaded.script) {
      data::warn_of_data(loaded.script_path, {}, "there is no such file; " + loaded.name + " plays without a script");
    }
    data::warn_of_dropped_faces(loaded.model_path, *loaded.model);
    fit_to_model(record, loaded);
    // Type and name are copied out before `loaded` is moved away in the last line.
    content_.types.push_back(loaded.type);
    content_.type_names.push_back(loaded.name);
    content_.loaded_types.push_back(std::move(loaded));
  }

  static void fit_to_model(UnitDef& record, const sim::unit_spawn::LoadedType& loaded) {
    record.box_min_y = 0;
    // A height given in the record wins; only 0 has it measured from the model.
    if (record.model_height == 0) {
      record.model_height =
          ui::decoded::require(formats::objects3d::maximum_height_fixed(*loaded.model), loaded.model_path);
    }
    record.box_max_y = record.model_height - record.box_min_y;
    // Takes just the build page bit from the loaded type and leaves the record's other flags
    // alone.
    record.unit_flags =
        (record.unit_flags & ~unit_flag_build_page_0) | (loaded.type.unit_flags & unit_flag_build_page_0);
    record.gui_page_count = loaded.type.gui_page_count;
  }

  // Members are set up in the order they stand here, whatever the constructor's list says.
  // `content_` needs `runtime_`, `weapons_` needs `content_`, and `corpses_` needs `content_` and
  // `feature_host_`, so moving one can make another read something not yet built.
  Runtime& runtime_;
  sim::unit_spawn::AssetReader& reader_;
  MatchContent& content_ = match_content(runtime_);
  const Files files_ = asset_files(runtime_.assets);
  const WeaponLookup weapons_ = registry_lookup(content_.weapons);
  const UnitDataKeys keys_ = unit_keys(runtime_);
  const UnitPreviewDataKeys preview_keys_ = preview_keys(runtime_);
  sim::map_runtime::FeatureDefHost feature_host_;
  CorpseFeatures corpses_;
  UnitDefSources sources_;
};

}  // namespace

void load_match_weapons(Runtime& runtime) {
  MatchContent& content = match_content(runtime);
  content.weapons = {};
  const WeaponLoadOptions options{scenario_integer(runtime, "lavaworld", 0) != 0, weapon_keys(runtime)};
  WeaponTable table;
  weapon_table_init(table);
  load_weapon_defs(asset_files(runtime.assets), table, options);
  if (!install_weapon_table(content.weapons, table)) fail("no base weapon definitions were installed");
  content.weapon_models = {};
  // Models and rules are filed under the weapon's id and not its slot, and slots that aren't valid
  // are skipped.
  for (const WeaponSlot& slot : table.slots)
    if (slot.valid) content.weapon_models[slot.def.weapon_id] = slot.assets.model;
  content.weapon_rules.clear();
  // `weapon_rules` stays empty when the profile names no weapon keys. Otherwise it gets
  // `weapon_type_count` entries, and ids without a weapon keep the defaults.
  if (!options.keys.any()) return;
  content.weapon_rules.resize(weapon_type_count);
  for (const WeaponSlot& slot : table.slots) {
    if (slot.valid) content.weapon_rules[slot.def.weapon_id] = slot.rules;
  }
}

void load_unit_catalogue(Runtime& runtime, const UnitMarker& marker) {
  MatchContent& content = match_content(runtime);
  const Files files = asset_files(runtime.assets);
  content.units = {};
  content.move_classes = {};
  content.categories = {};
  content.definitions.clear();
  content.metadata.clear();
  content.type_fields.clear();
  content.target_masks.clear();
  content.available_units.clear();

  if (!load_move_classes(files, content.move_classes)) fail("Can't load MOVEINFO.TDF");
  WeaponTdfSet weapon_files;
  if (!load_weapon_tdf_set(files, weapon_files)) fail("cannot list the weapon files");

  const auto names = list_files(files, directory_name(DataDirectory::units), unit_extension());
  // One more than there are files, for the blank entry 0: 300 files need 301 records.
  if (!unit_def_tables_allocate(content.units, static_cast<u32>(names.size() + 1))) {
    fail("unit catalog exceeds the unit table");
  }
  // Either limit makes room for more types.
  const data::limits::Limits limits = limits_of(runtime);
  // The larger of the two limits counts: 512 and 1024 make room for 1024 types.
  const u32 most_in_categories = std::max(limits.unit_types.bitset_bits, limits.category_mask_types);
  if (!category_registry_set_mask_types(content.categories, most_in_categories)) {
    fail("the category masks cannot hold the game's unit types");
  }
  UnitDef* records = content.units.records.data();
  // A reference, so that the count answered by finalising lands in the table, where
  // `load_unit_types` and `link_unit_types` read it.
  u32& count = content.units.count;
  read_headers(files, weapon_files, names, records, data::languages::unit_text_sink());
  // These names are taken before the campaign and the marker have had their say, so neither
  // affects the list.
  for (u32 i = 1; i < count; ++i) {
    if (!unit_def_is_unavailable(records[i])) content.available_units.emplace_back(records[i].unit_name);
  }
  const CampaignState& campaign = campaign_state(runtime);
  if (campaign.session_active) mark_campaign_units(runtime, campaign.campaign, records, count);
  marker(records, count);
  count = unit_defs_finalize_catalog(records, count);
}

// Goes through the header, campaign and finalising steps of `load_unit_catalogue`, but on records
// of its own, with no text sink and no UnitMarker. The names are read only after finalising, as
// that may change the count.
std::vector<std::string> name_unit_types(Runtime& runtime, const data::campaign::CampaignFile* mission) {
  const Files files = asset_files(runtime.assets);
  WeaponTdfSet weapon_files;
  if (!load_weapon_tdf_set(files, weapon_files)) fail("cannot list the weapon files");
  const auto names = list_files(files, directory_name(DataDirectory::units), unit_extension());
  std::vector<UnitDef> records(names.size() + 1);
  u32 count = static_cast<u32>(records.size());
  read_headers(files, weapon_files, names, records.data(), nullptr);
  if (mission) mark_campaign_units(runtime, *mission, records.data(), count);
  count = unit_defs_finalize_catalog(records.data(), count);
  std::vector<std::string> types;
  for (u32 type = 1; type < count; ++type) types.emplace_back(records[type].unit_name);
  return types;
}

void load_unit_types(Runtime& runtime) {
  MatchContent& content = match_content(runtime);
  const u32 count = content.units.count;
  // The blank entry 0 keeps index and type number equal. Reserving the full count saves moving the
  // entries as the tables grow.
  const auto start_with_none = [&](auto& table) {
    table.clear();
    table.reserve(count);
    table.emplace_back();
  };
  start_with_none(content.loaded_types);
  start_with_none(content.types);
  start_with_none(content.type_names);
  start_with_none(content.definitions);
  start_with_none(content.metadata);
  // A size of 0 tells `load_rules` to skip the table. Otherwise all entries are there from the
  // start and are written by type number.
  content.unit_rules.assign(unit_keys(runtime).any() ? count : 0, {});
  content.previews.assign(preview_keys(runtime).any() ? count : 0, {});

  MatchSourceHosts& reader = match_source_hosts(runtime);
  TimedAssets timed{reader};
  TypeLoader loader{runtime, loading_is_profiled() ? static_cast<sim::unit_spawn::AssetReader&>(timed) : reader};
  for (u32 type = 1; type < count; ++type) {
    loader.load(type);
    // Reported at every twentieth type, as a percentage that leaves out entry 0: with a count of
    // 251, type 20 gives 100 * 20 / 250 = 8. The divisor can't be 0, as the loop runs only when
    // the count is at least 2.
    if (type % types_between_reports == 0) set_load_progress(runtime, LoadingBar::units, 100 * type / (count - 1));
  }
  if (loading_is_profiled()) timed.tell();
}

// The record is updated in the match content first and then handed to the running match. An empty
// answer also comes back when the definition wasn't updated, and then the match isn't touched.
std::string reload_unit_type(Runtime& runtime, u16 type) {
  MatchContent& content = match_content(runtime);
  if (!TypeLoader{runtime, match_source_hosts(runtime)}.reload(type)) return {};
  replace_unit_def(*runtime.match, type, content.units.records[type]);
  const auto& loaded = content.loaded_types[type];
  return loaded.script_failure ? loaded.script_path + ": " + loaded.script_failure->message : "";
}

void link_unit_types(Runtime& runtime, const UnitMarker& marker) {
  MatchContent& content = match_content(runtime);
  UnitDef* records = content.units.records.data();
  const u32 count = content.units.count;
  marker(records, count);

  const Files files = asset_files(runtime.assets);
  const auto limits = limits_of(runtime).build_list_entries;
  if (!load_build_lists(files, content.units, limits)) fail("Can't load GAMEDATA.TDF");
  if (!load_download_menu(files, content.units, limits)) fail("cannot load the download menus");

  // Both get their full size before the loop, since `type_fields` keeps pointers into
  // `target_masks`, `definitions` and `metadata`. Growing any of these three later could leave the
  // pointers dangling.
  content.target_masks.resize(count);
  content.type_fields.resize(count);
  for (u32 type = 1; type < count; ++type) {
    const auto& metadata = content.metadata[type];
    content.target_masks[type] = unit_definitions::target_category_masks(records[type], content.categories);
    auto& fields = content.type_fields[type];
    fields.definition = &content.definitions[type];
    fields.yard = metadata.yard_map;
    // Moved up by one so that 0 means no movement class: class 0 becomes 1.
    fields.movement_class = metadata.movement_class ? *metadata.movement_class + u64{1} : 0;
    fields.metadata = &metadata;
    fields.target_masks = &content.target_masks[type];
    fields.corpse = records[type].corpse;
  }
}

}  // namespace zq::app
