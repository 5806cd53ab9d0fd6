/*
 * Decides whether a match is recorded, picks a file that isn't taken, and fills the header from
 * which a replay rebuilds the match. The header carries digests of the rules and the unit files,
 * and playback calls the same digest functions to see whether this machine still has the same
 * content. A change to what they cover therefore makes older recordings look different. The writer
 * keeps its data in a `.part` file beside the chosen name, which the search for a free name takes
 * into account.
 */
#include "app/outside/network/recordings/recorder.h"

#include <cstdio>
#include <ctime>

#include "app/core/runtime/runtime.h"
#include "app/files/user-folder/player-folder.h"
#include "app/files/user-folder/user-paths.h"
#include "app/match/setup/seats/shared-seating.h"
#include "app/outside/network/starting/netgame-options.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/profile-layers.h"
#include "base/little-endian.h"
#include "base/text-paths.h"
#include "data/asset-files.h"
#include "data/campaigns/campaign.h"
#include "netgame/match/records.h"
#include "netgame/unit-checksums.h"
#include "platform/storage/files.h"
#include "ui/multiplayer/host-services.h"
#include "ui/multiplayer/room/lobby.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace room = ui::frontend_multiplayer;
namespace demo = session::demo;
using data::mod_profile::RecorderDemo;

// A rule that is switched off is replaced by a default one, so callers still find extensions and a
// header version in it.
RecorderDemo recorder_rule(const Runtime& runtime) {
  const auto* profile = next_match_profile(runtime);
  return profile && profile->recorder.bm_demo_recorder.on ? profile->recorder.bm_demo_recorder : RecorderDemo{};
}

// The map's name comes from the host, the ending from a mod.
std::string plain_file_name(std::string name) {
  // Letters are taken as unsigned bytes, so a UTF-8 letter of two bytes becomes two underscores.
  // Separators are replaced too, which keeps a map name from adding folders: `a/b:c` becomes
  // `a_b_c`.
  const auto unsafe = [](u8 letter) {
    return letter < ' ' || letter > '~' || std::string_view{"/\\:*?\"<>|"}.find(letter) != std::string_view::npos;
  };
  std::ranges::replace_if(name, unsafe, '_');
  return name;
}

std::string date_and_time() {
  // Local time, 19 characters long, with dots in the time because `plain_file_name` would turn
  // colons into underscores.
  const std::time_t now = std::time(nullptr);
  char text[32];
  return {text, std::strftime(text, sizeof text, "%Y-%m-%d %H.%M.%S", std::localtime(&now))};
}

// The first file gets no number: 1 gives an empty text, 2 gives ` (2)`.
std::string numbering(u32 number) { return number > 1 ? " (" + std::to_string(number) + ")" : ""; }

// A later match of the same run does not replace the first one's recording.
fs::path next_chosen_file(NetgameContext& context) {
  // The number goes between stem and extension: with the counter at 2, `game.rec` becomes `game
  // (2).rec`. The counter rises with each call, whether or not a recording is then made.
  fs::path file = base::path_from_utf8(context.options.record_file);
  return file.replace_filename((file.stem() += numbering(++context.recordings_begun)) += file.extension());
}

// In the player's own folder no other recording is replaced, nor one that another copy of the game begins just now.
fs::path unused_file(const Runtime& runtime, const std::string& stem, const std::string& ending) {
  for (u32 number = 1;; ++number) {
    const std::string name = stem + numbering(number) + ending;
    const fs::path file = recording_file({}, user_folder(runtime), files_mod_id(runtime), plain_file_name(name));
    fs::create_directories(file.parent_path());
    if (fs::exists(file)) continue;
    const fs::path growing = fs::path{file} += ".part";
    // The `x` makes opening fail if the file exists, so testing and claiming the name are one
    // step, and two programs can't both take it. The empty file stays behind as the claim.
    std::FILE* const taken = platform::open_file(growing, "wbx");
    if (taken) std::fclose(taken);
    // Failure with a `.part` file present means that the name is taken, so the next number is
    // tried. Failure without one means the folder can't be written to, where further numbers would
    // fail as well and the loop would not end.
    if (taken || !fs::exists(growing)) return file;  // where none can be made, the writer tells why
  }
}

fs::path choose_file(const Runtime& runtime, const room::Lobby& lobby, const std::string& map) {
  const RecorderDemo rule = recorder_rule(runtime);
  // The file from the options comes first, then the name given in the lobby, then the mod's
  // automatic recording. An empty path means that nothing is recorded.
  if (!netgame_context().options.record_file.empty()) return next_chosen_file(netgame_context());
  if (!lobby.recording_name.empty()) {
    const bool has_ending = lobby.recording_name.ends_with(rule.manual_extension);
    // An ending the player typed is cut off, so that the number lands before it: with the ending
    // `.dem`, `duel.dem` can become `duel (2).dem` and not `duel.dem (2).dem`.
    const std::size_t stem = lobby.recording_name.size() - (has_ending ? rule.manual_extension.size() : 0);
    return unused_file(runtime, lobby.recording_name.substr(0, stem), rule.manual_extension);
  }
  return rule.on ? unused_file(runtime, date_and_time() + " " + map, rule.auto_extension) : fs::path{};
}

