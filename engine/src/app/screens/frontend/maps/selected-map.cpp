/*
 * Holds the one selected map in the runtime and answers questions about it. `select_map` reads the
 * terrain and the description, the latter twice: as metadata and as a document with all its keys.
 * `map_player_capacity` then chooses the section for a number of players and derives the start
 * markers from it. The lookups at the end read either the header or the section named by
 * `schema_name`, so they depend on a map having been selected before.
 */
#include "app/screens/frontend/maps/selected-map.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "app/core/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "formats/decoded.h"

namespace zq::app {
namespace {

constexpr std::size_t most_text = 255;
constexpr i32 start_position = sim::unit_spawn::StartMarker::start_position;

// Only a view: the file must outlive it.
std::string_view text_of(const AssetData& file) {
  return {reinterpret_cast<const char*>(file.bytes.data()), file.bytes.size()};
}

const formats::tdf::Block* header(const SelectedMap& map) {
  return map.scenario ? formats::tdf::find_child(&map.scenario->root, "GlobalHeader") : nullptr;
}

// Null until a scenario is loaded and `schema_name` is set, which `select_map` doesn't do.
const formats::tdf::Block* schema(const SelectedMap& map) {
  const auto* block = header(map);
  return block && !map.schema_name.empty() ? formats::tdf::find_child(block, map.schema_name.c_str()) : nullptr;
}

// Some map makers write out all goals, also those that nobody has set. An empty one is none.
std::optional<std::string> value_of(const formats::tdf::Block* block, const char* key) {
  std::string text{formats::tdf::find_text(block, key)};
  if (text.empty()) return {};
  // A text of 255 bytes passes, one of 256 throws.
  if (text.size() > most_text) throw std::runtime_error("OTA scenario text exceeds 255 bytes");
  return text;
}

}  // namespace

SelectedMap& selected_map(Runtime& runtime) { return runtime.selected_map.make(); }

bool select_map(Runtime& runtime, const std::string& name) {
  SelectedMap& map = selected_map(runtime);
  // The flag is cleared by every call, whatever the name, so a reading is spared once at most: the
  // first call for a map reads it, the second reuses it, the third reads again. The markers go in
  // either case and come back with `map_player_capacity`.
  if (std::exchange(map.fresh, false) && map.name == name) {
    map.start_markers.clear();
    return true;
  }
  const std::string base = "maps/" + name;
  auto terrain_file = runtime.assets.try_read(base + ".tnt");
  const auto description_file = runtime.assets.try_read(base + ".ota");
  if (!terrain_file || !description_file) {
    // Missing metadata is what marks the map as not selected; name, terrain and scenario keep
    // their old values.
    map.metadata.reset();
    map.start_markers.clear();
    return false;
  }
  auto metadata =
      ui::decoded::require(formats::ota::parse(text_of(*description_file)), "cannot parse selected map metadata");
  // Two players are the least that makes a map multiplayer, so the test asks for them.
  if (!formats::ota::select_multiplayer_schema(metadata, 2)) {
    map.metadata.reset();
    map.start_markers.clear();
    return false;
  }
  auto terrain =
      ui::decoded::require(formats::tnt::parse(std::move(terrain_file->bytes)), "cannot parse selected map terrain");
  formats::tdf::OwnedDocument scenario;
  formats::tdf::ParseError error;
  if (!scenario.parse(text_of(*description_file), &error)) {
    throw std::runtime_error("cannot parse selected scenario definitions: " + formats::tdf::describe(error));
  }
  // Everything has been parsed into locals by now. A damaged file throws before this point and
  // leaves the earlier map whole.
  map.metadata = std::move(metadata);
  map.scenario = std::move(scenario);
  map.terrain = std::move(terrain);
  map.name = name;
  map.start_markers.clear();
  map.fresh = true;
  return true;
}

i32 map_player_capacity(Runtime& runtime, u32 wanted) {
  SelectedMap& map = selected_map(runtime);
  map.players = wanted;
  const auto* schema = map.metadata ? formats::ota::select_multiplayer_schema(*map.metadata, wanted) : nullptr;
  if (!schema) return 0;
  map.start_markers.clear();
  // Players take the positions one after the other, though a map may leave numbers out.
  for (const auto& start : schema->starts) {
    // A start's place is the number of starts before it, so the numbers 1, 3 and 7 become 0, 1 and
    // 2. Equal numbers are told apart by their order in the section, which keeps two players from
    // sharing a place.
    const auto before = std::ranges::count_if(schema->starts, [&](const auto& other) {
      return other.number < start.number || (other.number == start.number && &other < &start);
    });
    map.start_markers.push_back({start_position, static_cast<i32>(before), start.x, start.z});
  }
  return static_cast<i32>(sim::unit_spawn::count_start_positions(map.start_markers));
}

i32 scenario_integer(Runtime& runtime, const char* key, i32 fallback) {
  return formats::tdf::get_int(header(selected_map(runtime)), key, fallback);
}

std::optional<std::string> scenario_value(Runtime& runtime, const char* key) {
  return value_of(header(selected_map(runtime)), key);
}

std::string scenario_text(Runtime& runtime, const char* key) { return scenario_value(runtime, key).value_or(""); }

const formats::tdf::Block* schema_section(Runtime& runtime) { return schema(selected_map(runtime)); }

i32 schema_integer(Runtime& runtime, const char* key, i32 fallback) {
  return formats::tdf::get_int(schema(selected_map(runtime)), key, fallback);
}

}  // namespace zq::app
