// Inspection: all that an import could bring in from a disc, a folder or a file. The source is only read.
#pragma once

#include "content/inventory.h"

namespace kry::content {

// What goes wrong, a cancel too, is a line in the inventory's errors; one bad file doesn't stop it.
Inventory inspect(const std::filesystem::path& source, const Options& options = {});

}  // namespace kry::content
