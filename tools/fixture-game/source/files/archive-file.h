// The game's archive: a folder tree in one file, its entries stored or cut into compressed chunks.
#pragma once

#include <map>
#include <string>

#include "files/bytes.h"

namespace fixture {

using Files = std::map<std::string, Bytes>;  // path with forward slashes

// `key` scrambles the whole archive; 0 leaves it readable.
Bytes archive_file(const Files& files, std::uint8_t key);

}  // namespace fixture
