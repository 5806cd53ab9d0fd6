#include "editor/controller.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <sstream>
#include <stdexcept>
#include <tuple>

#include "base/ascii.h"
#include "editor/document/map-import.h"

namespace kry::editor::native {
namespace {

constexpr std::pair<const char*, int Settings::*> schema_numbers[] = {
    {"SurfaceMetal", &Settings::surface_metal},     {"HumanMetal", &Settings::human_metal},
    {"HumanEnergy", &Settings::human_energy},       {"ComputerMetal", &Settings::computer_metal},
    {"ComputerEnergy", &Settings::computer_energy},
};

const std::string allowed_in_ids = "Use 1 to " + std::to_string(max_identifier_bytes) + " of A-Z, a-z, 0-9, _ and -";

std::vector<std::string> following_of(const std::string& text) {
  constexpr const char* blanks = " \t\r\n";
  std::vector<std::string> ids;
  std::istringstream pieces{text};
  for (std::string id; std::getline(pieces, id, ',');) {
    id.erase(0, id.find_first_not_of(blanks)).erase(id.find_last_not_of(blanks) + 1);
    if (id.empty()) continue;
    if (!valid_identifier(id)) throw std::runtime_error("Invalid following map ID. " + allowed_in_ids);
    ids.push_back(id);
  }
  return ids;
}

void take_map_id(State& state, const std::string& id) {
  if (!valid_identifier(id)) throw std::runtime_error("Invalid map ID. " + allowed_in_ids);
  state.map_id = id;
}

void take_faction(State& state, const std::string& faction) {
  if (faction != "ARM" && faction != "CORE" && faction != "ALL")
    throw std::runtime_error("Faction must be ARM, CORE or ALL");
  state.faction = faction;
}

std::optional<Brush> brush_of(int tool) {
  constexpr std::pair<Tool, Brush> brushes[] = {
      {raise_terrain, Brush::raise},
      {lower_terrain, Brush::lower},
      {smooth_terrain, Brush::smooth},
      {flatten_terrain, Brush::flatten},
      {paint_tile, Brush::tile},
      {paint_metal, Brush::metal},
      {paint_terrain_feature, Brush::feature},
      {erase_terrain_feature, Brush::erase_feature},
  };
  const auto found = std::ranges::find(brushes, tool, &std::pair<Tool, Brush>::first);
  return found == std::end(brushes) ? std::nullopt : std::optional{found->second};
}

// A name that the game doesn't have is refused with those that begin most like it. Without the game all are taken.
void check_name(const std::set<std::string>* known, const std::string& what, const std::string& name) {
  constexpr std::size_t most_names = 24;
  if (known ? known->contains(zq::base::lower(name)) : !name.empty()) return;
  std::string text = name.empty() ? "Enter a " + what + " definition name" : "The game has no " + what + ' ' + name;
  if (!known) throw std::runtime_error(text);
  std::string start = zq::base::lower(name);
  const auto like_it = [&](const std::string& one) { return one.starts_with(start); };
  while (std::ranges::none_of(*known, like_it) && !start.empty()) start.pop_back();
  std::size_t count = 0;
  for (const std::string& one : *known | std::views::filter(like_it)) {
    if (++count <= most_names) text += (count == 1 ? ". It has " : ", ") + one;
  }
  if (count > most_names) text += " and " + std::to_string(count - most_names) + " more";
  throw std::runtime_error(text);
}

void check_player(const Stroke& stroke) {
  if (stroke.player >= 1 && stroke.player <= (stroke.tool == place_unit ? neutral_player : last_player)) return;
  throw std::runtime_error("The player slot is 1 to 10. Units can also be neutral, with slot 11");
}

void check_tile(const Document& document, int tile) {
  const auto tiles = static_cast<int>(document.map.tile_count);
  if (tile >= 0 && tile < tiles) return;
  throw std::runtime_error("This map has no tile " + std::to_string(tile) + ". Its tiles are 0 to " +
                           std::to_string(tiles - 1));
}

// The named feature joins those of the map when it is new there; without a name the number counts.
int terrain_feature(Document& document, const Catalog* catalog, const Stroke& stroke) {
  auto& features = document.map.features;
  if (stroke.feature.empty()) {
    if (stroke.value >= 0 && stroke.value < std::ssize(features)) return stroke.value;
    throw std::runtime_error("This map has no terrain feature " + std::to_string(stroke.value) +
                             ". Enter a feature definition name");
  }
  const auto found =
      std::ranges::find_if(features, [&](const auto& one) { return zq::base::same_letters(one.name, stroke.feature); });
  const auto index = found - features.begin();
  if (found == features.end()) {
    check_name(catalog ? &catalog->features : nullptr, "feature", stroke.feature);
    features.push_back({static_cast<zq::u32>(index), stroke.feature});
  }
  return static_cast<int>(index);
}

// It depends on the cell alone, so scattering twice adds nothing.
bool scattered_on(int x, int z) {
  return (static_cast<std::uint32_t>(x) * 73856093u ^ static_cast<std::uint32_t>(z) * 19349663u) % 13 == 0;
}

// Whether a point lies within `radius` of the way from the origin to another.
bool near_way(double x, double z, double way_x, double way_z, double radius) {
  const double square = way_x * way_x + way_z * way_z;
  const double share = square > 0 ? std::clamp((x * way_x + z * way_z) / square, 0.0, 1.0) : 0;
  return std::hypot(x - share * way_x, z - share * way_z) <= radius;
}

bool inside(const Document& document, int x, int z) {
  return static_cast<unsigned>(x) < document.map.width && static_cast<unsigned>(z) < document.map.height;
}

void place_objects(Document& document, const Catalog* catalog, int schema, int cell_x, int cell_z,
                   const Stroke& stroke) {
  const bool unit = stroke.tool == place_unit;
  const std::string& name = unit ? stroke.unit : stroke.feature;
  check_name(!catalog ? nullptr : unit ? &catalog->units : &catalog->features, unit ? "unit" : "feature", name);
  if (unit) check_player(stroke);
  const std::string_view kind = unit ? "units" : "features";
  std::set<Place> taken;
  if (const Node* group = document.schema(schema).find(kind)) {
    for (const Node& entry : group->children) taken.insert(place_of(kind, entry));
  }
  const auto place = [&](const std::pair<int, int>& cell) {
    const int world_x = cell.first * cell_size, world_z = cell.second * cell_size;
    if (!taken.insert({world_x, world_z}).second) return;
    unit ? document.place_unit(schema, name, stroke.player, world_x, world_z)
         : document.place_feature(schema, name, world_x, world_z);
  };
  const auto images = [&](int x, int z) {
    return mirrored_cells(document.map, x, z, stroke.mirror_x, stroke.mirror_z);
  };
  const bool scatters = stroke.tool == scatter_features;
  if (!scatters || !stroke.from) std::ranges::for_each(images(cell_x, cell_z), place);
  if (!scatters) return;
  const auto [from_x, from_z] = stroke.from.value_or(std::pair{cell_x, cell_z});
  for (int z = std::min(from_z, cell_z) - stroke.radius; z <= std::max(from_z, cell_z) + stroke.radius; ++z) {
    for (int x = std::min(from_x, cell_x) - stroke.radius; x <= std::max(from_x, cell_x) + stroke.radius; ++x) {
      if (!inside(document, x, z) || !near_way(x - from_x, z - from_z, cell_x - from_x, cell_z - from_z, stroke.radius))
        continue;
      for (const auto& cell : images(x, z)) {
        if (scattered_on(cell.first, cell.second)) place(cell);
      }
    }
  }
}

// The commander who waits on the old start comes along.
void move_start(Document& document, int schema, int player, Place to) {
  const Node* start = start_of(document.schema(schema), player);
  const Place from = start ? place_of("specials", *start) : to;
  document.place_start(schema, player, static_cast<int>(to.x), static_cast<int>(to.z));
  Node* units = document.schema(schema).find("units");
  if (!units) return;
  for (Node& unit : units->children) {
    if (player_of(unit) != player || place_of("units", unit) != from) continue;
    unit.set("XPos", std::to_string(to.x));
    unit.set("ZPos", std::to_string(to.z));
  }
}

// As far as strokes and texts change it.
bool same(const State& a, const State& b) {
  const auto texts = [](const State& state) {
    return std::tie(state.mission, state.map_id, state.briefing, state.faction, state.following);
  };
  const auto ground = [](const State& state) {
    return std::tie(state.map.version, state.map.sea_level, state.map.tile_map);
  };
  const auto cell = [](const auto& one) { return std::tie(one.height, one.feature, one.metal); };
  return texts(a) == texts(b) && ground(a) == ground(b) && a.map.features.size() == b.map.features.size() &&
         std::ranges::equal(a.map.attributes, b.map.attributes, {}, cell, cell);
}

void add_tiles(Document& document, const zq::formats::tnt::Map& other, std::string source) {
  auto& map = document.map;
  if (map.tile_count + other.tile_count > max_tiles) {
    throw std::runtime_error("Combined tile set exceeds the terrain format limit");
  }
  document.checkpoint("Import terrain tiles");
  map.tile_pixels.insert(map.tile_pixels.end(), other.tile_pixels.begin(), other.tile_pixels.end());
  map.tile_count += other.tile_count;
  document.add_source(std::move(source));
  document.finish_edit();
}

std::string text_of(const zq::AssetStore& store, const std::string& name) {
  const auto bytes = store.read(name).bytes;
  return {bytes.begin(), bytes.end()};
}

// Of all difficulties.
std::vector<const Node*> mission_units(const Node& header) {
  std::vector<const Node*> all;
  for (const Node& schema : header.children) {
    const Node* units = for_skirmishes(schema) ? nullptr : schema.find("units");
    for (const Node& unit : units ? std::span{units->children} : std::span<const Node>{}) all.push_back(&unit);
  }
  return all;
}

// A map doesn't tell whose mission it is, but its first player's commander does.
std::string faction_of(const Node& header) {
  const auto has = [&, units = mission_units(header)](std::string_view commander) {
    return std::ranges::any_of(units, [&](const Node* unit) {
      return player_of(*unit) == 1 && zq::base::same_letters(unit->get("UnitName"), commander);
    });
  };
  return has("CORCOM") && !has("ARMCOM") ? "CORE" : "ARM";
}

// A mission of the game's, and what was made from it, has only the units that its list names.
void check_listed(const Document& document, const zq::AssetStore& store, std::vector<Issue>& issues) {
  const Node* header = document.find_header();
  const std::string name = header ? header->get("UseOnlyUnits") : "";
  if (name.empty()) return;
  const std::string file = "camps/useonly/" + std::filesystem::path{name}.replace_extension(".tdf").string();
  Node list;
  try {
    list = Node::parse(text_of(store, file));
  } catch (const std::exception&) {
    return;  // without a list the game leaves out nobody
  }
  std::set<std::string> missing;
  for (const Node* unit : mission_units(*header)) {
    if (const std::string type = unit->get("UnitName"); !list.find(type)) missing.insert(type);
  }
  for (const std::string& type : missing) {
    issues.push_back({Issue::warning, "The game leaves out " + type + ", since UseOnlyUnits allows only those that " +
                                          file + " names"});
  }
}

}  // namespace

int first_shown_schema(const Document& document) {
  for (int n = 0; document.find_schema(n); ++n) {
    if (begins_with(document.find_schema(n)->get("Type"), "Medium")) return n;
  }
  return 0;
}

Node parse_mission(std::string_view source) {
  Node mission = Node::parse(source);
  if (!mission.find("GlobalHeader")) throw std::runtime_error("Mission source requires a GlobalHeader section");
  mission.serialize();  // the reader takes a few names that could not be written back
  return mission;
}

Settings Controller::settings() const {
  Settings settings;
  settings.map_id = document.map_id;
  settings.faction = document.faction;
  settings.water = static_cast<int>(document.map.sea_level);
  for (const std::string& id : document.following) settings.following += (settings.following.empty() ? "" : ", ") + id;
  if (const Node* header = document.find_header()) {
    settings.name = header->get("MissionName");
    settings.description = header->get("MissionDescription");
  }
  if (const Node* section = document.find_schema(schema)) {
    for (const auto& [key, member] : schema_numbers) settings.*member = section->number(key);
  }
  return settings;
}

std::vector<Unusable> Controller::apply_text(std::string_view source, std::string briefing, const Settings& settings,
                                             bool apply_settings) {
  State edited = document;
  edited.mission = parse_mission(source);
  edited.briefing = std::move(briefing);
  const auto take = [&, before = this->settings()](auto member, const auto& store) {
    if (apply_settings && settings.*member != before.*member) store(settings.*member);
  };
  std::vector<Unusable> unusable;
  const auto take_text = [&](std::string Settings::*field, const auto& store) {
    take(field, [&](const std::string& text) {
      try {
        store(text);
      } catch (const std::runtime_error& refusal) {
        unusable.push_back({field, refusal.what()});
      }
    });
  };
  Node& header = edited.mission.child("GlobalHeader");
  take_text(&Settings::map_id, [&](const std::string& id) { take_map_id(edited, id); });
  take_text(&Settings::faction, [&](const std::string& faction) { take_faction(edited, faction); });
  take_text(&Settings::following, [&](const std::string& ids) { edited.following = following_of(ids); });
  take_text(&Settings::name, [&](const std::string& name) { header.set("MissionName", name); });
  take_text(&Settings::description, [&](const std::string& text) { header.set("MissionDescription", text); });
  take(&Settings::water, [&](int level) { edited.map.sea_level = std::clamp(level, 0, 255); });
  for (const auto& [key, member] : schema_numbers) {
    take(member, [&](int number) {
      header.child("Schema " + std::to_string(std::clamp(schema, 0, max_schema))).set(key, std::to_string(number));
    });
  }
  document.checkpoint("Edit mission text and settings");
  static_cast<State&>(document) = std::move(edited);
  finish_edit();
  return unusable;
}

void Controller::finish_edit() {
  if (document.pending && same(document.pending->state, document)) document.pending.reset();
  document.finish_edit();
}

void Controller::condition(const std::string& key, std::optional<std::string> value) {
  if (std::ranges::none_of(objective_templates(), [&](const auto& one) { return one.first == key; })) {
    throw std::runtime_error("Unknown mission condition");
  }
  Document edited = document;
  value ? edited.header().set(key, std::move(*value)) : edited.header().erase(key);
  refuse_errors(edited.validate());
  document.checkpoint("Edit mission condition");
  document.mission = std::move(edited.mission);
  finish_edit();
}

void Controller::stroke(int x, int z, const Stroke& given) {
  if (!inside(document, x, z)) return;
  if (schema < 0 || schema > max_schema || given.tool < 0 || given.tool > scatter_features) {
    throw std::runtime_error("Unsupported editor tool or schema");
  }
  Stroke stroke = given;
  stroke.radius = std::clamp(stroke.radius, 0, max_brush_radius);
  if (stroke.tool == paint_tile) check_tile(document, stroke.value);
  if (stroke.tool == paint_terrain_feature) stroke.value = terrain_feature(document, catalog.get(), stroke);
  if (const auto brush = brush_of(stroke.tool)) {
    document.apply_brush(*brush, x, z, stroke.radius, stroke.strength, stroke.value, stroke.mirror_x, stroke.mirror_z);
  } else if (stroke.tool == set_player_start) {
    check_player(stroke);
    move_start(document, schema, stroke.player, {x * cell_size, z * cell_size});
  } else if (stroke.tool == erase_placements) {
    document.delete_placement(schema, x * cell_size, z * cell_size, stroke.radius * cell_size);
  } else {
    place_objects(document, catalog.get(), schema, x, z, stroke);
  }
}

std::vector<Issue> Controller::validate() const {
  if (!catalog) return document.validate();
  auto issues = document.validate([this](std::string_view kind, std::string_view name) {
    const auto* names = kind == "unit"      ? &catalog->units
                        : kind == "feature" ? &catalog->features
                        : kind == "map"     ? &catalog->maps
                                            : nullptr;
    if (kind.starts_with(builder_of)) return catalog->builds(name, kind.substr(builder_of.size()));
    return names ? names->contains(zq::base::lower(name)) : catalog->able(name, kind);
  });
  check_listed(document, *catalog->store, issues);
  return issues;
}

void Controller::import_installed(const std::string& map_file, bool tiles_only) {
  if (!catalog) throw std::runtime_error("Choose game data first");
  if (!std::ranges::count(catalog->map_files, map_file))
    throw std::runtime_error("Select an installed map from the list");
  const zq::AssetStore& store = *catalog->store;
  const auto terrain = store.read(map_file).bytes;
  std::string source = catalog->root.string();
  std::ranges::replace(source, '\\', '/');
  source += ':' + map_file;
  if (tiles_only) return add_tiles(document, parse_terrain(terrain), source);

  std::filesystem::path file = map_file;
  const std::string id = file.stem().string();
  Document imported =
      Document::import_data(terrain, text_of(store, file.replace_extension(".ota").generic_string()), id, {source});
  imported.faction = faction_of(imported.header());
  try {
    const std::string brief = imported.header().get("Brief");
    if (!brief.empty()) imported.briefing = text_of(store, "camps/briefs/" + brief + ".txt");
  } catch (const std::exception&) {
    // A mission without its briefing can still be edited.
  }
  adopt(std::move(imported), "Import installed map");
}

void Controller::adopt(Document other, std::string name) {
  other.path.clear();
  other.checkpoint(std::move(name));
  other.finish_edit();
  other.saved_revision = UINT64_MAX;  // no step of it is saved
  document = std::move(other);
  schema = 0;
}

}  // namespace kry::editor::native
