// The folder that mods are installed in, and the lock that keeps other running copies of the game out while it changes.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string_view>

#include "platform/storage/file-lock.h"
#include "platform/storage/what-is-there.h"

namespace zq::app::mod_install {

// All who hold a folder in this process share the lock.
using ModsFolderHold = std::shared_ptr<const platform::FileLock>;
// Null when another copy holds it; with an `error` when the folder can't be written at all.
ModsFolderHold hold_mods_folder(const std::filesystem::path& folder, std::error_code& error);

// None of them follows links.
using platform::is_there;
bool is_real_folder(const std::filesystem::path& path);

// The version of a mod that was there before, which lies in the mod's own folder.
inline constexpr std::string_view kept_folder_name = ".backup";
std::optional<std::filesystem::path> kept_folder(const std::filesystem::path& mod);

}  // namespace zq::app::mod_install
