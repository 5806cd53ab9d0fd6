#include "data/campaigns/map-list.h"

#include "formats/ota.h"

namespace zq::data::campaign {
namespace {

constexpr i32 busy_cursor = 20, usual_cursor = 19;

bool seats_several_players(const CampaignFiles& files, const std::string& name) {
  const auto text = campaign_file_text(files, "Maps/" + name);
  if (!text) return false;
  const auto map = formats::ota::parse(*text);
  return map && formats::ota::select_multiplayer_schema(*map.value, 0);
}

std::vector<std::string> scan(const CampaignFiles& files, bool stop_at_first) {
  std::vector<std::string> found, playable;
  if (files.list) {
    files.list(
        files.user, "Maps", "ota",
        [](void* to, const char* name) { static_cast<std::vector<std::string>*>(to)->emplace_back(name); }, &found);
  }
  for (const std::string& name : found) {
    if (!seats_several_players(files, name)) continue;
    playable.push_back(name.substr(0, name.rfind('.')));
    if (stop_at_first) break;
  }
  return playable;
}

}  // namespace

std::vector<std::string> map_build_multiplayer_list(MapList& list, const CampaignFiles& files, const MapScanHost& host,
                                                    bool stop_at_first) {
  if (!list.names) {
    if (host.progress) host.progress(host.user, busy_cursor);
    list.names = scan(files, stop_at_first);
    if (host.progress) host.progress(host.user, usual_cursor);
  }
  return *list.names;
}

void map_clear_list_cache(MapList& list) { list.names.reset(); }

}  // namespace zq::data::campaign
