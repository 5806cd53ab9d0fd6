// Loads the kinds of feature and links them to each other.
#include <algorithm>

#include "base/ascii.h"
#include "base/look-up.h"
#include "base/measures.h"
#include "data/data-warnings.h"
#include "data/text-keys.h"
#include "formats/tdf.h"
#include "formats/tnt.h"
#include "sim/orders/map/map-runtime.h"

namespace zq::sim::map_runtime {
namespace {

namespace tdf = formats::tdf;
using base::same_letters;
using data::defs::text_of;
using data::defs::TextKeys;

// Turns parsed feature text into the table of definitions, the terrain records and the catalog.
// Documents are read first and indexed by lower-case section name, and the other steps look
// features up there. The table is then filled in the order of the map's list, after which the
// links are resolved, which may add rows at its end. Unknown features have to be taken out of the
// map beforehand, because filling the table and resolving terrain both fail on the first name they
// cannot find. Models, sprites and weapons come through an optional host; without it those fields
// are left as they are.
constexpr std::size_t max_features = 65'535;
constexpr std::size_t longest_reference = 255;
// Stands in a record's file name when its sprites come from an earlier record with the same file.
constexpr std::string_view shared_file = "reuse";

// Walls always show, under two spellings.
bool is_wall_definition(std::string_view name) {
  constexpr std::string_view walls[] = {"dragons teeth", "dragons teeth core", "fortification", "fortification core"};
  return std::any_of(std::begin(walls), std::end(walls), [&](auto wall) { return same_letters(wall, name); });
}
// Used for terrain records, while read_flags goes by the other list.
bool is_wall_terrain(std::string_view name) {
  constexpr std::string_view walls[] = {"DragonsTeeth", "DragonsTeeth_Core", "Fortification", "Fortification_Core"};
  return std::any_of(std::begin(walls), std::end(walls), [&](auto wall) { return same_letters(wall, name); });
}

LoadError missing(std::string_view name) { return {8, "feature definition is missing: " + std::string(name)}; }

// Only the lowest bit counts.
bool bit(const TextKeys& keys, const char* key, i32 fallback = 0) {
  // So 2 reads as off and 3 as on. The fallback for an absent key goes through the same mask.
  return tdf::get_int(keys.block(), key, fallback) & 1;
}
// Numbers too big for the field lose their upper bits instead of being clamped: a height of 300
// becomes 44 in a u8.
template <class T>
T low_part(const TextKeys& keys, const char* key) {
  return static_cast<T>(tdf::get_int(keys.block(), key, 0));
}

// Fills the field without an end mark.
template <std::size_t size>
void fill_text(char (&field)[size], std::string_view text) {
  // Clearing the whole field first lets load_sprites compare two fields in full, with no old bytes
  // behind the text. Text that fills the field leaves no zero at its end, so readers must stop at
  // the field's size.
  std::fill_n(field, size, '\0');
  std::copy_n(text.begin(), std::min(text.size(), size), field);
}

// Ties a text key to the field that takes its sequence. A further row in the table below is enough
// for load_sprites to read another one.
struct SequenceKey {
  const char* key;
  u32 FeatureDef::*field;
  bool once;
};
constexpr SequenceKey sequence_keys[] = {
    {"seqname", &FeatureDef::seq_name, false},
    {"seqnameshad", &FeatureDef::seq_name_shadow, false},
    {"seqnameburn", &FeatureDef::seq_burn, true},
    {"seqnameburnshad", &FeatureDef::seq_burn_shadow, true},
    {"seqnamedie", &FeatureDef::seq_die, true},
    {"seqnamedieshad", &FeatureDef::seq_die_shadow, true},
    {"seqnamereclamate", &FeatureDef::seq_reclamate, true},
    {"seqnamereclamateshad", &FeatureDef::seq_reclamate_shadow, true},
};

// Definitions that share a sprite file take it from the first one, if their record has room for its whole name.
void load_sprites(FeatureDef& def, const FeatureDefTable& table, const TextKeys& keys, const FeatureDefHost* host) {
  const std::string file = keys.text("filename", longest_reference);
  fill_text(def.gaf_file, file);
  // A name that was cut could equal another cut name though the files differ, so such a definition
  // loads its own archive.
  const bool whole_name = file.size() < sizeof def.gaf_file;
  const auto known = std::find_if(table.begin(), table.end(), [&](const FeatureDef& other) {
    // Records that share have their file name replaced, so the search lands on the one that loaded
    // the archive.
    return whole_name && (other.flags & feature_flag_sprite) &&
           std::equal(def.gaf_file, std::end(def.gaf_file), other.gaf_file);
  });
  u32 archive = 0;
  if (known != table.end()) {
    // The archive is needed just to look up the sequences below; it is not stored in the sharing
    // record.
    archive = known->gaf_archive;
    fill_text(def.gaf_file, shared_file);
  } else if (host && host->load_archive) {
    archive = def.gaf_archive = host->load_archive(host->user, file.c_str());
  }
  for (const SequenceKey& sequence : sequence_keys) {
    const std::string name{keys.text(sequence.key)};
    if (!name.empty() && host && host->find_sequence) {
      def.*sequence.field = host->find_sequence(host->user, archive, name.c_str(), sequence.once);
    }
  }
}

// Puts the picture and its shadow at frame 0, each with its own timer and loop setting. It has to
// run after load_sprites, which finds the sequences it starts from.
void start_animations(FeatureDef& def, const FeatureDefHost* host) {
  if (!(def.flags & feature_flag_animating) || !host || !host->sequence_info) return;
  if (def.seq_name) {
    const SequenceInfo info = host->sequence_info(host->user, def.seq_name, 0);
    def.anim_frame = 0, def.anim_timer = info.frame_ticks, def.anim_loop = info.loops, def.anim_sequence = def.seq_name;
  }
  if (def.seq_name_shadow) {
    const SequenceInfo info = host->sequence_info(host->user, def.seq_name_shadow, 0);
    def.shadow_frame = 0, def.shadow_timer = info.frame_ticks, def.shadow_loop = info.loops;
    def.shadow_sequence = def.seq_name_shadow;
  }
}

u16 read_flags(const TextKeys& keys, std::string_view name) {
  constexpr struct {
    const char* key;
    u16 flag;
    i32 fallback;
  } flag_keys[] = {
      {"animating", feature_flag_animating, 0},
      {"animtrans", feature_flag_anim_trans, 0},
      {"shadtrans", feature_flag_shad_trans, 0},
      {"flamable", feature_flag_flamable, 0},
      {"geothermal", feature_flag_geothermal, 0},
      {"blocking", feature_flag_blocking, 0},
      {"reclaimable", feature_flag_reclaimable, 0},
      {"autoreclaimable", feature_flag_auto_reclaimable, 1},
      {"indestructible", feature_flag_indestructible, 0},
      {"nodisplayinfo", feature_flag_no_display_info, 0},
      {"nodrawundergray", feature_flag_no_draw_under_gray, 0},
  };
  u16 flags = 0;
  // The loop below can add flags but not clear them, so a wall keeps this one even if its text
  // says 0.
  if (is_wall_definition(name)) flags |= feature_flag_no_draw_under_gray;
  for (const auto& entry : flag_keys) {
    if (bit(keys, entry.key, entry.fallback)) flags |= entry.flag;
  }
  // What stays whatever happens would burn without end, and pay anew each time it is reclaimed.
  if (flags & feature_flag_indestructible) flags &= ~(feature_flag_flamable | feature_flag_reclaimable);
  return flags;
}

// Reads the terrain record straight from the text, with no host and no table, so it can serve maps
// and the catalog alike.
FeatureTerrain read_terrain(const tdf::Block* block, std::string_view name) {
  const TextKeys keys{block};
  FeatureTerrain terrain;
  terrain.footprint_x = low_part<i16>(keys, "footprintx");
  terrain.footprint_z = low_part<i16>(keys, "footprintz");
  terrain.metal = low_part<u16>(keys, "metal");
  terrain.indestructible = bit(keys, "indestructible");
  terrain.blocking = bit(keys, "blocking");
  terrain.reclaimable = bit(keys, "reclaimable");
  terrain.object = keys.text("object");
  terrain.has_object = !terrain.object.empty();
  terrain.file_name = keys.text("filename");
  terrain.sequence_name = keys.text("seqname");
  terrain.geothermal = bit(keys, "geothermal");
  terrain.animating = bit(keys, "animating");
  terrain.height = low_part<u8>(keys, "height");
  terrain.no_draw_under_grey = bit(keys, "nodrawundergray") || is_wall_terrain(name);
  return terrain;
}

// Loads the documents, hands them to use and turns a failure to load into code 6 with the message
// kept. The documents are gone when this returns, so the result of use must not point into them.
template <class T>
Loaded<T> with_documents(FeatureAssetReader& reader, auto use) {
  auto documents = load_feature_documents(reader);
  if (!documents) return LoadError{6, documents.error.message};
  return use(*documents.value);
}

}  // namespace

void FeatureDocuments::add(tdf::OwnedDocument document) {
  for (u32 i = 0; i < document.root.child_count; ++i) {
    const tdf::Block* block = document.root.children[i];  // stays where it is when the document moves
    // An existing entry is not replaced, so the first definition of a name holds: after "Tree1", a
    // later "TREE1" has the same key and is passed over.
    sections.emplace(base::lower(block->name), block);
  }
  documents.push_back(std::move(document));
}

// The block belongs to the documents, so the pointer is good for as long as they live. Null means
// there is no such section.
const tdf::Block* find_feature_section(const FeatureDocuments& documents, std::string_view name) {
  const auto found = documents.sections.find(base::lower(name));
  return found == documents.sections.end() ? nullptr : found->second;
}

// Rows beyond 32767 come back as negative numbers, and callers must cast to u16: row 40000 returns
// as -25536 and casts back to 40000. Just row 65535 would look like -1, and the limit on the
// search keeps it out.
i16 find_feature_index(std::span<const FeatureDef> definitions, std::string_view name) {
  definitions = definitions.first(std::min(definitions.size(), max_features));
  const auto found = std::find_if(definitions.begin(), definitions.end(),
                                  [&](const FeatureDef& def) { return same_letters(text_of(def.name), name); });
  return found == definitions.end() ? i16{-1} : static_cast<i16>(found - definitions.begin());
}

// Appends a row even if the name is already in the table; find_or_load_feature is the one that
// looks first. The record is built apart and added last, so a failure leaves the table as it was.
// Adding may move the rows, which makes references into the table invalid.
Loaded<u16> load_feature_def(FeatureDefTable& table, const FeatureDocuments& documents, std::string_view name,
                             const FeatureDefHost* host) {
  const tdf::Block* block = find_feature_section(documents, name);
  if (!block) return missing(name);
  if (table.size() >= max_features) return LoadError{2, "feature table is full"};
  const TextKeys keys{block};
  FeatureDef def;
  data::defs::set_text(def.name, name);
  fill_text(def.description, keys.text("description"));
  def.footprint_x = low_part<i16>(keys, "footprintx");
  def.footprint_z = low_part<i16>(keys, "footprintz");
  def.height = low_part<u8>(keys, "height");
  def.flags = read_flags(keys, name);
  if (const std::string object = keys.text("object", longest_reference); !object.empty()) {
    if (host && host->load_model) def.model = host->load_model(host->user, object.c_str());
  } else {
    // The flag has to be in the record that is stored, since later definitions with the same file
    // look for it before sharing.
    def.flags |= feature_flag_sprite;
    load_sprites(def, table, keys, host);
  }
  def.spread_chance = low_part<u8>(keys, "spreadchance");
  def.reproduce = low_part<u8>(keys, "reproduce");
  def.reproduce_area = low_part<u8>(keys, "reproducearea");
  def.metal = low_part<u16>(keys, "metal");
  def.energy = low_part<u16>(keys, "energy");
  def.damage = keys.whole<i16>("damage");
  // The text gives seconds and the field holds ticks; a fraction of a tick is dropped.
  def.spark_time = static_cast<i16>(trunc_i64(tdf::get_double(block, "sparktime", 0) * ticks_a_second, 0));
  const std::string weapon = keys.text("burnweapon", longest_reference);
  if (!weapon.empty() && host && host->find_weapon) def.burn_weapon = host->find_weapon(host->user, weapon.c_str());
  start_animations(def, host);
  table.push_back(def);
  return static_cast<u16>(table.size() - 1);
}

Loaded<u16> find_or_load_feature(FeatureDefTable& table, const FeatureDocuments& documents, std::string_view name,
                                 const FeatureDefHost* host) {
  const i16 known = find_feature_index(table, name);
  // Comparing with -1 before the cast keeps high rows, which are negative as i16, from being taken
  // for missing ones.
  return known == -1 ? load_feature_def(table, documents, name, host) : static_cast<u16>(known);
}

std::optional<LoadError> init_feature_table(FeatureDefTable& table, const formats::tnt::Map& map,
                                            const FeatureDocuments& documents, const FeatureDefHost* host) {
  table.clear();
  for (const formats::tnt::FeatureRecord& feature : map.features) {
    // Loads without looking for known names, so row n is feature n of the map even if the map
    // lists a name twice. On failure the rows loaded so far stay in the table.
    if (const auto loaded = load_feature_def(table, documents, feature.name, host); !loaded) return loaded.error;
  }
  return std::nullopt;
}

// Fills in what a feature turns into when it dies, is reclaimed or burns, loading kinds the map
// did not list. Added rows are reached by the same loop and get their own links: a tree at row 0
// may add its burnt form as row 1, which then adds ashes as row 2. Names already known are reused,
// so features that lead back to each other do not go on for ever. It needs the documents that the
// table was loaded from.
void load_feature_links(FeatureDefTable& table, const FeatureDocuments& documents, const FeatureDefHost* host) {
  constexpr std::pair<const char*, i16 FeatureDef::*> links[] = {{"featuredead", &FeatureDef::dead_feature},
                                                                 {"featurereclamate", &FeatureDef::reclamate_feature},
                                                                 {"featureburnt", &FeatureDef::burnt_feature}};
  for (std::size_t i = 0; i < table.size(); ++i) {  // grows with what features leave behind
    // Copied, because loading a link can grow the table and move the row that the text lies in.
    // For the same reason the row is reached by index each time.
    const std::string name{text_of(table[i].name)};
    const tdf::Block* block = find_feature_section(documents, name);
    for (const auto& [key, field] : links) {
      // Set before anything else, so that an absent key or a failed load leaves "nothing" in the
      // field.
      table[i].*field = -1;
      const std::string_view left = tdf::find_text(block, key).substr(0, longest_reference);
      if (left.empty()) continue;
      if (const auto loaded = find_or_load_feature(table, documents, left, host)) {
        // Stores the row's 16 bits as they are, so rows above 32767 look negative, but no row can
        // come out as -1.
        table[i].*field = static_cast<i16>(*loaded.value);
      } else {
        data::warn_of_data("features", name,
                           std::string(key) + ": " + loaded.error.message + "; nothing is left of it");
      }
    }
  }
}

// Fails as a whole just when the files cannot be listed. A file that cannot be read or parsed is
// warned of and skipped. The order of the list matters, because add keeps the first definition of
// a name.
Loaded<FeatureDocuments> load_feature_documents(FeatureAssetReader& reader) {
  const auto paths = reader.list_effective_recursive("features", ".tdf");
  if (!paths) return LoadError{1, paths.error.message};
  FeatureDocuments documents;
  for (const std::string& path : *paths.value) {
    const auto file = reader.read(path);
    if (!file) {
      data::warn_of_data(path, {}, file.error.message);
      continue;
    }
    tdf::ParseError error;
    const std::string_view text{reinterpret_cast<const char*>(file.value->data()), file.value->size()};
    tdf::OwnedDocument document;
    if (document.parse(text, &error)) {
      // This comes before add, which takes the document's contents away.
      data::warn_of_swallowed_keys(path, document.root);
      documents.add(std::move(document));
    } else {
      data::warn_of_faulty_text(path, text, error);
    }
  }
  return documents;
}

// Drops features without a definition from the map's list and renumbers the cells to match. With
// A, an unknown X and B the places are 0, none and 1: cells with 2 now say 1, and cells with 1 say
// none.
void leave_out_unknown_features(formats::tnt::Map& map, std::string_view file, const FeatureDocuments& documents) {
  std::vector<u16> places;  // that the map's features will have in its list
  std::size_t known = 0;
  for (const formats::tnt::FeatureRecord& feature : map.features) {
    const bool defined = find_feature_section(documents, feature.name);
    if (!defined) data::warn_of_data(file, feature.name, "there is no such feature; it is left out");
    places.push_back(defined ? static_cast<u16>(known++) : feature_word::none);
  }
  // If nothing was dropped, the old numbers still fit and the cells need no pass.
  if (known == places.size()) return;
  std::erase_if(map.features, [&](const auto& feature) { return !find_feature_section(documents, feature.name); });
  // Words beyond the list are not feature numbers and keep their value.
  for (formats::tnt::Attribute& cell : map.attributes) cell.feature = base::at_or(places, cell.feature, cell.feature);
}

// Record n belongs to feature n of the map, so one unknown name fails the whole instead of leaving
// a gap that would shift the rest.
Loaded<std::vector<FeatureTerrain>> resolve_feature_terrain(const formats::tnt::Map& map,
                                                            const FeatureDocuments& documents) {
  std::vector<FeatureTerrain> terrains;
  for (const formats::tnt::FeatureRecord& feature : map.features) {
    const tdf::Block* block = find_feature_section(documents, feature.name);
    if (!block) return missing(feature.name);
    terrains.push_back(read_terrain(block, feature.name));
  }
  return terrains;
}

Loaded<std::vector<FeatureTerrain>> resolve_feature_terrain(const formats::tnt::Map& map, FeatureAssetReader& reader) {
  return with_documents<std::vector<FeatureTerrain>>(
      reader, [&](const FeatureDocuments& documents) { return resolve_feature_terrain(map, documents); });
}

// Goes through the documents and not the index of sections, which gives the features in the order
// they were loaded.
Loaded<std::vector<NamedFeature>> load_feature_catalog(const FeatureDocuments& documents) {
  std::vector<NamedFeature> features;
  for (const tdf::OwnedDocument& document : documents.documents) {
    for (u32 i = 0; i < document.root.child_count; ++i) {
      const tdf::Block* block = document.root.children[i];
      // Comparing blocks and not names lists a feature once, with the same definition that a
      // lookup by name would find.
      if (find_feature_section(documents, block->name) != block) continue;  // an earlier one holds
      features.push_back({block->name, read_terrain(block, block->name)});
    }
  }
  return features;
}

// Loads the documents just for this call; a caller that already has them can use the other
// overload and spare the reading.
Loaded<std::vector<NamedFeature>> load_feature_catalog(FeatureAssetReader& reader) {
  return with_documents<std::vector<NamedFeature>>(
      reader, [](const FeatureDocuments& documents) { return load_feature_catalog(documents); });
}

}  // namespace zq::sim::map_runtime
