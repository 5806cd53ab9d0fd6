// A map's features as solid models, in place of the game's flat sprites.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "render/visuals/scenery-shapes.h"

namespace kry::render {

struct ScenerySource {
  std::string_view name{}, description{};
  Vec3 position{};
  std::int32_t footprint_x = 1, footprint_z = 1;  // in cells, 1 to 16
  float height = 0;                               // 0: taken from footprint and sprite
  float frame_width = 0, frame_height = 0;
  float frame_origin_x = 0, frame_origin_y = 0;
  std::uint64_t seed = 0;  // `scenery_occurrence_seed`
};

struct SceneryBounds {
  Vec3 center{}, half_extents{};
  float radius = 0;
  bool valid = false;
};

// Features of one name fall into four variations, by their place.
std::uint64_t scenery_occurrence_seed(std::string_view name, Vec3 position);

// These two go by the built-in rules, which know the rocks, plants and deposits of one world.
std::optional<SceneryIdentity> identify(const ScenerySource& source);
SceneryBounds scenery_bounds(const ScenerySource& source);

std::optional<SceneryDimensions> dimensions(const ScenerySource& source, SceneryFamily family);

class SceneryVisuals {
 public:
  static constexpr std::size_t max_bytes = 48 << 20;  // of the meshes that it keeps

  struct Statistics {
    std::uint64_t cache_hits = 0, meshes_built = 0, evictions = 0, instances = 0;
    std::uint64_t retained_bytes = 0, peak_retained_bytes = 0;
    std::array<std::uint64_t, 3> triangles{};  // of all instances, by level
    double construction_ms = 0;
  };

  SceneryVisuals();
  SceneryVisuals(SceneryVisuals&&) noexcept;
  SceneryVisuals& operator=(SceneryVisuals&&) noexcept;
  ~SceneryVisuals();

  // From now on only the features of this registry are replaced. A failure changes nothing.
  bool configure(const std::filesystem::path& registry, std::string& error);
  void clear();  // caches and statistics

  // Empty for a feature that is not replaced; valid until the next `configure`.
  std::string_view material_key(const ScenerySource& source) const;
  SceneryBounds bounds(const ScenerySource& source) const;
  // `base` is the material of that key; it must be opaque and have a colour map.
  bool append(Scene& scene, const ScenerySource& source, const std::shared_ptr<const Material>& base);

  std::size_t registered_features() const;
  std::size_t cache_size() const;
  std::size_t material_cache_size() const;
  Statistics statistics() const;

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace kry::render
