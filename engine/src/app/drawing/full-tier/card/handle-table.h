// Handle table: things by a number that names nothing once they are gone, even when their place is taken again.
#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "base/numbers.h"

namespace zq::app::card {

// A handle is the place plus one, and above that how often the place was given up.
template <class Item>
class HandleTable {
 public:
  u32 add(Item item) {
    if (free_.empty()) {
      free_.push_back(static_cast<u32>(slots_.size()));
      slots_.emplace_back();
    }
    const u32 place = free_.back();
    free_.pop_back();
    slots_[place].item.emplace(std::move(item));
    return u32{slots_[place].generation} << 16 | (place + 1);
  }

  const Item* find(u32 handle) const {
    const u32 place = (handle & 0xFFFF) - 1;
    if (place >= slots_.size()) return nullptr;
    const Slot& slot = slots_[place];
    return slot.item && slot.generation == handle >> 16 ? &*slot.item : nullptr;
  }
  Item* find(u32 handle) { return const_cast<Item*>(std::as_const(*this).find(handle)); }

  void remove(u32 handle) {
    if (!find(handle)) return;
    const u32 place = (handle & 0xFFFF) - 1;
    slots_[place].item.reset();
    ++slots_[place].generation;
    free_.push_back(place);
  }

  template <class Visit>
  void each(Visit&& visit) const {
    for (const Slot& slot : slots_)
      if (slot.item) visit(*slot.item);
  }
  std::size_t size() const { return slots_.size() - free_.size(); }

 private:
  struct Slot {
    std::optional<Item> item;
    u16 generation = 0;
  };
  std::vector<Slot> slots_;
  std::vector<u32> free_;
};

}  // namespace zq::app::card
