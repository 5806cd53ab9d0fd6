// Gaf frame cache: decoded pictures of effects, up to so many bytes; those not used for longest go first.
#pragma once

#include <list>
#include <memory>
#include <unordered_map>
#include <unordered_set>

#include "formats/pictures/gaf.h"

namespace zq::app {

class GafFrameCache {
 public:
  using Rendered = std::shared_ptr<const formats::gaf::RenderedFrame>;

  explicit GafFrameCache(u64 capacity) : capacity_(capacity) {}

  Rendered find(const formats::gaf::Frame* frame);                 // empty when it isn't there
  bool keep(const formats::gaf::Frame* frame, Rendered rendered);  // false when it is too large
  void mark_failed(const formats::gaf::Frame* frame) { failed_.insert(frame); }
  bool failed(const formats::gaf::Frame* frame) const { return failed_.contains(frame); }
  void clear();

 private:
  struct Entry {
    const formats::gaf::Frame* frame = nullptr;
    Rendered rendered;
    u64 cost = 0;
  };
  void drop(std::list<Entry>::iterator entry);

  u64 capacity_, used_ = 0;
  std::list<Entry> entries_;  // the last used first
  std::unordered_map<const formats::gaf::Frame*, std::list<Entry>::iterator> index_;
  std::unordered_set<const formats::gaf::Frame*> failed_;
};

}  // namespace zq::app
