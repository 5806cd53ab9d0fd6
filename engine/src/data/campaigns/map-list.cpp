/*
 * Finds the maps that several players can play and keeps their names in the caller's MapList. The
 * scan first gathers the terrain names and the spellings of the files, then tests the map
 * descriptions in the order in which they are listed. A map is taken if its description has a
 * multiplayer schema and a terrain of the same name is listed. The first scan's result, even an
 * empty one, answers later calls until the cache is cleared.
 */
#include "data/campaigns/map-list.h"

#include <unordered_map>
#include <unordered_set>

#include "base/ascii.h"
#include "data/data-warnings.h"
#include "formats/ota.h"

namespace zq::data::campaign {
namespace {

constexpr char folder[] = "Maps";
constexpr i32 busy_cursor = 20, usual_cursor = 19;

std::vector<std::string> names_of(const CampaignFiles& files, const char* extension) {
  std::vector<std::string> names;
  if (files.list) {
    files.list(
        files.user, folder, extension,
        [](void* to, const char* name) { static_cast<std::vector<std::string>*>(to)->emplace_back(name); }, &names);
  }
  return names;
}

std::string without_extension(const std::string& name) { return name.substr(0, name.rfind('.')); }

bool seats_several_players(const CampaignFiles& files, const std::string& path) {
  const auto text = campaign_file_text(files, path);
  if (!text) return false;
  const auto map = formats::ota::parse(*text);
  // Only a text that cannot be parsed is told of. A map without a multiplayer schema is no fault
  // and drops out silently.
  if (!map) warn_of_data(path, {}, std::string(map.error.message) + "; the map is left out");
  return map && formats::ota::select_multiplayer_schema(*map.value, 0);
}

// The lists are in lower case; players read a name as its file is spelled.
std::unordered_map<std::string, std::string> spellings(const CampaignFiles& files) {
  std::unordered_map<std::string, std::string> spelled;
  for (std::string& name :
       list_directory_entries({files.user, files.find}, "maps/*.ota", false, true, ListSort::none)) {
    // The key is made before the move, as the name is empty afterwards. If two files differ only
    // in case, emplace keeps the first spelling.
    std::string key = base::lower(name);
    spelled.emplace(std::move(key), std::move(name));
  }
  return spelled;
}

std::vector<std::string> scan(const CampaignFiles& files, bool stop_at_first) {
  std::unordered_set<std::string> terrains;
  for (const std::string& name : names_of(files, "tnt")) terrains.insert(base::lower(without_extension(name)));
  const auto spelled = spellings(files);
  std::vector<std::string> playable;
  for (const std::string& name : names_of(files, "ota")) {
    const std::string path = std::string(folder) + "/" + name, map = without_extension(name);
    // This test comes first, so a missing terrain is told of only for maps that would otherwise be
    // listed.
    if (!seats_several_players(files, path)) continue;
    if (!terrains.contains(base::lower(map))) {
      warn_of_data(path, {}, "there is no " + map + ".tnt; the map is left out");
      continue;
    }
    const auto own = spelled.find(base::lower(map));
    // Without a directory search there are no spellings, and the name stays as the list gave it.
    playable.push_back(own == spelled.end() ? map : own->second);
    if (stop_at_first) break;
  }
  return playable;
}

}  // namespace

std::vector<std::string> map_build_multiplayer_list(MapList& list, const CampaignFiles& files, const MapScanHost& host,
                                                    bool stop_at_first) {
  // An empty optional means not searched yet, unlike an empty list. The flag stop_at_first matters
  // only to the call that searches.
  if (!list.names) {
    if (host.progress) host.progress(host.user, busy_cursor);
    list.names = scan(files, stop_at_first);
    if (host.progress) host.progress(host.user, usual_cursor);
  }
  return *list.names;
}

// Not called by the engine.
void map_clear_list_cache(MapList& list) { list.names.reset(); }

}  // namespace zq::data::campaign
