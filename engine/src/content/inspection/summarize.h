// Summary: what an inspection has found, in an order and with a fingerprint that don't depend on where it lay.
#pragma once

#include "content/inventory.h"

namespace kry::content {

// Keeps one file for each target, and says which parts of the game are missing.
void summarize(Inventory& inventory, const zq::DemoRelease& demo);

}  // namespace kry::content
