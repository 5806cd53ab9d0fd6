/*
 * Carries the proof that a pair is apart into later ticks, by taking from the proved distance the
 * most that the two surfaces can have moved since. `store` pins the geometry entries of a proof,
 * and `reuse` bounds their movement against the current entries. The pin counts mirror the shared
 * pointers held here, because `TransformedGeometryCache::begin_frame` compares them with the real
 * use counts. `begin_tick` drops the bounds whose geometry is gone.
 */
#include "checks/motion/clearance/separated-proofs.h"

namespace zq::app::motion_clearance {
namespace {

using namespace local_control;

constexpr u64 most_proofs = 131072, most_bytes = 640 << 20, kept_proof_overhead = 4096, entry_overhead = 161;

template <class T>
u64 reserved(const std::vector<T>& list) {
  return list.capacity() * sizeof(T);
}

// Counts capacity, not size. It must give the same sum when an entry is first pinned and when it
// is released, or `bytes_` drifts.
u64 charge_of(const SeparatedProofs::Entry& entry) {
  const TriangleHierarchy& tree = *entry.hierarchy;
  return entry_overhead + entry.binding.capacity() + reserved(entry.triangles) + reserved(entry.boxes) +
         reserved(tree.order) + reserved(tree.nodes) + reserved(tree.slabs);
}

}  // namespace

void SeparatedProofs::begin_tick() {
  std::erase_if(displacements_,
                [](const auto& known) { return known.second.before.expired() || known.second.now.expired(); });
}

const std::optional<ShapeDisplacementBound>& SeparatedProofs::displacement(const SharedEntry& before,
                                                                           const SharedEntry& now) {
  // A new record holds empty weak pointers, which count as expired, so it is computed at once. The
  // same test catches an address that a later entry has taken over.
  Displacement& known = displacements_[{before.get(), now.get()}];
  if (known.before.expired() || known.now.expired())
    known = {before, now, shape_displacement_bound(before->triangles, now->triangles)};
  return known.bound;
}

bool SeparatedProofs::reuse(const ExactClearanceKey& key, const SharedEntry& a, const SharedEntry& b,
                            TickClearance& tick, const LineWriter& write) {
  const auto found = proofs_.find(key);
  if (found == proofs_.end()) return false;
  const SeparatedProof& proof = found->second;
  const auto &moved_a = displacement(proof.entry_a, a), &moved_b = displacement(proof.entry_b, b);
  if (!moved_a || !moved_b) return false;
  // Rounded down to stay a lower bound: 5 proved and 2 moved leave just under 3.
  const double upper = pair_displacement_upper(*moved_a, *moved_b), certified = down(proof.certified - upper);
  // A NaN would slip past `certified <= 0`, so `upper` is tested by itself.
  if (!std::isfinite(upper) || certified <= 0 || !tick.limits.cleared_by(certified)) return false;

  for (const Node& kept : proof.records) {
    Node record = reused_record(kept, tick, proof.digest, proof.narrow_calls);
    put(record, "prior_estimate_only", boolean(true));
    put(record, "prior_triangle_indices", boolean(true));
    put(record, "displacement_certificate_a", string(moved_a->digest));
    put(record, "displacement_certificate_b", string(moved_b->digest));
    put_bound(record, "pair_displacement_upper_bound", upper);
    put_bound(record, "certified_distance_lower_bound", certified);
    put_bound(record, "geometric_witness_upper_bound", up(upper + proof.witness));
    put_anchors(record, moved_a->first_anchor, moved_b->first_anchor, moved_a->second_anchor, moved_b->second_anchor);
    write(compact_json(record));
  }
  tick.ok &= proof.ok;
  return true;
}

void SeparatedProofs::pin(const SharedEntry& entry) {
  // The first pin of an entry ends at 2: one for `held_entries_` and one for the proof.
  if (held_entries_.emplace(entry.get(), entry).second) pin_counts_[entry.get()] = 1;
  ++pin_counts_[entry.get()];
}

void SeparatedProofs::unpin(const Entry& entry) {
  const auto count = pin_counts_.find(&entry);
  if (count == pin_counts_.end() || count->second < 2)
    throw std::runtime_error("separated proof ownership accounting mismatch");
  // At 1 only `held_entries_` still holds the entry, so its charge is given back and it is let go.
  if (--count->second > 1) return;
  bytes_ -= charge_of(entry);
  pin_counts_.erase(count);
  held_entries_.erase(&entry);
}

void SeparatedProofs::store(ExactClearanceKey key, SeparatedProof proof) {
  // The older proof goes even if the new one then finds no room. Unpinning reads its entries, so
  // it comes before the erase.
  if (const auto older = proofs_.find(key); older != proofs_.end()) {
    bytes_ -= older->second.bytes;
    unpin(*older->second.entry_a);
    unpin(*older->second.entry_b);
    proofs_.erase(older);
  }
  proof.bytes += key.identity.capacity() + kept_proof_overhead;
  u64 charge = proof.bytes;
  for (const Entry* entry : {proof.entry_a.get(), proof.entry_b.get()})
    if (!held_entries_.contains(entry)) charge += charge_of(*entry);
  // `bytes_` stays within `most_bytes`, so this subtraction cannot wrap.
  if (proofs_.size() >= most_proofs || most_bytes - bytes_ < charge) return;
  pin(proof.entry_a);
  pin(proof.entry_b);
  proofs_.emplace(std::move(key), std::move(proof));
  bytes_ += charge;
}

}  // namespace zq::app::motion_clearance
