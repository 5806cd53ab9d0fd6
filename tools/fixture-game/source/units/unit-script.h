// Unit scripts: a small language of piece motions, assembled to the words that the game's script machine runs.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "files/bytes.h"

namespace fixture {

// A script may be shared by many units: a line that begins with "?piece" counts only where the unit has that piece,
// one that begins with "!piece" only where it has not.
Bytes unit_script(const std::filesystem::path& path, const std::vector<std::string>& pieces);

}  // namespace fixture
