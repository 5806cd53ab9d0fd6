// Proof cache: the records of a search, kept for the ticks in which its pair of surfaces has not changed by a bit.
#pragma once

#include "base/sha256.h"
#include "checks/motion/clearance/pair-search.h"

namespace zq::app::motion_clearance {

using LineWriter = std::function<void(std::string_view line)>;

// All that a search depends on.
struct ExactClearanceKey {
  std::shared_ptr<const kry::render::Mesh> mesh_a, mesh_b;
  std::array<u32, 16> matrix_a{}, matrix_b{};  // all 0 where the identity certifies the placement
  std::string identity;
};

struct ExactClearanceKeyLess {
  bool operator()(const ExactClearanceKey& x, const ExactClearanceKey& y) const;
};

struct PairProof {
  std::vector<Node> records;
  bool ok = true;
  Point anchor_a{}, anchor_b{};  // with a translation certificate
};

// It never forgets; when it is full it takes no more.
struct ExactClearanceCache {
  struct Entry {
    PairProof proof;
    std::string digest;
    u64 narrow_calls = 0, bytes = 0;
  };

  bool insert_completed(ExactClearanceKey key, PairProof proof, std::string digest, u64 narrow_calls, u64 proof_bytes);

  u64 maximum_entries = 131072, maximum_bytes = 256 << 20, bytes = 0;
  std::map<ExactClearanceKey, Entry, ExactClearanceKeyLess> entries = {};
};

u64 value_bytes(const Node& record);  // about the memory that it takes

// Writes the records of one search, hashes them, and keeps them while the budget lasts.
class ProofBuilder {
 public:
  ProofBuilder(const ExactClearanceKey& key, u64 budget, const LineWriter& write);

  void add(const Node& record);
  // The digest. None for a proof with contacts that was not retained; without contacts its summary is always kept.
  std::optional<std::string> finish(const PairResult& result);

  std::vector<Node> records;
  u64 bytes;
  bool retained;

 private:
  u64 empty_bytes_, budget_;
  const LineWriter& write_;
  base::sha256::Hasher hasher_;
  Node last_;
};

// A kept record as a later tick writes it.
Node reused_record(Node record, const TickClearance& tick, const std::string& digest, u64 narrow_calls);
void put_anchors(Node& record, const Point& original_a, const Point& original_b, const Point& current_a,
                 const Point& current_b);

}  // namespace zq::app::motion_clearance
