// Brushes: what one dab does to the cells under it.
#include <algorithm>
#include <set>
#include <stdexcept>

#include "editor/document/document.h"

namespace kry::editor {
namespace {

namespace tnt = zq::formats::tnt;

// Compares as signed numbers, so a negative coordinate is refused instead of turning into a huge
// unsigned one.
bool inside(const tnt::Map& map, int x, int z) {
  return x >= 0 && z >= 0 && x < static_cast<int>(map.width) && z < static_cast<int>(map.height);
}

std::uint8_t byte_of(int value) { return static_cast<std::uint8_t>(std::clamp(value, 0, 255)); }

// Returns the one SurfaceMetal value that the schemas share, or 0 without a header or schemas.
// Schemas that disagree are refused, because a cell has room for a single amount.
int common_surface_metal(const Node* header) {
  std::optional<int> common;
  for (const Node& schema : header ? std::span{header->children} : std::span<const Node>{}) {
    if (!begins_with(schema.name, "Schema ")) continue;
    const int metal = schema.number("SurfaceMetal");
    // Clamping alters a number outside 0 to 255, so 300 becomes 255 and the comparison fails.
    if (metal != byte_of(metal)) throw std::runtime_error("Surface metal is outside the per-cell metal range");
    if (common.value_or(metal) != metal) {
      throw std::runtime_error("Per-cell metal requires equal SurfaceMetal values in all difficulty schemas");
    }
    common = metal;
  }
  return common.value_or(0);
}

// Moves the map to the layout with metal. Both checks come before the first write, so a refusal
// leaves the map as it was.
void give_each_cell_metal(tnt::Map& map, int metal) {
  if (map.features.size() > max_features_with_metal) {
    throw std::runtime_error("Per-cell metal cannot preserve more than 252 terrain feature types");
  }
  for (const tnt::Attribute& cell : map.attributes) {
    if (cell.feature >= max_features_with_metal && cell.feature != no_feature) {
      throw std::runtime_error("Per-cell metal cannot preserve this map's terrain feature indices or reserved markers");
    }
  }
  for (tnt::Attribute& cell : map.attributes) {
    cell.metal = byte_of(metal);
    // The 16-bit marker 0xFFFF does not fit the one byte that this layout has for a feature, so it
    // becomes 255.
    if (cell.feature == no_feature) cell.feature = no_feature_byte;
  }
  // With the new version set, apply_brush skips this conversion on later dabs, which would
  // otherwise reset metal already painted.
  map.version = tnt::metal_version;
}

// Each once, although mirrored discs overlap.
std::vector<int> cells_under(const tnt::Map& map, const std::vector<std::pair<int, int>>& centres, int radius) {
  std::vector<int> cells;
  for (const auto& [x, z] : centres) {
    for (int dz = -radius; dz <= radius; ++dz) {
      for (int dx = -radius; dx <= radius; ++dx) {
        // The disc includes its rim: radius 0 gives one cell, radius 1 the centre and its four
        // neighbours. Without the test of x and z, a cell left of the map would get the index of
        // one in the row before.
        if (dx * dx + dz * dz <= radius * radius && inside(map, x + dx, z + dz)) {
          cells.push_back((z + dz) * static_cast<int>(map.width) + x + dx);
        }
      }
    }
  }
  // Sorting brings equal indices together, which std::unique needs. A cell left in twice would be
  // raised or lowered twice.
  std::ranges::sort(cells);
  cells.erase(std::unique(cells.begin(), cells.end()), cells.end());
  return cells;
}

// All means are taken from the old heights before any is written, so the result does not depend on
// the order of the cells.
void smooth(tnt::Map& map, const std::vector<int>& cells) {
  const int width = static_cast<int>(map.width);
  std::vector<std::uint8_t> means;
  for (const int cell : cells) {
    int sum = 0, count = 0;
    for (int z = cell / width - 1; z <= cell / width + 1; ++z) {
      for (int x = cell % width - 1; x <= cell % width + 1; ++x) {
        // Neighbours off the map are left out of sum and count, so a corner cell averages four
        // heights. The cell itself is inside, which keeps the count above zero.
        if (inside(map, x, z)) sum += map.attributes[z * width + x].height, ++count;
      }
    }
    means.push_back(byte_of(sum / count));
  }
  for (std::size_t i = 0; i < cells.size(); ++i) map.attributes[cells[i]].height = means[i];
}

void paint(tnt::Map& map, unsigned index, Brush brush, int strength, std::uint16_t value) {
  tnt::Attribute& cell = map.attributes[index];
  switch (brush) {
    case Brush::raise:
      // The sum is made as an int and then clamped: 250 raised by 10 stays at 255 instead of
      // wrapping to 4.
      cell.height = byte_of(cell.height + strength);
      break;
    case Brush::lower:
      cell.height = byte_of(cell.height - strength);
      break;
    case Brush::flatten:
      cell.height = byte_of(value);
      break;
    case Brush::tile:
      // A tile covers two by two cells, so four cells share one entry. With a width of 16, cell 35
      // lies in row 2, column 3, hence in tile row 1, column 1, which is entry 9.
      if (value < map.tile_count)
        map.tile_map.at(index / map.width / 2 * map.tiles_across + index % map.width / 2) = value;
      break;
    case Brush::feature:
      if (value < map.features.size()) cell.feature = value;
      break;
    case Brush::erase_feature:
      cell.feature = no_feature;
      break;
    case Brush::metal:
      cell.metal = byte_of(value);
      break;
    default:
      break;
  }
}

}  // namespace

// The set drops images that coincide, as they do without mirroring or on the middle line of an odd
// side. With a width of 16, column 3 is mirrored to column 12.
std::vector<std::pair<int, int>> mirrored_cells(const tnt::Map& map, int x, int z, bool mirror_x, bool mirror_z) {
  const int other_x = mirror_x ? static_cast<int>(map.width) - 1 - x : x;
  const int other_z = mirror_z ? static_cast<int>(map.height) - 1 - z : z;
  const std::set<std::pair<int, int>> cells{{x, z}, {other_x, z}, {x, other_z}, {other_x, other_z}};
  return {cells.begin(), cells.end()};
}

void Document::apply_brush(Brush brush, int x, int z, int radius, int strength, int value, bool mirror_x,
                           bool mirror_z) {
  // Done before painting, so that cells outside the dab keep the metal that the schemas gave the
  // whole surface.
  if (brush == Brush::metal && map.version == tnt::plain_version) {
    give_each_cell_metal(map, common_surface_metal(find_header()));
  }
  const auto cells =
      cells_under(map, mirrored_cells(map, x, z, mirror_x, mirror_z), std::clamp(radius, 0, max_brush_radius));
  // Smoothing needs the untouched neighbours of every cell and so takes the whole list, not one
  // cell at a time.
  if (brush == Brush::smooth) return smooth(map, cells);
  for (const int cell : cells) {
    // Clamping comes before the cast to 16 bits, which would turn 65536 into 0.
    paint(map, cell, brush, std::clamp(strength, 1, 255), static_cast<std::uint16_t>(std::clamp(value, 0, 0xFFFF)));
  }
}

}  // namespace kry::editor
