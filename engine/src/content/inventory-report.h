// Inventory report: an inventory as text, for programs and for people.
#pragma once

#include "content/inventory.h"

namespace kry::content {

// Equal inventories give the same bytes: records of imports are named after their digest.
std::string to_json(const Inventory& inventory);
std::string report(const Inventory& inventory);

}  // namespace kry::content
