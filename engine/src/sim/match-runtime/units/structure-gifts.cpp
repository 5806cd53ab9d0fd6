/*
 * Keeps two records of gifts in one `StructureGiftState`: a list of recent gifts whose sum tells
 * how many structures were given lately, and a queue of gifts put off until a later tick. A group
 * that is put off becomes one batch with a due tick and a count, while its gifts go to the end of
 * a single shared queue. Taking a batch removes it and its gifts from the front, so the two lists
 * must stay in the same order. The front is also where age and due time are tested, so callers
 * must add entries by rising tick. Encoding and decoding carry the three lists to bytes and back.
 */
#include "sim/match-runtime/units/structure-gifts.h"

#include <algorithm>

#include "base/little-endian.h"

namespace zq::sim::match_runtime {

namespace {

// These sizes must match what the encoder appends: 4 + 4 for a recent gift, 4 + 2 + 2 for a batch,
// 2 + 2 + 1 + 1 for a gift. The decoder steps through the bytes by them and checks the total
// length with them.
constexpr std::size_t header_bytes = 8, recent_bytes = 8, batch_bytes = 8, gift_bytes = 6;

// Copies the value just as it lies in memory, so the type of the argument decides how many bytes
// are written. That is why callers cast counts to `u16` and write padding as `u16{0}`.
template <typename T>
void append(std::vector<u8>& bytes, T value) {
  const auto* const begin = reinterpret_cast<const u8*>(&value);
  bytes.insert(bytes.end(), begin, begin + sizeof value);
}

}  // namespace

// An entry exactly `window` ticks old is dropped: at tick 100 with a window of 30, tick 70 goes
// and tick 71 stays.
void prune_structure_gifts(StructureGiftState& state, i32 now, i32 window) {
  // The search stops at the first young entry and keeps everything behind it, which is right only
  // while the list is sorted by tick. If none is young, the search gives the end and the list is
  // emptied.
  const auto young = std::find_if(state.recent.begin(), state.recent.end(),
                                  [&](const RecentGift& g) { return now - g.tick < window; });
  state.recent.erase(state.recent.begin(), young);
}

// Counts whatever the list still holds and knows no window itself, so prune first if old gifts
// must not count.
i32 recent_structure_gifts(const StructureGiftState& state) {
  i32 sum = 0;
  for (const RecentGift& gift : state.recent) sum += gift.structures;
  return sum;
}

// A full list is shortened by folding the oldest entry into the next one, so the sum stays right.
// With {10, 3} and {20, 2} in front, the front becomes {20, 5}: the three older structures now
// count until tick 20 ages out.
void note_structure_gift(StructureGiftState& state, i32 tick, i32 structures) {
  if (state.recent.size() >= StructureGiftState::recent_capacity) {
    state.recent[1].structures += state.recent[0].structures;
    state.recent.erase(state.recent.begin());
  }
  state.recent.push_back({tick, structures});
}

// Returns how many gifts were accepted, taken from the front of `gifts`. With 2040 queued and 20
// offered there is room for 8, so 8 are queued and the caller still has to deal with the other 12.
u32 defer_structure_gifts(StructureGiftState& state, i32 due_tick, std::span<const StructureGift> gifts) {
  // The subtraction is unsigned, so the queue must not be longer than its capacity. The limit
  // below and the check in the decoder keep it so.
  const std::size_t room = StructureGiftState::gift_capacity - state.queued.size();
  const std::size_t count = std::min(gifts.size(), room);
  // Tested before anything is changed: an empty batch is not stored, and a full batch list leaves
  // the queue untouched.
  if (count == 0 || state.batches.size() >= StructureGiftState::batch_capacity) return 0;
  state.queued.insert(state.queued.end(), gifts.begin(), gifts.begin() + static_cast<std::ptrdiff_t>(count));
  state.batches.push_back({due_tick, static_cast<u16>(count)});
  return static_cast<u32>(count);
}

// Hands out at most one batch, and one due exactly at `now` counts as due. When several may be
// due, call again until the result is 0.
u32 take_due_structure_gifts(StructureGiftState& state, i32 now, std::span<StructureGift> out) {
  if (state.batches.empty() || state.batches.front().due_tick > now) return 0;
  const std::size_t count = std::min<std::size_t>({state.batches.front().structures, state.queued.size(), out.size()});
  // The gifts of the front batch are the first ones in the queue, because batches and gifts are
  // appended together and removed together.
  const auto end = state.queued.begin() + static_cast<std::ptrdiff_t>(count);
  std::copy(state.queued.begin(), end, out.begin());
  state.queued.erase(state.queued.begin(), end);
  state.batches.erase(state.batches.begin());
  return static_cast<u32>(count);
}

// --- As a saved game holds it ---

std::span<const u8> encode_structure_gifts(StructureGiftState& state) {
  // The bytes live in the state itself, so the returned span also ends when the state is destroyed
  // or replaced by a successful decode.
  std::vector<u8>& bytes = state.encoded;
  bytes.clear();
  // Header of four words: the three counts and a zero that the decoder insists on. The capacities
  // of 256, 64 and 2048 let each count fit in 16 bits.
  for (const std::size_t count : {state.recent.size(), state.batches.size(), state.queued.size(), std::size_t{0}}) {
    append(bytes, static_cast<u16>(count));
  }
  for (const RecentGift& gift : state.recent) {
    append(bytes, gift.tick);
    append(bytes, gift.structures);
  }
  for (const DeferredGifts& batch : state.batches) {
    append(bytes, batch.due_tick);
    append(bytes, batch.structures);
    // Fills the batch up to its eight bytes; the decoder refuses anything but zero here.
    append(bytes, u16{0});
  }
  // Gifts carry no batch number. Their order alone ties them to the batches, so it must be written
  // as it stands.
  for (const StructureGift& gift : state.queued) {
    append(bytes, gift.unit.index);
    append(bytes, gift.type);
    append(bytes, gift.owner);
    append(bytes, gift.receiver);
  }
  return bytes;
}

// Returns false and leaves `state` as it was if the bytes do not fit together.
bool decode_structure_gifts(StructureGiftState& state, std::span<const u8> bytes) {
  const base::FileView file{bytes};
  if (!file.has(0, header_bytes)) return false;
  const std::size_t recent = file.word(0), batches = file.word(2), gifts = file.word(4);
  // The length must match exactly, with nothing left over. One recent gift and one batch of two
  // gifts need 8 + 8 + 8 + 12 = 36 bytes. Once this holds, the reads below stay inside the data.
  if (recent > StructureGiftState::recent_capacity || file.word(6) != 0 ||
      batches > StructureGiftState::batch_capacity || gifts > StructureGiftState::gift_capacity ||
      bytes.size() != header_bytes + recent * recent_bytes + batches * batch_bytes + gifts * gift_bytes) {
    return false;
  }
  // Filled on the side, because the loop over the batches can still refuse the data halfway.
  StructureGiftState read;
  std::size_t place = header_bytes, promised = 0;
  for (std::size_t i = 0; i < recent; ++i, place += recent_bytes) {
    read.recent.push_back({file.integer(place), file.integer(place + 4)});
  }
  for (std::size_t i = 0; i < batches; ++i, place += batch_bytes) {
    if (file.word(place + 6) != 0) return false;
    read.batches.push_back({file.integer(place), file.word(place + 4)});
    promised += read.batches.back().structures;
  }
  // The batch counts must add up to the queue length; otherwise taking batches later would hand
  // out gifts that belong to another batch.
  if (promised != gifts) return false;
  for (std::size_t i = 0; i < gifts; ++i, place += gift_bytes) {
    read.queued.push_back({{file.word(place)}, file.word(place + 2), file.byte(place + 4), file.byte(place + 5)});
  }
  // Replaces the whole state, so `sharing` and `encoded` become empty too. `bytes` may point into
  // the old `encoded`, since it is no longer read after this.
  state = std::move(read);
  return true;
}

}  // namespace zq::sim::match_runtime
