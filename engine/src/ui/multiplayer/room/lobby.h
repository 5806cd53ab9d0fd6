// The battle room: ten seats of a game record, and what the front end keeps around them.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/match-rules-view.h"
#include "netgame/lobby-net.h"
#include "netgame/lobby-records.h"
#include "netgame/player-slots.h"
#include "netgame/recorder-base.h"
#include "netgame/recorder-messages.h"
#include "netgame/wire-rules.h"
#include "ui/multiplayer/launch-block.h"
#include "ui/multiplayer/room/session-record.h"
#include "ui/multiplayer/room/unit-sync.h"

namespace zq::data::campaign {
struct CampaignFile;
}

namespace zq::ui::frontend_multiplayer {

using netgame::blocked_seat, netgame::id_of, netgame::no_colour, netgame::no_team, netgame::other_remote;
using netgame::runs_elsewhere, netgame::runs_here, netgame::seats, netgame::slot_active, netgame::slot_participating;
using netgame::set_text, netgame::text_of;
using zq::PlayerSetupInfo;

constexpr i32 seat_count = player_count;
constexpr i32 default_player_timeout = 30;  // seconds

struct DisplayMode {
  u32 width = 0, height = 0;
};

// What the room tells whoever wants to know.
enum class LobbyNotice : u8 { computer_added = 2, sides_changed = 4, map_changed = 5, match_started = 10 };

// Every service may be missing.
struct LobbyServices {
  std::function<void(const char* name)> play_sound;
  std::function<void(const std::string& text)> message;  // an empty one takes the last away
  std::function<u32()> tick, milliseconds;
  std::function<std::vector<DisplayMode>()> display_modes;
  std::function<void(LobbyNotice)> notice;
  std::function<u32(const LobbyUnit&)> unit_checksum;
  std::function<u32(const std::string& unit)> load_picture;  // a handle, or 0
  std::function<void(u32 handle)> free_picture;
  std::function<std::string(const std::string& text)> translate;
  std::function<u32(u32 bound)> random_below;
  std::function<std::optional<std::string>(const std::string& path, std::size_t largest)> read_file;
};

// The maps of this machine, and the one that is selected. Every service may be missing.
struct MapServices {
  std::function<bool()> selected;
  std::function<std::string()> name, description, size;
  std::function<bool(const std::string& name)> select;
  std::function<u32()> hash, memory;
  std::function<u32(u32 players)> starts;  // the most that can play, when so many want to
  std::function<std::vector<std::string>()> list;
  std::function<const data::campaign::CampaignFile*()> bound_map_context;
  std::function<bool(const char* path, u32 offset, u32 count, void* out)> read;
};

// Bits of `Lobby::lobby_buttons`.
namespace lobby_button {
constexpr u8 autoteam = 1, autopause = 2, randomteam = 4, crcreport = 8;
}

// Moves with its player from seat to seat.
struct SeatNotes {
  u32 machine = 0;          // as the network knows it; 0 when it can't tell
  bool hosts = false;       // that machine hosts the session
  bool introduced = false;  // its setup record has arrived
  u8 recorder_version = 0;
  bool options_sent = false, recorder_hello = false;
  bool quick_base = false;  // starts with `Lobby::base`
};

// The setup records of the seats are the game's own. Reset in place, never copied.
struct Lobby {
  Lobby() = default;
  Lobby(const Lobby&) = delete;
  Lobby& operator=(const Lobby&) = delete;

  Game* game = nullptr;
  SessionRecord session;
  LobbyNet net;
  LobbyServices services;
  MapServices maps;
  LaunchLink launch_link;
  const data::match_rules::MatchRules* rules = nullptr;
  u32 rules_digest = 0;  // equal where machines play by the same
  netgame::WireRules wire_rules;
  std::string banner;  // what recorder reports call this program
  u8 lobby_buttons = 0;
  bool launch_locked = false;
  u16 memory_mb = 0;  // of this machine

  std::vector<LobbyUnit> units;  // entry 0 is never used
  UnitSync sync;
  std::array<SeatNotes, player_count> notes{};
  std::vector<LobbyEvent> standing;  // newcomers for whom a guest sees no free seat yet
  std::vector<u8> launch_record;     // as the host sent it to start the match

  bool rows_built = false;
  i32 saved_control_count = 0;  // before the rows were built
  i32 published_player_count = -1;
  i16 start_counter = 0;
  u32 start_timer = 0, keepalive_timer = 0;
  std::optional<u32> missing_map;  // hash of the host's map that this machine has said it lacks
  u8 confirm_seat = no_player;
  u32 timed_out_player = 0, timeout_restart = 0;
  u32 extra_target = 0;  // also hears what goes to everybody, while he is told why he is refused

