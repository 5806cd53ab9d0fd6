/*
 * Creates a new document and edits what its schemas place, all of it held as sections of the
 * mission tree. A new document gets a flat map, a filled header and four schemas, populated
 * through the same placing methods that later edits can use. Callers give positions in world
 * units; features are stored in cells, and place_of turns them back, which deletion relies on to
 * compare all kinds alike. The placing methods reach a schema through accessors that create a
 * section on demand, while the find functions return null for what is absent.
 */
#include "editor/document/document.h"

#include <algorithm>
#include <stdexcept>

#include "base/ascii.h"

namespace kry::editor {
namespace {

using std::to_string;

constexpr unsigned least_side = 16, most_side = 1024;
constexpr std::uint8_t first_height = 32, first_colour = 32;

std::string start_name(int player) { return "StartPos" + to_string(player); }

void set_all(Node& node, std::initializer_list<std::pair<const char*, std::string>> values) {
  for (const auto& [key, value] : values) node.set(key, value);
}

// Counting starts at the number of children and skips names in use. If unit0 is deleted from unit0
// to unit2, two remain, unit2 is taken, and the new one becomes unit3. The reference holds until
// the group gains another child.
Node& append_numbered(Node& group, const std::string& stem) {
  std::size_t number = group.children.size();
  while (group.find(stem + to_string(number))) ++number;
  return group.children.emplace_back(Node{stem + to_string(number)});
}

// One tile of a single colour serves every place in the tile map. A tile spans two cells each way,
// so both sides must be even.
zq::formats::tnt::Map flat_map(unsigned width, unsigned height) {
  zq::formats::tnt::Map map;
  map.width = width, map.height = height;
  map.tiles_across = width / 2, map.tiles_down = height / 2;
  map.tile_count = 1;
  map.tile_pixels.assign(tile_bytes, first_colour);
  map.tile_map.assign(map.tiles_across * map.tiles_down, 0);
  map.attributes.assign(width * height, {.height = first_height});
  return map;
}

}  // namespace

// Unlike schema(), this adds nothing to the mission and gives null when the header or the schema
// is absent.
const Node* State::find_schema(int n) const {
  const Node* header = find_header();
  return header ? header->find("Schema " + to_string(n)) : nullptr;
}

void State::add_source(std::string text) { sources.push_back(without_delimiters(std::move(text))); }

// Both a missing player and an explicit 0 count as player 1.
int player_of(const Node& unit) {
  const int player = unit.number("Player", 1);
  return player == 0 ? 1 : player;
}

bool for_skirmishes(const Node& schema) { return begins_with(schema.get("Type"), "Network"); }

// Compares two truths: player 1 of CORE and player 2 of any other faction get CORCOM, the
// remaining cases ARMCOM. Every player other than 1 counts as the second.
const char* commander_of(std::string_view faction, int player) {
  return (player == 1) == (faction == "CORE") ? "CORCOM" : "ARMCOM";
}

// Goes by the SpecialWhat value, not by the section's name, and returns the first match. The
// pointer leads into the schema's own tree.
const Node* start_of(const Node& schema, int player) {
  const Node* specials = schema.find("specials");
  if (!specials) return nullptr;
  const auto found = std::ranges::find_if(specials->children, [&](const Node& one) {
    return zq::base::same_letters(one.get("SpecialWhat"), start_name(player));
  });
  return found == specials->children.end() ? nullptr : &*found;
}

// A feature at XPos 5 lies at 80 world units, a unit at XPos 5 at 5. The fallback is scaled as
// well, so -1 becomes -16 for a feature.
Place place_of(std::string_view kind, const Node& entry, int fallback) {
  const std::int64_t scale = kind == "features" ? cell_size : 1;
  return {entry.number("XPos", fallback) * scale, entry.number("ZPos", fallback) * scale};
}

Document Document::create(unsigned width, unsigned height) {
  for (const unsigned side : {width, height}) {
    if (side % 2 != 0 || side < least_side || side > most_side) {
      throw std::runtime_error("Map dimensions must be even, between 16 and 1024 cells");
    }
  }
  Document document;
  document.map = flat_map(width, height);
  set_all(document.header(), {{"MissionName", "Untitled mission"},
                              {"MissionDescription", "A new battlefield"},
                              {"Planet", "Editor"},
                              {"Gravity", "112"},
                              {"MinWindSpeed", "0"},
                              {"MaxWindSpeed", "500"},
                              {"TidalStrength", "20"},
                              {"NumPlayers", "2"},
                              {"Mapping", "1"},
                              {"LineOfSight", "1"},
                              {"KillEnemyCommander", "1"},
                              {"CommanderKilled", "1"}});
  int n = 0;
  for (const std::string type : {"Easy", "Medium", "Hard", "Network 1"}) {
    set_all(document.schema(n), {{"Type", type},
                                 {"HumanMetal", "1000"},
                                 {"HumanEnergy", "1000"},
                                 {"ComputerMetal", "1000"},
                                 {"ComputerEnergy", "1000"},
                                 {"SurfaceMetal", "1"}});
    for (const int player : {1, 2}) {
      // The players start on a diagonal, at one and three quarters of each side. A width of 64
      // cells is 1024 units, which gives x = 256 and x = 768.
      const int quarters = player == 1 ? 1 : 3;
      const int x = quarters * static_cast<int>(width) * cell_size / 4;
      const int z = quarters * static_cast<int>(height) * cell_size / 4;
      document.place_start(n, player, x, z);
      // Network schemas get start positions but no commanders.
      if (!type.starts_with("Network")) document.place_unit(n, commander_of(document.faction, player), player, x, z);
    }
    ++n;
  }
  return document;
}

// An existing start of this player is moved, whatever its section is called, so a second call adds
// no duplicate. The const_cast is sound because the node belongs to this document, which is not
// const here.
void Document::place_start(int n, int player, int x, int z) {
  Node* const found = const_cast<Node*>(start_of(schema(n), player));
  set_all(found ? *found : schema(n).child("specials").child("Start" + to_string(player)),
          {{"SpecialWhat", start_name(player)}, {"XPos", to_string(x)}, {"ZPos", to_string(z)}});
}

// A name that cannot be written leaves no half entry behind.
void Document::place_unit(int n, std::string unit, int player, int x, int z) {
  Node entry;
  set_all(entry, {{"UnitName", std::move(unit)},
                  {"Player", to_string(player)},
                  {"XPos", to_string(x)},
                  {"ZPos", to_string(z)},
                  {"HealthPercentage", "100"}});
  // Just the values are moved over, so the section keeps the numbered name it was given.
  append_numbered(schema(n).child("units"), "unit").values = std::move(entry.values);
}

// Dividing by the cell size drops the remainder: x = 95 is stored as cell 5 and read back as 80.
void Document::place_feature(int n, std::string feature, int x, int z) {
  Node entry;
  set_all(
      entry,
      {{"FeatureName", std::move(feature)}, {"XPos", to_string(x / cell_size)}, {"ZPos", to_string(z / cell_size)}});
  append_numbered(schema(n).child("features"), "feature").values = std::move(entry.values);
}

// Removes units, features and specials, start positions included, whose place lies within the
// radius or on its rim. A negative radius counts by its size.
void Document::delete_placement(int n, int x, int z, int radius) {
  const std::int64_t reach = std::abs(std::int64_t{radius});
  for (const std::string_view kind : placement_kinds) {
    Node* group = schema(n).find(kind);
    // Looks the group up instead of creating it, so deleting adds no empty sections for
    // placements.
    if (!group) continue;
    std::erase_if(group->children, [&](const Node& entry) {
      const Place place = place_of(kind, entry);
      const std::int64_t dx = std::abs(place.x - x), dz = std::abs(place.z - z);
      // The first two tests bound both distances by the reach, at most 2^31, so each square is at
      // most 2^62. Their sum could reach 2^63 and overflow, hence the subtraction.
      return dx <= reach && dz <= reach && dx * dx <= reach * reach - dz * dz;
    });
  }
}

}  // namespace kry::editor
