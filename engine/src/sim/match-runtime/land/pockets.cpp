#include "sim/match-runtime/land/pockets.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/map/plots.h"

namespace zq::sim::match_runtime {

namespace {

constexpr i32 open_country = 20;  // plots around a site; ground that reaches so far is no pocket

struct Place {  // the top-left plot of a footprint like the builder's
  i32 x = 0, z = 0;
  bool operator==(const Place&) const = default;
};

Place place_of(const zq::Unit& unit) { return {unit.footprint_x, unit.footprint_z}; }

// A builder who needs ground to get out.
bool drives(const Match& match, const zq::Unit& unit) {
  const zq::UnitDef& type = match.world.unit_defs[unit.type_index];
  return unit.has_movement && !(type.unit_flags & unit_flag_can_fly) && (type.unit_flags & unit_flag_builder) &&
         match.inputs.type_fields[unit.type_index].metadata;
}

template <class Visit>
void for_each_beside(Place place, Visit&& visit) {
  for (const Place step : {Place{0, 1}, {1, 0}, {0, -1}, {-1, 0}}) visit(Place{place.x + step.x, place.z + step.z});
}

class Surroundings {
 public:
  Surroundings(const Match& match, const zq::Unit& builder, const ground_orders::OccupancyRectangle& site)
      : match_(match),
        limits_(*match.inputs.type_fields[builder.type_index].metadata),
        player_(builder.player_id),
        width_(builder.footprint_width),
        depth_(builder.footprint_depth),
        left_(site.x - width_),
        top_(site.z - depth_),
        right_(site.x + site.width),
        bottom_(site.z + site.depth) {}

  // Whether who drives once around the site meets obstacles in several places. If not, it can't cut anything off.
  bool site_may_close_a_way() const {
    const std::vector<Place> around = beside_site();
    bool before = free(around.back());
    i32 stretches = 0;
    for (const Place place : around) {
      const bool now = free(place);
      stretches += now && !before;
      before = now;
    }
    return stretches > 1;
  }

  void find_pockets() {
    ground_.resize(static_cast<std::size_t>(columns() * (bottom_ - top_ + 1 + 2 * open_country)));
    std::vector<std::vector<Place>> closed;
    bool open = false;
    for (const Place start : beside_site()) {
      if (ground_[index(start)] != Ground::unknown || !free(start)) continue;
      std::vector<Place> reached = reach(start);
      if (reached.empty()) {
        open = true;
      } else {
        closed.push_back(std::move(reached));
      }
    }
    // On an island, say, the largest part is where one would rather be.
    if (!open && !closed.empty()) {
      closed.erase(std::ranges::max_element(closed, {}, [](const auto& places) { return places.size(); }));
    }
    for (const auto& places : closed) {
      for (const Place place : places) ground_[index(place)] = Ground::pocket;
      inside_.insert(inside_.end(), places.begin(), places.end());
    }
    if (!inside_.empty()) planned_ = planned_sites(match_, player_);
  }

  std::vector<u16> builders_inside() const {
    std::vector<u16> found;
    for (const Place place : inside_) {
      const u16 unit = spatial_state::find_plot(match_.land->spatial_world, place.x, place.z)->ground_occupant.index;
      const zq::Unit& record = match_.state.units[unit];
      if (unit == 0 || record.player_id != player_ || !drives(match_, record)) continue;
      if (std::ranges::find(found, unit) == found.end()) found.push_back(unit);
    }
    return found;
  }

  bool shut_in(Place at) const { return in_view(at) && ground_[index(at)] == Ground::pocket; }

  // To the nearest place so far off the site where nobody stands or wants to build. It leads over the site, where
  // nothing stands yet, and past everybody but one.
  std::optional<Place> way_out(const zq::Unit& unit, i32 off_site, const zq::Unit* in_the_way) const {
    std::vector<Place> reached{place_of(unit)};
    if (!in_view(reached.front())) return {};  // he only reaches into the pocket
    std::vector<bool> seen(ground_.size());
    seen[index(reached.front())] = true;
    for (std::size_t i = 0; i < reached.size(); ++i) {
      const Place at = reached[i];
      if (plots_off_site(at) >= off_site && ground_[index(at)] != Ground::pocket && !taken(at)) return at;
      for_each_beside(at, [&](Place next) {
        if (!in_view(next) || seen[index(next)]) return;
        seen[index(next)] = true;
        if (free(next) && !(in_the_way && overlaps(next, ground_orders::occupancy_rectangle(*in_the_way)))) {
          reached.push_back(next);
        }
      });
    }
    return {};
  }

  // 0 beside it, less where a footprint would lie on it.
  i32 plots_off_site(Place at) const { return std::max({left_ - at.x, at.x - right_, top_ - at.z, at.z - bottom_}); }

 private:
  enum class Ground : u8 { unknown, seen, open, pocket };

  i32 columns() const { return right_ - left_ + 1 + 2 * open_country; }
  bool in_view(Place at) const { return plots_off_site(at) <= open_country; }
  std::size_t index(Place at) const {
    return static_cast<std::size_t>((at.z - top_ + open_country) * columns() + at.x - left_ + open_country);
  }

  std::vector<Place> beside_site() const {
    std::vector<Place> places;
    for (i32 x = left_; x < right_; ++x) places.push_back({x, top_});
    for (i32 z = top_; z < bottom_; ++z) places.push_back({right_, z});
    for (i32 x = right_; x > left_; --x) places.push_back({x, bottom_});
    for (i32 z = bottom_; z > top_; --z) places.push_back({left_, z});
    return places;
  }

