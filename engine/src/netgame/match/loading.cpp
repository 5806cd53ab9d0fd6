// The common start: every machine loads by itself, and no tick runs before all are ready.
#include <algorithm>
#include <cstdio>
#include <numeric>

#include "base/measures.h"
#include "data/languages.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/saved-orders.h"

namespace zq::netgame::match {
namespace {

using Phase = NetMatch::Phase;

constexpr u32 loading_frame_ms = 200;
constexpr i32 rows_left = 11, rows_width = 620, row_gap = 2;

// A machine is asked through the seat whose index is its machine number, so its other players
// aren't asked again. Machines that are gone are passed over, or one departure would hold up the
// start for good.
bool all_machines(const NetMatch& net, auto done) {
  for (u8 i = 0; i < player_count; ++i) {
    if (net.seats[i].machine == i && !net.seats[i].gone && !done(i)) return false;
  }
  return true;
}

// Also restarts the interval after which advance_start repeats the word, whoever called.
void tell_loading(NetMatch& net) {
  broadcast(net, encode(net.seats[net.own_machine].loading));
  tell(net.host.flush);
  net.last_round_ms = net.now();
}

Unit* commander_of(const NetMatch& net, u8 player) {
  const World& world = net.match->world;
  for (Unit& unit : player_units(world, world.players[player])) {
    if (lives(unit) && sim::match_runtime::side_commander(world, unit)) return &unit;
  }
  return nullptr;
}

// The phase must change before the held records are sent: while it is still loading, broadcast
// would put them back on hold.
void leave_loading(NetMatch& net) {
  tell_loading(net);  // one who is still waiting for this word gets it before the first unit
  net.phase = Phase::placing;
  send_held_records(net);
  tell(net.host.flush);
  if (!net.rules.commander_warp) return;
  begin_commander_placement(*net.match);
  // Without this, a machine with no commander to place would keep advance_start waiting in the
  // placing phase, here and on the others.
  if (net.match->commander_placement != Match::CommanderPlacement::none) return;
  net.seats[net.own_machine].commander_placed = true;  // it has none to place
  broadcast(net, encode(CommanderPlaced{}));
}

void start_running(NetMatch& net) {
  net.phase = Phase::running;
  if (net.match) net.match->commander_placement = Match::CommanderPlacement::none;  // its first tick may be long off
  // The timer is set for local commanders alone; other machines do the same for theirs.
  for (u8 i = 0; i < player_count && net.rules.commander_tick > 0; ++i) {
    Unit* const commander = net.seats[i].local ? commander_of(net, i) : nullptr;
    if (commander) commander->action_timer = static_cast<u32>(net.rules.commander_tick);
  }
  if (!net.rules.autopause || net.host_machine == no_machine || net.seats[net.host_machine].gone) return;
  constexpr Pause hold{Pause::held_by_host};
  // Each machine notes the host's pause by itself, so the match stands still from the start
  // without waiting for a record.
  note_pause(net, net.host_machine, hold);
  tell(net.host.pause_changed, net.host_machine, true);
  // A mod without the recorder doesn't know of it, and its player would begin alone.
  if (net_match_hosted_here(net)) broadcast(net, encode(hold));
}

// Tries the plots around the wished one, the nearer first: a rock must not cost one player his factory.
void build_near(Match& match, u8 player, u16 type, const FixedVec3& wish) {
  constexpr i32 farthest_plots = 12;
  const UnitDef& def = match.world.unit_defs[type];
  const FixedVec3 at = sim::match_runtime::snap_build_position(wish, def.footprint_x, def.footprint_z);
  const i32 column = first_plot(at.x, def.footprint_x), row = first_plot(at.z, def.footprint_z);
  for (i32 ring = 0; ring <= farthest_plots; ++ring) {
    for (i32 dz = -ring; dz <= ring; ++dz) {
      // Walks just the border of the square, as the inside was tried by smaller rings. The top and
      // bottom rows step by 1; the rows between jump from the left edge to the right. Ring 2 thus
      // tries 5 + 2 + 2 + 2 + 5 = 16 plots, and ring 0 the wished plot itself.
      for (i32 dx = -ring; dx <= ring; dx += std::abs(dz) == ring ? 1 : 2 * ring) {
        if (!site_clear_for(match, type, column + dx, row + dz, 0, 1, 0)) continue;
        const i32 height = footprint_height(match, type, column + dx, row + dz, 0) * whole;
        match.create({player, type, {at.x + dx * fixed_plot, height, at.z + dz * fixed_plot}, 1});
        return;
      }
    }
  }
}

// Bit i of players stands for seat i, so 5 means seats 0 and 2. A machine builds for its own
// players alone, and one without a living commander gets nothing, since the place is measured from
// the commander. The height is left at 0 because build_near works it out from the ground.
void build_base(NetMatch& net, const BaseBuilding& building, u16 type) {
  for (u8 i = 0; i < player_count; ++i) {
    const Unit* const commander = net.seats[i].local && (building.players >> i & 1) ? commander_of(net, i) : nullptr;
    if (commander)
      build_near(*net.match, i, type, {commander->x + building.x * whole, 0, commander->z + building.z * whole});
  }
}

}  // namespace

// The first call is due at once, as last_ms is still empty. A call that comes too early leaves
// last_ms alone, so the wait isn't stretched by asking often.
bool loading_frame_due(LoadingPace& pace, u32 now_ms) {
  if (pace.last_ms && now_ms - *pace.last_ms < loading_frame_ms) return false;
  pace.last_ms = now_ms;
  return true;
}

void net_match_building_frame(NetMatch& net, Bytes progress) {
  if (net.replay() || net.phase != Phase::loading) return;
  auto& bars = net.seats[net.own_machine].loading.progress;
  // Copies no more than both sides hold; bars without a new value keep their old one.
  std::copy_n(progress.begin(), std::min(progress.size(), bars.size()), bars.begin());
  tell_loading(net);
}

// Being ready doesn't end the loading phase here: advance_start does that once the other machines
// are ready too. A replay has nobody to wait for and runs at once.
void net_match_loaded(NetMatch& net) {
  if (net.replay()) {
    net.phase = Phase::running;
    return;
  }
  Loading& own = net.seats[net.own_machine].loading;
  own.progress.fill(100);
  own.ready = 1;
  tell_loading(net);
}

// Both checks can pass in one call: leave_loading sets the placing phase, and without
// commander_warp nothing remains to be placed, so the match runs in the same frame. While others
// still load, the own state is repeated every 200 ms.
void advance_start(NetMatch& net) {
  if (net.phase == Phase::loading && net.seats[net.own_machine].loading.ready) {
    if (all_machines(net, [&](u8 i) { return net.seats[i].loading.ready; })) {
      leave_loading(net);
    } else if (net.now() - net.last_round_ms >= loading_frame_ms) {
      tell_loading(net);
    }
  }
  if (net.phase != Phase::placing) return;
  if (all_machines(net, [&](u8 i) { return !net.rules.commander_warp || net.seats[i].commander_placed; })) {
    start_running(net);
  }
}

LoadingStatus net_match_loading_screen_status(const NetMatch& net) {
  LoadingStatus status;
  const auto seated = [](const NetSeat& seat) { return seat.machine != no_machine && !seat.gone; };
  const auto count = static_cast<i32>(std::ranges::count_if(net.seats, seated));
  i32 ready = 0;
  for (const NetSeat& seat : net.seats) {
    if (!seated(seat)) continue;
    // The bars belong to the machine, so a computer player shows those of the human who speaks for
    // it.
    const Loading& loading = net.seats[seat.machine].loading;
    // Four players get 155 each, so rows start at 11, 166, 321 and 476. Less the gap a full bar is
    // 153 wide, and a half loaded one ends 76 past its start. With nobody seated the loop never
    // gets to this division.
    const i32 share = rows_width / count, start = rows_left + share * static_cast<i32>(status.rows.size());
    const i32 done = std::accumulate(loading.progress.begin(), loading.progress.end(), 0);
    const i32 all = 100 * static_cast<i32>(loading.progress.size());
    status.rows.push_back(
        {&seat.player, start, start + share - row_gap, start + (share - row_gap) * std::min(done, all) / all});
    ready += loading.ready != 0;
  }
  using data::languages::translated;
  status.text = ready == count ? translated("Synchronization complete")
                               : translated("Waiting for other players") + ".  " + std::to_string(ready) + " " +
                                     translated(ready == 1 ? "player ready" : "players ready");
  return status;
}

// For the host alone. A building whose type isn't known here is neither told nor built.
void net_match_offer_base(NetMatch& net, const BaseBuilding& building) {
  const auto type = net.unit_types.find(building.type);
  if (!net_match_hosted_here(net) || type == net.unit_types.end()) return;
  broadcast(net, encode(building));
  build_base(net, building, type->second);
}

Verdict apply(NetMatch& net, Sender sender, const Loading& record) {
  Loading& known = net.seats[sender.machine].loading;
  // Once a machine is ready, further words from it change nothing, so a repeated or older state
  // can't take the readiness back.
  if (!known.ready) known = record;
  return taken;
}

Verdict apply(NetMatch& net, Sender sender, const CommanderPlaced&) {
  net.seats[sender.machine].commander_placed = true;
  return taken;
}

Verdict apply(NetMatch& net, Sender sender, const BaseBuilding& record) {
  constexpr i32 farthest = 2048;  // world units
  const auto& rule = net.match->rules_view()->setup_recorder_prebuilt_base;
  if (!is_host(net, sender) || !rule.on || !rule.available) return {"no base was agreed"};
  if (std::abs(record.x) > farthest || std::abs(record.z) > farthest) return {"a number is out of range"};
  const auto type = net.unit_types.find(record.type);
  // A type unknown here is passed over without a refusal, since the record itself is in order.
  if (type != net.unit_types.end()) build_base(net, record, type->second);
  return taken;
}

}  // namespace zq::netgame::match
