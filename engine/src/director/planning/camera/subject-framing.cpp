/*
 * Turns a subject key and a tick into a camera view, together with the points that the view was
 * fitted round. The public function picks a helper by the key's kind; most helpers gather ground
 * points from the analysis and pass them to the shared framing functions with a least and a
 * greatest height. An empty result means that there is nothing to show at that tick, so callers
 * have to test for it. Nothing is kept here between calls.
 */
#include "director/planning/camera/subject-framing.h"

#include "director/planning/armies.h"
#include "director/planning/lives.h"
#include "director/planning/moments.h"

namespace zq::media::director::planning {
namespace {

using Kind = SubjectKind;
using Framed = std::optional<Framing>;

constexpr i64 tight = 40;  // percent of the view in which a single unit stays
constexpr i64 factory_height = 600, builder_height = 700, base_height = 700, ending_height = 810, moment_height = 1080;

// Units are placed where they will be `fight_lead` ticks later, so that the view suits the fight
// as it goes on. The point of a hit and the unit that was hit both count with the event's weight.
Framed frame_hot_spot(const Analysis& a, HotCell cell, u32 tick, bool wide) {
  const u32 then = later(tick, fight_lead);
  std::vector<WeightedPoint> hits, attackers;
  std::vector<const LongRangeFire*> fires;
  for (const HotEvent& event : coming_fight(a, tick)) {
    if (!neighbours(event.cell, cell)) continue;
    hits.push_back({event.point, event.weight});
    if (framable(a, event.life, then)) hits.push_back({ground_point(a, event.life, then), event.weight});
    if (framable(a, event.other_life, then)) {
      const Point place = ground_point(a, event.other_life, then);
      if (neighbourhoods_overlap(hot_cell_of(a, place), cell)) attackers.push_back({place, event.weight});
    }
    if (wide && event.long_range >= 0) fires.push_back(&a.long_range_fires[event.long_range]);
  }
  if (hits.empty()) return {};
  PointGroup group{a.stage, hot_spot_height};
  group.gather_around_weight(std::move(hits));
  // The hits alone decide where the view lies. Attackers join afterwards, the heaviest first, so
  // that a minor one can't use up the room that a major one needs.
  std::ranges::stable_sort(attackers, std::greater{}, &WeightedPoint::weight);
  for (const WeightedPoint& attacker : attackers) group.add_if_it_fits(attacker.point);

  if (!fires.empty()) {
    // This is the width of the ordinary view. A gun nearer to its target than that is not added.
    const i64 width = view_width(a.stage, frame_points(a.stage, group.points, close_height, hot_spot_height)->height);
    std::vector<Point> with_guns = group.points;
    for (const LongRangeFire* fire : fires) {
      if (!within(fire->from, fire->to, width)) with_guns.push_back(fire->from);
    }
    // The wider view is used only if it gained a gun and the whole set still fits the tallest
    // view; otherwise the ordinary one below stands.
    if (with_guns.size() > group.points.size() && framed_height(a.stage, with_guns) <= a.stage.tallest)
      return frame_on_land(a, std::move(with_guns), close_height, a.stage.tallest);
  }
  return frame_on_land(a, std::move(group.points), close_height, hot_spot_height);
}

// With room ahead of it.
Framed frame_army(const Analysis& a, u8 player, u32 tick) {
  auto army = best_army(a, player, tick);
  if (!army) return {};
  // An army that stands still gets no lead, which also keeps the divisions below from dividing by
  // zero. The extra point lies a fifth of the view's width ahead: with a width of 1000 and a
  // motion of (30, 40), whose length is 50, it is (120, 160) from the centre.
  if (const i64 length = distance({}, army->motion)) {
    const i64 lead = view_width(a.stage, frame_points(a.stage, army->points, close_height, high_height)->height) / 5;
    army->points.push_back(
        point_at(army->centre.x + lead * army->motion.x / length, army->centre.y + lead * army->motion.y / length));
  }
  return frame_on_land(a, std::move(army->points), close_height, high_height);
}

Framed frame_barrage(const Analysis& a, u32 tick) {
  constexpr i64 crowded = 90;  // percent
  auto barrage = find_barrage(a, tick);
  if (!barrage) return {};
  // A barrage too spread out for the tallest view may fill more of the picture than the usual safe
  // area.
  const i64 percent = framed_height(a.stage, barrage->points) > a.stage.tallest ? crowded : safe_area;
  // Braces evaluate from left to right, so the view is worked out before the points are moved
  // away.
  return Framing{*frame_points(a.stage, barrage->points, high_height, a.stage.tallest, percent),
                 std::move(barrage->points)};
}

// A builder and what it is about to begin.
Framed frame_builds(const Analysis& a, u8 player, u32 life, u32 tick, i64 min_height) {
  constexpr u32 before = 30, ahead = 150;
  std::vector<Point> points{ground_point(a, life, tick)};
  for (const Creation& begun : begun_within_reach(a, player, life, tick, earlier(tick, before), later(tick, ahead)))
    points.push_back(begun.point);
  return frame_on_land(a, std::move(points), min_height, high_height, tight);
}

Framed frame_commander(const Analysis& a, u8 player, u32 tick, FramingWish wish) {
  std::optional<u32> life = commander_life(a, player, tick);
  // When `live` is false, the first commander listed will do, even one that is dead or yet to
  // come; `ground_point` then gives its last or first known place. The player is checked before it
  // indexes the array.
  if (!life && !wish.live && player < most_players && !a.commanders[player].empty())
    life = a.commanders[player].front();
  if (!life || (wish.live && !framable(a, *life, tick))) return {};
  return frame_builds(a, player, *life, tick, wish.height < 1 ? close_height : wish.height);
}

// With the way by which its next unit leaves.
Framed frame_factory(const Analysis& a, u32 life, u32 tick) {
  constexpr u32 leaving = 120;  // ticks
  // A factory doesn't move, so its first point serves for its whole life.
  std::vector<Point> points{a.lives[life].first_point};
  if (const Production* made = next_production(a, life, tick))
    points.insert(points.end(), {made->point, ground_point(a, made->unit_life, later(made->tick, leaving))});
  return frame_on_land(a, std::move(points), factory_height, high_height, tight);
}

Framed frame_base(const Analysis& a, u8 player, u32 tick) {
  constexpr i64 core_height = 800;
  PointGroup group{a.stage, core_height};
  group.gather_around_weight(recent_buildings(a, player, tick));
  return frame_on_land(a, std::move(group.points), base_height, high_height);
}

// At the map's edge only a closer view has it near its middle.
Framing frame_moment(const Stage& stage, Point point) {
  constexpr i64 closer = 85;  // percent
  // The height shrinks from 1080 to 918, then 780 and so on, until the point is near enough to the
  // middle. The loop must end, because `close_height` is accepted whatever the point's place in
  // the view.
  for (i64 height = moment_height;; height = std::max(close_height, height * closer / 100)) {
    const PlannedView view = *frame_points(stage, {&point, 1}, height, height);
    if (height == close_height || within_part(stage, view, point, tight)) return {view, {point}};
  }
}

}  // namespace

Framed frame_subject(const Analysis& a, const SubjectKey& key, u32 tick, FramingWish wish) {
  // Only for the kinds that are keyed by player. A moment uses the whole of `first` as its index,
  // which this narrowing could cut short.
  const u8 player = static_cast<u8>(key.first);
  switch (key.kind) {
    case Kind::hot:
      return frame_hot_spot(a, key.cell(), tick, wish.wide);
    case Kind::army:
      return frame_army(a, player, tick);
    case Kind::barrage:
      return frame_barrage(a, tick);
    case Kind::commander:
      return frame_commander(a, player, tick, wish);
    case Kind::factory:
      // The unit is checked at the asked tick first, as the helper itself would also place one
      // that is dead or hidden.
      return framable(a, key.second, tick) ? frame_factory(a, key.second, tick) : Framed{};
    case Kind::builder:
      return framable(a, key.second, tick) ? frame_builds(a, player, key.second, tick, builder_height) : Framed{};
    case Kind::base:
      return frame_base(a, player, tick);
    case Kind::moment:
      return frame_moment(a.stage, a.moments[key.first].point);
    case Kind::overview:
      return Framing{whole_map(a.stage), {}};
    case Kind::ending:
      return frame_on_land(a, {a.ending_point}, ending_height, ending_height);
  }
  return {};
}

}  // namespace zq::media::director::planning
