// Timelines of matches that never were: units stand, walk, fire and die as they are told.
#pragma once

#include <algorithm>
#include <random>

#include "director/planning/camera/stage.h"

namespace zq::media::director::planning {

// A unit's number is its place in units_ plus one. Calls may come in any order of time, since done
// sorts the events, but an event takes the unit's position from the walk known when it is added.
// So walk must be called before the hits and the death that happen on the way.
struct StagedMatch {
  enum Type : u16 { commander = 1, tank, factory, tower, builder };
  enum Weapon : u8 { gun = 1, cannon, bomb };
  static constexpr i32 size = 8192;

  Timeline timeline;

  explicit StagedMatch(u32 ticks, const std::vector<Point>& starts = {{1000, 1000}, {7000, 7000}}) {
    TimelineHeader& header = timeline.header;
    timeline.end_tick = ticks;
    header.map_width = header.map_height = size;
    header.unit_types = {{commander, "", true, false, true, 2500, 0, 3000, 60, {gun}},
                         {tank, "", true, false, false, 200, 0, 1000, 0, {gun}},
                         {factory, "", false, false, true, 600, 0, 2000, 0, {}},
                         {tower, "", false, false, false, 300, 0, 800, 0, {cannon}},
                         {builder, "", true, false, true, 120, 0, 500, 60, {}}};
    header.weapons = {
        {gun, "", 300, 0, 16, 50, 0}, {cannon, "", 8000, 0, 80, 900, 0}, {bomb, "", 100, 0, 500, 3000, 0}};
    // The commanders are created before any other unit, one for each player in turn, which is what
    // commander_of counts on.
    for (const Point start : starts) {
      const u8 player = static_cast<u8>(header.players.size());
      header.players.push_back({player, "", 0, 0, false, false, true, {start.x, 0, start.y}, 0});
      create(0, player, commander, start);
    }
  }

  static u16 commander_of(u8 player) { return player + 1; }

  u16 create(u32 tick, u8 player, Type type, Point at) {
    units_.push_back({player, type, tick, never, at, at, tick, tick});
    const u16 unit = static_cast<u16>(units_.size());
    event(tick, TimelineEventKind::unit_created, unit);
    return unit;
  }
  // One walk is kept for each unit: another call replaces it, while start stays the place of
  // creation.
  void walk(u16 unit, u32 from, u32 until, Point goal) {
    Staged& staged = units_[unit - 1];
    staged.goal = goal;
    staged.leaves = from;
    staged.arrives = until;
  }
  void produce(u32 tick, u16 unit, u16 maker) {
    event(tick, TimelineEventKind::unit_finished, unit).other_unit = maker;
  }
  void hit(u32 tick, u16 unit, u16 attacker, i32 amount = 300) {
    TimelineEvent& damage = event(tick, TimelineEventKind::unit_damaged, unit);
    damage.other_unit = attacker;
    damage.other_player = units_[attacker - 1].player;
    damage.amount = amount;
  }
  void kill(u32 tick, u16 unit) {
    event(tick, TimelineEventKind::unit_died, unit);
    units_[unit - 1].dies = tick;
  }
  void fire(u32 tick, u16 unit, Weapon weapon, u32 lands, Point at) {
    // The weapon is set before the next event is added, because that may move the vector's
    // contents and leave an older reference dangling.
    event(tick, TimelineEventKind::shot_placed, unit).weapon = weapon;
    TimelineEvent& impact = event(lands, TimelineEventKind::shot_detonated, unit);
    impact.weapon = weapon;
    impact.position = {at.x, 0, at.y};
  }
  void flood_west_of(i32 x) {
    TimelineHeader& header = timeline.header;
    header.water_columns = header.water_rows = size / water_cell;
    // Cells run row by row, and one is flooded when its western edge lies left of x. They are
    // appended, so a second call would leave the first map in front.
    for (i32 cell = 0; cell < header.water_columns * header.water_rows; ++cell)
      header.water_percent.push_back(cell % header.water_columns * water_cell < x ? 100 : 0);
  }

