// All definitions: everything that a match reads of a game's text files, in the order in which it does.
#pragma once

#include <stdexcept>

#include "assets/store/asset-store.h"
#include "data/asset-files.h"
#include "data/definitions/definitions.h"
#include "formats/tdf.h"
#include "sim/orders/map/map-runtime.h"
#include "support/weapon-lookup.h"

namespace zq::test {

// Adapts an AssetStore to the interface through which features are loaded. It holds a reference,
// so the store must outlive it.
struct StoreFeatures : sim::map_runtime::FeatureAssetReader {
  const AssetStore& store;
  explicit StoreFeatures(const AssetStore& from) : store(from) {}

  sim::map_runtime::Loaded<std::vector<std::string>> list_effective_recursive(std::string_view folder,
                                                                              std::string_view pattern) override {
    return store.list_effective_recursive(folder, pattern);
  }
  sim::map_runtime::Loaded<std::vector<u8>> read(std::string_view path) override { return store.read(path).bytes; }
};

// Loads everything in the constructor and throws when a required part fails, so an object that
// exists has passed each of those checks.
struct AllDefinitions {
  data::defs::MoveClassTable classes;
  data::defs::WeaponTable weapons;
  data::defs::SoundCategoryTable sounds;
  data::defs::SideTable sides;
  data::defs::CategoryRegistry categories;
  data::defs::UnitDefTables units;
  sim::map_runtime::FeatureDocuments feature_documents;
  sim::map_runtime::FeatureDefTable features;  // that units leave behind
  std::vector<sim::map_runtime::NamedFeature> feature_catalog;

  // The order matters. Units are loaded with the move classes, weapons and sound categories at
  // hand and look up their corpses in the feature documents, so all of these are filled first.
  // Build lists and download menus then work on the loaded units.
  explicit AllDefinitions(const AssetStore& store) {
    using namespace data::defs;
    const Files files = asset_files(store);
    need(load_move_classes(files, classes), "movement classes");
    weapon_table_init(weapons);
    need(load_weapon_defs(files, weapons, {}), "weapons");
    load_all_sounds(files, nullptr, {}, sounds);  // a match can do without them
    need(load_side_data(files, sides, nullptr), "sides");
    StoreFeatures reader{store};
    auto documents = sim::map_runtime::load_feature_documents(reader);
    need(static_cast<bool>(documents), "features");
    feature_documents = std::move(*documents.value);
    load_units(files);
    need(load_build_lists(files, units, {}), "build lists");
    need(load_download_menu(files, units, {}), "download menus");
    // Comes after load_units, whose corpse lookups have worked on `features` by then.
    sim::map_runtime::load_feature_links(features, feature_documents, nullptr);
    feature_catalog = *sim::map_runtime::load_feature_catalog(feature_documents).value;
  }

 private:
  static void need(bool loaded, const char* what) {
    if (!loaded) throw std::runtime_error(std::string("cannot load the ") + what);
  }

  void load_units(const data::defs::Files& files) {
    using namespace data::defs;
    const std::vector<std::string> names = list_files(files, directory_name(DataDirectory::units), unit_extension());
    // One record more than there are files, because records are used from index 1 on: three files
    // need four records and fill 1 to 3.
    need(unit_def_tables_allocate(units, static_cast<u32>(names.size()) + 1), "table of units");
    for (std::size_t i = 0; i < names.size(); ++i) {
      const std::string path = data_path(DataDirectory::units, names[i]);
      need(load_unit_header(files, path.c_str(), units.records[i + 1], {}), path.c_str());
    }
    // The count that comes back bounds the second pass below, which goes by the records as the
    // finalized catalog leaves them.
    units.count = unit_defs_finalize_catalog(units.records.data(), units.count);
    // Never fewer than 512: 300 units still give 512, while 700 give 700.
    category_registry_set_mask_types(categories, std::max(units.count, 512u));
    UnitDefSources sources;
    sources.move_classes = &classes;
    sources.weapons = weapon_lookup(weapons);
    sources.sound_categories = &sounds;
    sources.categories = &categories;
    sources.tables = &units;
    // The lambda captures nothing and gets `this` through the context pointer. A corpse that
    // cannot be found or loaded becomes 0xFFFF instead of an error.
    sources.corpses = {this, [](void* context, const char* name) {
                         auto& all = *static_cast<AllDefinitions*>(context);
                         const auto feature =
                             sim::map_runtime::find_or_load_feature(all.features, all.feature_documents, name, nullptr);
                         return feature ? *feature.value : u16{0xFFFF};
                       }};
    // The second pass reads the full definitions, once every header is in the table. The path
    // comes from the record's own name and not from `names`, so it holds even where the catalog's
    // order differs from the listing's.
    for (u32 i = 1; i < units.count; ++i) {
      char path[256];
      build_variant_path(files, path, sizeof path, directory_name(DataDirectory::units), units.records[i].unit_name,
                         unit_extension(), nullptr);
      need(load_unit_def(files, path, units.records[i], sources), path);
    }
  }
};

}  // namespace zq::test
