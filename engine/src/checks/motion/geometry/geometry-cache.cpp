/*
 * Builds the world triangles of each surface with their boxes and a hierarchy, and hands the same
 * entry back while mesh, matrix and binding stay the same. A frame runs `begin_frame`, one
 * `select` for each expected identity, then `end_frame`, which throws if one was left out. Entries
 * are shared, so one that is replaced or dropped here lives on while a caller holds it.
 */
#include "checks/motion/geometry/geometry-cache.h"

#include <cstring>
#include <stdexcept>

namespace zq::app::motion_clearance {
namespace {

using kry::render::Mat4;
using kry::render::Mesh;
using Entry = TransformedGeometryCache::Entry;

constexpr std::size_t max_binding_bytes = 4096;

void require(bool holds, const char* text) {
  if (!holds) throw std::runtime_error(text);
}

// Compares bits and owners, not mesh contents: 0.0 and -0.0 in a matrix count as different, and a
// mesh changed in place would have to show in `binding`.
bool made_of(const Entry& entry, const std::shared_ptr<const Mesh>& mesh, const Mat4& matrix,
             std::string_view binding) {
  return entry.mesh == mesh && !entry.mesh.owner_before(mesh) && !mesh.owner_before(entry.mesh) &&
         std::memcmp(&entry.matrix, &matrix, sizeof matrix) == 0 && entry.binding == binding;
}

std::shared_ptr<const Entry> transformed(const std::shared_ptr<const Mesh>& mesh, const Mat4& matrix,
                                         std::string_view binding) {
  const auto entry = std::make_shared<Entry>(Entry{mesh, matrix, std::string{binding}});
  const std::size_t count = mesh->indices.size() / 3;
  entry->triangles.reserve(count);
  entry->boxes.reserve(count);
  for (std::size_t t = 0; t < count; ++t)
    entry->boxes.push_back(box_of(entry->triangles.emplace_back(world_triangle(*mesh, matrix, t))));
  // Comes last because it is built from the finished lists.
  entry->hierarchy = std::make_unique<TriangleHierarchy>(entry->boxes, entry->triangles);
  return entry;
}

}  // namespace

Triangle world_triangle(const Mesh& mesh, const Mat4& matrix, std::uint64_t number) {
  // Triangle 2 reads indices 6, 7 and 8, so the index list must consist of whole triples.
  require(mesh.indices.size() % 3 == 0 && number < mesh.indices.size() / 3, "motion triangle index outside mesh");
  Triangle triangle;
  for (std::size_t corner = 0; corner < 3; ++corner) {
    const std::uint32_t vertex = mesh.indices[3 * number + corner];
    require(vertex < mesh.vertices.size(), "motion mesh vertex index outside mesh");
    const kry::render::Vec3 place = kry::render::transform_point(matrix, mesh.vertices[vertex].position);
    triangle[corner] = {place.x, place.y, place.z};
    require(finite(triangle[corner]), "nonfinite motion triangle");
  }
  return triangle;
}

void TransformedGeometryCache::begin_frame(const std::set<GeometryIdentity>& expected,
                                           const std::map<const Entry*, std::uint64_t>& retained) {
  require(expected.size() <= triangle_bound_, "geometry identity bound exceeded");
  std::erase_if(entries_, [&](const auto& known) {
    // One reference is the cache's own: an entry with a retained count of 3 must have a use count
    // of 4. A mismatch either way throws, also for an entry that is still expected.
    const auto held = retained.find(known.second.get());
    require(static_cast<std::uint64_t>(known.second.use_count()) == 1 + (held == retained.end() ? 0 : held->second),
            "previous geometry frame still retained");
    return !expected.contains(known.first);
  });
  expected_ = expected;
  seen_.clear();
  selected_triangles_ = 0;
}

std::shared_ptr<const Entry> TransformedGeometryCache::select(const GeometryIdentity& identity,
                                                              const std::shared_ptr<const Mesh>& mesh,
                                                              const Mat4& matrix, std::string_view binding) {
  // An unexpected identity never enters `seen_`, because `&&` stops first. So unequal sets in
  // `end_frame` mean that one is missing.
  require(expected_.contains(identity) && seen_.insert(identity).second, "unexpected or repeated geometry identity");
  require(binding.size() <= max_binding_bytes, "geometry identity binding bound exceeded");
  require(mesh && !mesh->indices.empty() && mesh->indices.size() % 3 == 0, "invalid transformed geometry mesh");
  const std::uint64_t count = mesh->indices.size() / 3;
  // The selected sum never exceeds the bound, so the subtraction cannot wrap: with 90 of 100 used,
  // 10 more pass and 11 throw. Reused surfaces count too.
  require(count <= triangle_bound_ - selected_triangles_, "motion transformed triangle bound exceeded");
  selected_triangles_ += count;
  const auto known = entries_.find(identity);
  // The same pointer comes back, and `SeparatedProofs` looks up its displacement bounds by that
  // pointer.
  if (known != entries_.end() && made_of(*known->second, mesh, matrix, binding)) return known->second;
  return entries_.insert_or_assign(identity, transformed(mesh, matrix, binding)).first->second;
}

void TransformedGeometryCache::end_frame() const { require(seen_ == expected_, "geometry frame coverage incomplete"); }

}  // namespace zq::app::motion_clearance
