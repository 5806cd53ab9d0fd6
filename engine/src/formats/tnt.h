// Tnt: a map's height and feature grid, its mosaic of graphic tiles and its own small picture.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/bytes.h"

namespace zq::formats::tnt {

inline constexpr u32 plain_version = 0x2000, metal_version = 0x1020;  // cells of 4 and 8 bytes

struct Attribute {  // one cell of 16 x 16 pixels
  u8 height = 0;
  u16 feature = 0xFFFF;  // as stored: an index into `features` or a reserved word; one byte with metal cells
  u8 extra = 0;          // fourth byte of a 4-byte cell
  u8 metal = 0;          // 8-byte cells only
};

struct FeatureRecord {
  u32 index = 0;  // as read
  std::string name;
  std::array<u8, 132> bytes{};
};

struct Minimap {
  u32 width = 0, height = 0;
  std::vector<u8> pixels;
};

struct Map {
  u32 version = plain_version;
  std::array<u32, 16> header{};          // as read; zero in a new map
  u32 width = 0, height = 0;             // cells
  u32 tiles_across = 0, tiles_down = 0;  // half of them: tiles of 32 x 32 pixels
  u32 sea_level = 0, minimap_flag = 0, tile_count = 0;
  std::vector<u16> tile_map;          // tiles_across x tiles_down
  std::vector<Attribute> attributes;  // width x height
  std::vector<u8> tile_pixels;        // 1,024 a tile
  std::vector<FeatureRecord> features;
  std::optional<Minimap> minimap;
};

using ParseResult = base::bytes::Decoded<Map>;
ParseResult parse(std::span<const u8> file);
ParseResult parse(std::vector<u8>&& file);  // its memory becomes that of the tiles, which are nearly all of it

// `read` is true when all `count` bytes were read.
struct FileReader {
  void* context;
  bool (*read)(void* context, const char* path, u32 offset, u32 count, void* out);
};

struct RadarPicture {
  Minimap picture;
  u32 map_width = 0, map_height = 0;  // cells
};

// Reads the header and the small picture only: map lists ask this of every map.
std::optional<RadarPicture> load_radar_picture(const FileReader& reader, const char* path);

}  // namespace zq::formats::tnt
