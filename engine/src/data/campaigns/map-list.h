// Map list: the maps that several players can play.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "data/campaigns/campaign-files.h"

namespace zq::data::campaign {

// Found once, then kept.
struct MapList {
  std::optional<std::vector<std::string>> names;
};

struct MapScanHost {
  void* user = nullptr;
  void (*progress)(void* user, i32 cursor) = nullptr;  // hears 20 before the search and 19 after it
};

// Names without folder and extension, in the order of the files.
std::vector<std::string> map_build_multiplayer_list(MapList& list, const CampaignFiles& files, const MapScanHost& host,
                                                    bool stop_at_first);
void map_clear_list_cache(MapList& list);

}  // namespace zq::data::campaign
