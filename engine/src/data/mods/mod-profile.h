// Mod profile: who a mod is and what it changes. A default one is the game without a mod.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "base/sha256.h"
#include "data/limits.h"
#include "data/match-rules.h"

namespace zq::data::mod_profile {

using base::sha256::Digest;
using base::sha256::digest_text;
using match_rules::Rule;

struct Author {
  std::string name, email;
};

struct Packaging {
  i64 revision = 0;
  std::string date, packager;
};

// How the game names itself.
struct Identity {
  std::string settings_file = "brunma.ini";
  std::string registry_root = "Software\\Thornel Entertainment";
  // Two whole numbers, filled by place: a profile's list with one item changes the first and
  // leaves the second at its default.
  i32 network_version[2] = {3, 1};
  i32 replay_network_version[2] = {3, 1};
  std::string display_version = "v3.1";
  std::string side_names[2] = {"Arm", "Core"};
};

struct LayoutDirectories {
  std::string gamedata = "gamedata", guis = "guis", unitpics = "unitpics", weapons = "Weapons", download = "download",
              units = "units", ai = "ai";
};

struct LayoutArchivePatterns {
  std::string vmx = "*.VMX", ufo = "*.UFO", hpi = "*.HPI";
};

// Where the game's files are looked for. Each field is an entry of its own in the profile, so a
// mod can change one name and keep the other defaults.
struct Layout {
  std::string revision_archive = "rev31.gp3";
  std::string map_units_section = "units";
  LayoutDirectories directories;
  LayoutArchivePatterns archive_patterns;
  // Without a dot, unlike the recorder's extensions below.
  std::string unit_extension = "FBI";
};

// --- Rules of the program, beside those of the match ---

struct NetworkChatExtensionChannel {
  bool on = false;
  // The place of the profile's word in the list of words that the parameter allows, not a number
  // from the profile. An unknown word gives 0, the same as the first word.
  u8 framing = 0;
};
struct NetworkVercheck {
  bool on = false;
  // Also the place of a word, as `framing` is: every u8 that the fill code writes is read that
  // way.
  u8 revision = 0;
};
struct NetworkVoteReject {
  bool on = false;
  // Both in seconds, and in the order of the entry's parameters.
  i32 vote_timeout_s = 60, timeout_vote_s = 90;
};
struct NetworkLagGuard {
  bool on = false;
  i32 gap_ms = 0;
};
struct NetworkCommanderStartSync {
  bool on = false;
  i32 tick = 0;
};
struct NetworkRecorderSessionCommands {
  bool on = false;
  bool available = false;
};
struct NetworkRules {
  NetworkChatExtensionChannel chat_extension_channel;
  NetworkVercheck vercheck;
  NetworkVoteReject vote_reject;
  NetworkLagGuard lag_guard;
  NetworkCommanderStartSync commander_start_sync;
  // Rules with a switch and no parameters share the plain `Rule` type.
  Rule preserve_remote_player_colour, session_desc_clear, host_stays_as_watcher;
  NetworkRecorderSessionCommands recorder_session_commands;
};

struct RecorderDemo {
  bool on = false;
  i32 header_version = 5;
  std::string manual_extension = ".bmd", auto_extension = ".bmd";
  std::string registry_root;
  // `is_idle` lists the registry root, the cheat notices and the weapon id patch: they are filled
  // from the profile, but nothing acts on them.
  bool compress_files = true, cheat_notices = true, weapon_id_patch = false;
};
struct RecorderTenPlayerReplay {
  bool on = false;
  u8 form = 0;
};
struct RecorderRules {
  RecorderDemo bm_demo_recorder;
  RecorderTenPlayerReplay ten_player_replay;
};

struct UiMegamap {
  bool on = false;
  bool enhanced_minimap = false, dither = false, feature_blobs = false;
  // Filled by place. A list of two items, say {3, 7}, would change the first two and leave 512 in
  // the last.
  i32 ring_minimums[5] = {0, 0, 0, 0, 512};
  i32 icon_categories = 0;
  bool operator==(const UiMegamap&) const = default;
};
struct UiSelectionShortcuts {
  bool on = false;
  bool same_type_bitset_fix = false;
  bool operator==(const UiSelectionShortcuts&) const = default;
};
struct UiClickSnap {
  bool on = false;
  i32 mex_default = 0, mex_max = 0, wreck_default = 0, wreck_max = 0;  // cells
  bool operator==(const UiClickSnap&) const = default;
};
struct UiBuildPreview {
  bool on = false;
  bool fill = false;
  bool operator==(const UiBuildPreview&) const = default;
};
// These are indexes into `lobby_buttons`. The fill code uses a word's place in the registry's list
// as the index, so both orders have to match, and the count stays last because it is the array's
// size.
enum LobbyButton : u8 { lobby_autoteam, lobby_autopause, lobby_randomteam, lobby_crcreport, lobby_button_count };
struct UiShareDialogAndLobbyButtons {
  bool on = false;
  // A set of flags, cleared before the profile's words are marked, so a button that isn't listed
  // is off.
  bool lobby_buttons[lobby_button_count] = {};
  bool operator==(const UiShareDialogAndLobbyButtons&) const = default;
};
struct UiTextRendering {
  bool on = false;
  bool unicode = false, chat_backdrop = false;
  bool operator==(const UiTextRendering&) const = default;
};
struct UiMapFeaturesIgnoreLos {
  bool on = false;
  i32 feature_owner = 10;
  bool operator==(const UiMapFeaturesIgnoreLos&) const = default;
};
struct UiUnitVoiceFixes {
  bool on = false;
  bool reclaim_voice_once = false, vtol_reclaim_voice_at_start = false;
  i32 landing_fail_voice = 7;
  bool operator==(const UiUnitVoiceFixes&) const = default;
};
struct UiEffectsTweaks {
  bool on = false;
  bool endsmoke_explosion = false, explosion_smoke_puff = true;
  bool operator==(const UiEffectsTweaks&) const = default;
};
// Indexes into `fixes`, bound to the order of the registry's words in the same way as
// `LobbyButton`. A new fix goes before the count and at the same place in both lists.
enum InterfaceFix : u8 {
  fix_range_ring_3,
  fix_radius_0,
  fix_nanoframe_raster,
  fix_bar_clamp,
  fix_pad_cursor,
  fix_cursor_reset,
  fix_build_toggle,
  fix_downloadmenu_zero,
  fix_resurrect_spelling,
  interface_fix_count
};
struct UiInterfaceFixes {
  bool on = false;
  bool fixes[interface_fix_count] = {};
  bool operator==(const UiInterfaceFixes&) const = default;
};
// Cast straight from the place of the profile's word, so the order has to follow the registry's
// list. `cd` is 0 and therefore also what an unknown word gives.
enum class MusicSource : u8 { cd, numbered_mp3, folder_scan };
struct UiAudio {
  bool on = false;
  MusicSource music = MusicSource::cd;
  bool operator==(const UiAudio&) const = default;
};
struct UiDisplayModes {
  bool on = false;
  // `is_idle` lists `dx_warning` among the parameters that nothing asks for.
  bool min_height_768 = false, dx_warning = true;
  bool operator==(const UiDisplayModes&) const = default;
};
struct UiExternalExports {
  bool on = false;
  bool live_export = false, lobby_state_export = false;
  bool operator==(const UiExternalExports&) const = default;
};
struct UiRules {
  UiMegamap megamap;
  Rule whiteboard, resource_panel, camera_sharing, allied_unit_display;
  UiSelectionShortcuts selection_shortcuts;
  Rule build_tools;
  UiClickSnap click_snap;
  UiBuildPreview build_preview;
  Rule options_dialog;
  UiShareDialogAndLobbyButtons share_dialog_and_lobby_buttons;
  UiTextRendering text_rendering;
  Rule veterancy_label;
  UiMapFeaturesIgnoreLos map_features_ignore_los;
  UiUnitVoiceFixes unit_voice_fixes;
  UiEffectsTweaks effects_tweaks;
  UiInterfaceFixes interface_fixes;
  Rule endgame_stats;
  UiAudio audio;
  UiDisplayModes display_modes;
  UiExternalExports external_exports;
  // Compares member by member, so a new record of rules needs an equality of its own before it can
  // stand here.
  bool operator==(const UiRules&) const = default;
};

// Keys of definitions that carry a rule; an empty one is bound to nothing.
struct DataKeyBindings {
  std::string weapon_not_to_air, weapon_surface_fire, weapon_not_to_underwater, weapon_no_map_alert;
  std::string veterancy_thresholds, veterancy_accuracy_rate;
  std::string build_facings;
  std::string preview_pieces, preview_pieces_by_facing, preview_object, preview_face_opponent;
};

struct StringsStatus {
  std::string nanolathing = "Nanolathing", paralyzed = "Paralyzed";
};
struct StringsMessage {
  std::string exit_confirm = "Surrender this battle and exit to Windows?";
  // The name comes first and the number second; a profile that replaces the text replaces these
  // placeholders with it.
  std::string kill_lead = "%s has taken the lead with %d kills";
  // Filled by place, so a shorter list from a profile leaves the later texts as they are here.
  std::string elimination[3] = {"forces have been obliterated", "vermin have been exterminated",
                                "forces have gone to a better place"};
};
struct Strings {
  StringsStatus status;
  StringsMessage message;
  std::string credits = "Credits";
  std::string sing_sounds[2] = {"honk", "sing"};
};

struct MediaMovies {
  std::string logo = "1.zrb", intro = "2.zrb", ending_a = "3.zrb", ending_b = "4.zrb", credits = "5.zrb";
};

// A setting of the game that the mod begins with.
struct RegistrySeed {
  std::string name;
  std::string value;
  // `value` is text in either case; this tells whether it stands for a number.
  bool is_number = false;
};

// The defaults of its members matter: `fill_records` leaves a plain setting or limit alone when
// the profile doesn't give it. It fills the records from `identity` to `movies`, but not the
// names, the author, the packaging, the seeds or the digests.
struct ModProfile {
  std::string id, name, version, description;
  Author author;
  Packaging packaging;
  Identity identity;
  Layout layout;
  limits::Limits limits;
  // Holds its own copy of the build list limits, which `fill_records` takes from `limits`. A later
  // change to one doesn't reach the other.
  match_rules::MatchRules match_rules;
  NetworkRules network;
  RecorderRules recorder;
  UiRules ui;
  DataKeyBindings data_keys;
  Strings strings;
  MediaMovies movies;
  std::vector<RegistrySeed> registry_seeds;
  Digest simulation_digest{};  // equal for profiles by which a match goes the same way
  Digest full_digest{};
};

}  // namespace zq::data::mod_profile
