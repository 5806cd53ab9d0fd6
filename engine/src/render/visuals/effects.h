// Smoke, fire, explosions and splashes as volumes, in place of the game's sprites.
#pragma once

#include <string_view>

#include "render/scene/scene.h"

namespace zq::sim::effect_particles {
enum class DrawRole : std::uint8_t;
}

namespace kry::render {

enum class VfxRole : std::uint8_t { none, smoke, fire, explosion, water, energy, spark };

struct VfxSource {
  std::string_view name;  // of the sprite sequence; the caller keeps the text
  Vec3 position, velocity;
  std::uint32_t frame_width = 0, frame_height = 0;
  std::int32_t origin_x = 0, origin_y = 0;  // the hotspot, from the frame's top left
  std::uint32_t frame = 0, frame_count = 0;
  double time = 0;  // seconds
  std::uint64_t seed = 0;
  VfxRole role = VfxRole::none;
  bool valid = false;
};

struct VfxOptions {
  std::uint64_t max_instances = 3072;       // in one frame; at most 8,192
  std::uint64_t geometry_cache_size = 128;  // 1 to 256
  std::uint32_t smoke_layers = 2;           // 1 to 3
  std::uint32_t explosion_sparks = 4;       // at most 6
  bool volumetric_smoke = false;
};

// Of the frame being built.
struct VfxStatistics {
  std::uint64_t sources = 0, skipped = 0;
  std::uint64_t hidden = 0;    // by the visibility grid
  std::uint64_t rejected = 0;  // for values out of bounds
  std::uint64_t dropped = 0;   // over the budget
  std::uint64_t instances = 0, cached_geometries = 0;
};

EffectKind cinematic_effect_kind(std::string_view name, VfxRole role);
VfxRole effect_role(zq::sim::effect_particles::DrawRole role, bool explosion);
VfxSource effect_source(std::string_view name, std::uint32_t frame, std::uint32_t frame_count,
                        std::uint32_t frame_width, std::uint32_t frame_height, std::int32_t origin_x,
                        std::int32_t origin_y, Vec3 position, Vec3 velocity, double time, VfxRole role);
float cinematic_effect_seed(std::uint64_t seed, std::uint32_t salt);  // from 0 to below 1

class CinematicVfx {
 public:
  explicit CinematicVfx(const VfxOptions& options = {});
  CinematicVfx(CinematicVfx&&) noexcept;
  CinematicVfx& operator=(CinematicVfx&&) noexcept;
  ~CinematicVfx();

  void begin_frame();
  // False: the caller draws the sprite. True: dealt with, be it drawn or dropped.
  bool append(Scene& scene, const VfxSource& source);
  const VfxStatistics& statistics() const;
  void clear_cache();

  struct Impl;

 private:
  std::unique_ptr<Impl> impl_;
};

}  // namespace kry::render
