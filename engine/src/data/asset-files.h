// Asset files: the game's files for the readers of definitions.
#pragma once

#include <optional>
#include <string_view>

#include "data/definitions/files.h"

namespace zq {
class AssetStore;
struct AssetData;
}  // namespace zq

namespace zq::data::defs {

// The store outlives them.
Files asset_files(const AssetStore& store);

// For what the game can do without: nothing when it is missing or, with a warning, when it can't be read.
std::optional<AssetData> try_read_or_warn(const AssetStore& store, std::string_view path);

}  // namespace zq::data::defs
