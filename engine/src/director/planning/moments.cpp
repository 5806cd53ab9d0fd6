/*
 * Goes through the events once, in order, to find where the fighting is and which instants stand
 * out. Impacts, damage and deaths become weighted hot events in the cells of a grid, while blasts
 * and commander deaths are gathered as raw moments. Launches are paired with their impacts on the
 * way, and the far ones add moments after the walk; only then is everything sorted and merged into
 * the analysis. The lives have to be complete before this starts, and the grid's size has to be
 * set before the first event is placed.
 */
#include "director/planning/moments.h"

#include <bitset>
#include <deque>
#include <map>

#include "data/legacy-defs.h"
#include "director/planning/camera/framing.h"
#include "director/planning/lives.h"
#include "sim/match-runtime/combat/death.h"

namespace zq::media::director::planning {
namespace {

using sim::match_runtime::DeathKind;
using EventKind = TimelineEventKind;

constexpr u32 long_range = 1200;       // world units
constexpr u32 longest_flight = 900;    // ticks
constexpr u32 between_launches = 900;  // of one gun, that are worth a cut each
constexpr i32 blast_area = 300;
constexpr i64 shaking_blast = 256'000;  // area times damage
constexpr u32 same_moment_ticks = 60;
constexpr i64 same_moment_reach = 512;
constexpr i64 commander_worth = 10, death_worth = 2;  // times the unit's metal

bool is_one_of(const TimelineEvent& event, std::initializer_list<DeathKind> kinds) {
  return std::ranges::count(kinds, DeathKind{event.detail}) > 0;
}

bool special(const TimelineWeapon& weapon) { return weapon.flags & (weapon_flag_stockpile | weapon_flag_vlaunch); }
bool reaches_far(const TimelineWeapon& weapon) { return weapon.range >= long_range || special(weapon); }

// A commander that only makes way for another in its slot, as when its player places it anew, has not died.
bool commander_lost(const Analysis& a, const TimelineEvent& event, i32 life) {
  if (event.kind != EventKind::unit_died || life == no_life || !a.lives[life].commander || !a.plays(event.player))
    return false;
  // Only a death with detail 0 can be such a change, and only if another commander's life begins
  // in the same slot in that very tick.
  return event.detail != 0 || std::ranges::none_of(a.commanders[event.player], [&](u32 other) {
           return other != static_cast<u32>(life) && a.lives[other].unit == event.unit &&
                  a.lives[other].start_tick == event.tick;
         });
}

std::size_t teams_standing(const Analysis& a, u32 tick) {
  // Allied commanders set the same bit, so this counts teams and not players. A commander that
  // dies at this tick no longer counts, as a life ends before its `end_tick`.
  std::bitset<most_players> teams;
  for (const u8 player : a.sides) {
    if (commander_life(a, player, tick)) teams.set(a.team[player]);
  }
  return teams.count();
}

class FightFinder {
 public:
  explicit FightFinder(Analysis& analysis) : a_(analysis) {}

  void take(const TimelineEvent& event, EventLives lives) {
    // Weapon 0 means that the event names none.
    const TimelineWeapon* weapon = event.weapon ? a_.weapons[event.weapon] : nullptr;
    if (event.kind == EventKind::shot_placed && weapon && reaches_far(*weapon))
      in_flight(event).push_back({event.tick, ground_of(event.position)});
    if (event.kind == EventKind::shot_detonated && weapon) take_impact(event, lives, *weapon);
    if (event.kind == EventKind::unit_damaged) take_damage(event, lives);
    if (event.kind == EventKind::unit_died && lives.unit_life != no_life) take_death(event, lives);
  }

  // Shots whose two ends no view can show together.
  void add_long_range_moments() {
    std::map<u16, u32> last_launch;
    for (i32 index = 0; index < std::ssize(a_.long_range_fires); ++index) {
      const LongRangeFire& fire = a_.long_range_fires[index];
      // If both ends fit into the tallest view, one picture can show the shot and it needs no
      // moments of its own.
      if (framed_height(a_.stage, std::array{fire.from, fire.to}) <= a_.stage.tallest) continue;
      const auto last = last_launch.find(fire.unit);
      const bool again = last != last_launch.end() && earlier(fire.fired_tick, last->second) < between_launches;
      // Special weapons are exempt from both limits. The others are dropped if they come too soon
      // after the gun's last launch, or land in open water.
      if (!fire.special && (again || water_at(a_, fire.to) > open_water)) continue;
      // Only launches that are kept count here. A gun that fires every 100 ticks from tick 0 is
      // thus shown at 0 and again at 900, and not just once.
      last_launch[fire.unit] = fire.fired_tick;
      found_.push_back({fire.fired_tick, MomentKind::launch, fire.from, fire.weight, index});
      found_.push_back(
          {fire.impact_tick, fire.special ? MomentKind::blast : MomentKind::impact, fire.to, fire.weight, index});
    }
  }

  // What happens at about one time and place is one moment.
  void merge_moments() {
    // At equal ticks the higher kind comes first. The order by tick matters: `same_moment`
    // searches backwards from the newest and subtracts unsigned ticks, which would wrap round if
    // an older moment followed.
    std::ranges::stable_sort(found_, {}, [](const Moment& m) { return std::pair{m.tick, -static_cast<int>(m.kind)}; });
    for (const Moment& moment : found_) {
      Moment* same = same_moment(moment);
      if (!same) {
        a_.moments.push_back(moment);
        continue;
      }
      // A higher kind takes over the kind and the place but not the tick, so that the list stays
      // in order. The weight becomes the greater of the two, not their sum.
      if (moment.kind > same->kind) {
        same->kind = moment.kind;
        same->point = moment.point;
      }
      if (same->long_range < 0) same->long_range = moment.long_range;
      same->weight = std::max(same->weight, moment.weight);
    }
  }

