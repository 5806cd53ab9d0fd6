// Projectiles: their table.
#include <algorithm>
#include <vector>

#include "base/game-math.h"
#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::weapon_execution {

namespace {

using namespace shot_state;
// Counted from the latest shot: init_projectile_record overwrites the shooter's `exposed_until`
// instead of adding to it.
constexpr i32 shot_exposes_ticks = 600;
// A quarter of a world unit in 16.16 fixed point, that is 16384.
constexpr i32 into_ground = 65536 / 4;  // so deep lies what guided shots aim at, or they would skim over it
constexpr i32 cruise_height = 700, dive_distance = 1025;  // world units

// The clamp keeps the loops below inside the table even if the stored count is negative or too
// large. Without a table there is nothing to visit.
i32 records_in_use(const World& world) {
  return world.projectiles ? std::clamp(world.projectile_count, 0, projectile_capacity(world.units_per_player)) : 0;
}

// The camera that follows a shot stays a while where the shot ended.
void leave_followed(World& world, const Projectile& record) {
  const i32 number = projectile_number(world, record);
  // `followed_projectile` holds the place plus one, so that 0 can mean that no shot is followed.
  if (number < 0 || world.followed_projectile != static_cast<u32>(number) + 1) return;
  const WeaponDef* weapon = projectile_weapon(world, record);
  world.followed_end = record.position;
  world.followed_hold_ticks = weapon ? weapon->hold_time_ticks : 0;
  world.followed_projectile = 0;
}

}  // namespace

// The upper bound keeps each place plus one within a u16, which compact_projectiles relies on when
// it renumbers.
i32 projectile_capacity(u32 units_per_player) {
  constexpr u32 least = 300, most = 0xFFFF, shots_per_unit = 4;
  return static_cast<i32>(std::clamp(units_per_player * player_count * shots_per_unit, least, most));
}

bool may_begin_shot(const World& world) {
  const i32 capacity = projectile_capacity(world.units_per_player);
  // The last third of the table stays free for records that do not pass this test, since
  // allocate_projectile fills it to the end. With a capacity of 300, shots may begin while fewer
  // than 200 records are in use.
  return world.projectile_count < capacity - capacity / 3;
}

i32 projectile_number(const World& world, const Projectile& projectile) {
  // A record outside the table, such as a copy, has no place. Callers that add 1 to the -1 then
  // get 0, which means no shot.
  if (&projectile < world.projectiles || &projectile >= world.projectiles + projectile_capacity(world.units_per_player))
    return -1;
  return static_cast<i32>(&projectile - world.projectiles);
}

const WeaponDef* projectile_weapon(const World& world, const Projectile& projectile) {
  // Weapon types are stored plus one. A stored 0 wraps round to the largest u32 and lies outside
  // the table, so callers must test the result for null.
  const u32 weapon = static_cast<u32>(projectile.weapon) - 1;
  return base::find_at(std::span(world.weapon_defs, weapon_type_count), weapon);
}

Projectile* allocate_projectile(World& world) {
  // Retired records still count here until compact_projectiles closes the gaps.
  if (!world.projectiles || world.projectile_count >= projectile_capacity(world.units_per_player)) return nullptr;
  Projectile& record = world.projectiles[world.projectile_count++];
  // Assigning a whole new record leaves nothing behind from the shot that used this place before.
  record = {.feature_plot = {INT16_MIN, INT16_MIN}};  // has touched no feature yet
  return &record;
}

void init_projectile_record(World& world, Projectile& record, i32 weapon, const FixedVec3& position,
                            const FixedVec3* target, i32 tick, Unit* shooter, u16 piece) {
  record.weapon = weapon;
  record.position = record.origin = position;
  // Without a target the record keeps the point it already held.
  if (target) record.target = *target;
  record.launch_tick = tick;
  record.burst_left = 0;
  record.intercept = 0;
  record.created_tick = world.game_tick;
  record.target_unit = no_unit;
  // Clears just these three bits; the other bits of the state stay as they were.
  record.state &= ~(tail_moves | second_phase | guided);
  record.owner = no_player;
  record.source_unit = no_unit;
  if (!shooter) return;

  // Must be set before the test below, which compares the followed unit with it.
  record.source_unit = {shooter->index};
  record.owner = shooter->player_id;
  record.piece = piece;
  if ((shooter->state_flags & unit_state::structure) && world.followed_unit == record.source_unit) {
    world.followed_projectile = static_cast<u32>(projectile_number(world, record)) + 1;
  }
  shooter->exposed_until = static_cast<u32>(world.game_tick + shot_exposes_ticks);
}

Projectile* spawn_free_projectile(World& world, i32 weapon, const FixedVec3& position, const FixedVec3& velocity) {
  Projectile* record = allocate_projectile(world);
  if (!record) return nullptr;
  // A free shot has neither shooter nor target, so it belongs to no player and exposes no unit.
  init_projectile_record(world, *record, weapon, position, nullptr, world.game_tick, nullptr, 0);
  record->velocity = velocity;
  return record;
}

