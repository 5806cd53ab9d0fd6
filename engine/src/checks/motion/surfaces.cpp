// The recorder's side of drawing: the surfaces that were submitted, and each distinct mesh once, without loss.
#include "checks/motion/recorder.h"

namespace zq::app {
namespace {

using namespace local_control;
namespace document = motion_document;
namespace render = kry::render;

// These sizes are part of the geometry digest, since the summary hashes a list of chunk digests;
// other sizes would give the same mesh another digest.
constexpr std::size_t vertices_of_a_chunk = 1024, indices_of_a_chunk = 4096;

Node count(u64 value) { return integer(static_cast<i64>(value)); }

// The last run may be shorter: 2500 vertices in runs of 1024 give 1024, 1024 and 452. The offset
// must not pass the end, or the subtraction wraps; the loops below stop before that.
template <class T>
std::span<const T> run_of(const std::vector<T>& all, std::size_t offset, std::size_t most) {
  return std::span{all}.subspan(offset, std::min(most, all.size() - offset));
}

// Vertex chunks come first, then index chunks, each in rising offset, and the summary in
// mesh_hash() keeps this order.
std::vector<Node> chunks_of(const render::Mesh& mesh) {
  std::vector<Node> chunks;
  for (std::size_t offset = 0; offset < mesh.vertices.size(); offset += vertices_of_a_chunk) {
    Node positions = array();
    for (const render::Vertex& vertex : run_of(mesh.vertices, offset, vertices_of_a_chunk)) {
      const auto& [x, y, z] = vertex.position;
      if (!std::isfinite(x) || !std::isfinite(y) || !std::isfinite(z))
        throw std::runtime_error("nonfinite selected motion mesh");
      // Positions are kept as float bits, so no decimal rounding enters the trace or the digest,
      // and 0 and -0 stay distinct.
      append(positions, document::words(std::bit_cast<std::array<u32, 3>>(vertex.position)));
    }
    chunks.push_back(object({{"vertex_position_float_bits", std::move(positions)},
                             {"kind", string("vertex-chunk")},
                             {"offset", count(offset)}}));
  }
  for (std::size_t offset = 0; offset < mesh.indices.size(); offset += indices_of_a_chunk)
    chunks.push_back(object({{"kind", string("index-chunk")},
                             {"offset", count(offset)},
                             {"indices", document::words(run_of(mesh.indices, offset, indices_of_a_chunk))}}));
  return chunks;
}

}  // namespace

// Expectations last for one tick: begin_tick() clears them and finish_tick() hands them to the
// measurement, so they must be named between the two.
void ContinuousMotionRecorder::expect_surface(u32 unit, u32 object, u32 surface) {
  if (!expected_surfaces_.insert({unit, object, surface}).second)
    throw std::runtime_error("duplicate expected motion surface");
}

// Hashes a mesh on first sight and answers from the cache afterwards, so a mesh must not change
// once it has been seen. The map's key shares ownership, which keeps the address from being reused
// by another mesh while the entry exists. The returned reference stays valid as the map grows.
const std::string& ContinuousMotionRecorder::mesh_hash(const std::shared_ptr<const render::Mesh>& mesh) {
  if (const auto known = mesh_hashes_.find(mesh); known != mesh_hashes_.end()) return known->second;
  std::vector<Node> chunks = chunks_of(*mesh);
  Node digests = array();
  for (const Node& chunk : chunks) append(digests, string(document::digest(chunk)));
  Node summary = object({{"vertex_count", count(mesh->vertices.size())},
                         {"index_count", count(mesh->indices.size())},
                         {"ordered_chunk_sha256", std::move(digests)}});
  const std::string digest = document::digest(summary);
  // Two mesh objects with equal content share a digest and are written once. The fields added from
  // here on are not part of what was hashed, so anyone recomputing the digests from the trace must
  // first remove "kind" and "sha256" from the summary and "geometry_sha256" from the chunks.
  if (written_geometry_.insert(digest).second) {
    put(summary, "kind", string("geometry"));
    put(summary, "sha256", string(digest));
    write(geometry_, summary);
    for (Node& chunk : chunks) {
      put(chunk, "geometry_sha256", string(digest));
      write(geometry_, chunk);
    }
  }
  return mesh_hashes_[mesh] = digest;
}

void ContinuousMotionRecorder::mesh(const render::Instance& instance, const render::Mesh* drawn,
                                    const render::Mat4& model, int level, bool visible) {
  const auto& piece = instance.recorded_piece;
  // Only terrain and the pieces of followed units matter here; other instances leave no record.
  if (!instance.terrain_surface && !(piece && follows(piece->subject))) return;
  if (!drawn) throw std::runtime_error("required motion surface omitted at selected LOD");
  if (drawn->vertices.empty() || drawn->indices.empty() || drawn->indices.size() % 3)
    throw std::runtime_error("invalid selected motion triangle mesh");
  // A level of 0 or more picks from the instance's LOD list, if it has one, and throws when the
  // list is too short; otherwise the base mesh is meant.
  const auto& selected =
      level >= 0 && instance.lods ? instance.lods->meshes.at(static_cast<std::size_t>(level)) : instance.mesh;
  // The renderer passes a bare pointer, while the sample needs shared ownership to outlast the
  // draw. This comparison proves that the owned mesh is the one that was drawn.
  if (selected.get() != drawn) throw std::runtime_error("unbound selected motion geometry");
  // Unit pieces must come with a real LOD level; terrain may be drawn with a negative one.
  if (piece && level < 0) throw std::runtime_error("motion surface used a fallback LOD");

  motion_clearance::MeshSample sample{
      {}, {}, {}, selected, model, level, visible, instance.terrain_surface, mesh_hash(selected)};
  // Without a recorded piece, the surface name and both source matrices keep their empty values.
  if (piece) {
    static_cast<motion_clearance::SurfaceName&>(sample) = {piece->subject, piece->piece, piece->surface};
    sample.source_piece_matrix = piece->piece_matrix;
    sample.surface_rest_matrix = piece->surface_matrix;
  }
  write(geometry_, object({{"tick", integer(tick)},
                           {"kind", string("selected-mesh")},
                           {"unit_id", integer(sample.unit_id)},
                           {"object_index", integer(sample.object_index)},
                           {"surface_index", integer(sample.surface_index)},
                           {"geometry_sha256", string(sample.geometry_sha256)},
                           {"lod", integer(level)},
                           {"visible", boolean(visible)},
                           {"submitted", boolean(visible)},
                           {"terrain", boolean(sample.terrain)},
                           {"before_closeup_piece_matrix_bits", document::matrix(sample.source_piece_matrix)},
                           {"surface_rest_bits", document::matrix(sample.surface_rest_matrix)},
                           {"final_selected_matrix_bits", document::matrix(model)}}));
  // A hidden mesh is still checked and logged above, but does not count as submitted and takes no
  // part in the clearance measurement.
  if (visible) samples_.push_back(std::move(sample));
}

void ContinuousMotionRecorder::drawn(const render::Instance& instance, const render::Mesh* drawn_mesh,
                                     const render::Mat4& model, int level, bool visible) noexcept {
  try {
    // The function is noexcept, so an escaping exception would end the program. The first failure
    // is kept and later draws are skipped, which leaves the original cause to be rethrown.
    if (!drawing_failure_) mesh(instance, drawn_mesh, model, level, visible);
  } catch (...) {
    drawing_failure_ = std::current_exception();
  }
}

void ContinuousMotionRecorder::raise_drawing_failure() const {
  // The failure is not cleared by rethrowing, nor by a new tick, so each later call throws it
  // again.
  if (drawing_failure_) std::rethrow_exception(drawing_failure_);
}

void ContinuousMotionRecorder::renderer_activity(const Activity& activity) {
  // The record is written before the tests, so the activity that caused a refusal is already in
  // the trace.
  write(geometry_, object({{"tick", integer(tick)},
                           {"ground_view", boolean(activity.ground_view)},
                           {"cinematic_active", boolean(activity.cinematic_active)},
                           {"planned_closeup_piece_groups", count(activity.planned_closeup_piece_groups)},
                           {"damped_pose_owners", count(activity.damped_pose_owners)},
                           {"retained_damping_cache_owners", count(activity.retained_damping_cache_owners)}}));
  if (activity.cinematic_active)
    throw std::runtime_error("motion diagnostic requires an exclusive ordinary or ground view");
  // Close-up planning and pose damping may appear only in the ground view; in the ordinary view
  // either count must be zero.
  if (!activity.ground_view && (activity.planned_closeup_piece_groups || activity.damped_pose_owners))
    throw std::runtime_error("ordinary motion view inherited close-up planning or damping");
}

}  // namespace zq::app
