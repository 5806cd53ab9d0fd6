/*
 * Carries out the editor's commands on one document: applying typed mission text and settings,
 * setting conditions, strokes on the map, checks and imports. Text and conditions are first worked
 * out on a copy, so that a refusal leaves the document untouched, and the change is then made
 * between checkpoint() and finish_edit(). Strokes are checked and limited here and then handed to
 * the document's own methods. The catalog supplies the names to check against and the maps to
 * import.
 */
#include "editor/controller.h"

#include <algorithm>
#include <sstream>
#include <stdexcept>

#include "base/ascii.h"
#include "editor/document/map-import.h"

namespace kry::editor::native {
namespace {

// One table serves both reading in settings() and writing in apply_text(), so a number added here
// is handled in both.
constexpr std::pair<const char*, int Settings::*> schema_numbers[] = {
    {"SurfaceMetal", &Settings::surface_metal},     {"HumanMetal", &Settings::human_metal},
    {"HumanEnergy", &Settings::human_energy},       {"ComputerMetal", &Settings::computer_metal},
    {"ComputerEnergy", &Settings::computer_energy},
};

// The text " a, ,b " gives a and b: blanks are trimmed and empty pieces dropped. One invalid name
// refuses the whole list.
std::vector<std::string> following_of(const std::string& text) {
  constexpr const char* blanks = " \t\r\n";
  std::vector<std::string> ids;
  std::istringstream pieces{text};
  for (std::string id; std::getline(pieces, id, ',');) {
    // For a piece of blanks only, the first erase empties it; the second search then finds
    // nothing, and npos + 1 is 0, so erasing from there does no harm.
    id.erase(0, id.find_first_not_of(blanks)).erase(id.find_last_not_of(blanks) + 1);
    if (id.empty()) continue;
    if (!valid_identifier(id)) throw std::runtime_error("Invalid following map ID");
    ids.push_back(id);
  }
  return ids;
}

void take_map_id(State& state, const std::string& id) {
  if (!valid_identifier(id)) throw std::runtime_error("Invalid map ID");
  state.map_id = id;
}

void take_faction(State& state, const std::string& faction) {
  if (faction != "ARM" && faction != "CORE" && faction != "ALL")
    throw std::runtime_error("Faction must be ARM, CORE or ALL");
  state.faction = faction;
}

// Conditions and first orders name kinds of units among other words.
std::string with_other_commanders(const std::string& text) {
  std::string changed;
  // Only whole words between commas and blanks are exchanged, and the separators are kept: "a
  // ARMCOM,corcom" becomes "a CORCOM,ARMCOM", while "ARMCOM2" stays.
  for (std::size_t end, begin = 0; begin < text.size(); begin = end + 1) {
    // At the last word the search gives npos, which is cut to the length; the substr(end, 1) below
    // is then empty.
    end = std::min(text.find_first_of(", ", begin), text.size());
    std::string word = text.substr(begin, end - begin);
    if (zq::base::same_letters(word, "ARMCOM")) {
      word = "CORCOM";
    } else if (zq::base::same_letters(word, "CORCOM")) {
      word = "ARMCOM";
    }
    changed += word + text.substr(end, 1);
  }
  return changed;
}

// Whether the player has the commander of his new side already, and no other.
bool has_changed_sides(const Node& units, int player, std::string_view before, std::string_view now) {
  const auto has = [&](std::string_view faction) {
    return std::ranges::any_of(units.children, [&](const Node& unit) {
      return player_of(unit) == player && zq::base::same_letters(unit.get("UnitName"), commander_of(faction, player));
    });
  };
  return has(now) && !has(before);
}

// The game counts a commander only for its own side. Who had both still has both. What was typed along with the new
// side stays; a unit is known by its player, since blocks may be copied and numbered anew.
void exchange_commanders(Node& header, const Node& old, std::string_view before, std::string_view now) {
  // Skirmish schemas are passed over as long as the map has a schema for missions. If it has none,
  // they are all there is and are treated instead.
  const bool only_skirmishes = std::ranges::none_of(header.children, [](const Node& section) {
    return begins_with(section.name, "Schema ") && !for_skirmishes(section);
  });
  bool by_hand = false;
  for (Node& schema : header.children) {
    Node* const units = for_skirmishes(schema) && !only_skirmishes ? nullptr : schema.find("units");
    const Node* const old_schema = old.find(schema.name);
    const Node* const old_units = old_schema ? old_schema->find("units") : nullptr;
    if (!units || !old_units) continue;
    // If the old units already had the new side's commander for player 1, the map was fitted to
    // that side before the setting followed. Its orders, and the conditions in the header, are
    // then right as they are.
    const bool orders_fit = has_changed_sides(*old_units, 1, before, now);
    by_hand |= orders_fit;
    // Worked out before the loop, because the loop renames the very units it asks about. Entry 0
    // is for player 1 and entry 1 for player 2.
    const bool settled[] = {has_changed_sides(*units, 1, before, now), has_changed_sides(*units, 2, before, now)};
    const auto exchange = [&](Node& unit, std::string_view key) {
      const std::string text = unit.get(key), changed = with_other_commanders(text);
      // Text counts as old if some unit of the same player had it before. Anything else was typed
      // in this edit and is left alone.
      const auto is_same = [&](const Node& one) { return player_of(one) == player_of(unit) && one.get(key) == text; };
      if (changed != text && std::ranges::any_of(old_units->children, is_same)) unit.set(key, changed);
    };
    for (Node& unit : units->children) {
      const int player = player_of(unit);
      if (!orders_fit) exchange(unit, "InitialMission");
      if (player <= mission_players && !settled[player == 2]) exchange(unit, "UnitName");
    }
  }
  if (by_hand) return;
  for (const auto& [condition, usual] : objective_templates()) {
    // A condition is exchanged only while it still reads as it did before the edit.
    const std::string text = header.get(condition), changed = with_other_commanders(text);
    if (changed != text && old.get(condition) == text) header.set(condition, changed);
  }
}

// Tools that place or erase objects have no brush and give nullopt, on which stroke() goes on to
// its other cases.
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

// It depends on the cell alone, so scattering twice adds nothing.
bool scattered_on(int x, int z) {
  // Unsigned numbers may wrap, where signed ones must not overflow. Roughly one cell in 13 is
  // chosen: 0, 0 is, while 1, 0 leaves a remainder of 12 and is not.
  return (static_cast<std::uint32_t>(x) * 73856093u ^ static_cast<std::uint32_t>(z) * 19349663u) % 13 == 0;
}

bool inside(const Document& document, int x, int z) {
  // A negative number becomes a huge unsigned one, so a single comparison covers both ends.
  return static_cast<unsigned>(x) < document.map.width && static_cast<unsigned>(z) < document.map.height;
}

void place_objects(Document& document, int schema, int cell_x, int cell_z, const Stroke& stroke) {
  const bool unit = stroke.tool == place_unit;
  const std::string& name = unit ? stroke.unit : stroke.feature;
  if (name.empty()) throw std::runtime_error(unit ? "Enter a unit definition name" : "Enter a feature definition name");
  const std::string_view kind = unit ? "units" : "features";
  // Holds the places already used by objects of the same kind; a unit and a feature may share one.
  std::set<Place> taken;
  if (const Node* group = document.schema(schema).find(kind)) {
    for (const Node& entry : group->children) taken.insert(place_of(kind, entry));
  }
  // With radius 0 the loops below run once, for the cell itself.
  const int radius = stroke.tool == scatter_features ? stroke.radius : 0;
  for (const auto& [x, z] : mirrored_cells(document.map, cell_x, cell_z, stroke.mirror_x, stroke.mirror_z)) {
    for (int dz = -radius; dz <= radius; ++dz) {
      for (int dx = -radius; dx <= radius; ++dx) {
        // The square is cut to a disc: with radius 2 the offset 2, 0 stays and 2, 1 is dropped, as
        // 5 is more than 4.
        if (!inside(document, x + dx, z + dz) || dx * dx + dz * dz > radius * radius) continue;
        // The middle cell is always filled, so that a click has an effect even where the pattern
        // would skip it.
        if ((dx || dz) && !scattered_on(x + dx, z + dz)) continue;
        const int world_x = (x + dx) * cell_size, world_z = (z + dz) * cell_size;
        // The insertion checks and marks at once, so mirrored discs that overlap don't put two
        // objects on one place.
        if (!taken.insert({world_x, world_z}).second) continue;
        unit ? document.place_unit(schema, name, stroke.player, world_x, world_z)
             : document.place_feature(schema, name, world_x, world_z);
      }
    }
  }
}

void add_tiles(Document& document, const zq::formats::tnt::Map& other, std::string source) {
  auto& map = document.map;
  // Checked before the checkpoint, so a refused import changes nothing.
  if (map.tile_count + other.tile_count > max_tiles) {
    throw std::runtime_error("Combined tile set exceeds the terrain format limit");
  }
  document.checkpoint("Import terrain tiles");
  // The new tiles go to the end, so the numbers the map already uses keep their meaning. The count
  // must grow along with the pixels.
  map.tile_pixels.insert(map.tile_pixels.end(), other.tile_pixels.begin(), other.tile_pixels.end());
  map.tile_count += other.tile_count;
  document.add_source(std::move(source));
  document.finish_edit();
}

std::string text_of(const zq::AssetStore& store, const std::string& name) {
  const auto bytes = store.read(name).bytes;
  return {bytes.begin(), bytes.end()};
}

// A map doesn't tell whose mission it is, but its first player's commander does.
std::string faction_of(const Node& header) {
  const auto has = [&](std::string_view commander) {
    return std::ranges::any_of(header.children, [&](const Node& schema) {
      const Node* units = for_skirmishes(schema) ? nullptr : schema.find("units");
      return units && std::ranges::any_of(units->children, [&](const Node& unit) {
               return player_of(unit) == 1 && zq::base::same_letters(unit.get("UnitName"), commander);
             });
    });
  };
  // CORE needs its own commander and no ARMCOM. A map with both or with neither counts as ARM.
  return has("CORCOM") && !has("ARMCOM") ? "CORE" : "ARM";
}

}  // namespace

Node parse_mission(std::string_view source) {
  Node mission = Node::parse(source);
  if (!mission.find("GlobalHeader")) throw std::runtime_error("Mission source requires a GlobalHeader section");
  // The text is thrown away; only the exception matters, which comes here rather than at a later
  // save.
  mission.serialize();  // the reader takes a few names that could not be written back
  return mission;
}

Settings Controller::settings() const {
  // What the document lacks, be it the header or the schema, keeps its default. The result is also
  // what apply_text() compares with to see which fields were changed.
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

void Controller::apply_text(std::string_view source, std::string briefing, const Settings& settings,
                            bool apply_settings, bool leave_out_unusable) {
  // All work is done on this copy, so an exception before the last three lines leaves the document
  // as it was.
  State edited = document;
  // The old settings are taken once, here, and only fields that differ from them are written. If
  // the name was edited in the source and not in its field, the source wins.
  const auto take = [&, before = this->settings()](auto member, const auto& store) {
    if (apply_settings && settings.*member != before.*member) store(settings.*member);
  };
  const auto take_text = [&](std::string Settings::*field, const auto& store) {
    take(field, [&](const std::string& text) {
      try {
        store(text);
      } catch (const std::runtime_error&) {
        // Only a text field is left out in this way, keeping its earlier value. A source that
        // can't be parsed is still refused.
        if (!leave_out_unusable) throw;
      }
    });
  };
  take_text(&Settings::map_id, [&](const std::string& id) { take_map_id(edited, id); });
  take_text(&Settings::faction, [&](const std::string& faction) { take_faction(edited, faction); });
  edited.mission = parse_mission(source);
  edited.briefing = std::move(briefing);
  Node& header = edited.mission.child("GlobalHeader");
  const Node* const old = document.find_header();
  // The faction has been taken by now, and the header is the newly typed one. The old header is
  // needed to tell typed text from what was there.
  if (old && commander_of(document.faction, 1) != commander_of(edited.faction, 1)) {
    exchange_commanders(header, *old, document.faction, edited.faction);
  }
  take_text(&Settings::following, [&](const std::string& ids) { edited.following = following_of(ids); });
  // A level of 300 becomes 255.
  take(&Settings::water, [&](int level) { edited.map.sea_level = std::clamp(level, 0, 255); });
  take_text(&Settings::name, [&](const std::string& name) { header.set("MissionName", name); });
  take_text(&Settings::description, [&](const std::string& text) { header.set("MissionDescription", text); });
  for (const auto& [key, member] : schema_numbers) {
    take(member, [&](int number) {
      header.child("Schema " + std::to_string(std::clamp(schema, 0, max_schema))).set(key, std::to_string(number));
    });
  }
  // The checkpoint must see the old state, so it comes before the new one is moved in.
  document.checkpoint("Edit mission text and settings");
  // Only the State part is replaced; what Document has beyond it, such as its path, stays.
  static_cast<State&>(document) = std::move(edited);
  document.finish_edit();
}

void Controller::condition(const std::string& key, std::optional<std::string> value) {
  if (std::ranges::none_of(objective_templates(), [&](const auto& one) { return one.first == key; })) {
    throw std::runtime_error("Unknown mission condition");
  }
  // The change is tried on a copy and checked there, so a condition that brings an error never
  // reaches the real mission.
  Document edited = document;
  // No value means that the condition is removed.
  value ? edited.header().set(key, std::move(*value)) : edited.header().erase(key);
  refuse_errors(edited.validate());
  document.checkpoint("Edit mission condition");
  document.mission = std::move(edited.mission);
  document.finish_edit();
}

void Controller::stroke(int x, int z, const Stroke& given) {
  // A stroke beyond the map's edge is ignored without an error, even when its tool is invalid.
  if (!inside(document, x, z)) return;
  if (schema < 0 || schema > max_schema || given.tool < 0 || given.tool > scatter_features) {
    throw std::runtime_error("Unsupported editor tool or schema");
  }
  // Radius and player are limited on a copy, so the methods called below get them within range.
  Stroke stroke = given;
  stroke.radius = std::clamp(stroke.radius, 0, max_brush_radius);
  stroke.player = std::clamp(stroke.player, 1, last_player);
  if (const auto brush = brush_of(stroke.tool)) {
    document.apply_brush(*brush, x, z, stroke.radius, stroke.strength, stroke.value, stroke.mirror_x, stroke.mirror_z);
  } else if (stroke.tool == set_player_start) {
    document.place_start(schema, stroke.player, x * cell_size, z * cell_size);
  } else if (stroke.tool == erase_placements) {
    // The document wants world units here, so the radius is scaled like the place itself.
    document.delete_placement(schema, x * cell_size, z * cell_size, stroke.radius * cell_size);
  } else {
    place_objects(document, schema, x, z, stroke);
  }
}

std::vector<Issue> Controller::validate() const {
  // Without a catalog there are no names to compare with, and only the document's own checks run.
  if (!catalog) return document.validate();
  return document.validate([this](std::string_view kind, std::string_view name) {
    // A kind other than unit or feature is looked up among the maps. The sets hold small letters,
    // hence the lower() below.
    const auto& names = kind == "unit" ? catalog->units : kind == "feature" ? catalog->features : catalog->maps;
    return names.contains(zq::base::lower(name));
  });
}

void Controller::import_installed(const std::string& map_file, bool tiles_only) {
  if (!catalog) throw std::runtime_error("Choose game data first");
  // The name must be spelled just as the store lists it; the catalog's lower-case map names won't
  // do.
  if (!std::ranges::count(catalog->map_files, map_file))
    throw std::runtime_error("Select an installed map from the list");
  const zq::AssetStore& store = *catalog->store;
  const auto terrain = store.read(map_file).bytes;
  std::string source = catalog->root.string();
  std::ranges::replace(source, '\\', '/');
  source += ':' + map_file;
  // The tiles join the present document, and the mission beside the terrain isn't read.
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
  // With its path cleared, the document no longer points to a file of its own.
  other.path.clear();
  other.checkpoint(std::move(name));
  other.finish_edit();
  document = std::move(other);
  // The schema chosen before belonged to the old map and may not exist in this one.
  schema = 0;
}

}  // namespace kry::editor::native
