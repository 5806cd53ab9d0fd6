// Routing report: what the check of all sounds has seen, as a line of JSON for whoever judges it.
#pragma once

#include <filesystem>
#include <string>

#include "base/numbers.h"

namespace zq::audio {

struct RoutingReport {
  bool complete = false;
  std::string failure{};
  u64 fifty_briefings = 0;  // that passed
  bool response_queue_priority = false;
  bool sound_test_pointer = false;
  bool spatial_mix = false;
  bool music_categories = false;
  std::string sound_test_cue{};
  std::string sound_test_resource{};
  std::string battle_sound_resource{};
};

// With all phases that the routing probe has recorded.
std::string routing_report_text(const RoutingReport& report);
// Writes the file anew. Throws when it can't.
void write_routing_report(const std::filesystem::path& file, const RoutingReport& report);

}  // namespace zq::audio
