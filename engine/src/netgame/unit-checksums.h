// Content checksums: how machines find out whether they hold the same units and the same map.
#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::data::campaign {
struct CampaignFile;
struct CampaignFiles;
}  // namespace zq::data::campaign
namespace zq::data::defs {
struct Files;
}

namespace zq::netgame::sync {

// What a type of unit is called on the wire and in recordings. The number in its file won't do: mods repeat it.
u32 unit_type_id(std::string_view unit_name);

u32 unit_file_checksum(std::string_view file);

struct UnitChecksum {
  u32 checksum = 0;
  const char* error = nullptr;
};
// The names of all panel files, among which are the units' build pages. Slow: ask once for all units.
std::vector<std::string> list_panel_files(const data::defs::Files& files);
// Mixes the unit's script, build pages and download file into `seed`. A `precomputed` other than 0 is the answer.
UnitChecksum mix_unit_file_checksum(const data::defs::Files& files, std::span<const std::string> panels,
                                    std::string_view unit_name, u32 precomputed, u32 seed);

// What decides a fight with each weapon, as its file has it, by its name in small letters. Looks and sounds may differ.
std::map<std::string, std::string> weapon_texts(const data::defs::Files& files);

using MapHashCache = std::map<std::string, u32>;  // by the terrain file's name in small letters

// 0 when the terrain can't be read.
u32 map_compute_content_hash(data::campaign::CampaignFile& map, const data::campaign::CampaignFiles& files,
                             MapHashCache& cache);

// Megabytes that a machine needs for a terrain file of that size.
u32 map_memory_mb(i32 terrain_bytes);

}  // namespace zq::netgame::sync
