// Graphics quality: the preset of the whole process and what it stands for. Any thread may ask.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace kry::render {

enum class QualityPreset : std::uint8_t { low, standard, high };

struct QualityOptions {
  std::uint32_t shadow_map_size = 0;  // 0: no shadows
  std::uint32_t sample_count = 1;
  std::uint32_t point_light_limit = 0;
};

QualityPreset quality_preset();  // the forced one, else the selected one
QualityOptions quality_options(QualityPreset preset);
void select_quality_preset(QualityPreset preset);
std::optional<QualityPreset> forced_preset();  // by KRY_GRAPHICS_PRESET

std::optional<QualityPreset> parse_preset(std::string_view text);
const char* preset_name(QualityPreset preset);  // "low", "standard", "high"

// What the last frame asked for and got, for the menu to show.
struct SampleCounts {
  std::uint32_t requested = 0, active = 0;
};
void report_sample_count(std::uint32_t requested, std::uint32_t active);
std::optional<SampleCounts> reported_sample_counts();

}  // namespace kry::render
