// A match between machines. Each simulates the units of its own players, tells of them, and mirrors the others.
// The shooter's machine decides a hit, the owner's health and death, and one judge all that nobody owns.
#pragma once

#include <map>
#include <string>

#include "netgame/match/link-switches.h"
#include "netgame/match/net-host.h"
#include "netgame/match/records.h"

namespace zq::base::game_loop {
struct Timing;
}
namespace zq::sim::match_runtime {
class Match;
}

namespace zq::netgame::match {

using sim::match_runtime::Match;

inline constexpr u8 no_machine = 255;

// Why a player is out: `Player::leave_reason`.
namespace leave_reason {
constexpr u8 removed = 1, left = 2, lost_connection = 6;
}

// One seat as the network knows it.
struct NetSeat {
  Player player;            // as it sat in the room
  u8 machine = no_machine;  // the seat that speaks for its machine
  bool local = false, human = false, gone = false;

  // Of the speaking seat only.
  Loading loading;
  bool commander_placed = false;
  u32 heard_ms = 0;
  bool silent = false;
  struct {
    bool present = false;
    u16 x = 0, y = 0;
  } camera;
  std::vector<Spray> sprays;
  i32 sprays_until = 0;  // a tick of this machine

  u16 unasked_units = 0;          // that it has got from others than allies
  std::array<f64, 2> given = {};  // energy and metal that it has got from here and not given back

  i32 tick = 0;         // the last that its machine told
  i32 units_tick = 0;   // the same, of its units
  i32 moved_until = 0;  // a tick of this machine, up to which its units have used the time to move
};

// What a mod or the room's host has decided.
struct NetRules {
  bool votes = false;
  i32 vote_seconds = 60, silence_vote_seconds = 90;
  bool keep_remote_colours = false;
  bool host_stays = false;
  bool autopause = false;       // the match begins paused, and the host lets it go
  bool commander_warp = false;  // players place their commanders first
  i32 commander_tick = 0;       // before it no commander takes orders
};

struct OpenVote {
  u32 id = 0;  // 0: there is none
  u8 player = 0, reason = 0;
  u32 ends_ms = 0;
  u16 yes = 0, no = 0;  // a bit for each machine
};

// What the others were told last of a unit here.
struct ToldState {
  u64 summary = 0;
  bool due = false;
};

// What one machine said last of where a unit rides.
struct RideWord {
  CarryLink link;
  i32 awaits_until = 0;  // a tick: until then it holds here without the other's answer
};

struct PlotState {
  u16 feature = feature_word::none;  // that has its first plot here
  FeatureFate fate = FeatureFate::none;
  bool operator==(const PlotState&) const = default;
};

struct FeatureWatch {
  std::vector<PlotState> at_first, told;  // of each plot: at the start, and what the judge last said
  std::vector<u8> rounds_astray;          // for how long it has been another here
  u32 cursor = 0;
  u32 rounds_to_retelling = 0;  // 0: none is due
};

// Of a unit here that was given away.
struct HandOver {
  u8 receiver = no_player;
  u8 unanswered = 0;  // so often has he been given it: he may still make it his own, however late
};

// A surplus for a player here, until his next payment shows whether he has room for it.
struct GiftInHand {
  Gift gift;
  i32 settlement_tick = 0;
  f64 wasted_before = 0;
};

struct NetMatch {
  enum class Phase : u8 { loading, placing, running, ended };

  NetHost host;
  NetRules rules;
  LinkSwitches link;
  std::array<NetSeat, player_count> seats;
  u8 own_machine = no_machine;  // none in a replay
  u8 host_machine = no_machine;
  Match* match = nullptr;  // once it is attached
  Phase phase = Phase::loading;

  std::vector<std::vector<u8>> held;                      // what was to be told before all could listen
  std::vector<u8> lives;                                  // by slot
  std::vector<ToldState> told;                            // the same
  std::vector<std::array<RideWord, player_count>> rides;  // by slot, and by machine
  std::vector<HandOver> hand_overs;                       // by slot: the last
  std::vector<UnitLife> captures;                         // by units here; they have not been handed over yet
  std::map<u32, u16> unit_types, feature_types, weapon_types;
  std::vector<u32> unit_ids, feature_ids, weapon_ids;
  FeatureWatch features;
  std::vector<Spray> own_sprays;  // for the next record
  bool sprays_told = false;       // the last had some
  bool burying_mirror = false;    // what follows from it is done by every machine for itself
  u32 state_round = 0;
  u32 last_round_ms = 0, last_frame_ms = 0, last_camera_ms = 0;
  std::optional<u32> back_ms;  // since when, after this machine has stood still
  bool held_by_autopause = false;
  u16 paused_by = 0;    // a bit for each machine that has asked for the pause
  u8 pause_number = 0;  // of the last wish
  Speed speed_wish;     // the last
  std::vector<GiftInHand> gifts;
  bool shares_surplus = false;  // what is given now is one
  OpenVote vote;
  u32 votes_opened = 0;
  i32 silent_peer = -1;  // network id
  std::optional<u32> final_state_ms;

