// Small matches that play with each other as machines do, over a wire that a test can slow down or tamper with.
#pragma once

#include <cstring>
#include <deque>
#include <map>
#include <random>

#include "netgame/match/census.h"
#include "netgame/match/net-match.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/match-outcome.h"

namespace zq::test {

namespace net = netgame::match;

// Seat n is machine n's, and the first is the host.
class LinkedMatches {
 public:
  // Runs several copies of a small match in one process and carries their records through a queue
  // under a made-up clock. A frame moves the clock on by 33 ms, delivers what is due, and then
  // gives each machine that has not stopped its network frame and, outside a pause, its game tick.
  // What a machine sends goes through the callbacks set in seat(), where loss, delay and jitter
  // come in. The random numbers start from a fixed seed, so a failure repeats.
  struct Machine {
    explicit Machine(MatchSetup setup) : game(std::move(setup)) {}
    MatchFixture game;
    net::NetMatch net;
    std::vector<std::string> lines;  // chat and notices
    // A stopped machine hears nothing, plays no frames and is left out when the worlds are
    // compared.
    bool stopped = false;
    // Compared with the first byte of a record as it falls due; a match is dropped without a word
    // to the sender.
    u8 deaf_to = 0;  // a kind of record
    // Counts records that are then lost as well.
    u64 bytes_sent = 0;
  };

  static constexpr u32 first_id = 100, tick_ms = 33;

  explicit LinkedMatches(u8 count, const MatchSetup& setup = flat_setup(), const net::NetRules& rules = {})
      : LinkedMatches{std::vector(count, setup), rules} {}
  explicit LinkedMatches(std::vector<MatchSetup> setups, const net::NetRules& rules = {}) {
    const auto count = static_cast<u8>(setups.size());
    for (u8 i = 0; i < count; ++i) {
      // Set before the match is built from it, so every copy has the same number of seats.
      setups[i].players = count;
      seat(*machines.emplace_back(std::make_unique<Machine>(setups[i])), i, count, rules);
    }
    // A round of its own, so that nobody reports as loaded before all are seated.
    for (auto& machine : machines) net_match_loaded(machine->net);
    wait(300);
  }

  Machine& operator[](u32 machine) { return *machines[machine]; }
  // Adds the unit for the machine's own player and in its own world. The others learn of it over
  // the wire, so a test has to tick before it looks there.
  u16 add(u8 machine, u16 type, i32 x, i32 z, bool finished = true) {
    return machines[machine]->game.add(machine, type, x, z, finished);
  }

  void tick(u32 ticks = 1) {
    while (ticks--) frame(true);
  }
  void wait(u32 ms) {  // as in a pause
    // Whole frames only: 300 ms make 9 frames, or 297 ms.
    for (u32 left = ms / tick_ms; left > 0; --left) frame(false);
  }
  // The condition is asked before each tick and once more at the end, so it runs twice without a
  // tick between when it holds. Conditions with effects of their own must bear that.
  bool run_until(const std::function<bool()>& done, u32 limit) {
    while (!done() && limit--) tick();
    return done();
  }

  // After two seconds of pause without loss. Empty when all agree.
  std::string disagreement() {
    const u32 loss = std::exchange(loss_percent, 0);
    wait(2000);
    loss_percent = loss;
    std::string first;
    for (auto& machine : machines) {
      if (machine->stopped) continue;
      // A refused record counts as a disagreement even where the worlds are equal. Tests that send
      // bad records on purpose have to clear the count first.
      if (machine->net.refused_records) return machine->net.last_refusal;
      const std::string own = net::census(machine->game->world);
      if (first.empty()) first = own;
      if (own != first) return net::census_difference(first, own);
    }
    return {};
  }

  void deliver() {
    std::deque<Letter> later;
    // The queue is emptied before the loop, because a machine may answer while it receives and so
    // add to it.
    for (const Letter& letter : std::exchange(wire, {})) {
      if (letter.due_ms > now_ms) {
        later.push_back(letter);
      } else if (Machine& to = *machines[letter.to - first_id]; !to.stopped && to.deaf_to != letter.record[0]) {
        net_match_receive(to.net, letter.from, letter.record);
      }
    }
    // Letters that still wait go in front of the answers just written, which keeps the older ones
    // ahead.
    wire.insert(wire.begin(), later.begin(), later.end());
  }

