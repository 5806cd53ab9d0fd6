// Sight: how units and memories see the cells of the map.
#include "sim/rules/sight/visibility-state.h"

#include <algorithm>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/rules/sight/restored-sight.h"

namespace zq::sim::visibility_state {

namespace {

constexpr i32 first_mask_range = 160, mask_step = 32;  // world units
constexpr i32 altitude_slack = 5;                      // world units that change nothing

// Masks go up in steps of 32 from a range of 160: 160 to 191 take entry 0, and 300 takes 300 / 32
// - 5 = 4. Shorter ranges return early, as a negative result would turn into a huge index and end
// at the largest mask. The mask list must not be empty.
std::size_t mask_entry(const SightContext& context, i16 range) {
  if (range < first_mask_range) return 0;
  return std::min<std::size_t>(static_cast<std::size_t>(range / mask_step - 5), context.masks.size() - 1);
}

// Height shifts the view up the map by one row for each full 64 units: at height 130 the row drops
// by 2. The mask's offsets then lead from the observer's cell to the mask's corner.
SightCell mask_cell(const SightStamp& stamp, const SightContext& context) {
  if (context.masks.empty()) return {stamp.column, stamp.row, 0};
  const std::size_t entry = mask_entry(context, stamp.range);
  const SightMask& mask = context.masks[entry];
  constexpr i32 cell = tile_side * whole;
  return {static_cast<i16>(stamp.x / cell - mask.column_offset),
          static_cast<i16>(stamp.z / cell + (stamp.y >> 16) / -64 - mask.row_offset), static_cast<u8>(entry)};
}

// Altitude is ground height plus eye height, held within a byte. Half of it is taken off z before
// the row is found: z 1000 at altitude 100 gives 950 >> 5 = row 29 instead of 31. The shift by 21
// drops 16 fraction bits and divides by 32.
SightCell altitude_cell(const SightStamp& stamp) {
  const i32 altitude = std::clamp((stamp.y >> 16) + stamp.eye_height, 0, 255);
  return {static_cast<i16>(stamp.x >> 21), static_cast<i16>(((stamp.z >> 16) - altitude / 2) >> 5),
          static_cast<u8>(altitude)};
}

bool inside(const AltitudeSight& ground, i32 column, i32 row) {
  return column >= 0 && row >= 0 && column < ground.width && row < ground.height;
}

// `see` gets the place of a first cell, how many follow in its row, and for each a byte and what it is when empty.
template <typename See>
void walk_mask(const SightMask& mask, const SightStamp& stamp, const PlayerSightGrid& grid, See see) {
  // Cuts the mask to the part that overlaps the grid. With the stamp at column -2, a mask 9 wide
  // starts at its own column 2 and lands on grid column 0. The cell pointer moves on by the same
  // amount, so both sides stay in step.
  const i32 first = std::max(0, -stamp.column), end = std::min<i32>(mask.width, grid.width - stamp.column);
  if (first >= end) return;
  for (i32 row = std::max(0, -stamp.row); row < std::min<i32>(mask.height, grid.height - stamp.row); ++row) {
    const i32 place = (stamp.row + row) * grid.width + stamp.column + first;
    see(static_cast<std::size_t>(place), static_cast<std::size_t>(end - first),
        mask.cells.data() + row * mask.width + first);
  }
}

// Whether a cell lies above all that stands before it, seen under an angle of rise / steps.
class Horizon {
 public:
  explicit Horizon(i32 altitude) : altitude_(altitude) {}
  bool shows(const AltitudeCell& cell, i32 steps) {
    // A hidden cell returns before its blocking height is looked at, so it cannot raise the
    // horizon.
    if (!above(cell.seen, steps)) return false;
    if (above(cell.blocking, steps)) {
      rise_ = cell.blocking - altitude_;
      steps_ = steps;
    }
    return true;
  }

