// Structure gifts: buildings that players give to each other, and how many of them at once.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "sim/match-runtime/unit-ref.h"

namespace zq::sim::match_runtime {

struct StructureGift {
  UnitRef unit{};
  u16 type = 0;  // the type tells whether the slot still holds the unit that was given
  u8 owner = 0, receiver = 0;
};

struct RecentGift {
  i32 tick = 0, structures = 0;
};

struct DeferredGifts {
  i32 due_tick = 0;
  u16 structures = 0;
};

struct StructureGiftState {
  static constexpr u32 recent_capacity = 256, batch_capacity = 64, gift_capacity = 2048;

  std::vector<RecentGift> recent;      // by tick
  std::vector<DeferredGifts> batches;  // by due tick
  std::vector<StructureGift> queued;   // of the batches, in their order
  std::vector<StructureGift> sharing;  // of the gift that is being put together
  std::vector<u8> encoded;
};

struct SharedGift {
  u16 given = 0, deferred = 0;
  i32 seconds = 0;  // until the deferred ones follow
};

void prune_structure_gifts(StructureGiftState& state, i32 now, i32 window);
i32 recent_structure_gifts(const StructureGiftState& state);
void note_structure_gift(StructureGiftState& state, i32 tick, i32 structures);
u32 defer_structure_gifts(StructureGiftState& state, i32 due_tick, std::span<const StructureGift> gifts);
u32 take_due_structure_gifts(StructureGiftState& state, i32 now, std::span<StructureGift> out);
std::span<const u8> encode_structure_gifts(StructureGiftState& state);  // valid until the next call
bool decode_structure_gifts(StructureGiftState& state, std::span<const u8> bytes);

}  // namespace zq::sim::match_runtime
