// Spatial state: taking plots, leaving them, and finding neighbours.
#include "sim/orders/map/spatial-state.h"

#include <algorithm>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/orders/map/plots.h"

namespace zq::sim::spatial_state {

namespace {

using namespace data::unit_definitions;  // the bits of yard maps

using script_mark::yard_open;

// The functions below index plots and buckets by row and column without further checks, so the
// sizes must match. There must also be a unit at place 0, which no real unit uses.
bool consistent(const World& world) {
  return world.plots.size() == std::size_t{world.width} * world.height &&
         world.buckets.size() == std::size_t{world.columns} * world.rows && !world.units.empty();
}

bool valid(const Unit& unit, const World& world) {
  // The place follows from the address, so the unit has to be the element in world.units itself; a
  // copy of it fails.
  const auto place = static_cast<std::size_t>(&unit - world.units.data());
  return place != 0 && place < world.units.size() && unit.record && unit.record->index == place;
}

// The world is judged first, and a unit is looked at only once its world holds together.
Error check(const Unit& unit, const World& world) {
  return !consistent(world) ? Error::world : valid(unit, world) ? Error::none : Error::unit;
}

// Checks no bounds: a caller must have tested the area with inside or on_grid, or the single plot
// by itself.
Plot& plot_at(World& world, i32 x, i32 z) {
  return world.plots[static_cast<std::size_t>(z) * world.width + static_cast<std::size_t>(x)];
}
const Plot& plot_at(const World& world, i32 x, i32 z) {
  return world.plots[static_cast<std::size_t>(z) * world.width + static_cast<std::size_t>(x)];
}

struct Area {  // in plots
  i32 x, z, width, depth;
};
Area footprint(const Unit& unit) {
  const zq::Unit& record = *unit.record;
  return {record.footprint_x, record.footprint_z, record.footprint_width, record.footprint_depth};
}

// The last column and row have no heights of their own and are never stood on.
bool inside(const Area& a, const World& world) {
  // The strict comparison keeps the last column and row free: on a map 64 wide, a unit 2 wide may
  // start at column 61 but not at 62.
  return a.x >= 0 && a.z >= 0 && a.x + a.width < static_cast<i32>(world.width) &&
         a.z + a.depth < static_cast<i32>(world.height);
}
// Looser than inside, as it lets an area end exactly at the edge. It serves for giving up and
// updating plots, where the question is only whether the plots exist.
bool on_grid(const Area& a, const World& world) {
  return a.x >= 0 && a.z >= 0 && a.x + a.width <= static_cast<i32>(world.width) &&
         a.z + a.depth <= static_cast<i32>(world.height);
}

// Calls `visit` with each plot, row by row, until it answers false.
template <class World, class Visit>
bool each_plot(const Area& area, World& world, Visit&& visit) {
  // The number passed along counts within the area, not the map, and so matches the place in a
  // yard map: in an area 3 wide, column 1 of row 2 is number 7.
  for (i32 z = 0; z < area.depth; ++z) {
    for (i32 x = 0; x < area.width; ++x) {
      if (!visit(plot_at(world, area.x + x, area.z + z), static_cast<std::size_t>(z * area.width + x))) return false;
    }
  }
  return true;
}

// A building whose yard map is left out takes its plots as units do.
bool takes_by_yard(const Unit& unit) { return unit.record->state_flags & unit_state::structure && !unit.yard.empty(); }

// Has to hold before yard is indexed by the number that each_plot passes, since that access has no
// check.
bool yard_fits(const Unit& unit) {
  const Area area = footprint(unit);
  return static_cast<std::size_t>(area.width * area.depth) == unit.yard.size();
}
bool yard_stands_open(const Unit& unit) { return unit.record->activation_extra & yard_open; }
// A yard map has one bit for plots held while open and one for plots held while closed; a plot may
// have both or neither.
u8 taken_bit(bool open) { return open ? yard_occupied_open : yard_occupied_closed; }

void note_change(const Plot& plot, World& world) {
  const auto index = static_cast<std::size_t>(&plot - world.plots.data());
  if (index >= world.plots.size()) return;
  // The list never grows past its capacity. Once changes_overflowed is set the list is incomplete,
  // and more plots have changed than it names.
  if (world.changed_plots.size() < changed_plot_capacity) {
    world.changed_plots.push_back(static_cast<u32>(index));
  } else {
    world.changes_overflowed = true;
  }
}

void leave(Plot& plot, UnitRef Plot::*layer, const Unit& unit, World& world) {
  // A unit whose claim was turned down may stand on a plot held by another, which must keep it.
  if ((plot.*layer).index != unit.record->index) return;
  plot.*layer = no_unit;
  note_change(plot, world);
}

PlotPair corner(const Unit& unit) { return {unit.record->footprint_x, unit.record->footprint_z}; }
PlotPair size(const Unit& unit) { return {unit.record->footprint_width, unit.record->footprint_depth}; }

void tell_height_change(const Unit& unit, Host& host) {
  const PlotPair at = corner(unit), plots = size(unit);
  // The range is one plot wider on every side: a building of 2 x 2 at 10, 10 reports 4 x 4 from 9,
  // 9.
  host.refresh_plot_height_range({static_cast<i16>(at.x - 1), static_cast<i16>(at.z - 1)},
                                 {static_cast<i16>(plots.x + 2), static_cast<i16>(plots.z + 2)});
}

bool moved_elsewhere(const zq::Unit& unit, const World& world) {
  // Owners count from 1, so owner 1 is the first player in the list.
  const zq::Player* const owner = base::find_at(world.players, unit.owner_ref - 1);
  return owner && owner->active != 0 && owner->controller == controller::remote;
}

// Units of a bucket are chained here, those of a carrier in their own records.
UnitRef next_of(const Unit& unit) {
  // Carried units are not in a bucket's chain, so following next for them would leave the
  // carrier's list.
  const zq::Unit& record = *unit.record;
  if (record.carried_by == no_unit) return unit.next;
  return record.next_carried;
}

// Fits update_occupancy to the visitor's signature; the world travels as the user pointer.
Error retry(void* world, Unit& unit) { return update_occupancy(unit, *static_cast<World*>(world)); }

i32 slope(const Plot& plot) { return plot.height_high - plot.height_low; }

bool depth_allows(const Plot& plot, i32 sea_level, i32 deepest, i32 shallowest) {
  // With sea level 100, deepest 20 and shallowest 5, the lowest corner must be at 80 or above and
  // the highest at 95 or below. A shallowest below 0 therefore allows ground above the sea.
  return plot.height_low >= sea_level - deepest && sea_level - shallowest >= plot.height_high;
}

}  // namespace

// --- Plots ---

Error occupy(Plot& plot, bool second_layer, Unit& unit, World& world) {
  // Noted before the claim is decided, so a plot may be listed although its occupant stays the
  // same.
  note_change(plot, world);
  UnitRef& occupant = second_layer ? plot.air_occupant : plot.ground_occupant;
  if (occupant) {
    const Unit* const held_by = base::find_at(world.units, occupant.index);
    if (!held_by) return Error::unit;
    zq::Unit& holder = *held_by->record;
    // Normally the holder keeps the plot. The two flags record the dispute: overlapped tells the
    // holder that someone waits, and wants_plots lets the other claim again once update_occupancy
    // runs for it. Losing the plot is no error.
    if (!moved_elsewhere(holder, world)) {
      holder.state_flags |= unit_state::overlapped;
      unit.record->state_flags |= unit_state::wants_plots;
      return Error::none;
    }
    holder.state_flags |= unit_state::wants_plots;  // what another machine says of its place comes late
    unit.record->state_flags |= unit_state::overlapped;
  }
  occupant = {unit.record->index};
  return Error::none;
}

// --- Buckets ---

Bucket* recorded_bucket(const Unit& unit, World& world) {
  // The number in unit.bucket means something only while bucket_on_grid is set.
  if (!unit.bucket_on_grid) return &world.off_grid;
  return base::find_at(world.buckets, unit.bucket);
}

void bucket_push_front(Bucket& bucket, Unit& unit) {
  // Overwrites the unit's link, so the unit must already be out of any other chain.
  unit.next = bucket.head;
  bucket.head = {unit.record->index};
}

Error bucket_unlink(Bucket& bucket, Unit& unit, World& world) {
  // Holds the address of the link that leads to the unit, so the head and a link in the middle are
  // changed in the same way.
  UnitRef* link = &bucket.head;
  // The chain can't be longer than the number of units; the limit ends the walk if the links form
  // a ring.
  for (std::size_t steps = 0; steps <= world.units.size(); ++steps) {
    if (link->index == unit.record->index) {
      *link = unit.next;
      unit.next = no_unit;
      return Error::none;
    }
    Unit* const other = *link ? base::find_at(world.units, link->index) : nullptr;
    if (!other) return Error::chain;
    link = &other->next;
  }
  return Error::chain;
}

// No bucket means the list of units off the grid. All checks come before the unit is pushed, so on
// an error its recorded bucket is unchanged.
Error move_bucket(Unit& unit, std::optional<u64> bucket, World& world) {
  if (bucket && *bucket >= world.buckets.size()) return Error::bucket;
  if (unit.in_bucket && unit.bucket_on_grid == bucket.has_value() && (!bucket || unit.bucket == *bucket)) {
    return Error::none;
  }
  // A carried unit is chained by its carrier's records, so only its recorded place changes here.
  if (unit.record->carried_by == no_unit) {
    if (unit.in_bucket) {
      Bucket* const old = recorded_bucket(unit, world);
      if (!old) return Error::bucket;
      // Must come before the push, which overwrites the link that the old chain still needs.
      if (const Error error = bucket_unlink(*old, unit, world); error != Error::none) return error;
    }
    bucket_push_front(bucket ? world.buckets[*bucket] : world.off_grid, unit);
  }
  unit.bucket_on_grid = bucket.has_value();
  unit.bucket = bucket.value_or(0);
  unit.in_bucket = 1;
  return Error::none;
}

Bucket& unit_bucket(World& world, const Unit& unit) {
  if (unit.in_bucket) {
    Bucket* const bucket = recorded_bucket(unit, world);
    return bucket ? *bucket : world.off_grid;
  }
  // Used for units not registered yet. A negative position becomes a very large number in the
  // cast, fails the comparison and so ends off the grid.
  const auto column = static_cast<u32>(unit.record->x >> bucket_shift),
             row = static_cast<u32>(unit.record->z >> bucket_shift);
  return column < world.columns && row < world.rows ? world.buckets[std::size_t{row} * world.columns + column]
                                                    : world.off_grid;
}

// Replaces all buckets and empties the chains, so it has to run before units are registered. It
// reads the sea level and the heights of the plots, which must be set by then.
void build_buckets(World& world) {
  world.off_grid.head = no_unit;
  world.off_grid.edges = 31;
  // Rounds up so that a partly filled bucket covers the rest: 65 plots make 9 columns.
  world.columns = (world.width + 7) / 8;
  world.rows = (world.height + 7) / 8;
  world.buckets.assign(std::size_t{world.columns} * world.rows, {});
  const auto at = [&](u32 column, u32 row) -> Bucket& {
    return world.buckets[std::size_t{row} * world.columns + column];
  };
  for (u32 row = 0; row < world.rows; ++row) {
    for (u32 column = 0; column < world.columns; ++column) {
      Bucket& bucket = at(column, row);
      // Starting from sea level means that a bucket over deep water counts as high as the surface.
      bucket.height = world.sea_level;
      // One bit for each side of the map: 1 for the first row, 2 for the last, 4 for the first
      // column and 8 for the last. A bucket in the first corner of a larger map gets 1 + 4 = 5.
      bucket.edges = static_cast<u8>((row == 0) | (row + 1 == world.rows) << 1 | (column == 0) << 2 |
                                     (column + 1 == world.columns) << 3);
    }
  }
  for (u32 z = 0; z < world.height; ++z) {
    for (u32 x = 0; x < world.width; ++x) {
      u8& height = at(x >> plots_of_bucket_shift, z >> plots_of_bucket_shift).height;
      height = std::max(height, world.plots[std::size_t{z} * world.width + x].height_high);
    }
  }
  for (u32 row = 0; row < world.rows; ++row) {
    for (u32 column = 0; column < world.columns; ++column) {
      u8 highest = 0;
      // Takes the bucket and its up to eight neighbours, and needs the heights of all buckets
      // finished, hence the separate pass. The test for row 0 keeps the unsigned subtraction from
      // wrapping round.
      for (u32 r = row == 0 ? 0 : row - 1; r <= std::min(row + 1, world.rows - 1); ++r) {
        for (u32 c = column == 0 ? 0 : column - 1; c <= std::min(column + 1, world.columns - 1); ++c) {
          highest = std::max(highest, at(c, r).height);
        }
      }
      at(column, row).neighbourhood_height = highest;
    }
  }
}

// --- Coming, staying, leaving ---

Error register_unit(Unit& unit, World& world, Host& host) {
  if (const Error error = check(unit, world); error != Error::none) return error;
  // The stamp tells classify how recently the unit moved.
  if (unit.mobile) unit.footprint_stamp = world.tick;
  const Area area = footprint(unit);
  std::optional<u64> bucket;
  // The bucket follows from the unit's position, not from the corner of its footprint. A unit that
  // isn't wholly inside gets no bucket on the grid.
  if (inside(area, world)) {
    const auto column = static_cast<u32>(unit.record->x >> bucket_shift),
               row = static_cast<u32>(unit.record->z >> bucket_shift);
    if (column >= world.columns || row >= world.rows) return Error::bucket;
    bucket = u64{row} * world.columns + column;
  }
  // Off the grid the work ends here without an error: the unit is listed but takes no plots.
  if (const Error error = move_bucket(unit, bucket, world); error != Error::none || !bucket) return error;

  Error result = Error::none;
  if (!takes_by_yard(unit)) {
    const u32 layer = unit.record->state_flags & unit_state::layer_mask;
    // A unit that is neither on the ground nor in the air is listed in its bucket without holding
    // plots.
    if (layer != unit_state::on_ground && layer != unit_state::in_air) return Error::none;
    each_plot(area, world, [&](Plot& plot, std::size_t) {
      result = occupy(plot, layer == unit_state::in_air, unit, world);
      return result == Error::none;
    });
    // The host hears of footprints only for structures here, whether or not they have a yard map.
    if (!(unit.record->state_flags & unit_state::structure)) return result;
  } else {
    if (!yard_fits(unit)) return Error::yard;
    each_plot(area, world, [&](Plot& plot, std::size_t i) {
      // Which plots are claimed depends on whether the yard stands open, while the solid mark
      // below is set in either state.
      if (unit.yard[i] & taken_bit(yard_stands_open(unit))) result = occupy(plot, false, unit, world);
      if (unit.yard[i] & yard_solid) plot.plot_flags |= yard_solid_mark;
      return result == Error::none;
    });
  }
  if (result != Error::none) return result;
  tell_height_change(unit, host);
  host.notify_footprint_changed(corner(unit), size(unit));
  return Error::none;
}

Error update_occupancy(Unit& unit, World& world) {
  if (const Error error = check(unit, world); error != Error::none) return error;
  // Makes the call cheap and harmless for units that have no open claim, which the visits with
  // retry rely on.
  if (!(unit.record->state_flags & unit_state::wants_plots)) return Error::none;
  // Cleared before the plots are claimed, because occupy sets it again for each claim that is
  // turned down.
  unit.record->state_flags &= ~unit_state::wants_plots;
  const Area area = footprint(unit);
  if (!on_grid(area, world)) return Error::world;
  const bool by_yard = takes_by_yard(unit);
  if (by_yard && !yard_fits(unit)) return Error::yard;
  Error result = Error::none;
  each_plot(area, world, [&](Plot& plot, std::size_t i) {
    // Who stood here before, as a factory that changes hands does, has taken the mark along.
    if (by_yard && (unit.yard[i] & yard_solid)) plot.plot_flags |= yard_solid_mark;
    if (!by_yard) {
      result = occupy(plot, !unit.record->on_ground(), unit, world);
    } else if (unit.yard[i] & taken_bit(yard_stands_open(unit))) {
      result = occupy(plot, false, unit, world);
    } else {
      // Plots that the present state of the yard doesn't need are given up, which is how opening a
      // factory frees its way out.
      leave(plot, &Plot::ground_occupant, unit, world);
    }
    return result == Error::none;
  });
  return result;
}

bool can_change_yard(const Unit& unit, bool open, const World& world) {
  const Area area = footprint(unit);
  // A yard needs a free plot on all sides of it within the map, so footprints in the first column
  // or row are refused as well.
  if (!consistent(world) || !yard_fits(unit) || unit.yard.empty() || area.x <= 0 || area.z <= 0 ||
      !inside(area, world)) {
    return false;
  }
  return each_plot(area, world, [&](const Plot& plot, std::size_t i) {
    // Only plots that the new state would claim matter, and the building itself may already hold
    // them.
    return !(unit.yard[i] & taken_bit(open)) || !plot.ground_occupant ||
           plot.ground_occupant.index == unit.record->index;
  });
}

bool change_yard(Unit& unit, bool open, World& world, Host& host) {
  if (!can_change_yard(unit, open, world)) return false;
  unit.record->state_flags |= unit_state::wants_plots;
  u8& state = unit.record->activation_extra;
  // The state has to change before update_occupancy, which reads it to choose the plots to claim
  // and to leave.
  state = static_cast<u8>(open ? state | yard_open : state & ~yard_open);
  if (update_occupancy(unit, world) != Error::none) return false;
  host.notify_footprint_changed(corner(unit), size(unit));
  return true;
}

Error refresh_footprint_occupancy(Unit& unit, World& world, Host& host) {
  if (const Error error = check(unit, world); error != Error::none) return error;
  // With the flag set, the visit makes this unit claim its plots anew, and other units in the area
  // that still wait get their turn too.
  unit.record->state_flags |= unit_state::wants_plots;
  if (const Error error = visit_overlapping_units(corner(unit), size(unit), world, retry, &world);
      error != Error::none) {
    return error;
  }
  host.notify_footprint_changed(corner(unit), size(unit));
  return Error::none;
}

Error remove_occupancy(Unit& unit, World& world, Host& host) {
  if (const Error error = check(unit, world); error != Error::none) return error;
  const Area area = footprint(unit);
  // Beyond the edge units hold no plots, even when a carrier has just taken them from there.
  const bool beyond_edge =
      !unit.bucket_on_grid && (unit.in_bucket || (unit.record->carried_by != no_unit && !on_grid(area, world)));
  // A unit beyond the edge skips all work on plots, but the host is still told below.
  if (!beyond_edge) {
    if (!on_grid(area, world)) return Error::world;
    const u32 layer = unit.record->state_flags & unit_state::layer_mask;
    if (takes_by_yard(unit)) {
      if (!yard_fits(unit)) return Error::yard;
      each_plot(area, world, [&](Plot& plot, std::size_t i) {
        leave(plot, &Plot::ground_occupant, unit, world);
        // The mark belongs to the plot and not to its occupant, so it is cleared even where
        // another unit holds the plot.
        if (unit.yard[i] & yard_solid) plot.plot_flags &= static_cast<u8>(~yard_solid_mark);
        return true;
      });
      tell_height_change(unit, host);
    } else if (layer == unit_state::on_ground || layer == unit_state::in_air) {
      each_plot(area, world, [&](Plot& plot, std::size_t) {
        leave(plot, layer == unit_state::in_air ? &Plot::air_occupant : &Plot::ground_occupant, unit, world);
        return true;
      });
    }
    // The unit is still in its chain and would be visited below; with the flag left on it would
    // take back the plots it has just given up.
    unit.record->state_flags &= ~unit_state::wants_plots;
    // Set when another unit was turned down on these plots. Now that they are free, those that
    // wait may claim them.
    if (unit.record->state_flags & unit_state::overlapped) {
      unit.record->state_flags &= ~unit_state::overlapped;
      const Error error = visit_overlapping_units(corner(unit), size(unit), world, retry, &world);
      if (error != Error::none) return error;
    }
  }
  if (unit.mobile) {
    // The host is given the stamp from before this call, so it is kept before the new tick
    // replaces it.
    const u32 before = unit.footprint_stamp;
    unit.footprint_stamp = world.tick;
    host.notify_object_footprint_removed(unit, before);
  } else {
    host.notify_footprint_changed(corner(unit), size(unit));
  }
  return Error::none;
}

Error remove_unit(Unit& unit, World& world, Host& host) {
  // Runs while the unit is still registered, since remove_occupancy goes by the recorded bucket to
  // tell whether plots are held.
  if (const Error error = remove_occupancy(unit, world, host); error != Error::none) return error;
  if (unit.record->carried_by == no_unit && unit.in_bucket) {
    Bucket* const bucket = recorded_bucket(unit, world);
    if (!bucket) return Error::bucket;
    if (const Error error = bucket_unlink(*bucket, unit, world); error != Error::none) return error;
  }
  unit.in_bucket = 0;
  return Error::none;
}

// --- Neighbours ---

bool rectangles_overlap(PlotPair a, PlotPair a_size, PlotPair b, PlotPair b_size) {
  // Edges that touch don't overlap: a rectangle 2 wide at 0 and another at 2 are neighbours.
  return a.x < b.x + b_size.x && b.x < a.x + a_size.x && a.z < b.z + b_size.z && b.z < a.z + a_size.z;
}

Error visit_overlapping_units(PlotPair origin, PlotPair area, World& world, Visitor visitor, void* user) {
  const auto visit = [&](Unit& unit) {
    return rectangles_overlap(origin, area, corner(unit), size(unit)) ? visitor(user, unit) : Error::none;
  };
  // Visits a chain and, with `carried`, what its units carry.
  const auto visit_chain = [&](UnitRef head, const auto& each) {
    std::size_t steps = 0;
    for (UnitRef next = head; next;) {
      // The step limit catches a chain that runs in a ring, and the index test one that leads to
      // no unit.
      if (next.index >= world.units.size() || ++steps > world.units.size()) return Error::chain;
      Unit& unit = world.units[next.index];
      // Read before the visitor is called, as the visitor may move the unit to another chain.
      next = next_of(unit);
      if (const Error error = each(unit); error != Error::none) return error;
    }
    return Error::none;
  };
  // Units are listed by position while footprints reach into neighbouring buckets, so one more
  // bucket is searched on each side. For origin 20 and width 2 that is columns 1 to 3. Units off
  // the grid are not visited.
  const i32 first_column = std::max((origin.x >> plots_of_bucket_shift) - 1, 0);
  const i32 last_column =
      std::min(((origin.x + area.x) >> plots_of_bucket_shift) + 1, static_cast<i32>(world.columns) - 1);
  const i32 first_row = std::max((origin.z >> plots_of_bucket_shift) - 1, 0);
  const i32 last_row = std::min(((origin.z + area.z) >> plots_of_bucket_shift) + 1, static_cast<i32>(world.rows) - 1);
  for (i32 column = first_column; column <= last_column; ++column) {
    for (i32 row = first_row; row <= last_row; ++row) {
      const Bucket& bucket =
          world.buckets[static_cast<std::size_t>(row) * world.columns + static_cast<std::size_t>(column)];
      const Error error = visit_chain(bucket.head, [&](Unit& unit) {
        const UnitRef carried = unit.record->first_carried;
        const Error own = visit(unit);
        // A carrier comes before what it carries, and the search goes one level deep: units
        // carried by carried units are not visited.
        return own != Error::none ? own : visit_chain(carried, visit);
      });
      if (error != Error::none) return error;
    }
  }
  return Error::none;
}

// --- Questions ---

OccupyAnswer can_occupy(const Unit& unit, u16 unit_number, PlotPair origin, u8 layer, const World& world) {
  constexpr OccupyAnswer no{1, 0}, yes{1, 1}, not_judged{0, 0};
  if (!consistent(world)) return no;
  const Area area{origin.x, origin.z, unit.record->footprint_width, unit.record->footprint_depth};
  // In the air a unit may leave the map; on any other layer it may not.
  if (!inside(area, world)) return layer == unit_state::in_air ? yes : no;
  if (unit.bmcode == 0) return not_judged;
  if (layer != unit_state::on_ground) return yes;
  const i32 sea = world.sea_level;
  const bool free = each_plot(area, world, [&](const Plot& plot, std::size_t) {
    // Plots held by unit_number count as free, so a unit doesn't stand in its own way. Ground
    // steeper than max_slope still passes if its lowest corner is under water and max_water_slope
    // allows it.
    return !plot.blocking && (!plot.ground_occupant || plot.ground_occupant.index == unit_number) &&
           depth_allows(plot, sea, unit.max_water_depth, unit.min_water_depth) &&
           (slope(plot) <= unit.max_slope || (plot.height_low < sea && slope(plot) <= unit.max_water_slope));
  });
  return free ? yes : no;
}

bool can_unload_at(const Unit& unit, i32 x, i32 z, bool check_ground, bool dry_land, const World& world) {
  if (!consistent(world)) return false;
  const i32 width = unit.record->footprint_width, depth = unit.record->footprint_depth;
  // The position is turned into the first plot by the width of the footprint, so here x and z are
  // not plot numbers.
  const Area area{first_plot(x, width), first_plot(z, depth), width, depth};
  if (!inside(area, world)) return false;
  // Without the ground check, lying inside the map is enough.
  if (!check_ground) return true;
  // For dry land the greatest depth becomes 0, so no corner may be below sea level.
  const i32 sea = world.sea_level, deepest = dry_land && unit.max_water_depth > 0 ? 0 : unit.max_water_depth;
  return each_plot(area, world, [&](const Plot& plot, std::size_t) {
    const auto free = [&](UnitRef occupant) { return !occupant || occupant.index == unit.record->index; };
    // Stricter than can_occupy: both layers must be free, yard marks count as obstacles, and there
    // is no separate slope limit for water.
    return !plot.blocking && !(plot.plot_flags & yard_solid_mark) && free(plot.ground_occupant) &&
           free(plot.air_occupant) && depth_allows(plot, sea, deepest, unit.min_water_depth) &&
           slope(plot) <= unit.max_slope;
  });
}

u8 footprint_build_height(i16 width, i16 depth, std::span<const u8> yard, i8 offset, i32 x, i32 z, const World& world) {
  const Area area{x, z, width, depth};
  if (x <= 0 || z <= 0 || !inside(area, world) || !consistent(world)) return 0;
  std::optional<u8> lowest;
  each_plot(area, world, [&](const Plot& plot, std::size_t i) {
    // Without a yard map all plots count; a yard map that is too short leaves the remaining plots
    // out.
    if (yard.empty() || base::at_or(yard, i, 0) & yard_counts_for_height)
      lowest = std::min(lowest.value_or(255), plot.height_low);
    return true;
  });
  // Reached with no value when no plot counts, as for a building that floats; the sea level less
  // its offset is then the height.
  return lowest.value_or(static_cast<u8>(world.sea_level - offset));
}

// --- Movement classes ---

namespace {

using passage::closed, passage::bad, passage::good;

u8 classify(const CellClassifier& classifier, const Plot& plot, const World& world) {
  if (plot.blocking) return closed;
  if (plot.ground_occupant) {
    // Who has just moved will move on; who stands is an obstacle.
    const Unit* const occupant = base::find_at(world.units, plot.ground_occupant.index);
    // An occupant is passed over only if it can move and its stamp is at or after the threshold;
    // the ground under it is then judged as usual.
    if (!occupant || !occupant->mobile || occupant->footprint_stamp < classifier.stamp_threshold) return closed;
  }
  const i32 sea = world.sea_level;
  if (!depth_allows(plot, sea, classifier.max_water_depth, classifier.min_water_depth)) return closed;
  const bool wet = plot.height_low < sea;
  // Two limits make three grades: on dry ground with bad_slope 10 and max_slope 20, a slope of 8
  // is good, 15 is bad and 21 is closed.
  if (slope(plot) <= (wet ? classifier.bad_water_slope : classifier.bad_slope)) return good;
  return slope(plot) <= (wet ? classifier.max_water_slope : classifier.max_slope) ? bad : closed;
}

u8 classify_area(const CellClassifier& classifier, const Area& area, const World& world) {
  if (!inside(area, world)) return closed;
  u8 worst = good;
  each_plot(area, world, [&](const Plot& plot, std::size_t) {
    // Taking the smaller value works because the grades rise from closed to good; the search stops
    // at the first closed plot.
    worst = std::min(worst, classify(classifier, plot, world));
    return worst != closed;
  });
  return worst;
}

}  // namespace

u8 classify_movement_plot(const CellClassifier& classifier, i32 x, i32 z, const World& world) {
  // The casts turn negative places into very large numbers, so one comparison covers both edges.
  if (static_cast<u32>(x) >= world.width || static_cast<u32>(z) >= world.height || !consistent(world)) return closed;
  return classify(classifier, plot_at(world, x, z), world);
}

u8 classify_movement_cell(const CellClassifier& classifier, i32 x, i32 z, const World& world) {
  if (!consistent(world)) return closed;
  const i32 w = classifier.footprint_x, d = classifier.footprint_z;
  const u8 own = classify_area(classifier, {x, z, w, d}, world);
  // Only a good footprint can be lowered by its surroundings; bad or closed is already the answer.
  if (own != good) return own;
  // The four strips go round the footprint like a pinwheel and meet each plot of the ring once.
  // For 2 x 2 at 10, 10 they hold 3 plots each, 12 in all. At the edge of the map a strip falls
  // outside and makes the cell bad, not closed.
  for (const Area& strip : {Area{x - 1, z - 1, w + 1, 1}, Area{x + w, z - 1, 1, d + 1}, Area{x, z + d, w + 1, 1},
                            Area{x - 1, z, 1, d + 1}}) {
    if (classify_area(classifier, strip, world) != good) return bad;
  }
  return good;
}

}  // namespace zq::sim::spatial_state
