// Installed content: a managed folder as the game sees it, and one fingerprint of all that decides how it plays.
#pragma once

#include <memory>

#include "assets/store/asset-store.h"
#include "content/inventory.h"

namespace kry::content {

// Throws unless all is mounted. The files of a mod's folder win over the game's.
std::unique_ptr<zq::AssetStore> open_store(const std::filesystem::path& destination,
                                           const std::filesystem::path& mod = {});

// Pictures, sounds and music don't change the fingerprint, nor do files that others hide.
Inventory inspect_installed(const std::filesystem::path& destination, const Options& options = {});

std::filesystem::path default_destination();  // of this user; nothing is created

}  // namespace kry::content
