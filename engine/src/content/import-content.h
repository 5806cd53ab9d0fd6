// Content import: copies what an inspection finds into a managed folder.
//
// Nothing there is replaced, and a file gets its name only when it was read back and found right. What is cut short
// leaves whole files and partial ones in ".import", which the next import checks and continues.
#pragma once

#include "content/inventory.h"

namespace kry::content {

// The inventory of the folder afterwards. When the source's has errors it is that one, and nothing was written.
Inventory import_content(const std::filesystem::path& source, const std::filesystem::path& destination,
                         const Options& options = {});

}  // namespace kry::content
