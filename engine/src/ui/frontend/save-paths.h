// Save paths: where the files lie that the game names in its own terms, such as SAVEGAME\Game1.SAV.
#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::ui::frontend {

struct SaveRoots {
  std::filesystem::path base;                // of all other names
  std::filesystem::path saves;               // of names below SAVEGAME
  std::vector<std::filesystem::path> extra;  // where saved games may also be read
};

enum class SavePathUse : u8 { reading, writing };

// "savegame\Hill.SAV" is "SAVEGAME/Hill.SAV". The path may still leave its folder.
std::filesystem::path save_relative_path(std::string_view name);

// Empty for a name that would leave its folder.
std::filesystem::path savegame_host_path(const SaveRoots& roots, std::string_view name, SavePathUse use);

}  // namespace zq::ui::frontend
