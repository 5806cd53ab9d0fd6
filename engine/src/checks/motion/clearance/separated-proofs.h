// Separated proofs: a pair that was proved apart stays so until its surfaces may have moved as far as that.
#pragma once

#include "checks/motion/clearance/proof-cache.h"
#include "checks/motion/geometry/exact-certificates.h"

namespace zq::app::motion_clearance {

struct SeparatedProof : PairProof {
  SharedEntry entry_a, entry_b;  // as they stood
  double certified = 0, witness = 0;
  std::string digest;
  u64 narrow_calls = 0, bytes = 0;
};

// The proofs keep old geometry alive, and account for it to the geometry cache.
class SeparatedProofs {
 public:
  using Entry = TransformedGeometryCache::Entry;

  const std::map<const Entry*, u64>& pin_counts() const { return pin_counts_; }
  void begin_tick();

  // True when a proof still holds for the surfaces as they are now; it is then written with its new bounds.
  bool reuse(const ExactClearanceKey& key, const SharedEntry& a, const SharedEntry& b, TickClearance& tick,
             const LineWriter& write);
  void store(ExactClearanceKey key, SeparatedProof proof);  // in place of an older one, if there is room

 private:
  struct Displacement {
    std::weak_ptr<const Entry> before, now;
    std::optional<ShapeDisplacementBound> bound;
  };

  const std::optional<ShapeDisplacementBound>& displacement(const SharedEntry& before, const SharedEntry& now);
  void pin(const SharedEntry& entry);
  void unpin(const Entry& entry);

  std::map<ExactClearanceKey, SeparatedProof, ExactClearanceKeyLess> proofs_;
  std::map<const Entry*, SharedEntry> held_entries_;
  std::map<const Entry*, u64> pin_counts_;  // one for being held, and one for each proof
  u64 bytes_ = 0;
  // Kept while both live: terrain is bounded against itself once, not in every tick.
  std::map<std::pair<const Entry*, const Entry*>, Displacement> displacements_;
};

}  // namespace zq::app::motion_clearance
