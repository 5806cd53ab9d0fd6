// Presentation campaign: the choice of a side's campaign in high resolution, for a game with one campaign for each.
#pragma once

#include <array>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "ui/frontend-renderer/screen-resources.h"
#include "ui/presentation/presentation-frame.h"
#include "ui/presentation/presentation-pack.h"

namespace zq::data::campaign {
struct CampaignEnv;
}

namespace zq::ui::campaign {

using MissionCounts = std::array<i32, 2>;  // by side

// Nothing for other campaigns than those that packs are made for.
std::optional<MissionCounts> presentation_campaign_info(const data::campaign::CampaignEnv& env);

// Moves the screen's gadgets. False, and nothing moved, for a layout with others.
bool place_presentation_campaign(gui_layout::Layout& layout);

class PresentationCampaign {
 public:
  // Null with the reason in `message`, or without one when the pack lacks a picture.
  static std::unique_ptr<PresentationCampaign> open(const std::filesystem::path& folder, const MissionCounts& missions,
                                                    std::string& message);
  // The same picture as long as nothing changes. The screen's layout is a placed one.
  const frontend_renderer::Surface& draw(const frontend_renderer::ScreenResources& screen, i32 side, i32 difficulty,
                                         std::span<const frontend_renderer::ButtonPresentation> buttons,
                                         frontend_renderer::OutputSize output);
  frontend_renderer::PresentationFrame& frame() { return frame_; }

 private:
  MissionCounts missions_{};
  frontend_renderer::PresentationPicture plate_;
  std::array<frontend_renderer::PresentationPicture, 2> cards_;
  std::unique_ptr<frontend_renderer::FontStack> fonts_;
  frontend_renderer::PresentationFrame frame_;
  std::string key_;
};

}  // namespace zq::ui::campaign
