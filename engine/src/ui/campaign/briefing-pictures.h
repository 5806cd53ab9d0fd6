// Briefing pictures: which picture of a presentation pack belongs to a mission.
#pragma once

#include <optional>

#include "ui/presentation/presentation-pack.h"

namespace zq::data::campaign {
struct CampaignFile;
}

namespace zq::ui::campaign {

// The missions of four campaigns have one, and only as long as they are what the pack was made for.
std::optional<frontend_renderer::PresentationAsset> presentation_briefing_asset(
    const data::campaign::CampaignFile& mission);

bool is_core_picture(frontend_renderer::PresentationAsset asset);
// On some of the second side's pictures the text stands on the right.
bool text_on_the_right(frontend_renderer::PresentationAsset asset);

}  // namespace zq::ui::campaign