demo::RecordingHeader header_of(const Runtime& runtime, const SharedStart& start, const room::Lobby& lobby) {
  const RecorderDemo rule = recorder_rule(runtime);
  demo::RecordingHeader header;
  header.version = static_cast<u8>(rule.header_version);
  header.compressed = rule.compress_files;
  header.viewer = start.local_seat;
  header.spacing = zq::netgame::match::player_state_spacing;
  header.unit_limit = host_setup(start).max_units;
  header.seed = start.seed;
  header.map = room::text_of(host_setup(start).map_name);
  header.seats = start.seats;
  header.setups = start.setups;
  header.start_positions = start.start_positions;
  for (const auto& verdict : room::unit_sync_verdicts(lobby.sync))
    header.verdicts.push_back(std::bit_cast<demo::UnitVerdict>(verdict));
  header.rules_digest = rules_digest(runtime);
  // Must choose between null and `sync` by the same test as `check_content` in playback, which
  // sees only the verdicts stored in the header.
  header.unit_table_digest = unit_table_digest(runtime.assets, header.verdicts.empty() ? nullptr : &lobby.sync);
  return header;
}

}  // namespace

std::unique_ptr<demo::RecordingWriter> begin_recording(Runtime& runtime, const SharedStart& start,
                                                       const room::Lobby& lobby) {
  // Choosing a file may already create folders and an empty `.part` file. An empty path ends in a
  // null writer.
  const fs::path file = choose_file(runtime, lobby, std::string{room::text_of(host_setup(start).map_name)});
  if (file.empty()) return {};
  return std::make_unique<demo::RecordingWriter>(file, header_of(runtime, start, lobby));
}

bool finish_recording(demo::RecordingWriter& writer, u32 tick) {
  // The outcome is printed here, so a caller may ignore the result.
  if (writer.finish(tick)) return true;
  std::fprintf(stderr, "network play: the recording could not be written whole; what there is stays in %s.part\n",
               base::path_to_utf8(writer.file()).c_str());
  return false;
}

u32 rules_digest(const Runtime& runtime) {
  const auto* profile = next_match_profile(runtime);
  // The first four bytes of the profile's digest, or 0 without a profile, so two setups without
  // one count as equal. It reads the profile of the next match, not of a running one.
  return profile ? base::load<u32>(profile->simulation_digest.data()) : 0;
}

// The battle room compares descriptions as they are. Where it was recorded by an older program, it is the one in its
// player's language.
bool selected_map_has(const SelectedMap& chosen, u32 hash, AssetStore& assets) {
  namespace campaign = data::campaign;
  const campaign::CampaignFiles files = campaign::campaign_asset_files(assets);
  campaign::CampaignEnv env;
  env.files = &files;
  // The map is looked up as a multiplayer mission and then as a skirmish one, and a matching hash
  // under either is enough. A kind in which it can't be selected is passed over.
  for (const auto kind : {campaign::SessionKind::multiplayer, campaign::SessionKind::skirmish}) {
    campaign::CampaignFile map;
    campaign_file_construct(map, kind, env);
    zq::netgame::sync::MapHashCache none;
    if (campaign_select_mission(map, env, chosen.name) &&
        zq::netgame::sync::map_compute_content_hash(map, files, none) == hash)
      return true;
  }
  return false;
}

u32 unit_table_digest(const AssetStore& assets, const room::UnitSync* sync) {
  const auto files = data::defs::asset_files(assets);
  const auto panels = zq::netgame::sync::list_panel_files(files);
  std::map<u32, u32> checksums;  // by id
  for (const room::LobbyUnit& unit : room::load_units(assets)) {
    const auto verdict = sync ? sync->records.find(unit.id) : decltype(sync->records.end()){};
    // With a `sync`, a unit needs a record that is both enabled and agreed; one without a record
    // is left out. Without a `sync`, `verdict` is an empty iterator that must not be compared, so
    // `!sync` has to be tested first.
    const bool allowed = !sync || (verdict != sync->records.end() && verdict->second.enabled && verdict->second.agreed);
    if (allowed && !unit.file_name.empty())
      checksums[unit.id] =
          zq::netgame::sync::mix_unit_file_checksum(files, panels, unit.file_name, 0, unit.seed).checksum;
  }
  base::sha256::Hasher hasher;
  // The map walks the units by rising id, so the order in which they were loaded doesn't change
  // the digest. Eight bytes go in for a unit, its id and then its checksum, and the first four
  // bytes of the SHA-256 result are kept.
  for (const auto& [id, checksum] : checksums)
    update(hasher, std::bit_cast<std::array<u8, 8>>(std::array{id, checksum}));
  return base::load<u32>(finish(hasher).data());
}

}  // namespace zq::app
