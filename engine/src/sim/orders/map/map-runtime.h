// Map runtime: the kinds of feature a map holds, and the map as the match walks, builds and sees on it.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/numbers.h"
#include "data/legacy-defs.h"
#include "data/loaded.h"
#include "formats/tdf.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/orders/map/spatial-state.h"
#include "sim/rules/sight/visibility-state.h"

namespace zq::formats::tnt {
// Declared only, since references are all this header needs; code that looks inside has to include
// the full definition.
struct Map;
}
namespace zq::formats::gaf {
struct Archive;
}

namespace zq::sim::map_runtime {

// The texts of all features, and where each one stands; of equal names the first holds.
struct FeatureDocuments {
  std::vector<formats::tdf::OwnedDocument> documents;
  // The pointers own nothing, so the blocks have to outlive this table.
  std::unordered_map<std::string, const formats::tdf::Block*> sections;  // by name in lower case

  void add(formats::tdf::OwnedDocument document);
};

using data::Loaded;
using data::LoadError;

using FeatureDefTable = std::vector<FeatureDef>;  // the place of a record is its feature id

struct SequenceInfo {
  u16 frame_count = 0;
  u8 loops = 0;
  u16 frame_ticks = 0;
};

// Each may be absent and then answers 0.
struct FeatureDefHost {
  // Handed back unchanged as the first argument of each callback, so the host can find its own
  // state.
  void* user = nullptr;
  u32 (*load_archive)(void* user, const char* file) = nullptr;
  u32 (*find_sequence)(void* user, u32 archive, const char* name, bool once) = nullptr;
  u32 (*load_model)(void* user, const char* object) = nullptr;
  i32 (*find_weapon)(void* user, const char* name) = nullptr;
  SequenceInfo (*sequence_info)(void* user, u32 sequence, u32 frame) = nullptr;
};

// Access to the game's files goes through this interface, and both calls report failure in their
// result instead of throwing it away.
struct FeatureAssetReader {
  virtual ~FeatureAssetReader() = default;
  virtual Loaded<std::vector<std::string>> list_effective_recursive(std::string_view folder,
                                                                    std::string_view pattern) = 0;
  virtual Loaded<std::vector<u8>> read(std::string_view path) = 0;
};

// What a kind of feature does to the ground. In the table given to prepare, the place of an entry
// is the feature id that the plots hold.
struct FeatureTerrain {
  i16 footprint_x = 0, footprint_z = 0;
  // Metal above or below 0 on an indestructible feature makes it a deposit, which sets the metal
  // of the ground under its footprint.
  f32 metal = 0;
  // has_object decides how the feature is shown: with it, object names the model; without it,
  // file_name and sequence_name must both be filled for the feature to be listed as placed.
  bool indestructible = false, blocking = false, reclaimable = false, has_object = false;
  std::string object, file_name, sequence_name;
  bool geothermal = false, animating = false;
  // Goes to feature_height of each plot under the feature.
  u8 height = 0;
  bool no_draw_under_grey = false;
};

struct NamedFeature {
  std::string name;
  FeatureTerrain terrain;
};

using CollisionPlot = spatial_state::Plot;

// One feature laid on the map that has something to show. Column and row are those of its first
// plot, and height is the map's height there, not that of the feature kind.
struct PlacedFeature {
  std::string object, file_name, sequence_name;
  i32 column = 0, row = 0;
  i16 footprint_x = 0, footprint_z = 0;
  u8 height = 0, reclaimable = 0;
  f32 metal = 0;
  u8 animating = 0;
};

struct PreparedMap {
  // The same values as plot_metal in plots, row by row. It is a copy, so a later change to one
  // does not reach the other.
  std::vector<u8> plot_metal;
  // Row by row, width times height of them; the plot at column 3 and row 2 of a map 64 wide is
  // number 131.
  std::vector<CollisionPlot> plots;
  std::vector<visibility_state::SightMask> sight_masks;
  i32 tiles_across = 0, tiles_down = 0;  // 32 world units each
  // In the order in which they were laid, by row and then by column.
  std::vector<PlacedFeature> features;
};

const formats::tdf::Block* find_feature_section(const FeatureDocuments& documents, std::string_view name);
i16 find_feature_index(std::span<const FeatureDef> definitions, std::string_view name);  // -1: none
Loaded<u16> load_feature_def(FeatureDefTable& table, const FeatureDocuments& documents, std::string_view name,
                             const FeatureDefHost* host);
Loaded<u16> find_or_load_feature(FeatureDefTable& table, const FeatureDocuments& documents, std::string_view name,
                                 const FeatureDefHost* host);
std::optional<LoadError> init_feature_table(FeatureDefTable& table, const formats::tnt::Map& map,
                                            const FeatureDocuments& documents, const FeatureDefHost* host);
void load_feature_links(FeatureDefTable& table, const FeatureDocuments& documents, const FeatureDefHost* host);
// Tells of files that can't be read, and does without them.
Loaded<FeatureDocuments> load_feature_documents(FeatureAssetReader& reader);
// `file` is the map's, to be named to the player.
void leave_out_unknown_features(formats::tnt::Map& map, std::string_view file, const FeatureDocuments& documents);
Loaded<std::vector<FeatureTerrain>> resolve_feature_terrain(const formats::tnt::Map& map, FeatureAssetReader& reader);
Loaded<std::vector<FeatureTerrain>> resolve_feature_terrain(const formats::tnt::Map& map,
                                                            const FeatureDocuments& documents);
Loaded<std::vector<NamedFeature>> load_feature_catalog(FeatureAssetReader& reader);
Loaded<std::vector<NamedFeature>> load_feature_catalog(const FeatureDocuments& documents);
// Errors 1 and 2 tell of sizes that don't agree, 3 to 5 of sight masks that can't be used. No
// partly filled map is returned.
Loaded<PreparedMap> prepare(const formats::tnt::Map& map, i32 surface_metal, std::span<const FeatureTerrain> terrains,
                            const formats::gaf::Archive& vismasks);

// Filled only when a feature was found; its footprint only when the table has an entry for the
// feature.
struct FeaturePlace {
  i32 column = 0, row = 0;  // first plot
  i16 footprint_x = 0, footprint_z = 0;
};
// Finds the first plot through the offsets alone and so needs no table of features.
u16 feature_word_at(std::span<const CollisionPlot> plots, u32 index, u32 width);
u16 feature_at_position(i32 x, i32 z, std::span<const CollisionPlot> plots, u32 width, u32 height,
                        std::span<const FeatureTerrain> terrains, FeaturePlace* place = nullptr);
// `height` answers whole world units for 16.16 x and z.
FixedVec3 feature_center(i32 column, i32 row, i16 footprint_x, i16 footprint_z,
                         const std::function<i32(i32 x, i32 z)>& height);
// The caller keeps frame and timer between calls. The answer is true while the animation runs, and
// false once it has ended or when it has no frames.
bool step_feature_animation(u16& frame, u16& timer, bool loops, std::span<const u16> frame_ticks);
i16 burnt_feature(const FeatureDef& definition);
i16 reclamate_feature(const FeatureDef& definition);

}  // namespace zq::sim::map_runtime
