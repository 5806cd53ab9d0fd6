// Missiles, bombs and torpedoes as small procedural models, in place of the game's own.
#pragma once

#include <span>
#include <string_view>

#include "render/visuals/projectile-shapes.h"
#include "sim/models/model-runtime.h"

namespace kry::render {

enum class ProjectileAppend : std::uint8_t {
  appended,
  unregistered_model,
  unregistered_part,
  invalid_pose,
  flight_ended,
  allocation_failed
};

struct ProjectileSource {
  std::string_view model{};
  std::uint8_t render_type = 0;
  ProjectilePart part = ProjectilePart::body;
  Vec3 minimum{}, maximum{};  // the piece's box in its own frame
  Mat4 pose = identity();     // rigid
  bool in_flight = false;     // a child part shows only so long
};

std::span<const std::string_view> projectile_model_names();
bool projectile_model_supported(std::string_view model, std::uint8_t render_type);
std::string_view projectile_append_diagnostic(ProjectileAppend result);

// `offset` is the piece's own, as its model has it, and turns with the shot.
Mat4 projectile_piece_frame(Vec3 position, zq::sim::model_runtime::RotationWords angles,
                            zq::formats::objects3d::FixedVector3 offset);

class ProjectileVisuals {
 public:
  static constexpr std::size_t max_bytes = 16 << 20;  // of the meshes that are kept

  struct Statistics {
    std::uint64_t cache_hits = 0, meshes_built = 0, evictions = 0, instances = 0;
    std::uint64_t unregistered_models = 0, unregistered_parts = 0, invalid_poses = 0;
    std::uint64_t retained_bytes = 0, peak_retained_bytes = 0;
  };

  ProjectileVisuals();
  ProjectileVisuals(ProjectileVisuals&&) noexcept;
  ProjectileVisuals& operator=(ProjectileVisuals&&) noexcept;
  ~ProjectileVisuals();

  ProjectileAppend append(Scene& scene, const ProjectileSource& source);
  std::size_t cache_size() const;
  Statistics statistics() const;
  void clear();

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace kry::render