  template <class Test>
  bool all_plots(Place at, Test&& test) const {
    for (i32 z = at.z; z < at.z + depth_; ++z) {
      for (i32 x = at.x; x < at.x + width_; ++x) {
        const spatial_state::Plot* const plot = spatial_state::find_plot(match_.land->spatial_world, x, z);
        if (!plot || !test(*plot)) return false;
      }
    }
    return true;
  }

  bool free(Place at) const {
    const i32 sea = match_.land->spatial_world.sea_level;
    return all_plots(at, [&](const spatial_state::Plot& plot) {
      const zq::Unit& occupant = match_.state.units[plot.ground_occupant.index];
      return !plot.blocking && (!plot.ground_occupant || occupant.has_movement) && land_allows(plot, limits_, sea);
    });
  }

  bool overlaps(Place at, const ground_orders::OccupancyRectangle& area) const {
    return at.x < area.x + area.width && area.x < at.x + width_ && at.z < area.z + area.depth && area.z < at.z + depth_;
  }

  bool taken(Place at) const {
    return !all_plots(at, [](const spatial_state::Plot& plot) { return !plot.ground_occupant; }) ||
           std::ranges::any_of(planned_, [&](const auto& site) { return overlaps(at, site); });
  }

  // All places that can be reached while something stands on the site; none when they lead to open country.
  std::vector<Place> reach(Place start) {
    std::vector<Place> reached, ahead{start};
    ground_[index(start)] = Ground::seen;
    bool open = false;
    while (!ahead.empty() && !open) {
      const Place at = ahead.back();  // the last first: straight on, and soon far away
      ahead.pop_back();
      reached.push_back(at);
      open = plots_off_site(at) == open_country;
      if (open) break;
      for_each_beside(at, [&](Place next) {
        Ground& ground = ground_[index(next)];
        open |= ground == Ground::open;
        if (plots_off_site(next) < 0 || ground != Ground::unknown || !free(next)) return;
        ground = Ground::seen;
        ahead.push_back(next);
      });
    }
    if (!open) return reached;
    for (const auto& places : {reached, ahead}) {
      for (const Place place : places) ground_[index(place)] = Ground::open;
    }
    return {};
  }

  const Match& match_;
  const data::unit_definitions::RuntimeDefinitionMetadata& limits_;
  u8 player_;
  i32 width_, depth_;                // of the builder
  i32 left_, top_, right_, bottom_;  // of the places beside the site
  std::vector<Ground> ground_;
  std::vector<Place> inside_;
  std::vector<ground_orders::OccupancyRectangle> planned_;
};

// Who flies needs no way out, but shuts in others: the first of them nearby tells where such units can go.
const zq::Unit* driver_for(const Match& match, const zq::Unit& builder, const ground_orders::OccupancyRectangle& site) {
  if (drives(match, builder)) return &builder;
  for (const zq::Unit& unit : player_units(match.world, match.world.players[builder.player_id])) {
    const i32 away = std::max(std::abs(unit.footprint_x - site.x), std::abs(unit.footprint_z - site.z));
    if (away <= open_country && (unit.state_flags & unit_state::in_play) && drives(match, unit)) return &unit;
  }
  return nullptr;
}

}  // namespace

std::vector<WayOut> ways_out_before_building(const Match& match, const zq::Unit& builder,
                                             const ground_orders::OccupancyRectangle& site) {
  const zq::Unit* const driver = driver_for(match, builder, site);
  if (!driver) return {};
  Surroundings around(match, *driver, site);
  const bool builder_drives = driver == &builder;
  const i32 off_site = around.plots_off_site(place_of(builder));
  const bool on_site = builder_drives && off_site < 0;  // on his own way out, where others stood
  if (!on_site && !around.site_may_close_a_way()) return {};
  around.find_pockets();
  const std::vector<u16> inside = around.builders_inside();
  const bool comes_out = on_site || std::ranges::find(inside, builder.index) != inside.end();
  const bool stands_outside = builder_drives && !comes_out;
  const i32 room = driver->footprint_width + 1;  // for one to pass

  const auto way_out = [&](const zq::Unit& unit, i32 least, const zq::Unit* in_the_way) -> std::optional<Place> {
    if (unit.type_index == driver->type_index) return around.way_out(unit, least, in_the_way);
    // He may be too wide for the gap, or drive where the first can't.
    Surroundings his(match, unit, site);
    his.find_pockets();
    if (!his.shut_in(place_of(unit))) return {};
    return his.way_out(unit, least, in_the_way);
  };
  std::vector<WayOut> ways;
  const auto send = [&](const zq::Unit& unit, i32 least, const zq::Unit* in_the_way) {
    const auto place = way_out(unit, least, in_the_way);
    if (!place) return false;
    ways.push_back(
        {unit.index,
         {middle_of_plots(place->x, unit.footprint_width), unit.y, middle_of_plots(place->z, unit.footprint_depth)}});
    return true;
  };
  if (comes_out) send(builder, inside.size() > 1 ? room : 0, nullptr);
  for (const u16 index : inside) {
    const zq::Unit& unit = match.state.units[index];
    if (index == builder.index || send(unit, room, stands_outside ? &builder : nullptr)) continue;
    // He may stand in the gap himself.
    if (stands_outside && off_site < room && way_out(unit, room, nullptr)) {
      send(builder, room, nullptr);
      break;
    }
  }
  return ways;
}

}  // namespace zq::sim::match_runtime
