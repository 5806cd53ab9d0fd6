#include "sim/match-runtime/land/closed-ways.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/orders/map/plots.h"

namespace zq::sim::match_runtime {

namespace {

enum class Ground : u8 { free, taken, wall };

// Units that move are no obstacle: they make way.
bool stands_there(const Match& match, const spatial_state::Plot& plot) {
  const u16 occupant = plot.ground_occupant.index;
  return plot.blocking || (occupant != 0 && (match.state.units[occupant].state_flags & unit_state::structure));
}

// Floods the map from where the unit stands, past as few things as can be.
class WayPast {
 public:
  WayPast(const Match& match, const zq::Unit& unit, const FixedVec3& place)
      : map_(match.land->spatial_world),
        unit_(unit),
        place_x_(first_plot(place.x, unit.footprint_width)),
        place_z_(first_plot(place.z, unit.footprint_depth)),
        first_thing_(map_.plots.size(), unseen) {
    const auto& limits = *match.inputs.type_fields[unit.type_index].metadata;
    const auto judge = [&](const spatial_state::Plot& plot) {
      const bool stays = plot.blocking && (plot.indestructible || plot.feature == feature_word::blocked);
      if (stays || !land_allows(plot, limits, map_.sea_level)) return Ground::wall;
      return stands_there(match, plot) ? Ground::taken : Ground::free;
    };
    ground_.reserve(map_.plots.size());
    for (const spatial_state::Plot& plot : map_.plots) ground_.push_back(judge(plot));
  }

  std::optional<FixedVec3> first_thing() {
    visit(unit_.footprint_x, unit_.footprint_z, none);
    while (!reached_.empty() || !behind_.empty()) {
      if (reached_.empty()) std::swap(reached_, behind_);
      const auto [x, z, thing] = reached_.back();
      reached_.pop_back();
      if (is_near(x, z)) return thing == none ? std::nullopt : std::optional{middle_of(thing)};
      for (const auto& [dx, dz] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) visit(x + dx, z + dz, thing);
    }
    return {};
  }

 private:
  static constexpr u32 unseen = 0xFFFFFFFF, none = unseen - 1;
  struct Cell {
    i32 x, z;
    u32 thing;  // the plot of the first on the way there
  };

  u32 plot(i32 x, i32 z) const { return static_cast<u32>(z) * map_.width + static_cast<u32>(x); }
  FixedVec3 middle_of(u32 plot) const {
    return {middle_of_plots(static_cast<i32>(plot % map_.width), 1), 0,
            middle_of_plots(static_cast<i32>(plot / map_.width), 1)};
  }
  bool is_near(i32 x, i32 z) const {
    constexpr i32 near = 12;  // plots
    return std::max(std::abs(x - place_x_), std::abs(z - place_z_)) <= near;
  }

  void visit(i32 x, i32 z, u32 thing) {
    if (x < 0 || z < 0 || x + unit_.footprint_width > static_cast<i32>(map_.width) ||
        z + unit_.footprint_depth > static_cast<i32>(map_.height) || first_thing_[plot(x, z)] != unseen) {
      return;
    }
    u32 taken = none;
    for (i32 row = z; row < z + unit_.footprint_depth; ++row) {
      for (i32 column = x; column < x + unit_.footprint_width; ++column) {
        if (ground_[plot(column, row)] == Ground::wall) return;
        if (ground_[plot(column, row)] == Ground::taken) taken = plot(column, row);
      }
    }
    first_thing_[plot(x, z)] = thing != none ? thing : taken;
    (taken == none ? reached_ : behind_).push_back({x, z, first_thing_[plot(x, z)]});
  }

  const spatial_state::World& map_;
  const zq::Unit& unit_;
  i32 place_x_, place_z_;
  std::vector<Ground> ground_;
  std::vector<u32> first_thing_;
  std::vector<Cell> reached_, behind_;
};

}  // namespace

std::optional<FixedVec3> what_closes_way(Match& match, const zq::Unit& unit, const FixedVec3& place) {
  return WayPast(match, unit, place).first_thing();
}

bool still_closed(const Match& match, const FixedVec3& at) {
  const spatial_state::Plot* const plot =
      spatial_state::find_plot(match.land->spatial_world, plot_of(at.x), plot_of(at.z));
  return plot && stands_there(match, *plot);
}

std::optional<FixedVec3> closed_way_of(const Match& match, u16 unit) {
  const RuntimeOrder* const order = runtime_order(match, match.unit_views[unit].queue.primary);
  if (!order || !(order->pending_events & way_closed)) return {};
  return FixedVec3{order->anchor_x * 65536, 0, order->anchor_z * 65536};
}

}  // namespace zq::sim::match_runtime
