#include "sim/match-runtime/land/closed-ways.h"

#include <deque>
#include <optional>
#include <utility>
#include <vector>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/orders/map/plots.h"
#include "sim/orders/routes/ground-orders.h"

namespace zq::sim::match_runtime {

namespace {

enum class Ground : u8 { free, taken, wall };

// Units that move are no obstacle: they make way.
bool stands_there(const Match& match, const spatial_state::Plot& plot) {
  const u16 occupant = plot.ground_occupant.index;
  return plot.blocking || (occupant != 0 && (match.state.units[occupant].state_flags & unit_state::structure));
}

// Floods the map from around the place, past as few things as can be, until it comes to the unit. Most places that
// nobody reaches lie on small islands and hills.
class WayBack {
 public:
  WayBack(const Match& match, const zq::Unit& unit)
      : match_(match),
        map_(match.land->spatial_world),
        unit_(unit),
        limits_(*match.inputs.type_fields[unit.type_index].metadata),
        seen_(map_.plots.size()) {}

  // Whether the land ever lets the unit come so near to the place. Only small islands and hills are known not to. Those
  // are looked over once, however many places are asked for.
  bool comes_near(const FixedVec3& place, i32 distance) {
    constexpr i32 small = 4000;                        // plots
    const i32 around = distance * 7 / 10 / plot_size;  // the corners are in range, too
    effort_ -= around * around;
    if (effort_ <= 0) return false;
    const std::vector<bool> cut_off = seen_;
    begin_around(place, around);
    for (i32 i = 0; i < small; ++i, --effort_) {
      if (reached_.empty()) std::swap(reached_, behind_);
      if (reached_.empty()) return false;
      if (is_unit(go_on())) break;
    }
    seen_ = cut_off;
    reached_.clear();
    behind_.clear();
    return true;
  }

  // The middle of the last thing on the way, which is the first for the unit. The way begins on the nearest ground to
  // the place that is no small clearing, and behind a building that stands there. Who is near already doesn't wait.
  std::optional<FixedVec3> last_thing(const FixedVec3& place) {
    constexpr i32 widest = 12;             // plots
    constexpr std::size_t clearing = 400;  // plots
    std::size_t free = 0;
    if (is_built_on(place)) begin_behind(place);
    for (i32 around = 0; around <= widest && free < clearing; ++around) {
      begin_around(place, around);
      for (; !reached_.empty(); ++free) {
        if (const Cell cell = go_on(); is_unit(cell)) return {};
      }
    }
    const u32 away = base::game_math::distance(place.x - unit_.x, place.z - unit_.z);
    if (free < clearing && away <= ground_orders::far_off * whole) return {};
    while (!behind_.empty()) {
      std::swap(reached_, behind_);
      while (!reached_.empty()) {
        if (const Cell cell = go_on(); is_unit(cell)) return middle_of(cell.thing);
      }
    }
    return {};
  }

 private:
  static constexpr u32 none = 0xFFFFFFFF, wall = none - 1;
  struct Cell {
    i32 x, z;
    u32 thing;  // a plot of the last on the way there
  };

  bool is_built_on(const FixedVec3& place) const {
    const spatial_state::Plot* const plot = spatial_state::find_plot(map_, plot_of(place.x), plot_of(place.z));
    return plot && plot->ground_occupant && stands_there(match_, *plot);
  }

  // With the ground around the building that the unit doesn't soon come to.
  void begin_behind(const FixedVec3& place) {
    constexpr i32 around = 6, soon = 2000;  // plots
    visit(unit_.footprint_x, unit_.footprint_z, none);
    for (i32 i = 0; i < soon && !reached_.empty(); ++i) go_on();
    reached_.clear();
    begin_around(place, around);
    behind_.clear();
    seen_.assign(seen_.size(), false);
    for (const Cell& cell : reached_) seen_[plot(cell.x, cell.z)] = true;
  }

  // With wherever the unit can stand.
  void begin_around(const FixedVec3& place, i32 around) {
    const i32 column = first_plot(place.x, unit_.footprint_width), row = first_plot(place.z, unit_.footprint_depth);
    for (i32 z = row - around; z <= row + around; ++z) {
      for (i32 x = column - around; x <= column + around; ++x) {
        if (inside(x, z) && !seen_[plot(x, z)] && thing_on(x, z) == none) visit(x, z, none);
      }
    }
  }

