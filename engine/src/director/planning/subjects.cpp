/*
 * Rates what a film could show at a tick by what the analysis says happens around it and shortly
 * after. `side_subjects`, `find_barrage` and `find_hot_spots` propose subjects, while
 * `subject_score` rates a key that is already chosen, using many of the same helpers so that the
 * numbers can be compared. Time windows are cut with `between` from lists in the analysis, which
 * is only read. The one outside buffer written to is the caller's `weights`. A subject with
 * nothing to show is an empty optional from the finders and 0 from `subject_score`.
 */
#include "director/planning/subjects.h"

#include <cstdlib>

#include "director/planning/armies.h"
#include "director/planning/lives.h"

namespace zq::media::director::planning {
namespace {

using Kind = SubjectKind;

constexpr u32 look_ahead = 300;  // ticks
constexpr i64 idle_builder_score = 700;

// Reach is measured from where the unit stands at `tick`, even for things begun up to 300 ticks
// later.
i64 metal_begun_near(const Analysis& a, u8 player, u32 life, u32 tick) {
  i64 metal = 0;
  for (const Creation& begun : begun_within_reach(a, player, life, tick, tick, later(tick, look_ahead)))
    metal += a.lives[begun.life].metal_cost;
  return metal;
}

std::span<const u32> structures_begun(const Analysis& a, u8 player, u32 first, u32 end) {
  return between(a.structures[player], first, end, [&](u32 life) { return a.lives[life].start_tick; });
}

// An idle commander keeps its 1000 only in the first 10,800 ticks of the match, then drops to 600,
// below an idle builder and the overview at 700. Anything begun in reach restores the full base:
// 250 metal gives 1250 at any time. One that isn't drawn or stands in open water gives no score at
// all.
std::optional<i64> commander_score(const Analysis& a, u8 player, u32 tick) {
  constexpr u32 early_game = 10'800;  // ticks
  constexpr i64 late_idle_score = 600;
  const auto life = commander_life(a, player, tick);
  if (!life || !drawn(a, *life, tick) || water_at(a, ground_point(a, *life, tick)) > open_water) return {};
  const i64 metal = metal_begun_near(a, player, *life, tick);
  return metal > 0 || earlier(tick, a.first_tick) < early_game ? idle_commander_score + metal : late_idle_score;
}

// The base must exist by the rule of `recent_buildings`, but only structures begun in the next 300
// ticks add to its 800.
std::optional<i64> base_score(const Analysis& a, u8 player, u32 tick) {
  if (recent_buildings(a, player, tick).empty()) return {};
  i64 score = idle_base_score;
  for (const u32 life : structures_begun(a, player, tick, later(tick, look_ahead))) score += a.lives[life].metal_cost;
  return score;
}

// A factory's first units are news.
i64 production_score(const Analysis& a, const Production& made) {
  // The bonus halves with each ordinal and stops falling at 3: 1500, 750, 375, then 187 for all
  // later units.
  constexpr i64 first_unit = 1500;
  return (first_unit >> std::min(made.ordinal, 3u)) + a.lives[made.unit_life].metal_cost;
}

// A factory is rated by its best single unit, not by the sum of them. Units due in under 60 ticks
// are passed over, as the camera would come too late, and on equal scores the one met first stays.
std::optional<SideSubject> busiest_factory(const Analysis& a, u8 player, u32 tick) {
  constexpr u32 time_to_get_there = 60;
  std::optional<SideSubject> best;
  for (const Production& made : between(a.productions, later(tick, time_to_get_there), later(tick, look_ahead + 1))) {
    if (a.lives[made.factory_life].side != player || !framable(a, made.factory_life, tick)) continue;
    const i64 score = production_score(a, made);
    if (!best || score > best->score) best = {{Kind::factory, player, static_cast<i32>(made.factory_life)}, score};
  }
  return best;
}

// Each new structure counts for the nearest builder that reaches it.
std::optional<SideSubject> busiest_builder(const Analysis& a, u8 player, u32 tick) {
  const std::vector<u32>& builders = a.builders[player];
  std::vector<i64> metal(builders.size());
  for (const Creation& begun : between(a.creations[player], tick, later(tick, look_ahead))) {
    if (a.lives[begun.life].mobile) continue;
    std::optional<std::pair<i64, std::size_t>> nearest;
    for (std::size_t i = 0; i < builders.size(); ++i) {
      // The builder must be framable both now, when the camera would turn to it, and when the
      // structure is begun.
      if (!framable(a, builders[i], tick) || !framable(a, builders[i], begun.tick)) continue;
      const Point place = ground_point(a, builders[i], begun.tick);
      // Pairs compare by distance first and then by index, so of two equally near builders the
      // earlier in the list gets the metal, and no structure is counted twice.
      const std::pair found{distance_squared(place, begun.point), i};
      if (within(place, begun.point, a.lives[builders[i]].reach) && (!nearest || found < *nearest)) nearest = found;
    }
    if (nearest) metal[nearest->second] += a.lives[begun.life].metal_cost;
  }
  const auto most = std::ranges::max_element(metal);
  // The first test covers a player without builders. The second drops builders that begin nothing,
  // so an idle one isn't proposed here, though `subject_score` still gives it 700.
  if (most == metal.end() || *most <= 0) return {};
  return SideSubject{{Kind::builder, player, static_cast<i32>(builders[most - metal.begin()])},
                     idle_builder_score + *most};
}

// The block is clamped to the grid, so a corner cell sums four cells instead of nine.
i64 neighbourhood_weight(const Analysis& a, const std::vector<i64>& weights, HotCell cell) {
  i64 sum = 0;
  for (i32 row = std::max(cell.row - 1, 0); row <= std::min(cell.row + 1, a.hot_rows - 1); ++row) {
    for (i32 column = std::max(cell.column - 1, 0); column <= std::min(cell.column + 1, a.hot_columns - 1); ++column)
      sum += weights[row * a.hot_columns + column];
  }
  return sum;
}

// Diagonal steps count as one: cells at column 2, row 5 and column 4, row 6 are 2 apart.
i32 cells_apart(HotCell a, HotCell b) { return std::max(std::abs(a.column - b.column), std::abs(a.row - b.row)); }

}  // namespace

std::string key_text(const Analysis& a, const SubjectKey& key) {
  const std::string first = std::to_string(key.first), both = first + "," + std::to_string(key.second);
  switch (key.kind) {
    case Kind::hot:
      return "hot:" + both;
    case Kind::army:
      return "army:" + first;
    case Kind::barrage:
      return "barrage";
    case Kind::commander:
      return "commander:" + first;
    case Kind::factory:
      return "factory:" + both;
    case Kind::builder:
      return "builder:" + both;
    case Kind::base:
      return "base:" + first;
    case Kind::moment:
      // A moment is named by its tick, not by its place in the list that the key holds.
      return "moment:" + std::to_string(a.moments[key.first].tick);
    case Kind::ending:
      return "ending:" + std::to_string(a.ending_tick);
    case Kind::overview:
      break;
  }
  return "overview";
}

// Rates a key chosen earlier, perhaps at another tick, so each case checks again whether there is
// still something to show.
i64 subject_score(const Analysis& a, const SubjectKey& key, u32 tick) {
  constexpr u32 afterglow = 60;  // ticks
  // Means a player only for the kinds that keep one in `first`; the hot and moment cases don't use
  // it.
  const u8 player = static_cast<u8>(key.first);
  switch (key.kind) {
    case Kind::hot: {
      i64 sum = 0;
      // Adds up the same events as `neighbourhood_weight` does for this cell, so the result
      // matches the score from `find_hot_spots` at the same tick.
      for (const HotEvent& event : coming_fight(a, tick)) sum += neighbours(event.cell, key.cell()) ? event.weight : 0;
      return sum;
    }
    case Kind::army:
      return best_army(a, player, tick).value_or(Army{}).score;
    case Kind::barrage:
      return find_barrage(a, tick).value_or(Barrage{}).score;
    case Kind::commander:
      return commander_score(a, player, tick).value_or(0);
    case Kind::factory: {
      const Production* made = framable(a, key.second, tick) ? next_production(a, key.second, tick) : nullptr;
      // `next_production` has no upper limit of its own, so a unit that is more than 300 ticks
      // away is turned down here.
      return made && made->tick <= later(tick, look_ahead) ? production_score(a, *made) : 0;
    }
    case Kind::builder:
      return framable(a, key.second, tick) ? idle_builder_score + metal_begun_near(a, player, key.second, tick) : 0;
    case Kind::base:
      return base_score(a, player, tick).value_or(0);
    case Kind::moment:
      // There is no lower limit: a moment has its full weight at any tick before it and until 60
      // ticks after.
      return tick <= later(a.moments[key.first].tick, afterglow) ? a.moments[key.first].weight : 0;
    case Kind::overview:
      return overview_score;
    case Kind::ending:
      break;
  }
  return 0;
}

std::vector<SideSubject> side_subjects(const Analysis& a, u8 player, u32 tick) {
  std::vector<SideSubject> subjects;
  if (const auto score = commander_score(a, player, tick)) subjects.push_back({{Kind::commander, player}, *score});
  if (const auto factory = busiest_factory(a, player, tick)) subjects.push_back(*factory);
  if (const auto builder = busiest_builder(a, player, tick)) subjects.push_back(*builder);
  if (const auto score = base_score(a, player, tick)) subjects.push_back({{Kind::base, player}, *score});
  return subjects;
}

std::optional<Barrage> find_barrage(const Analysis& a, u32 tick) {
  const auto fires = between(a.long_range_fires, tick, later(tick, look_ahead + 1), &LongRangeFire::impact_tick);
  // A single impact is no barrage.
  if (fires.size() < 2) return {};
  Barrage barrage;
  for (const LongRangeFire& fire : fires) {
    barrage.score += fire.weight;
    barrage.points.insert(barrage.points.end(), {fire.from, fire.to});
  }
  return barrage;
}

std::span<const HotEvent> coming_fight(const Analysis& a, u32 tick) {
  constexpr u32 last = 240;
  // Covers 90 to 240 ticks ahead, the last included. Fighting nearer than `fight_lead` is left out
  // because the camera could no longer arrive before it.
  return between(a.hot_events, later(tick, fight_lead), later(tick, last + 1));
}

bool neighbours(HotCell a, HotCell b) { return cells_apart(a, b) <= 1; }
// Two blocks of three by three share a cell exactly when their centres are at most 2 apart in both
// directions.
bool neighbourhoods_overlap(HotCell a, HotCell b) { return cells_apart(a, b) <= 2; }

// `weights` is scratch space that the caller can pass again to save allocations. It is refilled on
// each call that finds fighting, so nothing in it needs to be kept.
HotSpots find_hot_spots(const Analysis& a, u32 tick, std::optional<HotCell> current, std::vector<i64>& weights) {
  const auto fight = coming_fight(a, tick);
  if (fight.empty()) return {};
  weights.assign(static_cast<std::size_t>(a.hot_columns) * a.hot_rows, 0);
  for (const HotEvent& event : fight) weights[event.cell.row * a.hot_columns + event.cell.column] += event.weight;

  HotSpots spots;
  const auto offer = [&](std::optional<HotSpot>& spot, HotCell cell, i64 score) {
    // Starting from 0 keeps quiet cells out, and on equal scores the first cell by rows stays. A
    // score above 0 also means that some event lies in the neighbourhood, which the search below
    // relies on when it dereferences its result.
    if (score <= (spot ? spot->score : 0)) return;
    spot = {cell, score,
            std::ranges::find_if(fight, [&](const HotEvent& e) { return neighbours(e.cell, cell); })->tick};
  };
  for (HotCell cell; cell.row < a.hot_rows; ++cell.row) {
    for (cell.column = 0; cell.column < a.hot_columns; ++cell.column) {
      const i64 score = neighbourhood_weight(a, weights, cell);
      offer(spots.best, cell, score);
      if (!current || !neighbourhoods_overlap(cell, *current)) offer(spots.elsewhere, cell, score);
    }
  }
  return spots;
}

i64 damage_between(const Analysis& a, u32 first, u32 last) {
  i64 sum = 0;
  // `last` is included, hence the one tick more.
  for (const HotEvent& event : between(a.hot_events, first, later(last, 1))) sum += event.weight;
  return sum;
}

std::vector<WeightedPoint> recent_buildings(const Analysis& a, u8 player, u32 tick) {
  constexpr u32 recent = 1800;
  constexpr std::size_t least_for_a_base = 3;
  std::vector<WeightedPoint> buildings;
  for (const u32 index : structures_begun(a, player, earlier(tick, recent), later(tick, look_ahead))) {
    const Life& life = a.lives[index];
    // The window reaches 300 ticks ahead, so structures about to be begun count too; those gone by
    // `tick` don't. Weight is metal times the dry share: 400 metal on 25 percent water weighs 300.
    // One wholly in water weighs 0 but still counts towards the three.
    if (life.end_tick > tick)
      buildings.push_back({life.first_point, (100 - water_at(a, life.first_point)) * life.metal_cost / 100});
  }
  if (buildings.size() < least_for_a_base) buildings.clear();
  return buildings;
}

std::vector<Creation> begun_within_reach(const Analysis& a, u8 player, u32 life, u32 tick, u32 first, u32 end) {
  const Point place = ground_point(a, life, tick);
  std::vector<Creation> near_it;
  for (const Creation& begun : between(a.creations[player], first, end)) {
    // The unit's own creation can fall into the window and mustn't count as its work.
    if (begun.life != life && within(place, begun.point, a.lives[life].reach)) near_it.push_back(begun);
  }
  return near_it;
}

// Starts 120 ticks back, so a unit just made is found before the next one. The pointer leads into
// the analysis and is valid only as long as its list is.
const Production* next_production(const Analysis& a, u32 factory, u32 tick) {
  constexpr u32 still_leaving = 120;  // ticks
  const auto coming = between(a.productions, earlier(tick, still_leaving), never);
  const auto own = std::ranges::find(coming, factory, &Production::factory_life);
  return own == coming.end() ? nullptr : &*own;
}

}  // namespace zq::media::director::planning
