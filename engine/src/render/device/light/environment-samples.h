// The directions in which the sky is sampled when it is filtered, worked out once instead of in every texel.
#pragma once

#include <array>
#include <cstdint>

#include "render/scene/math.h"

namespace kry::render::detail {

struct EnvironmentSamples {
  std::array<Vec4, 128> prepared_filter_samples;  // a direction about the z axis; the level of the source to read
  std::array<Vec4, 256> prepared_brdf_samples;    // radical inverse, sine, cosine, 0
};
static_assert(sizeof(EnvironmentSamples) == 6144);

// Throws std::invalid_argument.
EnvironmentSamples prepared_environment_samples(float roughness, bool diffuse, std::uint32_t source_size,
                                                std::uint32_t source_levels);

}  // namespace kry::render::detail