  Cell go_on() {
    const Cell cell = reached_.front();
    reached_.pop_front();
    for (i32 z = cell.z - 1; z <= cell.z + 1; ++z) {
      for (i32 x = cell.x - 1; x <= cell.x + 1; ++x) visit(x, z, cell.thing);
    }
    return cell;
  }

  bool is_unit(const Cell& cell) const { return cell.x == unit_.footprint_x && cell.z == unit_.footprint_z; }

  bool inside(i32 x, i32 z) const {
    return x >= 0 && z >= 0 && x + unit_.footprint_width <= static_cast<i32>(map_.width) &&
           z + unit_.footprint_depth <= static_cast<i32>(map_.height);
  }

  u32 plot(i32 x, i32 z) const { return static_cast<u32>(z) * map_.width + static_cast<u32>(x); }
  FixedVec3 middle_of(u32 plot) const {
    return {middle_of_plots(static_cast<i32>(plot % map_.width), 1), 0,
            middle_of_plots(static_cast<i32>(plot / map_.width), 1)};
  }

  Ground ground(const spatial_state::Plot& plot) const {
    const bool stays = plot.blocking && (plot.indestructible || plot.feature == feature_word::blocked);
    if (stays || !land_allows(plot, limits_, map_.sea_level)) return Ground::wall;
    return stands_there(match_, plot) ? Ground::taken : Ground::free;
  }

  // A plot of what the unit would have to stand on; `wall` where nothing can be done.
  u32 thing_on(i32 x, i32 z) const {
    u32 taken = none;
    for (i32 row = z; row < z + unit_.footprint_depth; ++row) {
      for (i32 column = x; column < x + unit_.footprint_width; ++column) {
        const Ground here = ground(map_.plots[plot(column, row)]);
        if (here == Ground::wall) return wall;
        if (here == Ground::taken) taken = plot(column, row);
      }
    }
    return taken;
  }

  void visit(i32 x, i32 z, u32 thing) {
    if (!inside(x, z) || seen_[plot(x, z)]) return;
    seen_[plot(x, z)] = true;
    const u32 here = thing_on(x, z);
    if (here == none) {
      reached_.push_back({x, z, thing});
    } else if (here != wall) {
      behind_.push_back({x, z, here});
    }
  }

  const Match& match_;
  const spatial_state::World& map_;
  const zq::Unit& unit_;
  const data::unit_definitions::RuntimeDefinitionMetadata& limits_;
  std::vector<bool> seen_;
  i32 effort_ = 30000;  // plots that all questions together may take
  std::deque<Cell> reached_, behind_;
};

}  // namespace

std::function<bool(const zq::Unit&)> whom_it_reaches(const Match& match, const zq::Unit& unit) {
  const auto* const gun = match.arms->unit_weapons[unit.index].bound[0];
  if (!match.inputs.type_fields[unit.type_index].metadata || !gun || gun->id == 0) {
    return [](const zq::Unit&) { return true; };
  }
  return [way = WayBack(match, unit), range = gun->range](const zq::Unit& enemy) mutable {
    return way.comes_near(enemy.place(), range);
  };
}

bool finds_way_closed(const Match& match, const zq::Unit& unit, RuntimeOrder& order) {
  if (!waits_for_way(match, order)) {
    const auto closed = WayBack(match, unit).last_thing(order.position);
    if (!closed) return false;
    order.anchor_x = static_cast<i16>(closed->x >> 16);
    order.anchor_z = static_cast<i16>(closed->z >> 16);
  }
  order.leash = match.world.game_tick;  // which moves have not, and which saved games keep
  return true;
}

u32 closed_until(const RuntimeOrder& order) {
  return order.kind == data::mission_types::move_ground ? static_cast<u32>(order.leash) : 0;
}

bool waits_for_way(const Match& match, const RuntimeOrder& order) {
  const spatial_state::Plot* const plot =
      spatial_state::find_plot(match.land->spatial_world, order.anchor_x / plot_size, order.anchor_z / plot_size);
  return closed_until(order) != 0 && plot && stands_there(match, *plot);
}

}  // namespace zq::sim::match_runtime
