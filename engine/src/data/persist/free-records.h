// Free records: a new unit or shot takes over some values from the one that had its place before.
#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq {
struct World;
}

namespace zq::data::persist {

std::vector<u8> encode_free_records(const World& world);
// After the living ones have been restored. Throws when they do not fit.
void apply_free_records(World& world, std::span<const u8> bytes);

}  // namespace zq::data::persist
