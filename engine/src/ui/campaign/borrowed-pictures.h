// Borrowed pictures: those of briefings that a presentation pack has none of its own for.
#pragma once

#include <optional>

#include "ui/presentation/presentation-pack.h"

namespace zq::data::campaign {
struct CampaignFile;
}

namespace zq::ui::campaign {

// The mission's own, or else one of its planet, or the first of its side. None for a match that is no mission.
std::optional<frontend_renderer::PresentationAsset> briefing_picture(const data::campaign::CampaignFile& mission);

}  // namespace zq::ui::campaign
