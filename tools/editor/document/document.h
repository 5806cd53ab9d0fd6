// Document: one map with its mission, as the editor holds it. What fails throws an std::runtime_error with a sentence.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <span>

#include "editor/document/section-tree.h"
#include "formats/tnt.h"

namespace kry::editor {

inline constexpr int cell_size = 16;  // world units
inline constexpr unsigned tile_side = 32, tile_bytes = tile_side * tile_side, max_tiles = 65536;
inline constexpr int max_brush_radius = 64;

// A cell's feature. The layout with metal keeps it in one byte, whose last four values are markers.
inline constexpr std::uint16_t no_feature = 0xFFFF, no_feature_byte = 255, max_features_with_metal = 252;

struct State {
  zq::formats::tnt::Map map;
  Node mission;
  std::string map_id = "untitled";
  std::string briefing;
  std::string faction = "ARM";
  std::vector<std::string> following;  // the campaign's next maps
  std::vector<std::string> sources;    // where the map and its tiles came from

  const Node* find_header() const { return mission.find("GlobalHeader"); }
  const Node* find_schema(int n) const;
  void add_source(std::string text);
};

// Players of a schema's units. A mission is played by the first two; nobody's are neutral.
inline constexpr int mission_players = 2, last_player = 10, neutral_player = 11;
int player_of(const Node& unit);
bool for_skirmishes(const Node& schema);
// With which a mission's player begins. The first has the campaign's side, the second the other one.
const char* commander_of(std::string_view faction, int player);
const Node* start_of(const Node& schema, int player);

// What a schema places, each in a section of its own.
inline constexpr std::string_view placement_kinds[] = {"units", "features", "specials"};

// In world units. The game reads the place of a feature in cells, and so it is stored.
struct Place {
  std::int64_t x = 0, z = 0;
  auto operator<=>(const Place&) const = default;
};
Place place_of(std::string_view kind, const Node& entry, int fallback = 0);

enum class Brush : std::uint8_t { raise, lower, smooth, flatten, tile, feature, erase_feature, metal };

struct Issue {
  static constexpr int warning = 0, error = 1;
  int severity = warning;
  std::string message;
};
using Lookup = std::function<bool(std::string_view kind, std::string_view name)>;  // "unit", "feature" or "map"
void refuse_errors(const std::vector<Issue>& issues);                              // throws the first

// The keys of victory and defeat, each with a value to begin with.
std::vector<std::pair<std::string, std::string>> objective_templates();

struct Document : State {
  struct History {
    State state;
    std::string name;
    std::uint64_t revision = 0;
  };
  using Steps = std::vector<std::shared_ptr<const History>>;  // shared, since every job copies the document

  std::filesystem::path path;
  Steps undo_stack, redo_stack;
  std::uint64_t revision = 0, saved_revision = 0, next_revision = 1;
  std::shared_ptr<const History> pending;

  static Document create(unsigned width, unsigned height);
  Node& header() { return mission.child("GlobalHeader"); }
  Node& schema(int n) { return header().child("Schema " + std::to_string(n)); }

  // In world units.
  void place_start(int schema, int player, int x, int z);
  void place_unit(int schema, std::string unit, int player, int x, int z);
  void place_feature(int schema, std::string feature, int x, int z);
  void delete_placement(int schema, int x, int z, int radius);

  // brushes.cpp; in cells.
  void apply_brush(Brush brush, int x, int z, int radius, int strength, int value, bool mirror_x, bool mirror_z);

  // terrain-bytes.cpp
  std::vector<std::uint8_t> terrain_bytes() const;

  // map-import.cpp
  static Document import_map(const std::filesystem::path& tnt, const std::filesystem::path& ota);
  static Document import_data(std::span<const std::uint8_t> tnt, std::string_view ota, std::string id,
                              std::vector<std::string> source_paths);

  // project-folder.cpp
  void write_package(const std::filesystem::path& folder) const;
  void save(const std::filesystem::path& destination, bool remember);
  static Document open(const std::filesystem::path& folder);
  void export_package(const std::filesystem::path& destination) const;

  // validation.cpp
  std::vector<Issue> validate(const Lookup& lookup = {}) const;

  // history.cpp. All that changes between the first two is one step.
  void checkpoint(std::string name);
  void finish_edit();
  bool dirty() const { return revision != saved_revision; }
  bool can_undo() const { return !undo_stack.empty(); }
  bool can_redo() const { return !redo_stack.empty(); }
  std::string undo_name() const { return can_undo() ? undo_stack.back()->name : ""; }
  std::string redo_name() const { return can_redo() ? redo_stack.back()->name : ""; }
  bool undo();
  bool redo();
};

// A cell and its images across the middle of the map, each once, by x and then z.
std::vector<std::pair<int, int>> mirrored_cells(const zq::formats::tnt::Map& map, int x, int z, bool mirror_x,
                                                bool mirror_z);

}  // namespace kry::editor