 private:
  // Compares two slopes by cross-multiplying, without division. From altitude 50, a blocking
  // height of 60 at step 1 sets a slope of 10 / 1; at step 2 a height of 65 fails (20 < 15) and 75
  // passes (20 < 25). Equal slopes count as hidden.
  bool above(i32 height, i32 steps) const { return rise_ * steps < (height - altitude_) * steps_; }

  // With 0 steps the right side of the comparison is 0 and the left side negative, so the first
  // cell tested on a ray is in view whatever its height.
  i32 altitude_, rise_ = -1, steps_ = 0;
};

// `see` gets the place of each cell in view.
template <typename See>
void walk_rays(const AltitudeSight& ground, const SightStamp& stamp, See see) {
  // An observer outside the grid sees nothing; one inside always sees its own cell.
  if (!inside(ground, stamp.column, stamp.row)) return;
  see(static_cast<std::size_t>(stamp.row * ground.width + stamp.column));
  // Range 100 is class 3 and uses the pattern at index 2, if there are enough patterns. Below 32
  // units only the observer's own cell is seen.
  const i32 sight_class = std::min(static_cast<i32>(ground.patterns.size()) - 1, std::max(0, stamp.range / 32));
  if (sight_class < 1) return;
  const AltitudeSightPattern& pattern = ground.patterns[static_cast<std::size_t>(sight_class) - 1];
  // When the whole square of the pattern's reach lies inside, the test for each step can be
  // dropped. This relies on `reach` covering the farthest step.
  const bool all_inside = inside(ground, stamp.column - pattern.reach, stamp.row - pattern.reach) &&
                          inside(ground, stamp.column + pattern.reach, stamp.row + pattern.reach);
  Horizon horizon(stamp.level);
  for (const SightStep& step : pattern.steps) {
    // Starts each ray with an open horizon. It stands before the test for the map's edge, so a ray
    // whose first cell is outside does not inherit the horizon of the one before.
    if (step.number == 1) horizon = Horizon(stamp.level);
    const i32 column = stamp.column + step.column, row = stamp.row + step.row;
    if (!all_inside && !inside(ground, column, row)) continue;
    const auto place = static_cast<std::size_t>(row * ground.width + column);
    if (horizon.shows(ground.cells[place], step.number)) see(place);
  }
}

bool by_altitude(const SightContext& context) { return (context.flags & sight_flag::altitude) && context.altitude; }

// Counters are unsigned and wrap, so taking away a stamp that was not counted would turn 0 into
// 65535. Every removal has to repeat the walk of its addition, with the same cell, level and
// ground. A cell visited twice in one walk counts twice and is taken back twice.
void count_for(const SightStamp& stamp, u32 player, i16 change, const SightContext& context) {
  if (player >= context.coverage.size() || context.coverage[player].empty()) return;
  u16* counters = context.coverage[player].data();
  if (by_altitude(context)) {
    walk_rays(*context.altitude, stamp,
              [&](std::size_t place) { counters[place] = static_cast<u16>(counters[place] + change); });
  } else if (stamp.level < context.masks.size()) {
    // The level, not the range, picks the mask here, so a removal finds the one that was used for
    // counting.
    const SightMask& mask = context.masks[stamp.level];
    walk_mask(mask, stamp, *context.grid, [&](std::size_t place, std::size_t count, const u8* cells) {
      for (std::size_t i = 0; i < count; ++i) {
        counters[place + i] = static_cast<u16>(counters[place + i] + (cells[i] != mask.empty ? change : 0));
      }
    });
  }
}

void redraw_fog(const SightContext& context) {
  if (context.grid->world) context.grid->world->sight_rules &= ~sight_flag::fog_valid;
}

// Allies see what the player sees, when they share it.
void adjust_area_coverage(const SightStamp& stamp, i16 change, const SightContext& context) {
  const World* world = context.grid->world;
  if (!context.allied_sight || !world || stamp.player >= player_count) {
    count_for(stamp, stamp.player, change, context);
    if (stamp.player == context.grid->owner) redraw_fog(context);
    return;
  }
  const Player& player = world->players[stamp.player];
  // Remote players are not counted on this machine unless their view is the one shown. The stamp's
  // own player has to pass the same test below.
  const auto shown_here = [&](u32 i) {
    return world->players[i].controller != controller::remote || i == world->viewing_player;
  };
  for (u32 i = 0; i < player_count; ++i) {
    if (i == stamp.player || !player.allies[i] || world->players[i].active == 0 || !shown_here(i)) continue;
    count_for(stamp, i, change, context);
    redraw_fog(context);
  }
  if (!shown_here(stamp.player)) return;
  count_for(stamp, stamp.player, change, context);
  redraw_fog(context);
}

// One bit for each player who gets to know the places that `player` sees.
u16 mapping_players(u8 player, const SightContext& context) {
  u32 bits = 1u << player;
  const World* world = context.grid->world;
  if (!context.allied_sight || !world || player >= player_count) return static_cast<u16>(bits);
  for (u32 i = 0; i < player_count; ++i) {
    if (world->players[player].allies[i] && world->players[i].active != 0) bits |= 1u << i;
  }
  return static_cast<u16>(bits);
}

void take_cell(SightStamp& stamp, const SightCell& cell) {
  stamp.column = cell.column;
  stamp.row = cell.row;
  stamp.level = cell.level;
}

// One walk does both where nobody else is told of it. Answers false when it has done nothing.
bool count_and_map_at_once(const SightStamp& stamp, const SightContext& context) {
  using sight_flag::hides_ground;
  // The shortcut needs altitude sight, all the bits of `hides_ground`, and no sharing, since it
  // writes to the counters and the map bit of one player only.
  if (!by_altitude(context) || (context.flags & hides_ground) != hides_ground || context.allied_sight ||
      stamp.player >= context.coverage.size() || context.coverage[stamp.player].empty()) {
    return false;
  }
  PlayerSightGrid& grid = *context.grid;
  u16* counters = context.coverage[stamp.player].data();
  const u16 bit = static_cast<u16>(1u << stamp.player);
  // Keeps its bit only while every visited cell was mapped before, so the mapped picture is
  // refilled only when new ground was found.
  u16 known_before = bit;
  walk_rays(*context.altitude, stamp, [&, mapped = grid.mapped.data()](std::size_t place) {
    ++counters[place];
    known_before &= mapped[place];
    mapped[place] |= bit;
  });
  // The counting is done by now, so the answer is true for other players too; a false would make
  // the caller count the stamp again.
  if (stamp.player != grid.owner) return true;
  redraw_fog(context);
  if (known_before == 0 && grid.world) grid.world->redraw_flags |= refill_mapped;
  return true;
}

void count_and_map(const SightStamp& stamp, const SightContext& context) {
  if (count_and_map_at_once(stamp, context)) return;
  if (context.flags & sight_flag::line_of_sight) adjust_area_coverage(stamp, 1, context);
  if (context.flags & sight_flag::mapping) map_area(stamp, context);
}

void enter_altitude_cell(SightStamp& stamp, const SightCell& cell, const SightContext& context) {
  take_cell(stamp, cell);
  if (inside(*context.altitude, cell.column, cell.row)) {
    count_and_map(stamp, context);
  } else {
    // Level 0 marks the stamp as not counted, and `remove_area_coverage` then leaves it alone.
    stamp.level = 0;
  }
}

// Keeps observers at least one unit above the sight floor, and so above 0. Otherwise a unit on the
// lowest ground could get level 0, be counted, and never be taken back.
i32 raised(i32 y, const SightContext& context) { return std::max(y, (context.sight_floor + 1) * 65536); }

// Mixes two moments: position is where the unit is now, while column, row and level are those
// stored when it was last counted. Removal uses the stored ones, a new stamp replaces them.
SightStamp stamp_of(const Unit& unit, const UnitDef& def, const Player& owner, const SightContext& context) {
  return {.player = owner.player_id,
          .column = unit.mark_x,
          .row = unit.mark_z,
          .range = def.sight_distance,
          .eye_height = static_cast<u8>(def.model_height >> 16),
          .level = unit.event_byte,
          .x = unit.x,
          .y = raised(unit.y, context),
          .z = unit.z};
}

void keep_cell(Unit& unit, const SightStamp& stamp) {
  unit.mark_x = stamp.column;
  unit.mark_z = stamp.row;
  unit.event_byte = stamp.level;
}

}  // namespace

// --- Units ---

void stamp_unit_sight(Unit& unit, const UnitDef& def, const Player& owner, const SightContext& context) {
  SightStamp stamp = stamp_of(unit, def, owner, context);
  refresh_area_coverage(stamp, context);
  keep_cell(unit, stamp);
}

void move_unit_sight(Unit& unit, const UnitDef& def, const Player& owner, const SightContext& context) {
  SightStamp stamp = stamp_of(unit, def, owner, context);
  update_area_coverage(stamp, context);
  keep_cell(unit, stamp);
}

// The unit keeps its stored cell, so a second call would take the same stamp away again.
void clear_unit_sight(const Unit& unit, const UnitDef& def, const Player& owner, const SightContext& context) {
  remove_area_coverage(stamp_of(unit, def, owner, context), context);
}

void restore_unit_sight(const Unit& unit, const UnitDef& def, const Player& owner, const SightContext& context) {
  restore_area_coverage(stamp_of(unit, def, owner, context), context);
}

// --- Stamps ---

void restore_area_coverage(const SightStamp& stamp, const SightContext& context) {
  // The mirror of the test in `remove_area_coverage`. It uses the stored cell and only counts; the
  // mapped bits are not touched.
  if (!by_altitude(context) || stamp.level != 0) add_area_coverage(stamp, context);
}

void add_area_coverage(const SightStamp& stamp, const SightContext& context) {
  adjust_area_coverage(stamp, 1, context);
}

// An observer that stands outside the map was not counted.
void remove_area_coverage(const SightStamp& stamp, const SightContext& context) {
  if (by_altitude(context) && stamp.level == 0) return;
  adjust_area_coverage(stamp, -1, context);
}

// Stamps afresh, also in a cell where the unit stood before.
void refresh_area_coverage(SightStamp& stamp, const SightContext& context) {
  if (!(context.flags & sight_flag::hides_ground)) return;
  stamp.level = 0;
  if (by_altitude(context)) return enter_altitude_cell(stamp, altitude_cell(stamp), context);
  take_cell(stamp, mask_cell(stamp, context));
  count_and_map(stamp, context);
}

void update_area_coverage(SightStamp& stamp, const SightContext& context) {
  const SightCell cell = project_sight_cell(stamp, context);
  const bool same_cell = cell.column == stamp.column && cell.row == stamp.row;
  const i32 rise = cell.level - stamp.level;
  const bool altitude = by_altitude(context);
  // In altitude sight a small change of height does not cause a new count: from level 100, 105 is
  // ignored and 106 is not. The comparison is with the level last counted, so a slow climb still
  // adds up. With masks any change of level means another mask.
  if (same_cell && (altitude ? rise >= -altitude_slack && rise <= altitude_slack : rise == 0)) return;

  // Has to come before the new cell is taken, since the stamp still holds the place that was
  // counted. Without line of sight nothing was counted.
  if (context.flags & sight_flag::line_of_sight) remove_area_coverage(stamp, context);
  if (altitude) return enter_altitude_cell(stamp, cell, context);
  take_cell(stamp, cell);
  count_and_map(stamp, context);
}

void map_area(const SightStamp& stamp, const SightContext& context) {
  // The mapped cells have 16 bits, one for each player.
  if (stamp.player >= 16) return;
  PlayerSightGrid& grid = *context.grid;
  const u16 bits = mapping_players(stamp.player, context);
  const u16 shown = static_cast<u16>(bits & 1u << grid.owner);
  u16 known = shown;  // stays so while every cell was mapped before
  if (by_altitude(context)) {
    walk_rays(*context.altitude, stamp, [&](std::size_t place) {
      known &= grid.mapped[place];
      grid.mapped[place] |= bits;
    });
  } else if (!context.masks.empty()) {
    const SightMask& mask = context.masks[mask_entry(context, stamp.range)];
    walk_mask(mask, stamp, grid, [&](std::size_t place, std::size_t count, const u8* cells) {
      for (std::size_t i = 0; i < count; ++i) {
        const u16 seen = cells[i] != mask.empty ? bits : u16{0};
        // Cells outside the circle have `seen` 0, so the inverted bits leave `known` as it is;
        // only cells in view can clear it.
        known &= static_cast<u16>(grid.mapped[place + i] | ~seen);
        grid.mapped[place + i] |= seen;
      }
    });
  }
  // Nothing needs drawing when all cells were mapped before, or when the player shown here gained
  // nothing from this stamp.
  if (known != 0 || shown == 0 || !grid.world) return;
  redraw_fog(context);
  grid.world->redraw_flags |= refill_mapped;
}

SightCell project_sight_cell(const SightStamp& stamp, const SightContext& context) {
  return by_altitude(context) ? altitude_cell(stamp) : mask_cell(stamp, context);
}

// Only adds: with `from` 1 and `to` 3, a cell of binary 0010 becomes 1010, and cells that `to` had
// mapped stay mapped. Later discoveries are not covered.
void share_mapped_cells(PlayerSightGrid& grid, u8 from, u8 to) {
  for (u16& cell : grid.mapped) cell |= static_cast<u16>((cell >> from & 1) << to);
}

// --- Remembered sight ---

void remember_sight(EyeballMemory& memory, const FixedVec3& position, i16 range, u8 eye_height, u32 duration, u32 tick,
                    const SightContext& context) {
  // When all 20 slots are taken, a new memory is dropped and no older one makes way.
  if (!(context.flags & sight_flag::line_of_sight) || memory.count >= EyeballMemory::capacity) return;
  EyeballSlot& slot = memory.slots[memory.count++];
  slot.expiry_tick = tick + duration;
  slot.stamp = {.player = context.grid->owner,
                .range = range,
                .eye_height = eye_height,
                .x = position.x,
                .y = raised(position.y, context),
                .z = position.z};
  // Fills in column, row and level, which the removal on expiry will need.
  refresh_area_coverage(slot.stamp, context);
}

void expire_remembered_sight(EyeballMemory& memory, u32 tick, bool force, const SightContext& context) {
  bool expired = false;
  for (i32 i = 0; i < memory.count; ++i) {
    if (!remembered_sight_expired(memory.slots[i], tick)) continue;
    // Coverage is taken back before the slots are compacted; in the other order the stamp would be
    // lost and its cells would stay counted. Both steps use the same test and tick, so they agree
    // on which slots go.
    remove_area_coverage(memory.slots[i].stamp, context);
    expired = true;
  }
  if (expired || force) memory.count = compact_remembered_sight(memory, tick);
}

// The last tick still counts: with an expiry of 100 the sight holds at tick 100 and ends at 101.
bool remembered_sight_expired(const EyeballSlot& slot, u32 tick) { return slot.expiry_tick < tick; }

i32 compact_remembered_sight(EyeballMemory& memory, u32 tick) {
  const auto end = memory.slots + memory.count;
  // The slots that stay keep their order. Those past the answer hold leftovers, so the caller must
  // store the new count.
  return static_cast<i32>(
      std::remove_if(memory.slots, end,
                     [tick](const EyeballSlot& slot) { return remembered_sight_expired(slot, tick); }) -
      memory.slots);
}

}  // namespace zq::sim::visibility_state
