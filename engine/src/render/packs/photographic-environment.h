// A sky from photographs: one panorama to look at, one without the sun to light with, and the sun by itself.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <vector>

#include "render/scene/math.h"

namespace kry::render {

// Equirectangular, twice as wide as high; the first row is straight up.
struct LinearPanorama {
  std::uint32_t width = 0, height = 0;
  std::vector<std::uint16_t> pixels{};  // half floats: red, green, blue, alpha
  float restore = 1;                    // a power of two; the radiance is the stored value times this
};

// Light that is kept in half floats is no brighter. It leaves some room below the largest of them.
inline constexpr float brightest_half = 60000;

// The greatest radiance of any colour; nothing when a value is negative or not finite, or an alpha is not 1.
std::optional<float> peak_radiance(const LinearPanorama& panorama);

struct PhotographicEnvironment {
  std::shared_ptr<const LinearPanorama> visible{}, lighting{};
  Vec3 sun_direction{0, 1, 0};
  Vec3 sun_color{};
  float yaw = 0;  // radians; turns the panoramas and the sun together
  float intensity = 1;
};

// Null when the folder has no "environment.tdf". Throws `std::runtime_error` for one that is not sound.
std::shared_ptr<const PhotographicEnvironment> load_photographic_environment(const std::filesystem::path& folder);

}  // namespace kry::render
