/*
 * Finds the strongest group of a player's armed units that moves on an enemy at a given tick.
 * Samples are narrowed to advancing units, these are joined by nearness, and each group that is
 * large enough is scored by its metal and its progress. Motion comes from looking up each unit's
 * place at a later tick, so the analysis must already hold the time after the one asked about.
 */
#include "director/planning/armies.h"

#include <map>
#include <numeric>

#include "director/planning/lives.h"

namespace zq::media::director::planning {
namespace {

constexpr u32 oldest_sample = 29, soon_ticks = 60, march_ticks = 150;
constexpr i64 least_advance = 60, link = 400;  // world units
constexpr std::size_t least_members = 3;

struct Member {
  Point now;
  u32 life = 0;
  Point motion;
};

std::optional<Point> nearest_enemy_start(const Analysis& a, u8 player, Point from) {
  std::optional<Point> nearest;
  for (const u8 other : a.sides) {
    const Point start = a.start_point[other];
    if (enemies(a, player, other) && (!nearest || distance_squared(from, start) < distance_squared(from, *nearest)))
      nearest = start;
  }
  return nearest;
}

// The samples of the last tick that has any.
std::span<const u32> latest_round(const Analysis& a, u32 tick) {
  const auto tick_of = [&](u32 sample) { return a.timeline->samples[sample].tick; };
  // Nothing older than 29 ticks counts. The newest sample found then gives the tick of the round,
  // so that samples of an earlier round don't mix in.
  const auto recent = between(a.sample_order, earlier(tick, oldest_sample), later(tick, 1), tick_of);
  return recent.empty() ? recent : between(a.sample_order, tick_of(recent.back()), later(tick, 1), tick_of);
}

std::vector<Member> advancing_units(const Analysis& a, u8 player, u32 tick) {
  std::vector<Member> members;
  const u32 then = later(tick, march_ticks);
  for (const u32 index : latest_round(a, tick)) {
    const UnitSample& sample = a.timeline->samples[index];
    // The flags must equal `visible` exactly: a sample with a further flag is left out.
    if (sample.owner != player || sample.flags != sample_flag::visible) continue;
    const u32 number = static_cast<u32>(a.sample_life[index]);
    const Life& life = a.lives[number];
    if (!life.mobile || !life.armed || life.builder || life.commander || life.end_tick <= then) continue;
    const Point now = ground_of(sample.position), goal = ground_point(a, number, then);
    const auto enemy = nearest_enemy_start(a, player, now);
    // A unit that stands on the enemy's start has no direction to it, and the distance below would
    // divide by zero.
    if (!enemy || *enemy == now) continue;
    const Point motion{goal.x - now.x, goal.y - now.y};
    const i64 towards = i64{motion.x} * (enemy->x - now.x) + i64{motion.y} * (enemy->y - now.y);
    // The motion's part along the way to the enemy. With the enemy 300 and 400 away and a motion
    // of (100, 0), it is 30000 / 500 = 60, just enough.
    if (towards > 0 && towards / distance(now, *enemy) >= least_advance) members.push_back({now, number, motion});
  }
  // By x first, which lets `groups_of` stop its inner loop early; the life settles equal places.
  std::ranges::sort(members, {}, [](const Member& m) { return std::pair{m.now, m.life}; });
  return members;
}

// Those who are linked by neighbours, under the place of their first.
std::map<std::size_t, std::vector<Member>> groups_of(const std::vector<Member>& members) {
  std::vector<std::size_t> leader(members.size());
  std::iota(leader.begin(), leader.end(), 0);
  const auto first_of = [&](std::size_t i) {
    while (leader[i] != i) i = leader[i] = leader[leader[i]];
    return i;
  };
  for (std::size_t i = 0; i < members.size(); ++i) {
    for (std::size_t j = i + 1; j < members.size() && members[j].now.x - members[i].now.x <= link; ++j) {
      if (!within(members[i].now, members[j].now, link)) continue;
      const auto [low, high] = std::minmax({first_of(i), first_of(j)});
      // The lower place always leads, so a group's key is its first member. Links chain: units at
      // x 0, 400 and 800 form one group.
      leader[high] = low;
    }
  }
  std::map<std::size_t, std::vector<Member>> groups;
  for (std::size_t i = 0; i < members.size(); ++i) groups[first_of(i)].push_back(members[i]);
  return groups;
}

Point mean(const std::vector<Member>& group, Point Member::*point) {
  i64 x = 0, y = 0;
  for (const Member& member : group) {
    x += (member.*point).x;
    y += (member.*point).y;
  }
  return point_at(floor_div(x, std::ssize(group)), floor_div(y, std::ssize(group)));
}

Army army_of(const Analysis& a, u8 player, const std::vector<Member>& group, u32 tick) {
  Army army{0, {}, mean(group, &Member::now), mean(group, &Member::motion)};
  i64 metal = 0;
  for (const Member& member : group) {
    metal += a.lives[member.life].metal_cost;
    army.points.insert(army.points.end(), {member.now, ground_point(a, member.life, later(tick, soon_ticks))});
  }
  const Point enemy = *nearest_enemy_start(a, player, army.centre);  // its members have one
  const i64 whole_way = distance(a.start_point[player], enemy);
  // Thousandths of the way still to go, at most 1000, also where both starts coincide.
  const i64 left = whole_way ? std::min<i64>(distance(army.centre, enemy) * 1000 / whole_way, 1000) : 1000;
  // With 3000 metal and half the way left, 3000 * 1500 / 2000 = 2250.
  army.score = metal * (2000 - left) / 2000;
  return army;
}

}  // namespace

std::optional<Army> best_army(const Analysis& a, u8 player, u32 tick) {
  std::optional<Army> best;
  for (const auto& [first, group] : groups_of(advancing_units(a, player, tick))) {
    if (group.size() < least_members) continue;
    Army army = army_of(a, player, group, tick);
    // Of equal scores the group with the earlier first member stays.
    if (!best || army.score > best->score) best = std::move(army);
  }
  return best;
}

}  // namespace zq::media::director::planning
