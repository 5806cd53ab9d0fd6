/*
 * Fills the match content with the chosen map's features and ground in two passes. The first reads
 * the feature definitions, settles which features the map keeps, builds the feature table and
 * prepares the ground with the sight masks. The second follows the links between features, reads
 * the catalogue and works out altitude cells and sight patterns. It relies on the documents and
 * the table that the first left in the match content, so the two can't be swapped.
 */
#include "app/match/setup/terrain.h"

#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/loading-screen.h"
#include "app/match/setup/match-content.h"
#include "app/screens/campaign/mission-services.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "assets/store/asset-store.h"
#include "data/asset-files.h"
#include "sim/rules/sight/sight-tables.h"

namespace zq::app {
namespace {

namespace map_runtime = sim::map_runtime;

constexpr const char* sight_masks = "anims/vismasks.gaf";

// Hands out the loaded value, or throws with `what` in front of the reason. The overload below
// does the same for steps that only report an error.
template <class T>
T need(map_runtime::Loaded<T> loaded, const char* what) {
  if (!loaded) throw std::runtime_error(std::string(what) + ": " + loaded.error.message);
  return std::move(*loaded.value);
}

void need(const std::optional<map_runtime::LoadError>& error, const char* what) {
  if (error) throw std::runtime_error(std::string(what) + ": " + error->message);
}

// A missing file isn't told apart here: the parser gets no bytes, and its answer decides whether
// loading stops.
formats::gaf::Archive read_sight_masks(const AssetStore& assets) {
  const auto file = assets.try_read(sight_masks);
  auto parsed = formats::gaf::parse(file ? std::span<const u8>{file->bytes} : std::span<const u8>{},
                                    formats::gaf::PixelData::decode, 65535);
  if (!parsed) throw std::runtime_error(std::string("cannot parse visibility masks: ") + parsed.error.message);
  return std::move(*parsed.value);
}

}  // namespace

void load_match_terrain(Runtime& runtime) {
  MatchContent& content = match_content(runtime);
  formats::tnt::Map& map = *selected_map(runtime).terrain;
  content.feature_art = {};
  content.features.clear();
  content.feature_documents = need(load_feature_tdf_set(runtime.assets), "cannot load feature definitions");
  // This changes the selected map itself, and has to come before the features are resolved and the
  // table is built, as both read the map.
  map_runtime::leave_out_unknown_features(map, "maps/" + selected_map(runtime).name + ".tnt",
                                          content.feature_documents);
  const auto ground =
      need(map_runtime::resolve_feature_terrain(map, content.feature_documents), "cannot resolve map features");
  const auto host = feature_def_host(runtime);
  need(map_runtime::init_feature_table(content.features, map, content.feature_documents, &host),
       "cannot load map feature table");
  load_mission_features(runtime, host);
  set_load_progress(runtime, LoadingBar::terrain, 45);

  content.ground = need(
      map_runtime::prepare(map, schema_integer(runtime, "SurfaceMetal", 0), ground, read_sight_masks(runtime.assets)),
      "cannot prepare map runtime");
}

void link_match_terrain(Runtime& runtime) {
  MatchContent& content = match_content(runtime);
  const auto host = feature_def_host(runtime);
  map_runtime::load_feature_links(content.features, content.feature_documents, &host);
  set_load_progress(runtime, LoadingBar::animation, 20);
  content.feature_catalog =
      need(map_runtime::load_feature_catalog(content.feature_documents), "cannot load feature catalog");

  const formats::tnt::Map& map = *selected_map(runtime).terrain;
  // One height for each map attribute, in the same order, so a cell's index serves both lists.
  std::vector<u8> heights;
  heights.reserve(map.attributes.size());
  for (const auto& attribute : map.attributes) heights.push_back(attribute.height);
  content.altitude_cells = sim::visibility_state::build_altitude_cells(
      heights, static_cast<i32>(map.width), static_cast<i32>(map.height), static_cast<u8>(map.sea_level));
  content.sight_patterns = sim::visibility_state::load_sight_tables(data::defs::asset_files(runtime.assets));
}

}  // namespace zq::app
