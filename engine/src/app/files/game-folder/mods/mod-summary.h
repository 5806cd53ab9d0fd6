// Mod summary: what players read and see of a mod's folder before they play it.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::app {

// Red, green, blue and how opaque; at most 64 pixels a side. Empty when there is none.
struct ModBadge {
  u32 width = 0, height = 0;
  std::vector<u8> rgba;
};
ModBadge read_mod_badge(std::span<const u8> png);

// Each text on one line. The profile isn't resolved: one that can't be played still has its name.
struct ModSummary {
  std::string name, version = "N/A", description;
  bool has_profile = false;
  ModBadge badge;
};
ModSummary read_mod_summary(const std::filesystem::path& folder);

}  // namespace zq::app
