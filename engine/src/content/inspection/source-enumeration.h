// Source enumeration: the files below a folder that an inspection looks at.
#pragma once

#include "content/inventory.h"

namespace kry::content {

// Their paths below `folder`, sorted. Links, hidden and unsafe names are passed over; folders that lie too deep get a
// line in `diagnostics`.
std::vector<std::filesystem::path> enumerate_source(const std::filesystem::path& folder, const Options& options,
                                                    std::vector<std::string>& diagnostics);

}  // namespace kry::content