  u32 refused_records = 0, refused_creations = 0, unknown_types = 0;
  std::string last_refusal;

  bool replay() const { return own_machine == no_machine; }
  u32 now() const { return host.now_ms ? host.now_ms() : 0; }
};

// --- net-match.cpp ---

// Seats as in `SharedStart`: those of one machine group are on one machine. Without local seats it is a replay.
void net_match_begin(NetMatch&, std::span<const Player, player_count> seats,
                     std::span<const PlayerSetupInfo, player_count> setups, const NetRules& rules, NetHost host);
// When the players of the match are seated, before its first unit. The `NetMatch` must not move afterwards.
void net_match_attach(NetMatch&, Match& match);
void net_match_detach(NetMatch&);  // the match goes on alone, or is about to be destroyed

u8 net_match_seat_of(const NetMatch&, u32 network_id);  // `no_player` for none
u8 net_match_judge(const NetMatch&);                    // the host's machine; after it, the one with the lowest id
bool net_match_hosted_here(const NetMatch&);

// To one player's machine, or with 0 to every other machine once.
void net_match_send(NetMatch&, u32 to, Bytes record);
// Everything in it comes from outside. False for a record that is refused: it changes nothing and is counted.
bool net_match_receive(NetMatch&, u32 from, Bytes record);
bool net_match_apply(NetMatch&, u8 sender_seat, Bytes record);

void net_match_after_tick(NetMatch&);
// Once a frame, after all that came was received. `standing`: no ticks run, so the news go by the clock.
void net_match_frame(NetMatch&, bool standing);

// --- sprays.cpp ---

void net_match_repeat_sprays(NetMatch&);  // part of `net_match_after_tick`; a replay needs it too

// --- loading.cpp ---

struct LoadingPace {
  std::optional<u32> last_ms;
};
struct LoadingRow {
  const Player* player = nullptr;
  i32 start = 0, end = 0, progress = 0;  // x
};
struct LoadingStatus {
  std::vector<LoadingRow> rows;
  std::string text;
};

bool loading_frame_due(LoadingPace&, u32 now_ms);
void net_match_building_frame(NetMatch&, Bytes progress);  // tells how far this machine is
void net_match_loaded(NetMatch&);                          // it has its first units and waits for the others
LoadingStatus net_match_loading_screen_status(const NetMatch&);
void net_match_offer_base(NetMatch&, const BaseBuilding& building);  // the host, once it is loaded

// --- peer-clocks.cpp ---

void net_match_fill_peer_clocks(const NetMatch&, base::game_loop::Timing& timing);
i32 net_match_watcher_lag(const NetMatch&);      // ticks behind the players, of a machine that only watches; else 0
u32 net_match_longest_silence(const NetMatch&);  // milliseconds, of a machine that plays
// Once the outcome is known: tells the last numbers, and gives the others a moment to tell theirs.
bool net_match_final_economy_settled(NetMatch&);

// --- players.cpp ---

void net_match_set_speed(NetMatch&, u16 speed);
bool net_match_set_pause(NetMatch&, bool paused);  // false: this machine may not
bool net_match_send_alliance(NetMatch&, u8 from, u8 to, u8 allied);
bool net_match_send_player_status(NetMatch&);
void net_match_republish(NetMatch&);
// The host's word on what one player is to another, and on a player's team.
void net_match_deal_alliance(NetMatch&, u8 from, u8 to, bool allied);
void net_match_deal_team(NetMatch&, u8 player, u8 team);

// --- sharing.cpp. The sender has paid already ---

bool net_match_send_give(NetMatch&, u8 from, u8 to, bool metal, f32 amount);
bool net_match_share_sight(NetMatch&, u8 from, u8 to);

// --- chat.cpp ---

// To those whom the view's chat mode and targets name; ".syncon" binds all.
void net_match_say(NetMatch&, std::string_view line, u8 mode = 0, u16 targets = 0);
u32 net_match_send_whiteboard(NetMatch&, Bytes batch);  // answers how many machines hear it
bool whiteboard_marks_shown(const NetMatch&, u8 player);
void net_match_note_camera(NetMatch&, u16 x, u16 y);

// --- departures.cpp, votes.cpp ---

void net_match_player_left(NetMatch&, u32 network_id);  // the connection says so
void net_match_connection_lost(NetMatch&);
void net_match_remove_player(NetMatch&, u8 player, u8 reason);  // where players vote, `removed` only proposes it
bool net_match_cast_vote(NetMatch&, u32 vote, bool yes);

}  // namespace zq::netgame::match
