/*
 * Unpacks a map from bytes in memory, or fetches just its small picture through a callback. parse
 * lifts the 16 header words, lets check bound them, then runs the section readers in a fixed order
 * and stops at the first error. The readers fill one Map from a shared view and test a section's
 * range before they touch it. keep_tiles comes last because it overwrites the very buffer that the
 * view looks into. load_radar_picture shares read_header, check and fits, but answers a failure
 * with nothing instead of a reason.
 */
#include "formats/tnt.h"

#include <algorithm>
#include <cstring>

#include "base/little-endian.h"
#include "base/measures.h"

namespace zq::formats::tnt {
namespace {

using base::FileView;
using base::bytes::DecodeCode;
using base::bytes::DecodeError;

constexpr u64 max_file_bytes = 256 << 20;
constexpr u32 header_bytes = 64, max_side = 4096, max_tiles = 65'536, max_features = 65'536, max_minimap_side = 1024;
constexpr u32 tile_bytes = tile_side * tile_side, feature_bytes = 132;

struct Header {
  u32 version, width, height, tile_map_at, attributes_at, tiles_at, tile_count, feature_count, features_at, sea_level;
  u32 minimap_at, minimap_flag;
};

// The two layouts keep the small picture in different words.
Header read_header(const std::array<u32, 16>& words) {
  const int minimap = words[0] == metal_version ? 14 : 10;
  // Filled by position, so a field that moves in Header must move here too. The metal layout takes
  // words 14 and 15, bytes 56 to 63, the plain one words 10 and 11.
  return {words[0], words[1], words[2], words[3], words[4],       words[5],
          words[6], words[7], words[8], words[9], words[minimap], words[minimap + 1]};
}

// Runs before memory is sized from the header. Offsets of sections are left to their readers. The
// number in an error is the byte of the header word at fault: tile_count is word 6, hence 24.
std::optional<DecodeError> check(const Header& h) {
  if (h.version != plain_version && h.version != metal_version)
    return DecodeError{DecodeCode::unsupported_version, 0, "TNT version is not supported"};
  if (!h.width || !h.height) return DecodeError{DecodeCode::malformed, 4, "TNT map has no cells"};
  if (h.width > max_side || h.height > max_side)
    return DecodeError{DecodeCode::over_limit, 4, "TNT map dimensions exceed limit"};
  if (h.tile_count > max_tiles) return DecodeError{DecodeCode::over_limit, 24, "TNT tile count exceeds limit"};
  if (h.feature_count > max_features) return DecodeError{DecodeCode::over_limit, 28, "TNT feature count exceeds limit"};
  return {};
}

std::optional<DecodeError> read_tile_map(const FileView& file, const Header& h, Map& map) {
  const u64 count = u64{map.tiles_across} * map.tiles_down;
  if (!file.has(h.tile_map_at, count * 2))
    return DecodeError{DecodeCode::out_of_range, 12, "TNT tile map lies outside the file"};
  map.tile_map.resize(count);
  // A map one cell wide has 1 / 2 = 0 tiles across. Without this return greatest would stay 0, and
  // a file with no tiles would be refused by 0 >= 0.
  if (!count) return {};
  std::memcpy(map.tile_map.data(), file.at(h.tile_map_at), count * 2);
  u32 greatest = 0;
  for (const u16 tile : map.tile_map) greatest = std::max<u32>(greatest, tile);
  if (greatest >= h.tile_count)
    return DecodeError{DecodeCode::malformed, h.tile_map_at, "TNT tile map names a tile that does not exist"};
  return {};
}

std::optional<DecodeError> read_attributes(const FileView& file, const Header& h, Map& map) {
  const u64 count = u64{h.width} * h.height, cell = h.version == metal_version ? 8 : 4;
  if (!file.has(h.attributes_at, count * cell))
    return DecodeError{DecodeCode::out_of_range, 16, "TNT cells lie outside the file"};
  const u8* from = file.at(h.attributes_at);
  map.attributes.reserve(count);
  std::vector<Attribute> row(h.width);  // stays in the processor's cache, and goes to its place as a whole
  for (u32 y = 0; y < h.height; ++y) {
    if (h.version == metal_version)
      for (Attribute& to : row) {
        // Bytes 1, 3, 4, 5 and 7 are passed over. The feature is widened from one byte, so 0xFF
        // becomes 255 and not 0xFFFF.
        to = {from[0], from[2], 0, from[6]};
        from += 8;
      }
    else
      for (Attribute& to : row) {
        const u32 word = base::load<u32>(from);
        // Bytes 40 03 00 07 make the word 0x07000340: height 0x40, feature 0x0003, extra 0x07. The
        // cast to u16 cuts off the fourth byte.
        to = {static_cast<u8>(word), static_cast<u16>(word >> 8), static_cast<u8>(word >> 24), 0};
        from += 4;
      }
    map.attributes.insert(map.attributes.end(), row.begin(), row.end());
  }
  return {};
}

// Fills nothing, and takes a Map to fit the list in parse. keep_tiles relies on this test and
// makes none itself.
std::optional<DecodeError> check_tiles(const FileView& file, const Header& h, Map&) {
  const u64 size = u64{h.tile_count} * tile_bytes;
  if (!file.has(h.tiles_at, size)) return DecodeError{DecodeCode::out_of_range, 20, "TNT tiles lie outside the file"};
  return {};
}

std::optional<DecodeError> read_features(const FileView& file, const Header& h, Map& map) {
  // Ahead of the range test, so the offset does not matter in a map without features.
  if (!h.feature_count) return {};
  if (!file.has(h.features_at, u64{h.feature_count} * feature_bytes))
    return DecodeError{DecodeCode::out_of_range, 32, "TNT features lie outside the file"};
  map.features.resize(h.feature_count);
  const u8* from = file.at(h.features_at);
  for (FeatureRecord& feature : map.features) {
    std::memcpy(feature.bytes.data(), from, feature_bytes);
    feature.index = base::load<u32>(from);
    const auto* name = reinterpret_cast<const char*>(from + 4);
    // A name that fills its 128 bytes has no closing zero, so the search stops there.
    feature.name.assign(name, strnlen(name, feature_bytes - 4));
    from += feature_bytes;
  }
  return {};
}

void keep_tiles(std::vector<u8>&& file, const Header& h, Map& map) {
  const auto size = static_cast<std::ptrdiff_t>(u64{h.tile_count} * tile_bytes);
  // The tiles slide towards the front, where an overlap does no harm as the copy runs forward. The
  // resize after it only shrinks, so no second buffer is needed.
  if (size) std::copy_n(file.begin() + h.tiles_at, size, file.begin());
  file.resize(static_cast<std::size_t>(size));
  map.tile_pixels = std::move(file);
}

bool fits(const Minimap& minimap) { return minimap.width <= max_minimap_side && minimap.height <= max_minimap_side; }

std::optional<DecodeError> read_minimap(const FileView& file, const Header& h, Map& map) {
  if (!(h.minimap_flag & 1)) return {};
  if (!file.has(h.minimap_at, 8))
    return DecodeError{DecodeCode::out_of_range, h.minimap_at, "TNT minimap lies outside the file"};
  Minimap minimap{file.dword(h.minimap_at), file.dword(h.minimap_at + 4), {}};
  if (!fits(minimap)) return DecodeError{DecodeCode::over_limit, h.minimap_at, "TNT minimap dimensions exceed limit"};
  const u64 size = u64{minimap.width} * minimap.height, pixels = u64{h.minimap_at} + 8;
  if (!file.has(pixels, size))
    return DecodeError{DecodeCode::out_of_range, pixels, "TNT minimap lies outside the file"};
  minimap.pixels.assign(file.at(pixels), file.at(pixels) + size);
  map.minimap = std::move(minimap);
  return {};
}

}  // namespace

ParseResult parse(std::span<const u8> bytes) { return parse(std::vector<u8>{bytes.begin(), bytes.end()}); }

// A failure leaves the caller's vector as it was; keep_tiles alone moves from it.
ParseResult parse(std::vector<u8>&& bytes) {
  const FileView file{bytes};
  if (bytes.size() > max_file_bytes) return DecodeError{DecodeCode::over_limit, 0, "TNT file is too large"};
  if (bytes.size() < header_bytes) return DecodeError{DecodeCode::truncated, 0, "TNT header is truncated"};
  Map map;
  std::memcpy(map.header.data(), bytes.data(), header_bytes);
  const Header header = read_header(map.header);
  if (auto error = check(header)) return *error;
  map.version = header.version;
  map.width = header.width;
  map.height = header.height;
  map.tiles_across = header.width / 2;
  map.tiles_down = header.height / 2;
  map.sea_level = header.sea_level;
  map.minimap_flag = header.minimap_flag;
  map.tile_count = header.tile_count;
  for (const auto read : {read_tile_map, read_attributes, check_tiles, read_features, read_minimap})
    if (auto error = read(file, header, map)) return *error;
  keep_tiles(std::move(bytes), header, map);
  return map;
}

std::optional<RadarPicture> load_radar_picture(const FileReader& reader, const char* path) {
  std::array<u32, 16> words;
  if (!reader.read(reader.context, path, 0, header_bytes, words.data())) return {};
  const Header header = read_header(words);
  // The pixels begin at minimap_at + 8 in 32 bits: 0xFFFFFFFC would wrap to 4 and read the header
  // as a picture.
  if (check(header) || !(header.minimap_flag & 1) || header.minimap_at > UINT32_MAX - 8) return {};
  u32 size[2];
  if (!reader.read(reader.context, path, header.minimap_at, sizeof size, size)) return {};
  RadarPicture radar{{size[0], size[1], {}}, header.width, header.height};
  // Comes before the resize, so that sizes read from the file ask for 1,024 x 1,024 bytes at most.
  // An empty picture is refused here, though parse accepts one.
  if (!fits(radar.picture) || !size[0] || !size[1]) return {};
  radar.picture.pixels.resize(std::size_t{size[0]} * size[1]);
  const u32 count = static_cast<u32>(radar.picture.pixels.size());
  if (!reader.read(reader.context, path, header.minimap_at + 8, count, radar.picture.pixels.data())) return {};
  return radar;
}

}  // namespace zq::formats::tnt
