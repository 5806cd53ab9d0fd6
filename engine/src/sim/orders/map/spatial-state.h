// Spatial state: who stands on which plot of the map, and who stands near whom.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/unit-ref.h"

namespace zq {
struct Player;
struct Unit;
}  // namespace zq

namespace zq::sim::spatial_state {

constexpr u8 yard_solid_mark = 2;  // in the flags of a plot: the solid part of a yard

// How well a plot, or a footprint with its ring, can be driven over.
namespace passage {
constexpr u8 closed = 0, bad = 1, unmapped = 2, good = 3;  // only a search for a way says `unmapped`
}

struct Plot {
  UnitRef ground_occupant{}, air_occupant{};
  u8 plot_flags = 0;                   // as `MapPlot::flags`, with `yard_solid_mark`
  u8 height_high = 0, height_low = 0;  // of the four corners
  u8 blocking = 0;
  // The feature that lies here.
  u8 has_metal = 0, geothermal = 0, indestructible = 0;
  u8 plot_metal = 0;
  u16 feature = 0xFFFF;
  u8 dx = 0, dy = 0;  // back to the feature's first plot
  u8 feature_height = 0;
  f32 feature_metal = 0;
};

struct Bucket {  // 8 x 8 plots
  u8 height = 0, neighbourhood_height = 0;
  u8 edges = 0;    // top, bottom, left, right
  UnitRef head{};  // first unit of its chain
};

// What the map keeps of a unit beside the unit's own record.
struct Unit {
  zq::Unit* record = nullptr;
  u8 in_bucket = 0;
  u64 bucket = 0;
  u8 bucket_on_grid = 0;
  UnitRef next{};           // in the chain of its bucket; who is carried is in none
  u32 footprint_stamp = 0;  // tick at which a mobile unit last took or left its plots

  // Of its type and facing.
  u8 mobile = 0;
  std::span<const u8> yard;  // one byte for each plot of the footprint
  u8 max_slope = 0, max_water_slope = 0;
  i16 max_water_depth = 0, min_water_depth = 0;
  u8 bmcode = 0;
};

inline constexpr u32 changed_plot_capacity = 4096;

struct World {
  u32 width = 0, height = 0;  // in plots
  std::vector<Plot> plots;
  std::vector<u32> changed_plots;  // at most 4096; then `changes_overflowed`
  bool changes_overflowed = false;
  u32 columns = 0, rows = 0;
  std::vector<Bucket> buckets;
  Bucket off_grid{0, 0, 31, 0};
  std::vector<Unit> units;  // record n belongs to unit n
  std::span<const zq::Player> players;
  u32 tick = 0;
  u8 sea_level = 0;
};

enum class Error : u8 { none = 0, world = 1, unit = 2, chain = 3, bucket = 4, yard = 5 };

struct CellClassifier : MoveClass {
  u32 stamp_threshold = 0;
};

struct PlotPair {
  i16 x = 0, z = 0;
};

struct Host {  // is told when footprints change
  virtual ~Host() = default;
  virtual void refresh_plot_height_range(PlotPair origin, PlotPair size) = 0;
  virtual void notify_footprint_changed(PlotPair origin, PlotPair size) = 0;
  virtual void notify_object_footprint_removed(Unit& unit, u32 previous_stamp) = 0;
};

Error occupy(Plot& plot, bool second_layer, Unit& unit, World& world);
// The one that its record names, whether the unit is in its chain or not; none for a number outside the map.
Bucket* recorded_bucket(const Unit& unit, World& world);
Error move_bucket(Unit& unit, std::optional<u64> bucket, World& world);
Error bucket_unlink(Bucket& bucket, Unit& unit, World& world);
void bucket_push_front(Bucket& bucket, Unit& unit);
Error register_unit(Unit& unit, World& world, Host& host);
Error update_occupancy(Unit& unit, World& world);
bool can_change_yard(const Unit& unit, bool open, const World& world);
bool change_yard(Unit& unit, bool open, World& world, Host& host);
bool can_unload_at(const Unit& unit, i32 x, i32 z, bool check, bool dry_land, const World& world);

struct OccupyAnswer {
  u8 judged = 0, allowed = 0;
};
OccupyAnswer can_occupy(const Unit& unit, u16 unit_number, PlotPair origin, u8 layer, const World& world);

bool rectangles_overlap(PlotPair a, PlotPair a_size, PlotPair b, PlotPair b_size);
using Visitor = Error (*)(void* user, Unit& unit);
Error visit_overlapping_units(PlotPair origin, PlotPair size, World& world, Visitor visitor, void* user);
Error refresh_footprint_occupancy(Unit& unit, World& world, Host& host);
Error remove_occupancy(Unit& unit, World& world, Host& host);
Error remove_unit(Unit& unit, World& world, Host& host);
u8 footprint_build_height(i16 width, i16 depth, std::span<const u8> yard, i8 offset, i32 x, i32 z, const World& world);
Bucket& unit_bucket(World& world, const Unit& unit);
void build_buckets(World& world);
u8 classify_movement_plot(const CellClassifier& classifier, i32 x, i32 z, const World& world);
u8 classify_movement_cell(const CellClassifier& classifier, i32 x, i32 z, const World& world);

}  // namespace zq::sim::spatial_state
