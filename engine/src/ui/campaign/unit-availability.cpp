/*
 * Narrows the unit types that are available to those named in a mission's list file. The list is
 * read and parsed completely before a flag is touched, so a failure leaves the records as they
 * were.
 */
#include "ui/campaign/unit-availability.h"

#include <algorithm>
#include <span>

#include "base/ascii.h"
#include "data/campaigns/campaign.h"
#include "data/legacy-defs.h"

namespace zq::ui::campaign {
namespace {

constexpr i32 longest_list = 16 << 20;  // bytes

std::optional<std::string> list_text(const data::campaign::CampaignFile& mission,
                                     const data::campaign::CampaignFiles& files) {
  const std::string* path = campaign_path(&mission, data::campaign::CampaignPath::use_only_units);
  if (!path || path->empty() || !files.size || !files.read) return {};
  const i32 size = files.size(files.user, path->c_str());
  // The size is asked first, so that an oversized list is refused before its text is read.
  if (size < 0 || size > longest_list) return {};
  return campaign_file_text(files, *path);
}

}  // namespace

bool load_unit_availability(UnitDef* records, u32 count, const data::campaign::CampaignFile& mission,
                            const data::campaign::CampaignFiles& files) {
  const auto text = list_text(mission, files);
  formats::tdf::OwnedDocument list;
  if (!text || !list.parse(*text)) return false;
  const std::span types{records, count};
  // Record 0 keeps its flag. The min covers an empty table, where skipping one record would leave
  // the span's range.
  for (UnitDef& type : types.subspan(std::min(count, 1u))) type.unit_flags &= ~unit_flag_available;
  for (u32 i = 0; i < list.root.child_count; ++i) {
    // Just the names of the top blocks count; one that matches no type is passed over.
    const char* name = list.root.children[i]->name;
    const auto type =
        std::ranges::find_if(types, [&](const UnitDef& def) { return base::same_letters(def.unit_name, name); });
    if (type != types.end()) type->unit_flags |= unit_flag_available;
  }
  return true;
}

}  // namespace zq::ui::campaign
