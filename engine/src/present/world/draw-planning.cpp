/*
 * Splits features and units into three lists by height and draw class, sorts each by map row and
 * writes the order into the caller's plan. Entries carry indices into the caller's spans, so a
 * plan holds only as long as those spans keep their order.
 */
#include "present/world/draw-planning.h"

#include <algorithm>
#include <tuple>

#include "base/measures.h"

namespace zq::present::world_renderer {
namespace {

constexpr u8 standing_height = 10;

struct Entry {
  i32 row;
  bool after_units;  // of the same row
  i32 tie;
  BattlefieldDraw draw;

  bool operator<(const Entry& other) const {
    // False sorts before true, so a unit comes before a standing feature of its row and is painted
    // over by it.
    return std::tie(row, after_units, tie) < std::tie(other.row, other.after_units, other.tie);
  }
};

void sort(std::vector<Entry>& entries) { std::stable_sort(entries.begin(), entries.end()); }

}  // namespace

// A negative height counts as a great one.
bool feature_stands(i8 height) { return static_cast<u8>(height) >= standing_height; }

// Counts whole plots from the view's edge, not the map's. With plots of 16 and a view top of 40,
// pixel 55 gives 2 + 15 / 16 = 2, not 3.
i32 unit_draw_row(i32 y, i32 view_top) { return view_top / plot_size + ((y >> 16) - view_top) / plot_size; }

void plan_battlefield_draws(std::span<const FeatureDrawSite> features, std::span<const UnitDrawSite> units,
                            i32 view_top, BattlefieldDrawPlan& plan) {
  thread_local std::vector<Entry> flat, standing, others;
  flat.clear();
  standing.clear();
  others.clear();
  for (u32 i = 0; i < features.size(); ++i) {
    const FeatureDrawSite& site = features[i];
    (feature_stands(site.height) ? standing : flat).push_back({site.y, true, site.x, {BattlefieldDraw::feature, i}});
  }
  for (u32 i = 0; i < units.size(); ++i) {
    const UnitDrawSite& site = units[i];
    const bool among_features = (site.draw_class & 3) == 1;
    (among_features ? standing : others)
        .push_back({unit_draw_row(site.y, view_top), false, static_cast<i32>(i), {BattlefieldDraw::unit, i}});
  }
  for (auto* entries : {&flat, &standing, &others}) sort(*entries);

  plan.flat_features.clear();
  plan.interleaved.clear();
  plan.other_units.clear();
  for (const Entry& entry : flat) plan.flat_features.push_back(entry.draw.index);
  for (const Entry& entry : standing) plan.interleaved.push_back(entry.draw);
  for (const Entry& entry : others) plan.other_units.push_back(entry.draw.index);
}

}  // namespace zq::present::world_renderer
