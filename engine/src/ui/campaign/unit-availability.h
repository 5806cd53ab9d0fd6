// Unit availability: which kinds of unit a mission lets the player build.
#pragma once

#include "base/numbers.h"

namespace zq {
struct UnitDef;
}
namespace zq::data::campaign {
struct CampaignFile;
struct CampaignFiles;
}  // namespace zq::data::campaign

namespace zq::ui::campaign {

// Leaves only those of the mission's list available. False, with nothing changed, when there is none that can be read.
bool load_unit_availability(UnitDef* records, u32 count, const data::campaign::CampaignFile& mission,
                            const data::campaign::CampaignFiles& files);

}  // namespace zq::ui::campaign
