/*
 * Keeps decoded pictures in a list ordered by use, with an index from frame address to list place.
 * Finding moves an entry to the front, and keeping drops entries from the back until the new one
 * fits.
 */
#include "app/match/effects/gaf-frame-cache.h"

#include <iterator>

namespace zq::app {

GafFrameCache::Rendered GafFrameCache::find(const formats::gaf::Frame* frame) {
  const auto found = index_.find(frame);
  if (found == index_.end()) return {};
  entries_.splice(entries_.begin(), entries_, found->second);
  return found->second->rendered;
}

bool GafFrameCache::keep(const formats::gaf::Frame* frame, Rendered rendered) {
  if (const auto known = index_.find(frame); known != index_.end()) drop(known->second);
  if (!rendered) return false;
  const u64 cost = rendered->pixels.size() + rendered->mask.size();
  // Must come before the loop: with capacity 100, a cost of 120 would empty the cache and still
  // not fit.
  if (cost > capacity_) return false;
  while (capacity_ - used_ < cost && !entries_.empty()) drop(std::prev(entries_.end()));
  entries_.push_front({frame, std::move(rendered), cost});
  index_[frame] = entries_.begin();
  used_ += cost;
  return true;
}

void GafFrameCache::clear() {
  entries_.clear();
  index_.clear();
  failed_.clear();
  used_ = 0;
}

void GafFrameCache::drop(std::list<Entry>::iterator entry) {
  used_ -= entry->cost;
  index_.erase(entry->frame);
  entries_.erase(entry);
}

}  // namespace zq::app
