// The terrain as the bytes of a TNT file.
#include <algorithm>
#include <stdexcept>

#include "editor/document/document.h"

namespace kry::editor {
namespace {

namespace tnt = zq::formats::tnt;
using Bytes = std::vector<std::uint8_t>;

// The header is 16 words of 4 bytes, which is where its 64 bytes come from.
constexpr std::size_t header_bytes = 64, feature_name_bytes = 128, max_file_bytes = 256u << 20;
constexpr unsigned max_side = 4096, max_features = 65531, minimap_side = 128;

// Writes the lowest bytes first and drops those above the count: 0x1234 in 2 bytes gives 34 12.
void append(Bytes& out, std::size_t number, int bytes) {
  for (int i = 0; i < bytes; ++i) out.push_back(static_cast<std::uint8_t>(number >> 8 * i));
}

// A tile covers 2 by 2 cells, so both sides must be even and there is one tile entry for four
// cells: 64 by 32 cells need 2048 attributes and 512 entries. The writers below index these tables
// without checks of their own and rely on this.
void check_shape(const tnt::Map& map) {
  const auto good_side = [](unsigned side) { return side % 2 == 0 && side >= 2 && side <= max_side; };
  const std::size_t cells = std::size_t{map.width} * map.height;
  if (!good_side(map.width) || !good_side(map.height) || map.attributes.size() != cells ||
      map.tile_map.size() != cells / 4 || map.tile_count < 1 || map.tile_count > max_tiles ||
      map.tile_pixels.size() != std::size_t{map.tile_count} * tile_bytes || map.features.size() > max_features) {
    throw std::runtime_error("Invalid terrain dimensions or tables");
  }
}

void append_tile_map(Bytes& out, const tnt::Map& map) {
  for (const std::uint16_t tile : map.tile_map) {
    // This also protects append_minimap, which runs later and uses the same indices to reach into
    // the pixels.
    if (tile >= map.tile_count) throw std::runtime_error("Terrain tile index is out of range");
    append(out, tile, 2);
  }
}

void append_plain_cells(Bytes& out, const tnt::Map& map) {
  for (const tnt::Attribute& cell : map.attributes) {
    out.push_back(cell.height);
    append(out, cell.feature, 2);
    out.push_back(cell.extra);
  }
}

// Each cell takes 8 bytes, with the feature cut to one byte at offset 2 and the metal at offset 6.
// A feature number that does not fit this layout is refused, since the cut would turn it into
// another one.
void append_metal_cells(Bytes& out, const tnt::Map& map) {
  const bool read_so = map.version == tnt::metal_version;  // then its markers are this layout's own
  for (const tnt::Attribute& cell : map.attributes) {
    if (cell.feature != no_feature && cell.feature >= (read_so ? no_feature_byte + 1 : max_features_with_metal)) {
      throw std::runtime_error(read_so
                                   ? "Legacy terrain feature is out of range"
                                   : "This terrain feature or reserved marker cannot be preserved with per-cell metal");
    }
    out.insert(out.end(), {cell.height, 0, static_cast<std::uint8_t>(cell.feature), 0, 0, 0, cell.metal, 0});
  }
}

void append_features(Bytes& out, const tnt::Map& map) {
  for (std::size_t i = 0; i < map.features.size(); ++i) {
    const std::string& name = map.features[i].name;
    // Names stop at 127 bytes, so the zeros that fill up the field leave at least one as
    // terminator.
    if (name.size() >= feature_name_bytes) throw std::runtime_error("Feature name is too long");
    append(out, i, 4);
    out.insert(out.end(), name.begin(), name.end());
    out.resize(out.size() + feature_name_bytes - name.size());
  }
}

// Takes one terrain pixel for each minimap pixel, without blending. On a map 64 cells wide, across
// is 32 tiles, and column 64 lands on the first pixel of tile column 16. Multiplying before
// dividing keeps the fraction.
void append_minimap(Bytes& out, const tnt::Map& map) {
  append(out, minimap_side, 4);
  append(out, minimap_side, 4);
  const unsigned across = map.width / 2, down = map.height / 2;
  for (unsigned row = 0; row < minimap_side; ++row) {
    for (unsigned column = 0; column < minimap_side; ++column) {
      const unsigned x = column * across * tile_side / minimap_side, y = row * down * tile_side / minimap_side;
      const std::size_t tile = map.tile_map[y / tile_side * across + x / tile_side];
      out.push_back(map.tile_pixels[tile * tile_bytes + y % tile_side * tile_side + x % tile_side]);
    }
  }
}

}  // namespace

// Works out where each table will lie, then writes the tables in that order. One cell with metal
// is enough to choose the wider layout for the whole map.
Bytes Document::terrain_bytes() const {
  check_shape(map);
  const bool metal = map.version == tnt::metal_version || std::ranges::any_of(map.attributes, &tnt::Attribute::metal);
  if (metal && map.features.size() > max_features_with_metal) {
    throw std::runtime_error("Per-cell metal requires at most 252 terrain feature types");
  }
  // These sums must match what the append functions write. A 2 by 2 map has one tile entry, so its
  // cells start at 64 + 2 = 66 and, without metal, its pixels at 66 + 16 = 82.
  const std::size_t cells_at = header_bytes + 2 * map.tile_map.size();
  const std::size_t pixels_at = cells_at + map.attributes.size() * (metal ? 8 : 4);
  const std::size_t features_at = pixels_at + map.tile_pixels.size();
  const std::size_t minimap_at = features_at + map.features.size() * (4 + feature_name_bytes);
  if (minimap_at > max_file_bytes) throw std::runtime_error("Terrain exceeds format size limit");

  // Words that are not set here stay zero. The size check above ensures that the offsets fit in 4
  // bytes.
  std::size_t header[16] = {metal ? tnt::metal_version : tnt::plain_version,
                            map.width,
                            map.height,
                            header_bytes,
                            cells_at,
                            pixels_at,
                            map.tile_count,
                            map.features.size(),
                            features_at,
                            map.sea_level};
  header[metal ? 14 : 10] = minimap_at;
  header[metal ? 15 : 11] = 1;

  Bytes out;
  out.reserve(minimap_at + 8 + minimap_side * minimap_side);
  for (const std::size_t word : header) append(out, word, 4);
  // The order is fixed by the offsets in the header; a table moved here must move there too.
  append_tile_map(out, map);
  metal ? append_metal_cells(out, map) : append_plain_cells(out, map);
  out.insert(out.end(), map.tile_pixels.begin(), map.tile_pixels.end());
  append_features(out, map);
  append_minimap(out, map);
  return out;
}

}  // namespace kry::editor
