/*
 * Measures the clearance of a tick's surfaces, pair by pair, and writes the evidence as it goes.
 * The samples are first checked for coverage and turned into cached geometry. Each eligible pair
 * then tries a proof that survives small movement, next a stored proof under an exact key, and
 * last a full search whose result may be kept for later ticks. The verdict gathers in one tick
 * state that the pairs share.
 */
#include "checks/motion/clearance/measurement.h"

#include "checks/motion/exact-words.h"

namespace zq::app::motion_clearance {
namespace {

using namespace local_control;
namespace document = motion_document;

constexpr std::string_view any_pose = "dynamic-pose-certified-by-actual-vertices";

// The submitted names must equal the expected set exactly, with no piece given twice. Terrain
// stays out of that comparison, may come in several samples and must be there at least once. An
// empty expectation is refused, since it would let a tick pass with no piece measured.
void require_coverage(std::span<const MeshSample> samples, const std::set<SurfaceName>& expected) {
  std::set<SurfaceName> submitted;
  for (const MeshSample& sample : samples)
    if (!sample.terrain && !submitted.insert(sample).second)
      throw std::runtime_error("motion surface submitted more than once");
  if (expected.empty() || submitted != expected || std::ranges::none_of(samples, &MeshSample::terrain))
    throw std::runtime_error("motion expected source-piece surface or terrain coverage incomplete");
}

ClearanceLimits reviewed_limits(const Node& fixture) {
  const Node* limits = document::present(fixture, "clearance_limits");
  if (!limits) throw std::runtime_error("motion clearance limits unresolved");
  const ClearanceLimits read{true, document::number(*limits, "minimum_separation"),
                             document::number(*limits, "comparison_error")};
  if (read.comparison_error < 0 || read.minimum_separation < 0)
    throw std::runtime_error("negative motion clearance bound");
  return read;
}

// Terrain is paired with pieces but not with other terrain. Pieces are paired only within one unit
// and across different objects, so two surfaces of one object are not compared.
bool paired(const MeshSample& a, const MeshSample& b) {
  if (a.terrain || b.terrain) return a.terrain != b.terrain;
  return a.unit_id == b.unit_id && a.object_index != b.object_index;
}

// Terrain samples share the name 0, 0, 0; the place in the list tells them apart.
GeometryIdentity geometry_identity(std::span<const MeshSample> samples, std::size_t place) {
  const MeshSample& sample = samples[place];
  return {sample.unit_id, sample.object_index, sample.surface_index, sample.terrain, place};
}

// Without a pose, a fixed text stands in for the source piece matrix, so the identity stays the
// same while the piece moves. The rest matrix remains, because allowed regions are judged in it.
Node surface_identity(const MeshSample& sample, bool posed) {
  return object({{"unit", integer(sample.unit_id)},
                 {"object", integer(sample.object_index)},
                 {"surface", integer(sample.surface_index)},
                 {"terrain", boolean(sample.terrain)},
                 {"geometry", string(sample.geometry_sha256)},
                 {"source_piece", posed ? document::matrix(sample.source_piece_matrix) : string(any_pose)},
                 {"rest", document::matrix(sample.surface_rest_matrix)}});
}

}  // namespace

ClearanceMeasurement::ClearanceMeasurement(const Node& fixture, u64 most_triangle_pairs, u64 most_triangles,
                                           LineWriter write)
    : fixture_(fixture),
      fixture_digest_(document::digest(fixture)),
      most_triangle_pairs_(most_triangle_pairs),
      most_triangles_(most_triangles),
      write_(std::move(write)),
      geometry_(most_triangles) {}

// Follows the frame order of the geometry cache: announce all identities, select each one, then
// end the frame. The surfaces returned refer to the samples, which must outlive them, and share
// ownership of their entries.
std::vector<ClearanceMeasurement::Surface> ClearanceMeasurement::select_geometry(std::span<const MeshSample> samples) {
  std::set<GeometryIdentity> identities;
  for (std::size_t k = 0; k < samples.size(); ++k) identities.insert(geometry_identity(samples, k));
  geometry_.begin_frame(identities, separated_.pin_counts());
  // Shapes are filed under the bare address of an entry. Once that entry is gone a new one may get
  // the same address, so expired shapes have to go.
  std::erase_if(shapes_, [](const auto& known) { return known.second.entry.expired(); });

  std::vector<Surface> surfaces;
  for (std::size_t k = 0; k < samples.size(); ++k) {
    const MeshSample& sample = samples[k];
    const Node binding = object({{"fixture_sha256", string(fixture_digest_)},
                                 {"geometry_sha256", string(sample.geometry_sha256)},
                                 {"source_piece", document::matrix(sample.source_piece_matrix)},
                                 {"rest", document::matrix(sample.surface_rest_matrix)},
                                 {"lod", integer(sample.lod)},
                                 {"visible", boolean(sample.visible)}});
    SharedEntry entry = geometry_.select(geometry_identity(samples, k), sample.mesh, sample.final_selected_matrix,
                                         compact_json(binding));
    KnownShape& known = shapes_[entry.get()];
    // A place just made in the map holds an empty weak pointer, which counts as expired, so new
    // and outdated shapes are both computed here.
    if (known.entry.expired()) known = {entry, exact_centered_shape(entry->triangles)};
    // The reference to the shape stays good while later samples add to the map, because std::map
    // does not move its elements.
    surfaces.push_back({sample, std::move(entry), known.shape});
  }
  geometry_.end_frame();
  return surfaces;
}

// With a certificate it no longer matters where the two stand.
Node ClearanceMeasurement::pair_identity(const Surface& a, const Surface& b, bool limits_reviewed,
                                         const std::string* certificate) const {
  Node identity = object();
  if (certificate) put(identity, "exact_translation_certificate", string(*certificate));
  put(identity, "fixture_sha256", string(fixture_digest_));
  put(identity, "authority", string("singleton-adaptive-clearance-1"));
  // The review state and both bounds belong to the identity, so a proof made under other settings
  // is not found again.
  put(identity, "limits_reviewed", boolean(limits_reviewed));
  put(identity, "maximum_pairs", integer(static_cast<i64>(most_triangle_pairs_)));
  put(identity, "maximum_triangles", integer(static_cast<i64>(most_triangles_)));
  put(identity, "a", surface_identity(a.sample, !certificate));
  put(identity, "b", surface_identity(b.sample, !certificate));
  return identity;
}

// Tries the cheapest proof first. Whichever way it ends without throwing, the pair has its
// evidence written and has been counted in the tick's result.
void ClearanceMeasurement::measure_pair(TickClearance& tick, const Surface& a, const Surface& b) {
  const auto key_with = [&](const std::string* certificate) {
    ExactClearanceKey key{
        a.sample.mesh, b.sample.mesh, {}, {}, compact_json(pair_identity(a, b, tick.limits.reviewed, certificate))};
    // A certificate takes the place of the poses, so both matrices stay zero and the key matches
    // wherever the two surfaces stand.
    if (certificate) return key;
    // Compared by bits, matrices match only when identical; even 0 and -0 differ.
    key.matrix_a = std::bit_cast<std::array<u32, 16>>(a.sample.final_selected_matrix);
    key.matrix_b = std::bit_cast<std::array<u32, 16>>(b.sample.final_selected_matrix);
    return key;
  };
  static const std::string by_displacement = "outward-vertex-displacement-1";
  ExactClearanceKey displacement_key = key_with(&by_displacement);
  if (separated_.reuse(displacement_key, a.entry, b.entry, tick, write_)) return;

  // Needs an exact shape on both sides; otherwise the key falls back to the matrices of this tick.
  const auto translation = a.shape && b.shape ? exact_translation_pair(*a.shape, *b.shape) : std::nullopt;
  ExactClearanceKey key = key_with(translation ? &translation->digest : nullptr);
  if (const auto found = pair_proofs_.entries.find(key); found != pair_proofs_.entries.end()) {
    const ExactClearanceCache::Entry& kept = found->second;
    // The old records are written again, marked as reused. Under a translation they also carry the
    // anchors of then and now, since the surfaces may have moved together.
    for (const Node& old : kept.proof.records) {
      Node record = reused_record(old, tick, kept.digest, kept.narrow_calls);
      if (translation) {
        put(record, "exact_translation_certificate", string(translation->digest));
        put_anchors(record, kept.proof.anchor_a, kept.proof.anchor_b, a.shape->anchor, b.shape->anchor);
      }
      write_(compact_json(record));
    }
    // A kept failure fails this tick as well; reuse saves the search, not the verdict.
    tick.ok &= kept.proof.ok;
    return;
  }

  // Each record is written as soon as the search makes it; the budget limits only what is kept in
  // memory.
  ProofBuilder builder{key, retention_budget_, write_};
  const PairResult result = search_pair(tick, a.sample, *a.entry->hierarchy, b.sample, *b.entry->hierarchy,
                                        [&](const Node& record) { builder.add(record); });
  const auto digest = builder.finish(result);
  // No digest means that contact records were dropped to save memory. The evidence is already
  // written and the tick updated, so only later reuse is lost.
  if (!digest) return;
  PairProof proof{std::move(builder.records), result.ok};
  if (translation) proof.anchor_a = a.shape->anchor, proof.anchor_b = b.shape->anchor;
  // Movement can be weighed only against a real gap, so this needs a finite lower bound above zero
  // and no contacts. It takes a copy of the proof, which the exact cache below then moves away.
  if (!result.contacts && result.certified > 0 && std::isfinite(result.certified) && std::isfinite(result.witness))
    separated_.store(std::move(displacement_key), {proof, a.entry, b.entry, result.certified, result.witness, *digest,
                                                   result.narrow_calls, builder.bytes});
  // The budget shrinks only when the cache takes the proof. A retained proof is no larger than the
  // budget, so the unsigned subtraction cannot wrap.
  if (builder.retained &&
      pair_proofs_.insert_completed(std::move(key), std::move(proof), *digest, result.narrow_calls, builder.bytes))
    retention_budget_ -= builder.bytes;
}

ClearanceMeasurement::Verdict ClearanceMeasurement::measure(u32 tick, std::span<const MeshSample> samples,
                                                            const std::set<SurfaceName>& expected,
                                                            bool limits_reviewed) {
  require_coverage(samples, expected);
  // Without a review the limits stay at their defaults: distances are not judged, but a contact
  // still fails the tick.
  TickClearance state{fixture_, tick, limits_reviewed ? reviewed_limits(fixture_) : ClearanceLimits{},
                      most_triangle_pairs_};
  const std::vector<Surface> surfaces = select_geometry(samples);
  separated_.begin_tick();
  // Starting b after a visits each pair once. Two objects of one unit and one terrain sample make
  // three pairs.
  for (auto a = surfaces.begin(); a != surfaces.end(); ++a)
    for (auto b = a + 1; b != surfaces.end(); ++b)
      if (paired(a->sample, b->sample)) measure_pair(state, *a, *b);
  return {state.ok, state.narrow_calls};
}

}  // namespace zq::app::motion_clearance
