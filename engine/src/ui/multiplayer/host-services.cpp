/*
 * Fills the callback tables through which the lobby, its map code and the connection screen reach
 * this machine's clock, files, sounds and pictures. The callbacks hold the host by reference and
 * read its current state at each call, so a map selected later needs no new binding. Map calls go
 * through one list that is built on first use and kept in the host, and selecting a map replaces
 * the host's map, name and description together. The unit table is built separately: it stores a
 * seed for each unit, which the checksum callback later mixes with the panel files.
 */
#include "ui/multiplayer/host-services.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <random>

#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "base/measures.h"
#include "data/asset-files.h"
#include "data/data-layout.h"
#include "data/definitions/units.h"
#include "data/definitions/weapons.h"
#include "data/languages.h"
#include "data/text-keys.h"
#include "formats/ota.h"
#include "sim/orders/units/unit-model.h"

namespace zq::ui::frontend_multiplayer {
namespace {

namespace campaign = data::campaign;
using data::defs::DataDirectory;

// Counts from the steady clock's own epoch, so only the difference between two readings means
// anything, and a change of the system's date does not disturb it.
u64 real_milliseconds() {
  using namespace std::chrono;
  return static_cast<u64>(duration_cast<std::chrono::milliseconds>(steady_clock::now().time_since_epoch()).count());
}

// The handle is the picture's position in host.pictures counted from 1, so the first picture
// loaded into an empty list gets 1. That leaves 0 free to mean that there is no file or that it
// could not be decoded.
u32 service_load_picture(ScreenHost& host, const std::string& unit) {
  const std::string path = build_variant_path(&host.map_files, directory_name(DataDirectory::unitpics), unit, "PCX");
  const auto file = host.assets ? host.assets->load_file_contents(path) : std::nullopt;
  if (!file) return 0;
  auto picture = decode_pcx(*file);
  if (!picture) return 0;
  host.pictures.push_back(std::move(*picture.value));
  return static_cast<u32>(host.pictures.size());
}

void service_free_picture(ScreenHost& host, u32 handle) {
  // Handle 0 wraps round to the largest u32 here and fails the same test as a handle past the end.
  // A slot in the middle is emptied, not erased, so that later handles keep their positions; empty
  // slots are dropped only from the end. With handles 1 to 3, freeing 2 keeps three slots, and
  // freeing 3 then leaves one, so the next picture gets 2.
  if (handle - 1 < host.pictures.size()) host.pictures[handle - 1] = {};
  while (!host.pictures.empty() && host.pictures.back().rgb.empty()) host.pictures.pop_back();
}

u32 service_unit_checksum(ScreenHost& host, const LobbyUnit& unit) {
  if (!host.assets) return unit.checksum;
  const data::defs::Files files = data::defs::asset_files(*host.assets);
  // The panel files are listed on the first request and kept for the other units; an empty result
  // is listed again next time.
  if (host.panel_files.empty()) host.panel_files = netgame::sync::list_panel_files(files);
  const auto mixed =
      netgame::sync::mix_unit_file_checksum(files, host.panel_files, unit.file_name, unit.checksum, unit.seed);
  // If the mixing fails, the unit keeps the checksum it came with, as it does without an asset
  // store.
  return mixed.error ? unit.checksum : mixed.checksum;
}

std::optional<std::string> service_read_file(const ScreenHost& host, const std::string& path, std::size_t largest) {
  // The size is compared before the text is fetched, so a file over the limit is never read into
  // memory here. Any path containing ".." is refused, even where the dots are part of a file name.
  if (!host.assets || path.find("..") != path.npos || host.assets->file_size(path) > largest) return {};
  return campaign_file_text(host.map_files, path);
}

const std::vector<std::string>& map_list(ScreenHost& host) {
  // The optional tells "not built yet" from "built and empty", so an empty list is not built again
  // at each call. Callers get a reference into the host, not a copy.
  if (!host.maps.names)
    host.maps.names =
        host.assets ? map_build_multiplayer_list(host.maps, host.map_files, {}, false) : std::vector<std::string>{};
  return *host.maps.names;
}

formats::ota::ParseResult map_metadata(const ScreenHost& host, const std::string& name) {
  const auto text =
      campaign_file_text(host.map_files, build_variant_path(&host.map_files, "maps", name + ".OTA", "OTA"));
  // A file that cannot be read is parsed as empty text, so callers have a single result to test.
  return formats::ota::parse(text.value_or(""));
}

// Counts the start positions of the schema chosen for this number of players; 0 means that the
// metadata or a fitting schema is absent.
u32 map_starts(const ScreenHost& host, u32 players) {
  const auto map = map_metadata(host, host.map_name);
  const auto* schema = map ? formats::ota::select_multiplayer_schema(*map.value, players) : nullptr;
  return schema ? static_cast<u32>(schema->starts.size()) : 0;
}

// Only what is listed: the name may come from another machine, whose file may be spelt in other letters.
bool maps_select(ScreenHost& host, const std::string& wanted) {
  // Asking for the map that is already selected succeeds at once, without loading it again.
  if (host.map && base::same_letters(wanted, host.map_name)) return true;
  const auto listed =
      std::ranges::find_if(map_list(host), [&](const auto& map) { return base::same_letters(map, wanted); });
  if (listed == map_list(host).end()) return false;
  const std::string& name = *listed;
  campaign::CampaignEnv env;
  env.files = &host.map_files;
  // The map is loaded into an object of its own and handed to the host only after it succeeds, so
  // a failed choice leaves the previous map, name and description as they were.
  auto map = std::make_unique<campaign::CampaignFile>();
  campaign_file_construct(*map, campaign::SessionKind::multiplayer, env);
  if (!campaign_select_mission(*map, env, name)) return false;
  host.map = std::move(map);
  // The list's spelling is kept, not the caller's, because later file paths are built from this
  // name.
  host.map_name = name;
  const auto description = map_metadata(host, name);
  host.map_description = description ? description.value->mission_description : "";
  return true;
}

u32 maps_memory(const ScreenHost& host) {
  const std::string* terrain = campaign_path(host.map.get(), campaign::CampaignPath::terrain);
  // The estimate is made from the size of the terrain file; without a terrain path it is 0.
  return terrain ? netgame::sync::map_memory_mb(static_cast<i32>(host.assets->file_size(*terrain))) : 0;
}

void bind_map_services(ScreenHost& host) {
  MapServices& maps = host.lobby.maps;
  maps.selected = [&] { return host.map != nullptr; };
  maps.name = [&] { return host.map_name; };
  maps.description = [&] { return lobby_translate(host.lobby, host.map_description); };
  maps.size = [&] { return host.map ? host.map->memory : ""; };
  maps.select = [&](const std::string& name) { return maps_select(host, name); };
  maps.hash = [&] {
    return host.map ? netgame::sync::map_compute_content_hash(*host.map, host.map_files, host.map_hashes) : 0;
  };
  maps.memory = [&] { return maps_memory(host); };
  maps.starts = [&](u32 players) { return map_starts(host, players); };
  maps.list = [&] { return map_list(host); };
  maps.bound_map_context = [&] { return host.map.get(); };
  // The caller's buffer must have room for `count` bytes, as the span is made from the bare
  // pointer.
  maps.read = [&](const char* path, u32 offset, u32 count, void* out) {
    return host.assets && host.assets->read_chunk(path, offset, {static_cast<u8*>(out), count});
  };
}

}  // namespace

void bind_host_services(ScreenHost& host) {
  // Taken before the clock callback is bound, so that its time starts near 0. Cut to 32 bits, it
  // wraps after about 49.7 days.
  host.started_ms = real_milliseconds();
  LobbyServices& services = host.lobby.services;
  services.milliseconds = [&] {
    return host.clock ? host.clock() : static_cast<u32>(real_milliseconds() - host.started_ms);
  };
  // Shares the clock above, including a replaced one. The product is widened to 64 bits because it
  // could overflow 32 bits long before the milliseconds do; 2500 ms gives two and a half times
  // ticks_a_second, rounded down.
  services.tick = [&] { return static_cast<u32>(u64{services.milliseconds()} * ticks_a_second / 1000); };
  services.play_sound = [&](const char* name) {
    // Hooks are looked up at each call, so they may be set after binding. A missing one is silent
    // here, and the callbacks below then return the text unchanged or an empty list.
    if (host.hooks.play_sound) host.hooks.play_sound(name);
  };
  services.translate = [&](const std::string& text) {
    return host.hooks.translate ? host.hooks.translate(text) : text;
  };
  services.message = [&](const std::string& text) { host.message = text; };
  services.display_modes = [&] {
    return host.hooks.display_modes ? host.hooks.display_modes() : std::vector<DisplayMode>{};
  };
  // The generator lives inside the callback and is seeded once. A copy of the callback would carry
  // its own state and repeat the same numbers.
  services.random_below = [random = std::minstd_rand{std::random_device{}()}](u32 bound) mutable {
    // Bounds 0 and 1 both give 0, which also avoids a remainder by zero.
    return bound < 2 ? 0 : static_cast<u32>(random() % bound);
  };
  services.unit_checksum = [&](const LobbyUnit& unit) { return service_unit_checksum(host, unit); };
  services.load_picture = [&](const std::string& unit) { return service_load_picture(host, unit); };
  services.free_picture = [&](u32 handle) { service_free_picture(host, handle); };
  services.read_file = [&](const std::string& path, std::size_t largest) {
    return service_read_file(host, path, largest);
  };
  bind_map_services(host);

  host.connect.settings_read = [&] { return host.hooks.read_address ? host.hooks.read_address() : ""; };
  host.connect.settings_write = [&](const std::string& address) {
    if (host.hooks.write_address) host.hooks.write_address(address);
  };
  host.connect.settings_user = [] {
    const char* user = std::getenv("USER");
    // Cut to one less than the nickname field, leaving room for the closing zero. Without USER the
    // name is empty.
    return std::string{user ? user : ""}.substr(0, sizeof SessionRecord::nickname - 1);
  };
}

void select_default_map(ScreenHost& host) {
  for (const std::string& name : map_list(host)) {
    // A listed map that fails to load is passed over for the next one. If none loads, or the list
    // is empty, no map is selected.
    if (host.map || maps_select(host, name)) return;
  }
}

std::vector<LobbyUnit> load_units(const AssetStore& assets, bool for_match) {
  const data::defs::Files files = data::defs::asset_files(assets);
  // Outside a match this map stays empty, so the weapon lookups below add nothing and the seed
  // covers the unit's own file alone.
  auto weapons = for_match ? netgame::sync::weapon_texts(files) : std::map<std::string, std::string>{};
  data::defs::UnitHeaderSources sources;
  sources.texts = data::languages::unit_text_sink();
  // Entry 0 is a blank placeholder, so that the first real unit has index 1.
  std::vector<LobbyUnit> units(1);
  for (const std::string& name :
       list_files(files, directory_name(DataDirectory::units), data::defs::unit_extension())) {
    const std::string path = data_path(DataDirectory::units, name);
    const data::defs::FileBytes file{files, path.c_str()};
    formats::tdf::OwnedDocument document;
    UnitDef header;
    // The order matters: the text is read only if the file exists, and the later tests need the
    // header that load_unit_header fills. The model is looked for last, and only for a match.
    if (!file || !document.parse(file.text()) || !load_unit_header(files, path.c_str(), header, sources) ||
        data::defs::unit_def_is_unavailable(header) || (for_match && !sim::unit_spawn::has_model(files, header)))
      continue;
    const u32 id = netgame::sync::unit_type_id(header.unit_name);
    if (std::ranges::count(units, id, &LobbyUnit::id)) continue;  // a second file for the same unit
    const data::defs::TextKeys keys{find_child(&document.root, "UNITINFO")};
    std::string compared{file.text()};
    // The weapon texts follow the unit's text in the fixed order of unit_weapon_keys, so altering
    // a weapon alters the compared text of the units that name it. An unknown or absent weapon
    // looks up as an empty string.
    for (const char* weapon : data::defs::unit_weapon_keys) compared += weapons[base::lower(keys.text(weapon))];
    units.push_back({.id = id,
                     .file_name = header.unit_name,
                     .name = header.name,
                     .description = std::string{data::languages::unit_display_description(header)},
                     .energy = keys.real("buildcostenergy"),
                     .metal = keys.real("buildcostmetal"),
                     .unrestrictable = keys.flag("commander"),  // no match could begin without it
                     .seed = netgame::sync::unit_file_checksum(compared)});
  }
  return units;
}

}  // namespace zq::ui::frontend_multiplayer
