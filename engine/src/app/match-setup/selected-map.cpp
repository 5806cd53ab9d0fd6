/*
 * Reads a map's terrain and description from the asset store into the one SelectedMap the runtime
 * holds, then answers questions from it. select_map works on local values and moves them in at the
 * end, so the queries after it see parts of the same map. Capacity comes from the parsed metadata,
 * header texts from the scenario document.
 */
#include "app/match-setup/selected-map.h"

#include <stdexcept>

#include "app/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "formats/decoded.h"

namespace zq::app {
namespace {

constexpr std::size_t most_text = 255;

// The view borrows the file's bytes, so the AssetData must outlive it.
std::string_view text_of(const AssetData& file) {
  return {reinterpret_cast<const char*>(file.bytes.data()), file.bytes.size()};
}

}  // namespace

SelectedMap& selected_map(Runtime& runtime) { return runtime.selected_map.make(); }

bool select_map(Runtime& runtime, const std::string& name) {
  SelectedMap& map = selected_map(runtime);
  const std::string base = "maps/" + name;
  const auto terrain_file = runtime.assets.try_read(base + ".tnt");
  const auto description_file = runtime.assets.try_read(base + ".ota");
  if (!terrain_file || !description_file) {
    map.metadata.reset();
    return false;
  }
  auto metadata =
      ui::decoded::require(formats::ota::parse(text_of(*description_file)), "cannot parse selected map metadata");
  // The schema found isn't kept; map_player_capacity chooses again for the number it is asked
  // about.
  if (!formats::ota::select_multiplayer_schema(metadata, 2)) {
    map.metadata.reset();
    return false;
  }
  auto terrain = ui::decoded::require(formats::tnt::parse(terrain_file->bytes), "cannot parse selected map terrain");
  formats::tdf::OwnedDocument scenario;
  formats::tdf::ParseError error;
  if (!scenario.parse(text_of(*description_file), &error)) {
    throw std::runtime_error("cannot parse selected scenario definitions: " + formats::tdf::describe(error));
  }
  // Nothing is stored before every parse has succeeded, so an exception above leaves the former
  // selection whole.
  map.metadata = std::move(metadata);
  map.scenario = std::move(scenario);
  map.terrain = std::move(terrain);
  map.name = name;
  return true;
}

i32 map_player_capacity(Runtime& runtime, u32 wanted) {
  const SelectedMap& map = selected_map(runtime);
  const auto* schema = map.metadata ? formats::ota::select_multiplayer_schema(*map.metadata, wanted) : nullptr;
  return schema ? static_cast<i32>(schema->starts.size()) : 0;
}

std::string scenario_text(Runtime& runtime, const char* key) {
  const SelectedMap& map = selected_map(runtime);
  if (!map.scenario) return {};
  const auto* header = formats::tdf::find_child(&map.scenario->root, "GlobalHeader");
  const char* value = formats::tdf::find_value(header, key);
  // A missing key counts as an empty text. 255 bytes still pass, 256 throw.
  const std::string text = value ? value : "";
  if (text.size() > most_text) throw std::runtime_error("OTA scenario text exceeds 255 bytes");
  return text;
}

}  // namespace zq::app