void retire_projectile(World& world, Projectile& record) {
  // The camera is released while the record still has its place and position, as both are read for
  // it.
  leave_followed(world, record);
  // The record is only marked. Its place stays taken until compaction, so loops by index and
  // references by number hold until then.
  record.state |= retired;
}

// Shots that chase others keep their quarry; one whose quarry is gone chases nothing, rather than the shot that took
// its place. `number` is the place before closing up, by which the picture finds each shot again.
void compact_projectiles(World& world) {
  const i32 count = records_in_use(world);
  // Entry 0 stands for no shot and stays 0. If the middle one of three shots is retired, the table
  // is 0, 1, 0, 2: a reference 3 becomes 2, and a reference 2 becomes 0.
  std::vector<u16> new_number(static_cast<std::size_t>(count) + 1);  // by old number, all + 1
  i32 live = 0;
  for (i32 i = 0; i < count; ++i) {
    if (!(world.projectiles[i].state & retired)) new_number[i + 1] = static_cast<u16>(++live);
  }
  // Needs a pass of its own, because a shot may chase one that lies further on, whose new number
  // must be known by now.
  for (i32 i = 0; i < count; ++i) {
    Projectile& record = world.projectiles[i];
    if (new_number[i + 1] == 0) continue;
    record.intercept = base::at_or(new_number, static_cast<u32>(record.intercept), 0);
    const i32 place = new_number[i + 1] - 1;
    // Written before the copy below, so that the moved record carries it along.
    record.number = static_cast<u16>(i);
    // Records only move down or stay, so this never overwrites one that is still to be read.
    if (place != i) world.projectiles[place] = record;
  }
  if (world.followed_projectile <= static_cast<u32>(count)) {
    world.followed_projectile = new_number[world.followed_projectile];
  }
  world.projectile_count = live;
}

void cancel_burst_spawners(World& world, UnitRef shooter) {
  for (i32 i = 0; i < records_in_use(world); ++i) {
    Projectile& record = world.projectiles[i];
    // Records with no burst left fly on. Retiring does not move or remove records, so the loop can
    // go on by index.
    if (record.burst_left != 0 && record.source_unit == shooter) retire_projectile(world, record);
  }
}

void forget_target(World& world, UnitRef unit) {
  for (i32 i = 0; i < records_in_use(world); ++i) {
    // The shot flies on. Unless it cruises or chases another shot, projectile_aim_point then falls
    // back on its stored target point.
    if (world.projectiles[i].target_unit == unit) world.projectiles[i].target_unit = no_unit;
  }
}

// Tries in turn the cruise path, the chased shot, the target unit and last the stored point. The
// record is not const because a cruising shot keeps its current aim point in `origin`, in place of
// where it started.
FixedVec3 projectile_aim_point(const World& world, Projectile& record, const SurfaceHeight& surface) {
  const WeaponDef* weapon = projectile_weapon(world, record);
  if (weapon && (weapon->flags & weapon_flag_cruise)) {
    const FixedVec3 &from = record.position, &to = record.target;
    record.origin.x = to.x;
    record.origin.z = to.z;
    const i32 left = base::game_math::truncated_length(from.x - to.x, from.y - to.y, from.z - to.z);
    // Far from its target the shot aims at a point high above it; within 1025 world units it aims
    // at the ground there and so dives.
    if (left < dive_distance * 65536) {
      record.origin.y = surface.at(surface.user, to.x, to.z) * 65536 - into_ground;
    } else {
      // Replaces the whole units of the height and keeps the fraction that `origin.y` already had.
      record.origin.y = cruise_height * 65536 + (record.origin.y & 0xFFFF);
    }
    return record.origin;
  }
  const std::span shots(world.projectiles, static_cast<std::size_t>(world.projectile_count));
  // An `intercept` of 0 wraps round to a place outside the table, so a shot that chases nothing
  // goes on to the next case.
  if (const Projectile* quarry = base::find_at(shots, static_cast<u32>(record.intercept) - 1)) return quarry->position;
  const Unit* const target = unit_of(world, record.target_unit);
  if (target && (target->state_flags & unit_state::in_play)) {
    const UnitDef* def = definition_of(world, *target);
    // Aims at half the height of the model, or at the unit's foot if its type has no definition.
    FixedVec3 middle{target->x, target->y + (def ? def->model_height / 2 : 0), target->z};
    if (weapon && (weapon->flags & weapon_flag_water_weapon)) {
      // One whole unit below the surface: a sea level of 50 caps the height at 49 * 65536.
      middle.y = std::min(middle.y, (static_cast<u8>(world.sea_level) - 1) * 65536);  // it must not leave the water
    }
    return middle;
  }
  return {record.target.x, record.target.y - into_ground, record.target.z};
}

}  // namespace zq::sim::weapon_execution