  struct Letter {
    u32 from, to, due_ms;
    std::vector<u8> record;
  };
  // Held by pointer, since the callbacks of a machine keep its address while the vector grows.
  std::vector<std::unique_ptr<Machine>> machines;
  std::deque<Letter> wire;
  u32 now_ms = 1000, delay_ms = 0, loss_percent = 0;
  u32 jitter_ms = 0;     // of the delay; what one machine tells another stays in order
  u32 missed_ticks = 0;  // by each machine, of a hundred

 private:
  void frame(bool ticks) {
    now_ms += tick_ms;
    deliver();
    for (auto& machine : machines) {
      if (machine->stopped) continue;
      // Runs in a pause too, so that answers and repeats still get through.
      net_match_frame(machine->net, !ticks);
      if (!ticks || machine->net.phase != net::NetMatch::Phase::running) continue;
      // No random number is drawn while the setting is 0, so the losses of other tests stay as
      // they are. A machine that misses its tick falls behind the others.
      if (missed_ticks != 0 && chance_() % 100 < missed_ticks) continue;
      machine->game.tick();
      net_match_after_tick(machine->net);
    }
  }

  void seat(Machine& machine, u8 own, u8 count, const net::NetRules& rules) {
    World& world = machine.game->world;
    world.local_player = own;
    disable_scenario(*machine.game);
    std::array<Player, player_count> seats{};
    for (u8 i = 0; i < count; ++i) {
      Player& player = world.players[i];
      // All worlds have the same players in the same order and differ in who is at home.
      player.controller = i == own ? controller::human : controller::remote;
      player.network_id = static_cast<i32>(first_id + i);
      player.link.machine_group = i + 1u;
      player.setup_index = i + 1u;
      player.name[0] = static_cast<char>('A' + i);
      world.setups[i].state = controller::human;
      seats[i] = player;
    }
    world.setups[0].flags = setup_flag::host;

    net::NetHost host;
    host.now_ms = [this] { return now_ms; };
    // Keeps the address of this object as well as the machine's, so neither may move once seated.
    host.send = [this, &machine](u32 from, u32 to, net::Bytes record, bool reliable) {
      machine.bytes_sent += record.size();
      if (!reliable && chance_() % 100 < loss_percent) return;
      u32& last = last_due_[{from, to}];
      // A letter never falls due before the previous one between the same two. If that is due at
      // 1180 and the next would come at 1143, it waits until 1180 too.
      last = std::max(last, now_ms + delay_ms + (jitter_ms != 0 ? static_cast<u32>(chance_()) % jitter_ms : 0));
      wire.push_back({from, to, last, {record.begin(), record.end()}});
    };
    host.chat = [&machine](u8, const std::string& line) { machine.lines.push_back(line); };
    host.notice = [&machine](const std::string& line) { machine.lines.push_back(line); };
    net_match_begin(machine.net, seats, std::span{world.setups}.first<player_count>(), rules, std::move(host));
    net_match_attach(machine.net, *machine.game);
  }

  std::minstd_rand chance_;
  std::map<std::pair<u32, u32>, u32> last_due_;
};

inline FixedVec3 point_at(i32 x, i32 z) { return {x * 65536, 20 * 65536, z * 65536}; }

constexpr u8 meteor = 2;  // weapon id

inline MatchSetup with_wrecks_and_meteors() {
  MatchSetup setup = flat_setup();
  FeatureDef& wreck = setup.features.emplace_back();
  std::strcpy(wreck.name, "wreck");
  wreck.footprint_x = wreck.footprint_z = 2;
  wreck.damage = 100;
  wreck.metal = 20;
  wreck.flags = feature_flag_reclaimable;
  WeaponDef& stone = setup.weapons.emplace_back();
  std::strcpy(stone.name, "STONE");
  stone.weapon_id = meteor;
  stone.area_of_effect = 200;
  stone.edge_effectiveness = 1;
  stone.default_damage = 60;
  stone.flags = weapon_flag_meteor;
  return setup;
}

// Each side declares the alliance on its own machine. Two ticks are 66 ms, so with a longer delay
// the caller has to tick on before both know.
inline void ally(LinkedMatches& all, u8 a, u8 b) {
  net_match_send_alliance(all[a].net, a, b, 1);
  net_match_send_alliance(all[b].net, b, a, 1);
  all.tick(2);
}

}  // namespace zq::test
