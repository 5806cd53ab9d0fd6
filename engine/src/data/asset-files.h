// Asset files: the game's files for the readers of definitions.
#pragma once

#include "data/definitions/files.h"

namespace zq {
class AssetStore;
}

namespace zq::data::defs {

// The store outlives them.
Files asset_files(const AssetStore& store);

}  // namespace zq::data::defs
