// The catalogue: the maps and campaigns that a client can start. Each page is read from the game's files anew.
#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/core/text/interface-language.h"
#include "app/outside/control/control-state.h"
#include "app/outside/control/installed-campaigns.h"
#include "app/outside/control/parameters.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/text/game-text.h"
#include "assets/store/asset-store.h"
#include "base/measures.h"
#include "formats/decoded.h"
#include "formats/ota.h"
#include "formats/tnt.h"
#include "present/text/game-text.h"

namespace zq::app {
namespace {

using namespace local_control;

// Entries in a page when the request names no limit.
constexpr i64 usual_page = 64;
constexpr std::size_t max_page_bytes = max_json_bytes - 4096;  // leaves room for the envelope

Node game_text(const Runtime& runtime, std::string_view text) {
  return string(present::decode_game_text(text, game_text_utf8(runtime)));
}

// Counts the starts in the schema chosen for this number of players, or gives zero when no schema
// fits.
i64 start_positions(const formats::ota::MapMetadata& map, u32 players) {
  const formats::ota::Schema* schema = select_multiplayer_schema(map, players);
  return schema ? std::ssize(schema->starts) : 0;
}

// Reads two files for each map: the .ota for its texts and start positions, the .tnt for its size
// and heights. If either fails to parse, this throws, and the whole page fails with it.
Node map_item(Runtime& runtime, const std::string& name) {
  const AssetData description = runtime.assets.read("maps/" + name + ".ota");
  const auto map = ui::decoded::require(
      formats::ota::parse({reinterpret_cast<const char*>(description.bytes.data()), description.bytes.size()}),
      "installed map metadata failed");
  const auto terrain = ui::decoded::require(formats::tnt::parse(runtime.assets.read("maps/" + name + ".tnt").bytes),
                                            "installed map terrain failed");
  // One cell below sea level is enough; a cell exactly at sea level doesn't count.
  const bool water =
      std::ranges::any_of(terrain.attributes, [&](const auto& cell) { return cell.height < terrain.sea_level; });
  // The id is the file name that both reads used, while the name shown comes from the map's own
  // text. Sizes are given twice, in cells and multiplied by plot_size, with the product taken in
  // 64 bits. Skirmish needs at least two starts in the schema for two players.
  return object({{"id", string(as_utf8(name))},
                 {"name", game_text(runtime, map.mission_name)},
                 {"description", game_text(runtime, map.mission_description)},
                 {"width", integer(i64{terrain.width} * plot_size)},
                 {"height", integer(i64{terrain.height} * plot_size)},
                 {"width_cells", integer(terrain.width)},
                 {"height_cells", integer(terrain.height)},
                 {"supports_skirmish", boolean(start_positions(map, 2) > 1)},
                 {"max_players", integer(start_positions(map, 0))},
                 {"water", boolean(water)}});
}

// Loads the campaign to list its missions in file order, with indexes from zero. A campaign that
// can't be loaded throws instead of being left out, so a client doesn't take a shortened list for
// a full one.
Node missions_of(Runtime& runtime, const std::string& name) {
  data::campaign::CampaignFile campaign;
  campaign_file_init(campaign);
  if (!campaign_load_file(campaign, campaign_env(runtime), name)) {
    throw std::runtime_error("installed campaign failed to load: " + name);
  }
  const char* language = game_language(runtime.language.get());
  Node missions = array();
  for (i32 index = 0, count = campaign_count_missions(campaign); index < count; ++index) {
    const auto file = campaign_mission_file(campaign, index);
    // Without a language the title is asked for with an empty one, because the lookup can't take a
    // null pointer as text.
    const auto title = campaign_mission_title(campaign, index, language ? language : "");
    // A mission must have both its file and its title, as the client needs the first as an id and
    // the second to show.
    if (!file || !title) throw std::runtime_error("installed campaign mission is incomplete: " + name);
    append(missions,
           object({{"id", string(as_utf8(*file))}, {"index", integer(index)}, {"title", game_text(runtime, *title)}}));
  }
  return missions;
}

Node campaign_item(Runtime& runtime, const CampaignChoice& choice) {
  Node factions = array(), difficulties = array();
  // The side's number indexes both for_side and faction_names, so the two must keep the same
  // order. A campaign for side 1 alone lists one faction.
  for (const int side : {0, 1}) {
    if (choice.for_side[side]) append(factions, string(faction_names[side]));
  }
  // The same three difficulties are offered for each campaign; they aren't read from its files.
  for (const int difficulty : {0, 1, 2}) append(difficulties, integer(difficulty));
  return object({{"id", string(as_utf8(choice.name))},
                 {"name", game_text(runtime, choice.name)},
                 {"missions", missions_of(runtime, choice.name)},
                 {"factions", std::move(factions)},
                 {"difficulties", std::move(difficulties)}});
}

// Builds only the entries from offset up to end, so the limit also bounds how many files are read.
// With 150 entries and a limit of 64, offset 64 gives 64 items and a next_offset of 128; offset
// 128 gives the last 22 and null. An offset past the end gives an empty page that isn't truncated.
template <class Entry>
Result page_of(Runtime& runtime, const std::vector<Entry>& entries, Node (*item)(Runtime&, const Entry&), i64 offset,
               i64 limit) {
  const i64 total = std::ssize(entries), end = std::min(offset + limit, total);
  Node items = array();
  for (i64 index = offset; index < end; ++index) append(items, item(runtime, entries[static_cast<std::size_t>(index)]));
  Node page = object({{"items", std::move(items)},
                      {"total", integer(total)},
                      {"truncated", boolean(end < total)},
                      {"next_offset", end < total ? integer(end) : null()}});
  // The size is known only once the page is built. A page that is too large is refused whole, not
  // cut, so next_offset keeps matching what was sent.
  if (compact_json(page).size() <= max_page_bytes) return success(std::move(page));
  return failure("response_limit", "catalog page exceeds the response bound; use a smaller limit");
}

}  // namespace

// Both parameters may be left out, but one that is given must be in range; it isn't replaced by
// the default. Other parameters are refused.
Result local_control_catalog(Runtime& runtime, const Request& request) {
  return answer_or("catalog_failed", [&] {
    accept_only(request, {"offset", "limit"});
    const i64 offset = find(request.params, "offset")
                           ? required_integer(request, "offset", 0, max_exact_integer, "offset must be nonnegative")
                           : 0;
    const i64 limit = find(request.params, "limit")
                          ? required_integer(request, "limit", 1, max_page_entries, "limit must be between 1 and 256")
                          : usual_page;
    // Any method other than catalog.maps gets the campaigns, so the caller must send only
    // catalogue methods here.
    if (request.method == "catalog.maps") {
      return page_of(runtime, frontend_session(runtime).skirmish_maps, map_item, offset, limit);
    }
    return page_of(runtime, installed_campaigns(*campaign_env(runtime).files), campaign_item, offset, limit);
  });
}

}  // namespace zq::app
