// The ".uvm" meshes of a unit visual pack.
#include "render/packs/units/visual-mesh.h"

#include "render/packs/manifest-text.h"
#include "render/packs/units/visual-files.h"
#include "render/packs/units/visual-tokens.h"
#include "render/scene/mesh-measures.h"

namespace kry::render {
namespace {

namespace fs = std::filesystem;

// Decodes mesh text into checked geometry and caches it by canonical path. A request stamps the
// file, then either shares a mesh that is still alive or decodes it and stamps the file again.
// Entries hold weak references, and a list in order of use holds strong ones up to the byte
// budget. The entries, the list and the counters are shared under one mutex.
constexpr std::uint64_t max_file_bytes = 32 << 20;
constexpr std::uint32_t max_vertices = 262144, max_triangles = 262144;
constexpr double greatest_position = 1e6, greatest_normal = 10, greatest_uv = 1e4, least_normal = 1e-6;

static_assert(max_vertices * sizeof(Vertex) + max_triangles * 3 * sizeof(std::uint32_t) <= max_visual_bytes);

// The braces fix the order of evaluation from left to right, so the tokens land in x, y and z.
// Parentheses would not guarantee that.
Vec3 read_vector(Tokens& tokens, double limit) {
  return {tokens.number(limit), tokens.number(limit), tokens.number(limit)};
}

void read_vertices(Tokens& tokens, Mesh& mesh) {
  tokens.expect("vertices");
  mesh.vertices.resize(tokens.integer(max_vertices));
  refuse_unless(mesh.vertices.size() >= 3, "unit visual mesh has too few vertices");
  for (Vertex& vertex : mesh.vertices) {
    tokens.expect("v");
    vertex.position = read_vector(tokens, greatest_position);
    const Vec3d normal = widen(read_vector(tokens, greatest_normal));
    vertex.uv = {tokens.number(greatest_uv), tokens.number(greatest_uv)};
    // Comes before the division by the length. A normal of (0, 0, 5) is accepted and stored as (0,
    // 0, 1).
    refuse_unless(length(normal) >= least_normal, "unit visual vertex has a zero normal");
    vertex.normal = narrow(normal / length(normal));
  }
}

void read_triangles(Tokens& tokens, Mesh& mesh) {
  tokens.expect("triangles");
  // Vertices must be read first; there are at least 3, so the subtraction cannot wrap.
  const std::uint32_t count = tokens.integer(max_triangles),
                      last = static_cast<std::uint32_t>(mesh.vertices.size() - 1);
  refuse_unless(count > 0, "unit visual triangles exceed their count or memory budget");
  mesh.indices.reserve(std::size_t{3} * count);
  const auto point = [&](std::uint32_t index) { return widen(mesh.vertices[index].position); };
  for (std::uint32_t k = 0; k < count; ++k) {
    tokens.expect("t");
    const std::uint32_t a = tokens.integer(last), b = tokens.integer(last), c = tokens.integer(last);
    refuse_unless(a != b && a != c && b != c, "unit visual triangle repeats an index");
    // Different indices can still name equal positions or points on one line. The cross product,
    // twice the triangle's area, catches both.
    refuse_unless(length(cross(point(b) - point(a), point(c) - point(a))) >= least_length,
                  "unit visual triangle is degenerate");
    mesh.indices.insert(mesh.indices.end(), {a, b, c});
  }
}

}  // namespace

UnitVisualMesh parse_unit_mesh(std::string_view text) {
  Tokens tokens{text};
  tokens.expect("unit-mesh");
  refuse_unless(tokens.integer(1) == 1, "unit visual mesh version is unsupported");
  Mesh mesh{.revision = 1};
  read_vertices(tokens, mesh);
  read_triangles(tokens, mesh);
  tokens.finish();
  fit_bounds(mesh);
  // Taken before the mesh is moved from in the return.
  const Box box = box_of(mesh);
  return {std::make_shared<const Mesh>(std::move(mesh)), box.minimum, box.maximum};
}

VisualMeshCache::FileStamp VisualMeshCache::stamp_of(const fs::path& root, std::string_view relative) {
  FileStamp stamp;
  stamp.path = visual_files::jailed(root, relative);
  std::error_code error;
  stamp.size = fs::file_size(stamp.path, error);
  refuse_unless(!error, "unit visual mesh size cannot be checked");
  stamp.written = fs::last_write_time(stamp.path, error);
  refuse_unless(!error, "unit visual mesh modification time cannot be checked");
  return stamp;
}

// The caller must hold the mutex. A mesh already in the list moves to the front, and its stored
// iterator stays valid through the splice.
void VisualMeshCache::retain(CachedMesh& entry, const std::shared_ptr<const Mesh>& mesh) {
  if (entry.retained) return recent_.splice(recent_.begin(), recent_, entry.place);
  // A mesh larger than the whole budget is not kept, and the subtraction below cannot wrap. With a
  // budget of 100, 90 retained and 30 to add, the oldest go until at most 70 are left.
  if (entry.bytes > counters_.budget_bytes) return;
  while (counters_.retained_bytes > counters_.budget_bytes - entry.bytes) {
    counters_.retained_bytes -= recent_.back()->bytes;
    recent_.back()->retained.reset();
    recent_.pop_back();
  }
  entry.place = recent_.insert(recent_.begin(), &entry);
  entry.retained = mesh;
  counters_.retained_bytes += entry.bytes;
}

UnitVisualMesh VisualMeshCache::mesh(const fs::path& root, std::string_view relative) {
  const FileStamp stamp = stamp_of(root, relative);
  const std::lock_guard lock{mutex_};
  ++counters_.mesh_requests;
  if (const auto known = entries_.find(stamp.path); known != entries_.end()) {
    CachedMesh& entry = known->second;
    // Applies even when the mesh itself has expired, so one cache never hands out two versions of
    // a file.
    refuse_unless(entry.stamp == stamp, "unit visual mesh changed after decoding; reopen the pack");
    if (const auto alive = entry.weak.lock()) {
      retain(entry, alive);
      return {alive, entry.min, entry.max};
    }
  }
  // Decoding under the lock keeps two threads from decoding the same file twice. A failure here
  // leaves the entries untouched.
  const UnitVisualMesh decoded = parse_unit_mesh(visual_files::read_file(root, relative, max_file_bytes));
  refuse_unless(stamp_of(root, relative) == stamp, "unit visual mesh changed during decoding");
  CachedMesh& entry = entries_[stamp.path];
  // An entry that gets here is new or has expired. An expired one cannot be in the list, whose
  // strong reference would have kept it alive, so its iterator may be overwritten.
  entry = {decoded.mesh, nullptr, decoded.min, decoded.max, stamp, mesh_bytes(*decoded.mesh), {}};
  ++counters_.decoded_meshes;
  counters_.decoded_bytes += entry.bytes;
  retain(entry, decoded.mesh);
  return decoded;
}

UnitVisualCacheStats VisualMeshCache::statistics() const {
  const std::lock_guard lock{mutex_};
  UnitVisualCacheStats result = counters_;
  // Live bytes are worked out on request, because a mesh can expire when a caller lets go of it,
  // without the cache being told.
  for (const auto& [path, entry] : entries_)
    if (!entry.weak.expired()) result.live_bytes += entry.bytes;
  return result;
}

}  // namespace kry::render
