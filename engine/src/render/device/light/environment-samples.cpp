/*
 * Builds the tables of sample directions for filtering the sky. Evenly spread points, a radical
 * inverse paired with an equally stepped angle, are bent into a cosine or a GGX lobe about the z
 * axis. Each direction also gets the source level whose texels suit its share of the sky. The
 * second table depends on no parameter, so it is built once and copied into every result.
 */
#include "render/device/light/environment-samples.h"

#include <stdexcept>

namespace kry::render::detail {
namespace {

float radical_inverse(unsigned index) {
  float value = 0;
  // Mirrors the bits about the binary point: 6 is 110, which gives 0.25 + 0.125 = 0.375. An index
  // of zero skips the loop and gives 0.
  for (float digit = 0.5f; index; index >>= 1, digit /= 2)
    if (index & 1) value += digit;
  return value;
}

float angle_of(unsigned index, std::size_t count) {
  return 2 * pi * static_cast<float>(index) / static_cast<float>(count);
}

EnvironmentSamples with_brdf_samples() {
  EnvironmentSamples samples;
  auto& table = samples.prepared_brdf_samples;
  for (unsigned i = 0; i < table.size(); ++i)
    table[i] = {radical_inverse(i), std::sin(angle_of(i, table.size())), std::cos(angle_of(i, table.size())), 0};
  return samples;
}

struct Lobe {
  float sine, cosine;  // of the angle to the normal
  float density;
};

Lobe diffuse_lobe(float v) { return {std::sqrt(v), std::sqrt(1 - v), std::sqrt(1 - v) / pi}; }

// The normal, mirrored about a half vector of the GGX distribution.
Lobe specular_lobe(float v, float roughness) {
  const float alpha = std::max(roughness * roughness, 1e-5f), aa = alpha * alpha;
  // The squared cosine of the half vector's angle: 1 at v = 0, falling towards 0 as v nears 1.
  const float squared = (1 - v) / (1 + (aa - 1) * v), spread = (aa - 1) * squared + 1;
  return {2 * std::sqrt(std::max(squared, 0.0f)) * std::sqrt(std::max(1 - squared, 0.0f)), 2 * squared - 1,
          aa / std::max(pi * spread * spread, 1e-8f) / 4};
}

}  // namespace

EnvironmentSamples prepared_environment_samples(float roughness, bool diffuse, std::uint32_t source_size,
                                                std::uint32_t source_levels) {
  // Written as a negated range so that a NaN roughness is refused too.
  if (source_size == 0 || source_levels == 0 || !(roughness >= 0 && roughness <= 1))
    throw std::invalid_argument("Invalid environment sampling parameters");
  static const EnvironmentSamples common = with_brdf_samples();
  EnvironmentSamples samples = common;
  auto& table = samples.prepared_filter_samples;
  const auto edge = static_cast<float>(source_size);
  // The mean solid angle of a texel: the whole sphere shared among six faces of edge by edge
  // texels.
  const float texel_angle = 4 * pi / (6 * edge * edge);
  for (unsigned i = 0; i < table.size(); ++i) {
    const Lobe lobe = diffuse ? diffuse_lobe(radical_inverse(i)) : specular_lobe(radical_inverse(i), roughness);
    // A rare direction stands for much of the sky, and so reads a coarse level.
    const float level = 0.5f * std::log2(1 / std::max(table.size() * lobe.density * texel_angle, 1e-8f)) + 1;
    const float phi = angle_of(i, table.size());
    table[i] = {std::cos(phi) * lobe.sine, std::sin(phi) * lobe.sine, lobe.cosine,
                std::clamp(level, 0.0f, static_cast<float>(source_levels - 1))};
  }
  return samples;
}

}  // namespace kry::render::detail
