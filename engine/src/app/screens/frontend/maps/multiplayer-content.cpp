/*
 * Finds out whether the assets are enough for a multiplayer game and answers with the first
 * problem as text, empty if there is none. Content without a registry file only needs a map list
 * that isn't empty. Content with one is held to it: the registry must be valid, the counts must
 * agree, the files must be there, and at last some map must be playable by several. Nothing is
 * kept between calls.
 */
#include "app/screens/frontend/maps/multiplayer-content.h"

#include <vector>

#include "assets/store/asset-store.h"
#include "data/campaigns/map-list.h"
#include "formats/tdf.h"

namespace zq::app {
namespace {

constexpr const char* content_root = "gamedata/content-root.tdf";
// Wanted in addition to the units and maps, but only of content that has a registry file.
constexpr const char* needed_files[] = {
    "gamedata/sidedata.tdf",   "gamedata/sound.tdf", "palettes/palette.pal", "palettes/guipal.pal", "guis/selprov.gui",
    "bitmaps/selconnect2.pcx", "anims/selprov.gaf",  "guis/tcp.gui",         "guis/selgame.gui",    "guis/newmulti.gui",
    "guis/lounge2.gui",        "guis/selmap.gui",    "anims/commongui.gaf"};

// What a game that was made for this program says of itself.
struct ContentRoot {
  i32 version = 0, independent = 0, units = 0, maps = 0;
};

// Answers with the problem, empty on success. `root` is filled only once the document has been
// parsed.
std::string read_content_root(const AssetStore& assets, ContentRoot& root) {
  const AssetData file = assets.read(content_root);
  formats::tdf::OwnedDocument document;
  formats::tdf::ParseError error;
  if (!document.parse({reinterpret_cast<const char*>(file.bytes.data()), file.bytes.size()}, &error)) {
    return std::string{content_root} + ": " + formats::tdf::describe(error);
  }
  const auto* block = formats::tdf::find_child(&document.root, "ContentRoot");
  // A key that is missing reads as 0, which the tests below refuse.
  root = {formats::tdf::get_int(block, "version", 0), formats::tdf::get_int(block, "independent", 0),
          formats::tdf::get_int(block, "units", 0), formats::tdf::get_int(block, "maps", 0)};
  if (root.version != 1 || root.independent != 1) {
    return std::string{content_root} + " has an unsupported content registry";
  }
  // This also keeps negative numbers from `compare_count`, whose cast would turn them into huge
  // ones.
  if (root.units < 1 || root.maps < 1) return std::string{content_root} + " declares no units or maps";
  return {};
}

// The counts must be equal: one file too many is as much a mismatch as one too few, so 40 declared
// and 41 found is a problem.
std::string compare_count(const char* catalogue, i32 expected, std::size_t found) {
  if (found == static_cast<std::size_t>(expected)) return {};
  return std::string{catalogue} + " catalogue does not match " + content_root + " (expected " +
         std::to_string(expected) + ", found " + std::to_string(found) + ")";
}

std::vector<std::string> files_that_must_be_there(const std::vector<std::string>& units,
                                                  const std::vector<std::string>& maps) {
  std::vector<std::string> files = units;
  for (const std::string& map : maps) {
    files.push_back(map);
    // Each map needs its terrain beside its description, so "maps/a.ota" also asks for
    // "maps/a.tnt". Cutting four characters relies on the list having been made for ".ota".
    files.push_back(map.substr(0, map.size() - 4) + ".tnt");
  }
  files.insert(files.end(), std::begin(needed_files), std::end(needed_files));
  return files;
}

std::string problem_with(const AssetStore& assets, const std::string& list) {
  // Without a registry, loose or mounted, only the list file is looked at and the checks below
  // don't apply.
  if (!assets.loose_file(content_root) && !assets.file_size(content_root)) {
    const auto file = assets.try_read(list);
    return !file || file->bytes.empty() ? "empty " + list : "";
  }
  ContentRoot root;
  if (std::string problem = read_content_root(assets, root); !problem.empty()) return problem;
  const auto units = assets.list_effective_in_mount_order("units", ".fbi");
  const auto maps = assets.list_effective_in_mount_order("maps", ".ota");
  if (std::string problem = compare_count("unit", root.units, units.size()); !problem.empty()) return problem;
  if (std::string problem = compare_count("map", root.maps, maps.size()); !problem.empty()) return problem;
  for (const std::string& file : files_that_must_be_there(units, maps)) {
    if (!assets.file_size(file)) return "missing or empty " + file;
  }
  // Complete files don't yet make a playable map, so the list is built as well. The empty host
  // means that no progress is shown.
  data::campaign::MapList found;
  const auto files = data::campaign::campaign_asset_files(assets);
  if (data::campaign::map_build_multiplayer_list(found, files, {}, true).empty()) {
    return "no map contains a playable multiplayer schema";
  }
  return {};
}

}  // namespace

// Puts the common opening before a problem; an empty answer must stay empty, since that means
// success.
std::string inspect_multiplayer_content(const AssetStore& assets, const std::string& list) {
  const std::string problem = problem_with(assets, list);
  return problem.empty() ? problem : "Multiplayer content is unavailable: " + problem;
}

}  // namespace zq::app
