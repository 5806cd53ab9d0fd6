// Presentation pack: a folder of large pictures that some screens of the front end are drawn from.
#pragma once

#include <array>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::ui::frontend_renderer {

// The pictures that a pack may have. Briefings have one for each of the 25 missions of both sides.
enum class PresentationAsset : u8 {
  main_menu,
  briefing_arm_01,
  briefing_core_01,
  campaign_arm_card,
  campaign_core_card,
  briefing_arm_02,
  briefing_core_02 = 29,
  single_player = 53,
  load_game,
  skirmish,
  any_mission,
  loading,
  count
};

struct PresentationPictureLimits {
  u64 max_bytes = 33'554'432;
  u32 max_side = 8192;
  u64 max_pixels = 16'777'216;
};

struct PresentationPicture {
  u32 width = 0, height = 0;
  std::vector<u8> pixels;  // red, green, blue and 255

  RgbaPicture view() const { return {width, height, pixels}; }
};

struct PresentationPack {
  std::filesystem::path directory;
  std::array<std::filesystem::path, static_cast<std::size_t>(PresentationAsset::count)> bindings;  // empty: none

  // Nothing when it can't be used, with the reason in `message`.
  static std::optional<PresentationPack> open(const std::filesystem::path& folder, std::string& message);
  // Nothing without a message when the pack has no such picture.
  std::optional<PresentationPicture> picture(PresentationAsset asset, std::string& message) const;
};

// One below `root`, and only there.
std::optional<PresentationPicture> load_presentation_picture(const std::filesystem::path& root,
                                                             const std::filesystem::path& relative,
                                                             std::string& message,
                                                             const PresentationPictureLimits& limits);

}  // namespace zq::ui::frontend_renderer
