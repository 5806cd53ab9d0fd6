/*
 * Prepares a timeline for planning: looks up definitions by number, groups the players into teams,
 * puts events and samples in order and sums the water. `analyse` runs the steps in turn on one
 * `Analysis`, which the later ones fill further. The result points into the timeline, which must
 * outlive it.
 */
#include "director/planning/analysis.h"

#include "director/planning/lives.h"
#include "director/planning/moments.h"

namespace zq::media::director::planning {
namespace {

void index_definitions(Analysis& a, const TimelineHeader& header) {
  a.unit_types.resize(1);
  for (const TimelineUnitType& type : header.unit_types) {
    if (a.unit_types.size() <= type.type) a.unit_types.resize(type.type + 1u);
    // The first definition of a type wins; later ones with the same number are ignored. Numbers
    // without a definition stay null.
    if (!a.unit_types[type.type]) a.unit_types[type.type] = &type;
  }
  for (const TimelineWeapon& weapon : header.weapons) {
    if (!a.weapons[weapon.id]) a.weapons[weapon.id] = &weapon;
  }
}

void find_sides(Analysis& a, const TimelineHeader& header) {
  a.team.fill(nobody);
  ByPlayer<u16> allies{};
  for (const TimelinePlayer& player : header.players) {
    const bool looks_on = player.watches || player.is_viewer || player.index == header.viewer;
    if (player.index >= most_players || a.plays(player.index) || !player.has_start || looks_on) continue;
    a.sides.push_back(player.index);
    a.team[player.index] = player.index;
    a.start_point[player.index] = ground_of(player.start);
    allies[player.index] = player.allies;
  }
  std::ranges::sort(a.sides);
  // Merges allied teams under the lower number until a pass changes nothing. If 1 is allied with 2
  // and 2 with 3, all three end in team 1, even when 1 and 3 are not allied. It ends because team
  // numbers only fall.
  for (bool joined = true; std::exchange(joined, false);) {
    for (const u8 p : a.sides) {
      for (const u8 q : a.sides) {
        // Both players must name each other as allies; a one-sided alliance joins nothing.
        if (!(allies[p] >> q & allies[q] >> p & 1) || a.team[p] == a.team[q]) continue;
        a.team[p] = a.team[q] = std::min(a.team[p], a.team[q]);
        joined = true;
      }
    }
  }
}

// Answers indices, not copies, and leaves out records at or after the end tick. Records with equal
// keys keep their recorded order, and the sort is skipped when they are already in order.
template <class Record, class Key>
std::vector<u32> order_of(const std::vector<Record>& records, u32 end_tick, Key key) {
  std::vector<u32> order;
  for (u32 i = 0; i < records.size(); ++i) {
    if (records[i].tick < end_tick) order.push_back(i);
  }
  const auto key_at = [&](u32 i) { return key(records[i]); };
  if (!std::ranges::is_sorted(order, {}, key_at)) std::ranges::stable_sort(order, {}, key_at);
  return order;
}

// Each entry is the sum of all cells above and to the left, so four entries give the sum of any
// rectangle. Cells of 10, 20 over 30, 40 give 10, 30 over 40, 100. The extra first row and column
// stay 0 and spare the edges a special case.
void sum_water(Analysis& a, const TimelineHeader& header) {
  const i64 columns = header.water_columns, rows = header.water_rows, stride = columns + 1;
  // A grid whose size does not match its data is left out completely.
  if (columns <= 0 || rows <= 0 || std::ssize(header.water_percent) != columns * rows) return;
  a.water_columns = columns;
  a.water_rows = rows;
  a.water_sums.resize(stride * (rows + 1));
  for (i64 row = 0; row < rows; ++row) {
    i64 in_row = 0;
    for (i64 column = 0; column < columns; ++column) {
      in_row += header.water_percent[row * columns + column];
      a.water_sums[(row + 1) * stride + column + 1] = a.water_sums[row * stride + column + 1] + in_row;
    }
  }
}

}  // namespace

Analysis analyse(const Timeline& timeline, const PlannerSettings& settings) {
  Analysis a;
  a.timeline = &timeline;
  a.stage = make_stage(timeline.header, settings);
  a.first_tick = timeline.header.first_tick;
  // Set before the orders below, which drop whatever lies at or after it.
  a.end_tick = std::max(timeline.end_tick, later(a.first_tick, 1));
  index_definitions(a, timeline.header);
  find_sides(a, timeline.header);
  a.event_order = order_of(timeline.events, a.end_tick, [](const TimelineEvent& event) { return event.tick; });
  a.sample_order = order_of(timeline.samples, a.end_tick, [](const UnitSample& sample) {
    return std::pair{sample.tick, sample.unit};
  });
  find_lives(a);
  sum_water(a, timeline.header);
  find_fights(a);
  return a;
}

bool enemies(const Analysis& a, u8 p, u8 q) { return a.plays(p) && a.plays(q) && a.team[p] != a.team[q]; }

// Answers the team of the player whose start is nearest, not the player. On a tie the lowest
// player number wins, as the sides are sorted, and without any sides the answer is `nobody`.
u8 side_of(const Analysis& a, Point point) {
  const auto nearest =
      std::ranges::min_element(a.sides, {}, [&](u8 player) { return distance_squared(a.start_point[player], point); });
  return nearest == a.sides.end() ? nobody : a.team[*nearest];
}

}  // namespace zq::media::director::planning
