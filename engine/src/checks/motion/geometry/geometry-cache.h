// Geometry cache: the triangles of drawn surfaces in the world, kept from tick to tick while they do not change.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>

#include "checks/motion/geometry/triangle-hierarchy.h"
#include "render/scene/scene.h"

// Failures are `std::runtime_error`.
namespace zq::app::motion_clearance {

struct GeometryIdentity {
  std::uint32_t unit = 0, object = 0, surface = 0;
  bool terrain = false;
  std::uint64_t sample = 0;
  auto operator<=>(const GeometryIdentity&) const = default;
};

Triangle world_triangle(const kry::render::Mesh& mesh, const kry::render::Mat4& matrix, std::uint64_t number);

// A frame selects every identity that it expects exactly once.
class TransformedGeometryCache {
 public:
  struct Entry {
    std::shared_ptr<const kry::render::Mesh> mesh;
    kry::render::Mat4 matrix;
    std::string binding;  // all else that decides the geometry
    std::vector<Triangle> triangles = {};
    std::vector<Box> boxes = {};
    std::unique_ptr<const TriangleHierarchy> hierarchy = {};
  };

  explicit TransformedGeometryCache(std::uint64_t triangles_a_frame) : triangle_bound_(triangles_a_frame) {}

  // `retained` says how often the caller still holds each entry of earlier frames; any other holder is refused.
  void begin_frame(const std::set<GeometryIdentity>& expected,
                   const std::map<const Entry*, std::uint64_t>& retained = {});
  std::shared_ptr<const Entry> select(const GeometryIdentity& identity,
                                      const std::shared_ptr<const kry::render::Mesh>& mesh,
                                      const kry::render::Mat4& matrix, std::string_view binding);
  void end_frame() const;

  std::uint64_t selected_triangles() const { return selected_triangles_; }

 private:
  std::uint64_t triangle_bound_, selected_triangles_ = 0;
  std::map<GeometryIdentity, std::shared_ptr<const Entry>> entries_;
  std::set<GeometryIdentity> expected_, seen_;
};

}  // namespace zq::app::motion_clearance
