/*
 * Holds the selected preset and the last reported sample counts in atomics, so no lock is needed.
 * Each question for the preset asks the environment first; a selection made while a preset is
 * forced is stored but has no effect on the answer.
 */
#include "render/scene/quality.h"

#include <atomic>

#include "platform/environment.h"

namespace kry::render {
namespace {

std::atomic<QualityPreset> selected{QualityPreset::standard};
// One atomic for the pair, so a reader cannot mix the numbers of two reports.
std::atomic<SampleCounts> samples{};
std::atomic<bool> samples_seen{false};

}  // namespace

QualityPreset quality_preset() { return forced_preset().value_or(selected.load()); }

QualityOptions quality_options(QualityPreset preset) {
  if (preset == QualityPreset::low) return {.shadow_map_size = 0, .sample_count = 1, .point_light_limit = 0};
  if (preset == QualityPreset::high) return {.shadow_map_size = 2048, .sample_count = 8, .point_light_limit = 16};
  return {.shadow_map_size = 1024, .sample_count = 4, .point_light_limit = 8};
}

void select_quality_preset(QualityPreset preset) { selected = preset; }

std::optional<QualityPreset> forced_preset() {
  return parse_preset(zq::platform::environment_value("KRY_GRAPHICS_PRESET").value_or(""));
}

// The match is exact: "High" gives nothing.
std::optional<QualityPreset> parse_preset(std::string_view text) {
  for (const auto preset : {QualityPreset::low, QualityPreset::standard, QualityPreset::high})
    if (text == preset_name(preset)) return preset;
  return std::nullopt;
}

const char* preset_name(QualityPreset preset) {
  return preset == QualityPreset::low ? "low" : preset == QualityPreset::high ? "high" : "standard";
}

void report_sample_count(std::uint32_t requested, std::uint32_t active) {
  // The counts must be stored before the flag, so that a reader who sees the flag also finds
  // counts that were reported.
  samples = {requested, active};
  samples_seen = true;
}

std::optional<SampleCounts> reported_sample_counts() {
  if (!samples_seen) return std::nullopt;
  return samples.load();
}

}  // namespace kry::render
