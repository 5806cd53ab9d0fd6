// Private: what the sources of a match between machines ask of each other.
#pragma once

#include "netgame/match/record-checks.h"

namespace zq::netgame::match {

template <class Function, class... Arguments>
void tell(const Function& function, Arguments&&... arguments) {
  if (function) function(std::forward<Arguments>(arguments)...);
}

inline u32 id_of(const NetMatch& net, u8 seat) { return static_cast<u32>(net.seats[seat].player.network_id); }

// --- net-match.cpp ---

void broadcast(NetMatch&, Bytes record, bool reliable = true);
void send_to_machine(NetMatch&, u8 machine, Bytes record);
void send_held_records(NetMatch&);
// A seat that speaks for another machine which is still there.
bool is_peer(const NetMatch&, u8 seat);
PlayerSetupInfo& setup_of(const NetMatch&, u8 player);
std::string name_of(const NetMatch&, u8 player);

// --- sending.cpp, applying.cpp ---

void bind_replication_hooks(NetMatch&);
Pose pose_of(const Unit&);
void take_pose(Match&, Unit&, const Pose&, u8 layer);
Verdict apply(NetMatch&, Sender, const UnitCreated&);
Verdict apply(NetMatch&, Sender, const UnitFinished&);
Verdict apply(NetMatch&, Sender, const UnitFlags&);
Verdict apply(NetMatch&, Sender, const UnitKilled&);
Verdict apply(NetMatch&, Sender, const Health&);
Verdict apply(NetMatch&, Sender, const BuildHelp&);
Verdict apply(NetMatch&, Sender, const Shot&);
Verdict apply(NetMatch&, Sender, const Interception&);
Verdict apply(NetMatch&, Sender, const Script&);
Verdict apply(NetMatch&, Sender, const Transfer&);

// --- passengers.cpp ---

void tell_ride(NetMatch&, u16 slot, u16 carrier, i8 piece, u8 mode);  // before it changes here
void settle_rides(NetMatch&);                                         // now and then, in a match that runs
Verdict apply(NetMatch&, Sender, const CarryLink&);

// --- unit-states.cpp ---

void send_unit_states(NetMatch&);
Verdict apply_unit_states(NetMatch&, Sender, Bytes record);

// --- sprays.cpp ---

void send_sprays(NetMatch&);  // after every tick, before those of others are repeated
Verdict apply(NetMatch&, Sender, const Sprays&);

// --- features.cpp ---

void begin_feature_watch(NetMatch&);
void watch_features(NetMatch&, bool standing);            // standing: all plots at once, else a part in each tick
void settle_replayed_features(NetMatch&, bool standing);  // whenever its judge reports
void retell_features(NetMatch&);                          // soon; when another machine has become the judge
bool share_feature_hit(NetMatch&, u8 weapon, i32 column, i32 row);  // true when the judge is elsewhere
void share_feature_change(NetMatch&, Feature::Change change, i32 column, i32 row);
Verdict apply(NetMatch&, Sender, const Feature&);

// --- loading.cpp ---

void advance_start(NetMatch&);
Verdict apply(NetMatch&, Sender, const Loading&);
Verdict apply(NetMatch&, Sender, const CommanderPlaced&);
Verdict apply(NetMatch&, Sender, const BaseBuilding&);

// --- peer-clocks.cpp ---

void send_player_states(NetMatch&);
void note_heard(NetMatch&, Sender);
void watch_silence(NetMatch&);
bool has_been_away(const NetMatch&);  // this machine, for so long that the others have named it
Verdict apply(NetMatch&, Sender, const PlayerState&);

// --- players.cpp ---

void note_pause(NetMatch&, u8 machine, const Pause& wish);
void end_pause_of(NetMatch&, u8 machine);  // it has gone, and the others go on unless one of them wants the pause, too
void set_alliance(NetMatch&, u8 from, u8 to, bool allied);
Verdict apply(NetMatch&, Sender, const Setup&);
Verdict apply(NetMatch&, Sender, const Settings&);
Verdict apply(NetMatch&, Sender, const Alliance&);
Verdict apply(NetMatch&, Sender, const Team&);
Verdict apply(NetMatch&, Sender, const Speed&);
Verdict apply(NetMatch&, Sender, const Pause&);

// --- sharing.cpp, chat.cpp ---

void share_with_allies(NetMatch&);
void return_gifts_without_room(NetMatch&);  // after every tick
Verdict apply(NetMatch&, Sender, const Gift&);
Verdict apply(NetMatch&, Sender, const Sight&);
Verdict apply(NetMatch&, Sender, const Chat&);
Verdict apply_recorder_message(NetMatch&, Sender, Bytes record);

// --- departures.cpp, votes.cpp ---

void depart(NetMatch&, u8 player, u8 reason);
void clear_away(NetMatch&, u8 player);  // the units of one who has gone
void expel(NetMatch&, u8 player, u8 reason);
Verdict apply(NetMatch&, Sender, const Removal&);
Verdict apply(NetMatch&, Sender, const Departure&);
void propose_removal(NetMatch&, u8 player, Vote::Word why);
void count_votes(NetMatch&);
Verdict apply(NetMatch&, Sender, const Vote&);

}  // namespace zq::netgame::match
