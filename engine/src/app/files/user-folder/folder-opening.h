// Opening a folder of the player's in the system's file manager.
#pragma once

#include <filesystem>
#include <functional>
#include <string>

namespace zq::app {

struct FolderOpening {
  bool opened = false;
  std::string message;  // why not, for the player
  std::string detail;   // and for the log; may be empty
};
using FolderOpener = std::function<FolderOpening(const std::filesystem::path& folder)>;

FolderOpening open_folder(const FolderOpener& opener, const std::filesystem::path& folder);  // makes it if need be

std::string file_uri(const std::filesystem::path& path);

}  // namespace zq::app
