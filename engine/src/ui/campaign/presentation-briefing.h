// Presentation briefing: a mission's briefing over a picture of its own, in high resolution.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "ui/campaign/briefing-pictures.h"
#include "ui/campaign/briefing-text.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/presentation/presentation-frame.h"

namespace zq::ui::campaign {

inline constexpr i32 presentation_briefing_width = 334;         // of the text, in pixels of the layout
inline constexpr std::size_t presentation_briefing_lines = 14;  // on a page

// Moves the briefing's gadgets to where the picture leaves room. False, and nothing moved, for a layout with others.
bool place_presentation_briefing(gui_layout::Layout& layout, frontend_renderer::PresentationAsset picture);

struct PresentationBriefingView {
  const frontend_renderer::ScreenResources& screen;  // placed
  std::span<const frontend_renderer::ButtonPresentation> buttons;
  const data::campaign::CampaignFile& mission;
  const BriefingPager& pager;
  bool narration = false, blinks = false;
};

class PresentationBriefing {
 public:
  // Null with the reason in `message`, or without one for a mission that has no picture.
  static std::unique_ptr<PresentationBriefing> open(const std::filesystem::path& folder,
                                                    const data::campaign::CampaignFile& mission, std::string& message);
  i32 measure(std::string_view text);
  // The same picture as long as nothing changes.
  const frontend_renderer::Surface& draw(const PresentationBriefingView& view, frontend_renderer::OutputSize output);
  frontend_renderer::PresentationFrame& frame() { return frame_; }
  frontend_renderer::PresentationAsset asset() const { return asset_; }

 private:
  frontend_renderer::PresentationAsset asset_{};
  frontend_renderer::PresentationPicture plate_;
  std::unique_ptr<frontend_renderer::FontStack> fonts_;
  frontend_renderer::PresentationFrame frame_;
  std::string key_;
};

}  // namespace zq::ui::campaign
