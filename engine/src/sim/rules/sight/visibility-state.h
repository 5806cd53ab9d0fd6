// Sight: which ground each player sees now, and which it has ever seen.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::visibility_state {

// A sight cell is 32 x 32 world units.

struct PlayerSightGrid {
  i32 width = 0, height = 0;
  std::vector<u16> mapped;  // by row; bit k: player k has mapped the cell
  u8 owner = 0;             // whose sight is shown on this machine
  World* world = nullptr;   // may be missing
};

// How many stamps of one player see each cell; empty for a player without one.
using CoverageGrid = std::vector<u16>;

// The circle of one sight range. Bytes other than `empty` mark cells that are seen.
struct SightMask {
  u16 width = 0, height = 0;
  i16 column_offset = 0, row_offset = 0;
  u8 empty = 0;
  std::vector<u8> cells{};
};

struct AltitudeCell {
  u8 seen = 0;      // decides whether the cell is visible
  u8 blocking = 0;  // raises the horizon behind it
};

struct SightStep {
  i16 column = 0, row = 0;  // from the observer's cell
  i16 number = 0;           // 1 begins a ray
};

// The rays of one sight class in one row, each in walking order.
struct AltitudeSightPattern {
  std::vector<SightStep> steps;
  i32 reach = 0;  // cells to the farthest column or row
};

// Ground that can hide what lies behind it; as wide and high as the sight grid.
struct AltitudeSight {
  i32 width = 0, height = 0;
  std::span<const AltitudeCell> cells;
  std::span<const AltitudeSightPattern> patterns;
};

struct SightContext {
  PlayerSightGrid* grid = nullptr;
  std::span<CoverageGrid> coverage;  // ten players
  std::span<const SightMask> masks;
  const AltitudeSight* altitude = nullptr;
  u16 flags = 0;       // sight_flag
  u8 sight_floor = 0;  // observers stand at least one above
  bool allied_sight = false;
};

// One observer as it was last counted.
struct SightStamp {
  u8 player = 0;
  i16 column = 0, row = 0;
  i16 range = 0;      // world units
  u8 eye_height = 0;  // world units
  u8 level = 0;       // mask used, or altitude of the observer; altitude 0 is not counted
  i32 x = 0, y = 0, z = 0;
};

struct EyeballSlot {
  SightStamp stamp;
  u32 expiry_tick = 0;
};

// Where units of this machine's player died a moment ago.
struct EyeballMemory {
  static constexpr i32 capacity = 20;
  i32 count = 0;
  EyeballSlot slots[capacity];
};

// --- Setting up ---

// `heights` holds one byte for each plot. Empty when the sizes do not fit.
std::vector<AltitudeCell> build_altitude_cells(std::span<const u8> heights, i32 columns, i32 rows, u8 floor);

struct PatternResult {
  AltitudeSightPattern pattern;
  const char* error = nullptr;
};
PatternResult build_altitude_pattern(std::span<const std::string_view> lines);

// The first thing wrong with a context, or null.
const char* sight_context_error(const SightContext& context);

// --- Units ---

void stamp_unit_sight(Unit& unit, const UnitDef& def, const Player& owner, const SightContext& context);
void move_unit_sight(Unit& unit, const UnitDef& def, const Player& owner, const SightContext& context);
void clear_unit_sight(const Unit& unit, const UnitDef& def, const Player& owner, const SightContext& context);

// --- Stamps ---

void add_area_coverage(const SightStamp& stamp, const SightContext& context);
void remove_area_coverage(const SightStamp& stamp, const SightContext& context);
void refresh_area_coverage(SightStamp& stamp, const SightContext& context);
void update_area_coverage(SightStamp& stamp, const SightContext& context);
void map_area(const SightStamp& stamp, const SightContext& context);

struct SightCell {
  i16 column = 0, row = 0;
  u8 level = 0;
};
SightCell project_sight_cell(const SightStamp& stamp, const SightContext& context);

void share_mapped_cells(PlayerSightGrid& grid, u8 from, u8 to);

// --- Remembered sight ---

void remember_sight(EyeballMemory& memory, const FixedVec3& position, i16 range, u8 eye_height, u32 duration, u32 tick,
                    const SightContext& context);
void expire_remembered_sight(EyeballMemory& memory, u32 tick, bool force, const SightContext& context);
bool remembered_sight_expired(const EyeballSlot& slot, u32 tick);
// Answers how many stay; the count is left as it is.
i32 compact_remembered_sight(EyeballMemory& memory, u32 tick);

// --- What an extractor finds under itself ---

// One byte of metal for each plot.
struct TerrainGrid {
  i32 width = 0, height = 0;
  std::span<const u8> cells;

  // None outside the map.
  const u8* at(i32 column, i32 row) const;
};

struct SpeedUnit {
  f32 extracts_metal = 0;
  i16 column = 0, row = 0, width = 0, depth = 0;  // plots
  f32 metal_extraction = 0;                       // the result, for each settlement
};

struct SpeedHost {
  virtual ~SpeedHost() = default;
  virtual void set_speed(i32 value) = 0;
};

// Answers the metal under the footprint, which a script hears as its speed. `host` may be missing.
i32 initialize_terrain_speed(SpeedUnit& unit, const TerrainGrid& grid, SpeedHost* host);

}  // namespace zq::sim::visibility_state
