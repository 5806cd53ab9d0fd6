/*
 * Builds proofs from the records of a search and keeps finished ones for reuse. The builder sends
 * each record to the evidence and into a running hash, and holds copies while the budget lasts.
 * The cache accepts a proof only with a complete key and a well-formed digest, within limits on
 * entries and bytes. When a proof is used again, its records are copied and marked with the new
 * tick.
 */
#include "checks/motion/clearance/proof-cache.h"

#include "base/sha256.h"

namespace zq::app::motion_clearance {
namespace {

using namespace local_control;

constexpr u64 node_bytes = 120, proof_overhead = 4096, digest_digits = 64;

template <class Pointer>
std::weak_ordering compare_meshes(const Pointer& x, const Pointer& y) {
  // Ownership comes first and the address only separates pointers that share an owner. Meshes with
  // equal contents but different owners therefore make different keys.
  if (x.owner_before(y)) return std::weak_ordering::less;
  if (y.owner_before(x)) return std::weak_ordering::greater;
  return x <=> y;
}

}  // namespace

bool ExactClearanceKeyLess::operator()(const ExactClearanceKey& x, const ExactClearanceKey& y) const {
  if (const auto order = compare_meshes(x.mesh_a, y.mesh_a); order != 0) return order < 0;
  if (const auto order = compare_meshes(x.mesh_b, y.mesh_b); order != 0) return order < 0;
  return std::tie(x.matrix_a, x.matrix_b, x.identity) < std::tie(y.matrix_a, y.matrix_b, y.identity);
}

// False means the proof was not stored, because the key is known or the cache is full; the cache
// is then unchanged. Malformed input throws instead.
bool ExactClearanceCache::insert_completed(ExactClearanceKey key, PairProof proof, std::string digest, u64 narrow_calls,
                                           u64 proof_bytes) {
  if (!key.mesh_a || !key.mesh_b || key.identity.empty())
    throw std::runtime_error("invalid exact clearance proof binding");
  if (digest.size() != digest_digits || digest.find_first_not_of("0123456789abcdef") != std::string::npos)
    throw std::runtime_error("invalid exact clearance proof digest");
  if (entries.contains(key)) return false;
  const u64 charge = proof_bytes + key.identity.size() + digest_digits;
  // An unsigned sum that wrapped comes out smaller than its first part.
  if (charge < proof_bytes) throw std::runtime_error("exact clearance cache size overflow");
  // Subtracting from the maximum avoids an overflow that adding the charge to the total could
  // cause.
  if (entries.size() >= maximum_entries || maximum_bytes - bytes < charge) return false;
  entries.emplace(std::move(key), Entry{std::move(proof), std::move(digest), narrow_calls, charge});
  bytes += charge;
  return true;
}

u64 value_bytes(const Node& record) {
  // Slots for items are charged by capacity, so each item's own node is taken off again below.
  // Leaving strings aside, two empty items in two slots cost 120 + 2 + 240, plus 2 for each item:
  // 366.
  u64 bytes = node_bytes + 2 + record.key.capacity() + record.text.capacity() + node_bytes * record.items.capacity();
  for (const Node& item : record.items) bytes += value_bytes(item) - node_bytes;
  return bytes;
}

ProofBuilder::ProofBuilder(const ExactClearanceKey& key, u64 budget, const LineWriter& write)
    : bytes(proof_overhead + key.identity.capacity()),
      retained(bytes <= budget),
      empty_bytes_(bytes),
      budget_(budget),
      write_(write) {}

// The line is written before it is hashed, and the hash includes the newline. Both go on after the
// budget is spent, so the digest covers all records whether or not they are kept.
void ProofBuilder::add(const Node& record) {
  std::string line = compact_json(record);
  write_(line);
  line += '\n';
  base::sha256::update(hasher_, {reinterpret_cast<const u8*>(line.data()), line.size()});
  if (retained) {
    const u64 room_before = records.capacity();
    records.push_back(record);
    // The vector may grow by more than one slot, so new slots are charged as they appear and the
    // record's own node is not charged twice.
    const u64 more = value_bytes(record) - node_bytes + node_bytes * (records.capacity() - room_before);
    retained = more <= budget_ - bytes;
    if (retained)
      bytes += more;
    else
      records = {};
  }
  // Starts with the very record that broke the budget, so the last one is at hand for the finish.
  if (!retained) last_ = record;
}

std::optional<std::string> ProofBuilder::finish(const PairResult& result) {
  if (!retained) {
    // With contacts, the dropped records cannot be restored and there is no proof to keep. Without
    // any, the search records only its summary, so the last record is the whole proof.
    if (result.contacts) return std::nullopt;
    bytes = value_bytes(last_) + empty_bytes_ + node_bytes;
    records = {last_};
  }
  return base::sha256::digest_text(base::sha256::finish(hasher_));
}

// Works on a copy, so the stored proof stays as it was. The digest points back to the proof first
// written, and the new calls are 0 because nothing was searched again.
Node reused_record(Node record, const TickClearance& tick, const std::string& digest, u64 narrow_calls) {
  put(record, "tick", integer(tick.tick));
  put(record, "prior_proof_sha256", string(digest));
  put(record, "original_narrow_calls", integer(static_cast<i64>(narrow_calls)));
  put(record, "new_narrow_calls", integer(0));
  put(record, "tick_narrow_calls_so_far", integer(static_cast<i64>(tick.narrow_calls)));
  return record;
}

// The original anchors come from the tick that made the proof, the current ones from the tick that
// reuses it; axis 0 of a becomes original_anchor_a_0.
void put_anchors(Node& record, const Point& original_a, const Point& original_b, const Point& current_a,
                 const Point& current_b) {
  for (std::size_t axis = 0; axis < 3; ++axis) {
    const std::string digit = std::to_string(axis);
    put(record, "original_anchor_a_" + digit, millionths(original_a[axis]));
    put(record, "original_anchor_b_" + digit, millionths(original_b[axis]));
    put(record, "current_anchor_a_" + digit, millionths(current_a[axis]));
    put(record, "current_anchor_b_" + digit, millionths(current_b[axis]));
  }
}

}  // namespace zq::app::motion_clearance
