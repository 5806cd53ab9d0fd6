/*
 * Picks a campaign mission's briefing picture by falling back from its own to one of its planet
 * and then to the first of its side.
 */
#include "ui/campaign/borrowed-pictures.h"

#include "data/campaigns/campaign.h"
#include "ui/campaign/briefing-pictures.h"

namespace zq::ui::campaign {

std::optional<frontend_renderer::PresentationAsset> briefing_picture(const data::campaign::CampaignFile& mission) {
  using frontend_renderer::PresentationAsset;
  if (const auto own = presentation_briefing_asset(mission)) return own;
  if (mission.kind != data::campaign::SessionKind::campaign) return std::nullopt;
  const auto* header = formats::tdf::find_child(&mission.campaign.root, "HEADER");
  // Any side other than exactly "CORE", a missing one included, gets the Arm pictures.
  const bool core = formats::tdf::find_text(header, "campaignside") == "CORE";
  if (const auto of_planet = picture_of_planet(mission.planet, core)) return of_planet;
  return core ? PresentationAsset::briefing_core_01 : PresentationAsset::briefing_arm_01;
}

}  // namespace zq::ui::campaign