 private:
  struct PendingShot {
    u32 tick = 0;
    Point point;
  };

  // Of the event's unit and weapon, the oldest first.
  std::deque<PendingShot>& in_flight(const TimelineEvent& event) {
    // Shots that never came down are dropped, or they would be paired with a later impact. One
    // fired at 1000 is still there at 1900 and gone at 1901.
    std::deque<PendingShot>& shots = pending_[{event.unit, event.weapon}];
    while (!shots.empty() && later(shots.front().tick, longest_flight) < event.tick) shots.pop_front();
    return shots;
  }

  void add_hot_event(const TimelineEvent& event, i64 weight, EventLives lives, i32 fire = -1) {
    if (weight <= 0) return;
    const Point point = ground_of(event.position);
    a_.hot_events.push_back(
        {event.tick, hot_cell_of(a_, point), weight, point, lives.unit_life, lives.other_life, fire});
  }

  void take_impact(const TimelineEvent& event, EventLives lives, const TimelineWeapon& weapon) {
    const Point point = ground_of(event.position);
    // The product is taken in 64 bits, and negative values count as zero. An area of 300 with
    // damage 1000 gives a force of 300,000 and a weight of 1171.
    const i64 force = i64{std::max(weapon.area_of_effect, 0)} * std::max(weapon.damage, 0), weight = force >> 8;
    i32 fire = -1;
    // An impact is paired with the oldest shot still in flight from the same unit and weapon. Only
    // far-reaching weapons have their launches recorded, so others aren't looked up.
    if (auto* shots = reaches_far(weapon) ? &in_flight(event) : nullptr; shots && !shots->empty()) {
      fire = static_cast<i32>(a_.long_range_fires.size());
      a_.long_range_fires.push_back({shots->front().tick, event.tick, shots->front().point, point, event.unit,
                                     event.weapon, special(weapon), weight});
      shots->pop_front();
    }
    if (weapon.area_of_effect >= blast_area || (weapon.shake > 0 && force >= shaking_blast))
      found_.push_back({event.tick, MomentKind::blast, point, weight});
    // The lives change places: an impact names the unit that fired first, but a hot event puts the
    // one that was hit first, as damage does.
    add_hot_event(event, weight, {lives.other_life, lives.unit_life}, fire);
  }

  void take_damage(const TimelineEvent& event, EventLives lives) {
    if (event.amount <= 0 || is_one_of(event, {DeathKind::healing})) return;
    // This comes before the checks for paralysis and visibility, so a hit that makes no hot event
    // can still mark the start of the fighting.
    if (a_.first_fight_tick == never && enemies(a_, event.player, event.other_player)) a_.first_fight_tick = event.tick;
    if (lives.unit_life == no_life || is_one_of(event, {DeathKind::paralysis}) ||
        !drawn(a_, lives.unit_life, event.tick))
      return;
    const Life& life = a_.lives[lives.unit_life];
    // The metal that the damage is worth: 200 damage to a unit of 1000 that costs 500 weighs 100.
    add_hot_event(event, event.amount * life.metal_cost / life.max_damage, lives);
  }

  void take_death(const TimelineEvent& event, EventLives lives) {
    const Life& life = a_.lives[lives.unit_life];
    if (commander_lost(a_, event, lives.unit_life)) {
      const Moment& death = found_.emplace_back(Moment{event.tick, MomentKind::commander_death,
                                                       ground_of(event.position), life.metal_cost * commander_worth});
      // Only the first death to leave at most one team sets the ending. The lives already have
      // their ends, so if the last two commanders die in one tick, none stands and the earlier
      // event of the two is taken.
      if (a_.ending_tick == never && life.end_tick == event.tick && teams_standing(a_, event.tick) <= 1) {
        a_.ending_tick = death.tick;
        a_.ending_point = death.point;
        a_.ending_weight = death.weight;
      }
    }
    // These ends make no hot event, though a commander's still counts as a moment above.
    const bool quiet = is_one_of(
        event, {DeathKind::capture, DeathKind::reclaimed, DeathKind::left_wreck, DeathKind::removed_by_construction});
    if (!quiet && drawn(a_, lives.unit_life, event.tick)) add_hot_event(event, life.metal_cost * death_worth, lives);
  }

  Moment* same_moment(const Moment& moment) {
    // The moments are in order of tick, so the search can stop at the first that is too old. The
    // newest one near enough is taken.
    for (auto old = a_.moments.rbegin(); old != a_.moments.rend() && moment.tick - old->tick <= same_moment_ticks;
         ++old) {
      if (within(old->point, moment.point, same_moment_reach)) return &*old;
    }
    return nullptr;
  }

  Analysis& a_;
  std::map<std::pair<u16, u8>, std::deque<PendingShot>> pending_;
  std::vector<Moment> found_;
};

}  // namespace

void find_fights(Analysis& a) {
  // At least one column and one row, as the clamp in `hot_cell_of` needs an upper bound that isn't
  // below zero.
  a.hot_columns = static_cast<i32>(std::max<i64>(ceil_div(a.stage.map_width, hot_cell), 1));
  a.hot_rows = static_cast<i32>(std::max<i64>(ceil_div(a.stage.map_height, hot_cell), 1));
  FightFinder finder{a};
  for (const u32 event : a.event_order) finder.take(a.timeline->events[event], a.event_lives[event]);
  finder.add_long_range_moments();
  finder.merge_moments();
}

HotCell hot_cell_of(const Analysis& a, Point point) {
  return {std::clamp(point.x / hot_cell, 0, a.hot_columns - 1), std::clamp(point.y / hot_cell, 0, a.hot_rows - 1)};
}

}  // namespace zq::media::director::planning
