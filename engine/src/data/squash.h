// Squash: packed blocks of saved games and network packets, which say how they were packed.
#pragma once

#include <span>
#include <vector>

#include "assets/archive/chunk.h"

namespace zq::data::persist {

using SquashStatus = formats::hpi::SquashStatus;

// The room that packing so many bytes may need; 0 for a method that can't pack.
u64 squash_bound(u64 length, u8 method);

// `block` becomes the packed block. Method 1 packs as the game does, 2 packs tighter.
SquashStatus squash_pack(std::vector<u8>& block, std::span<const u8> bytes, u8 method, bool scramble);

// Fills the front of `output`. The block is left as it is.
SquashStatus squash_unpack(std::span<u8> output, std::span<const u8> block);

u32 squash_unpacked_size(std::span<const u8> block);  // 0 for what is no block

const char* squash_status_name(SquashStatus status);

}  // namespace zq::data::persist