  bool extra_spawn = true, neutral_seat_offered = false;

  netgame::RecorderSession recorder_session;
  bool go_vote = false;
  std::string recording_name;  // a plain file name
  netgame::RecorderBase base;
  bool quick_base = true;  // until the host switches it off
};

void lobby_reset(Lobby& lobby, Game& game);
void note_shared_machines(Lobby& lobby);
void lobby_seat_local(Lobby& lobby, i32 seat, bool hosts, std::string_view name);
void lobby_leave_battleroom(Lobby& lobby);

// --- Who sits where. Seats are clamped to the ten; a broken index means the first setup record. ---

Player& slot_player(const Lobby& lobby, i32 seat);
SeatNotes& seat_notes(Lobby& lobby, i32 seat);
const SeatNotes& seat_notes(const Lobby& lobby, i32 seat);
Player& local_player(const Lobby& lobby);
PlayerSetupInfo& player_info(const Lobby& lobby, const Player& player);
PlayerSetupInfo& slot_info(const Lobby& lobby, i32 seat);
PlayerSetupInfo& local_info(const Lobby& lobby);
i32 seat_of(const Lobby& lobby, const Player& player);  // where its record lies
i32 slot_for_player_id(const Lobby& lobby, u32 id);     // -1 for none
i32 lobby_host_slot(const Lobby& lobby);                // `no_player` for none
const PlayerSetupInfo* host_info(const Lobby& lobby);   // null without a host
bool local_seat_hosts(const Lobby& lobby);
bool same_machine(const Lobby& lobby, const Player& a, const Player& b);

bool slot_remote_playing(const Lobby& lobby, const Player& player);   // a human elsewhere
bool slot_remote_defeated(const Lobby& lobby, const Player& player);  // a computer elsewhere
bool slot_human(const Lobby& lobby, const Player& player);
bool slot_computer(const Lobby& lobby, const Player& player);
bool slot_watches(const Lobby& lobby, const Player& player);
void slot_set_status(const Lobby& lobby, Player& player, u8 status);

void lobby_swap_slots(Lobby& lobby, i32 from, i32 to);  // `from` is empty afterwards
void lobby_compact_slots(Lobby& lobby);
// Nothing stays of its last player: no team, no alliance, no setup.
void lobby_empty_seat(Lobby& lobby, i32 seat);

// --- Options ---

inline bool has_option(const PlayerSetupInfo& setup, u16 bits) { return (setup.options & bits) != 0; }
inline void set_option(PlayerSetupInfo& setup, u16 bits, bool on) {
  setup.options = static_cast<u16>(on ? setup.options | bits : setup.options & ~bits);
}
inline void set_flag2(PlayerSetupInfo& setup, u16 bits, bool on) {
  setup.flags2 = static_cast<u16>(on ? setup.flags2 | bits : setup.flags2 & ~bits);
}
// Versions up to 1.1 take every map and unit of the same name for the same.
inline bool compares_content(const PlayerSetupInfo& setup) {
  return setup.version_major > 1 || (setup.version_major == 1 && setup.version_minor > 1);
}
constexpr u32 deathmatch = commander_death::deathmatch;  // of the commander modes
u32 commander_mode(const PlayerSetupInfo& setup);
void set_commander_mode(PlayerSetupInfo& setup, u32 mode);

const data::match_rules::MatchRules& lobby_rules(const Lobby& lobby);  // all off when none are bound
bool lobby_launch_active(const Lobby& lobby);
bool lobby_launch_block_active(const Lobby& lobby);
bool lobby_options_locked(const Lobby& lobby);
bool lobby_launch_locked(const Lobby& lobby);
bool lobby_launched(const Lobby& lobby);  // the match has begun

bool lobby_has_map(const Lobby& lobby);
bool lobby_has_host_map(const Lobby& lobby);
void take_selected_map(Lobby& lobby);  // into the local setup record

// The id of a player who has been silent for too long, when only his machine is; else 0.
u32 lobby_check_timeouts(Lobby& lobby);
bool lobby_player_silent(const Lobby& lobby, const Player& player);

// --- Services that may be missing ---

u32 lobby_now(const Lobby& lobby);  // ticks
u32 milliseconds(const Lobby& lobby);
bool lobby_clock_passed(u32 now, u32 tick);
void lobby_sound(const Lobby& lobby, const char* name);
void lobby_message(const Lobby& lobby, const std::string& text);
void lobby_notice(const Lobby& lobby, LobbyNotice notice);
std::string lobby_translate(const Lobby& lobby, const std::string& text);
// `value` takes the place, "%s" or "%d", that the text has for it.
std::string lobby_translate(const Lobby& lobby, const std::string& text, std::string_view place,
                            const std::string& value);

}  // namespace zq::ui::frontend_multiplayer
