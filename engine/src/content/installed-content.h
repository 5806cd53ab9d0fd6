// Installed content: a managed folder as the game sees it, and one fingerprint of all that decides how it plays.
#pragma once

#include <memory>

#include "assets/store/asset-store.h"
#include "content/inventory.h"

namespace kry::content {

std::unique_ptr<zq::AssetStore> open_store(const std::filesystem::path& destination);  // throws unless all is mounted

// Pictures, sounds and music don't change the fingerprint, nor do files that others hide.
Inventory inspect_installed(const std::filesystem::path& destination, const Options& options = {});

std::filesystem::path default_destination();  // of this user; nothing is created

}  // namespace kry::content