  // Call it after the staging. The result refers to this object's own timeline, so the match must
  // outlive its use. The stable sort keeps events of one tick in the order of the calls.
  const Timeline& done() {
    std::ranges::stable_sort(timeline.events, {}, &TimelineEvent::tick);
    timeline.samples.clear();
    for (u32 tick = 15; tick < timeline.end_tick; tick += 15) {
      for (u16 unit = 1; unit <= units_.size(); ++unit) {
        const Staged& staged = units_[unit - 1];
        // A unit is sampled from the tick it is born until just before the one it dies at.
        // Factories and towers never get samples; their events alone place them.
        if (tick < staged.born || tick >= staged.dies || staged.type == factory || staged.type == tower) continue;
        timeline.samples.push_back(
            {tick, unit, staged.type, staged.player, sample_flag::visible, 0, 1, staged.at(tick)});
      }
    }
    return timeline;
  }

 private:
  struct Staged {
    u8 player;
    Type type;
    u32 born, dies;
    Point start, goal;
    u32 leaves, arrives;
    WorldPoint at(u32 tick) const {
      // The divisor is at least 1 for units that never walk, and way stops at all, so a unit stays
      // at its goal. Going from 3700 to 5200 in ticks 0 to 1500, it is at 3700 + 1500 * 15 / 1500
      // = 3715 at tick 15.
      const i32 all = std::max<i32>(arrives - leaves, 1), way = std::min<i32>(earlier(tick, leaves), all);
      return {start.x + (goal.x - start.x) * way / all, 0, start.y + (goal.y - start.y) * way / all};
    }
  };

  TimelineEvent& event(u32 tick, TimelineEventKind kind, u16 unit) {
    const Staged& staged = units_[unit - 1];
    const u8 flags = staged.type == commander ? event_flag::commander : 0;
    return timeline.events.emplace_back(
        TimelineEvent{tick, kind, flags, staged.player, nobody, 0, 1, unit, 0, staged.type, 0, 0, staged.at(tick), {}});
  }

  std::vector<Staged> units_;
};

// Four players build, send waves of so many tanks at each other every 20 seconds, and shell each other.
inline Timeline long_war(u32 ticks, u32 wave, u32 seed) {
  const std::vector<Point> starts{{900, 900}, {7200, 7200}, {900, 7200}, {7200, 900}};
  StagedMatch match{ticks, starts};
  match.flood_west_of(600);
  // The standard fixes this generator's sequence, so a seed gives the same war everywhere. The
  // braces in around also make sure that x is drawn before y.
  std::minstd_rand random{seed};
  const auto around = [&](Point point, i32 reach) {
    return Point{point.x + static_cast<i32>(random() % (2 * reach)) - reach,
                 point.y + static_cast<i32>(random() % (2 * reach)) - reach};
  };
  // The last death of a wave comes 2900 ticks after its start, so a wave starts only when more
  // than 3000 are left. With 24,000 ticks that makes 35 waves.
  for (u32 tick = 100; tick + 3000 < ticks; tick += 600) {
    const Point field = around({4096, 4096}, 3000);
    const bool quiet = random() % 3 == 0;
    u16 last_tank = 1;
    for (u8 player = 0; player < 4; ++player) {
      const Point site = around(starts[player], 500);
      match.kill(tick + 2900, match.create(tick, player, StagedMatch::builder, site));
      const u16 factory = match.create(tick + 40, player, StagedMatch::factory, around(site, 60));
      const u16 tower = match.create(tick + 200, player, StagedMatch::tower, around(starts[player], 500));
      if (quiet) continue;
      if (random() % 8 == 0)
        match.fire(tick + 300, tower, StagedMatch::cannon, tick + 400, around(starts[player ^ 1], 400));
      for (u32 i = 0; i < wave; ++i) {
        const u16 tank = match.create(tick + 100, player, StagedMatch::tank, around(site, 200));
        match.produce(tick + 200 + i, tank, factory);
        match.walk(tank, tick + 400, tick + 2000, around(field, 400));
        // last_tank carries over from player to player, so the first tank of one is hit by the
        // last tank of the one before. The first attacker of a wave is unit 1, player 0's
        // commander.
        for (u32 shot = 0; shot < 20; ++shot) match.hit(tick + 2000 + shot * 15 + i, tank, last_tank, 50);
        match.kill(tick + 2400 + i, last_tank = tank);
      }
    }
  }
  // Players 1, 2 and 3 lose their commanders 1500, 1000 and 500 ticks before the end, which leaves
  // player 0 standing.
  for (u8 player = 1; player < 4; ++player) match.kill(ticks - 2000 + player * 500, match.commander_of(player));
  return match.done();
}

}  // namespace zq::media::director::planning
