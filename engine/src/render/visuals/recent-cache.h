// A cache that keeps what was used last, within a number of entries and of bytes.
#pragma once

#include <algorithm>
#include <cstdint>
#include <list>
#include <map>

namespace kry::render {

// Keeps values in a list ordered by last use, with a map from key to list position for the lookup.
// A find moves its entry to the front, and an insert evicts from the back until the new entry
// fits. Moving list nodes leaves iterators and references valid, so a returned reference holds
// until its entry is evicted or cleared.
struct CacheCounters {
  std::uint64_t cache_hits = 0, meshes_built = 0, evictions = 0;
  std::uint64_t retained_bytes = 0, peak_retained_bytes = 0;
};

template <class Key, class Value>
class RecentCache {
 public:
  explicit RecentCache(std::size_t max_entries, std::uint64_t max_bytes = UINT64_MAX)
      : max_entries_(max_entries), max_bytes_(max_bytes) {}

  // A find is a use.
  const Value* find(const Key& key) {
    const auto place = places_.find(key);
    if (place == places_.end()) return nullptr;
    entries_.splice(entries_.begin(), entries_, place->second);
    ++counters_.cache_hits;
    return &place->second->value;
  }

  // `key` is not in the cache.
  const Value& insert(const Key& key, Value value, std::uint64_t bytes = 0) {
    // Made in a list of its own, so that if the map throws, the cache is unchanged.
    std::list<Entry> fresh{{key, std::move(value), bytes}};
    places_.emplace(key, fresh.begin());
    // The loop stops at an empty list, so an entry above the byte limit is still kept, alone.
    while (!entries_.empty() && (entries_.size() >= max_entries_ || counters_.retained_bytes + bytes > max_bytes_))
      evict();
    entries_.splice(entries_.begin(), fresh);
    ++counters_.meshes_built;
    counters_.retained_bytes += bytes;
    counters_.peak_retained_bytes = std::max(counters_.peak_retained_bytes, counters_.retained_bytes);
    return entries_.front().value;
  }

  void clear() {
    places_.clear();
    entries_.clear();
    counters_ = {};
  }

  std::size_t size() const { return entries_.size(); }
  const CacheCounters& counters() const { return counters_; }

 private:
  struct Entry {
    Key key;
    Value value;
    std::uint64_t bytes;
  };

  void evict() {
    ++counters_.evictions;
    counters_.retained_bytes -= entries_.back().bytes;
    // The key is read from the entry, so this must precede the pop.
    places_.erase(entries_.back().key);
    entries_.pop_back();
  }

  std::size_t max_entries_;
  std::uint64_t max_bytes_;
  std::list<Entry> entries_;  // the latest first
  std::map<Key, typename std::list<Entry>::iterator> places_;
  CacheCounters counters_;
};

}  // namespace kry::render
