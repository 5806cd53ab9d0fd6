/*
 * Boils unit files, weapons and maps down to numbers and texts that can be compared between
 * machines. Hashes of separate parts are joined by exclusive or, so their order doesn't matter,
 * and a unit's file that can't be read adds 0. Weapons are kept as text made from their numeric
 * keys instead. Terrain hashes are remembered twice, in the map itself and in the caller's cache,
 * because they need the whole terrain file.
 */
#include "netgame/unit-checksums.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/little-endian.h"
#include "base/sha256.h"
#include "data/campaigns/campaign.h"
#include "data/data-layout.h"
#include "data/definitions/files.h"
#include "data/definitions/sides.h"
#include "data/text-keys.h"
#include "formats/tdf.h"
#include "formats/tnt.h"

namespace zq::netgame::sync {
namespace {

namespace tdf = formats::tdf;
using data::defs::DataDirectory;

constexpr u64 terrain_header_bytes = 64, terrain_cell_bytes = 4, terrain_feature_bytes = 132;

std::span<const u8> bytes_of(std::string_view text) { return {reinterpret_cast<const u8*>(text.data()), text.size()}; }

u32 hash_of(std::span<const u8> bytes) {
  // The hash takes a signed 32-bit length; larger data counts as 0, like a missing file.
  return bytes.size() > INT32_MAX ? 0 : tdf::buffer_hash(bytes.data(), static_cast<i32>(bytes.size()));
}

u32 file_hash(const data::defs::Files& files, const std::string& path) {
  const data::defs::FileBytes file{files, path.c_str()};
  return file ? hash_of(file.bytes()) : 0;
}

// What decides a match: heights, features and their names. The pictures of the ground may differ.
std::optional<u32> terrain_hash(std::string_view terrain) {
  const base::FileView file{bytes_of(terrain)};
  if (!file.has(0, terrain_header_bytes) || file.dword(0) != formats::tnt::plain_version) return {};
  const u64 cells = u64{file.dword(4)} * file.dword(8), attributes = file.dword(16), table = file.dword(32);
  const i32 features = file.integer(28);
  // Comparing the bare cell count with the file size first keeps the multiplication by four from
  // wrapping, as two 32-bit sides can make nearly 2^64 cells.
  if (cells > terrain.size() || !file.has(attributes, cells * terrain_cell_bytes)) return {};
  const u32 hash =
      hash_of(file.bytes.first(terrain_header_bytes)) ^ hash_of({file.at(attributes), cells * terrain_cell_bytes});
  // Without features the table's offset is neither checked nor used.
  if (features <= 0) return hash;
  const u64 table_bytes = static_cast<u64>(features) * terrain_feature_bytes;
  if (!file.has(table, table_bytes)) return {};
  return hash ^ hash_of({file.at(table), table_bytes});
}

std::string fighting_keys(const tdf::Block& weapon, const data::defs::SideTable& sides) {
  // `duration` is the length of a beam as it is drawn, `holdtime` the camera's.
  constexpr std::string_view looks[] = {"color",   "duration",  "explosion", "holdtime", "model", "name",
                                        "noradar", "propeller", "render",    "shake",    "smoke", "sound"};
  std::string text;
  for (const tdf::Property& property : std::span{weapon.properties, weapon.property_count}) {
    const std::string key = base::lower(property.key);
    // The words are looked for anywhere in the key, so "soundstart" is passed over as well as
    // "sound".
    const bool seen_or_heard = std::ranges::any_of(looks, [&](auto word) { return key.find(word) != key.npos; });
    // What decides a fight is told in numbers. Remarks may differ, as may how a number is written, or a 0 left out.
    const auto thousandths = data::defs::clamp_to<i64>(tdf::get_double(&weapon, property.key, 0) * 1000);
    // A range of 300 becomes "range=300000;", and 0.5 and .50 both become 500. Keys keep the order
    // of the block, so that order is part of the text.
    if (!seen_or_heard && key != "id" && thousandths != 0)
      text.append(key).append("=").append(std::to_string(thousandths)).append(";");
  }
  // Not the damage to all single units: an add-on names its own there, which others lack. Everybody has two commanders.
  const data::defs::TextKeys damage{tdf::find_child(&weapon, "DAMAGE")};
  // The usual damage stands in for a commander who isn't listed: a default of 100 and 50 for the
  // first commander alone give "100;50;100;".
  const i32 usual = damage.whole<i32>("default");
  for (const char* victim : {"default", sides.sides[0].commander, sides.sides[1].commander})
    text.append(std::to_string(damage.whole<i32>(victim, usual))).append(";");
  return text;
}

}  // namespace

u32 unit_type_id(std::string_view unit_name) {
  std::string capitals{unit_name};
  // Only the letters a to z are raised, so the id depends neither on the spelling's case nor on
  // the locale.
  for (char& c : capitals) c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
  // The id is the first four bytes of the SHA-256 digest.
  return base::load<u32>(base::sha256::digest_of(bytes_of(capitals)).data());
}

u32 unit_file_checksum(std::string_view file) { return hash_of(bytes_of(file)); }

std::vector<std::string> list_panel_files(const data::defs::Files& files) {
  return list_files(files, directory_name(DataDirectory::guis), "gui");
}

UnitChecksum mix_unit_file_checksum(const data::defs::Files& files, std::span<const std::string> panels,
                                    std::string_view unit_name, u32 precomputed, u32 seed) {
  // The name becomes part of file paths below. This comes before the precomputed answer, so such a
  // name is an error even with one.
  if (unit_name.find_first_of("/\\") != unit_name.npos) return {.error = "unit name contains a path separator"};
  if (precomputed) return {precomputed};
  const std::string name{unit_name};
  u32 hash = file_hash(files, "scripts/" + name + ".cob");
  for (const std::string& page : panels) {
    // A page belongs to the unit if its name begins with the unit's name.
    if (base::same_letters(page.substr(0, name.size()), name)) hash ^= file_hash(files, data::defs::gui_path(page));
  }
  return {seed ^ hash ^ file_hash(files, data_path(DataDirectory::download, name + ".tdf"))};
}

std::map<std::string, std::string> weapon_texts(const data::defs::Files& files) {
  std::map<std::string, std::string> texts;
  const auto sides = std::make_unique<data::defs::SideTable>();
  load_side_data(files, *sides, nullptr);
  // One document serves all files in turn; the map holds strings of its own, so nothing in it
  // points into a document already replaced.
  tdf::OwnedDocument document;
  for (const std::string& file : list_files(files, directory_name(DataDirectory::weapons), "TDF")) {
    if (!load_tdf_file(files, data_path(DataDirectory::weapons, file).c_str(), document)) continue;
    for (const tdf::Block* weapon : std::span{document.root.children, document.root.child_count})
      texts.try_emplace(base::lower(weapon->name), fighting_keys(*weapon, *sides));  // the first of a name holds
  }
  return texts;
}

u32 map_compute_content_hash(data::campaign::CampaignFile& map, const data::campaign::CampaignFiles& files,
                             MapHashCache& cache) {
  // A terrain hash of 0 means that it hasn't been worked out yet.
  if (map.terrain_hash) return map.terrain_hash ^ map.header_hash;
  const std::string* path = campaign_path(&map, data::campaign::CampaignPath::terrain);
  if (!path || path->empty()) return 0;
  auto known = cache.find(base::lower(*path));
  if (known == cache.end()) {
    const auto terrain = campaign_file_text(files, *path);
    const auto hash = terrain ? terrain_hash(*terrain) : std::nullopt;
    // Failures aren't cached, so the next call reads the terrain again.
    if (!hash) return 0;
    known = cache.emplace(base::lower(*path), *hash).first;
  }
  map.terrain_hash = known->second;
  // The header's hash stays out of the cache, which goes by terrain file alone: maps may share a
  // terrain and differ in their headers.
  return map.terrain_hash ^ map.header_hash;
}

u32 map_memory_mb(i32 terrain_bytes) {
  constexpr struct {
    i32 below;
    u32 megabytes;
  } needs[] = {{4'089'446, 16}, {0x600000, 24}, {0x800000, 32}, {0xA00000, 48}, {0xC00000, 64}};
  // The first limit above the size wins, so the table must ascend. A size equal to a limit belongs
  // to the next row: 0x600000 bytes need 32.
  for (const auto& need : needs) {
    if (terrain_bytes < need.below) return need.megabytes;
  }
  return 128;
}

}  // namespace zq::netgame::sync
