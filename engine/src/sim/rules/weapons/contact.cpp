// Contact: what a projectile touches.
#include "base/game-math.h"
#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::weapon_execution {

namespace {

using namespace base::game_math;

// The unit when the shot is not one of its own player's.
const Unit* hostile_occupant(const World& world, const Projectile& record, UnitRef unit) {
  // A shot passes through units of its own player as if their plots were empty, because callers
  // get null for them as well as for a plot without a unit.
  const Unit* const found = unit_of(world, unit);
  return found && found->player_id != record.owner ? found : nullptr;
}

// The intercept field is a one-based number into the projectiles, so 0 means no quarry.
// Subtracting 1 from 0 wraps to the highest u32, which lies outside the span, and the answer is
// false.
bool near_quarry(const World& world, const Projectile& record, const WeaponDef& weapon) {
  const std::span shots(world.projectiles, static_cast<std::size_t>(world.projectile_count));
  const Projectile* const quarry = base::find_at(shots, static_cast<u32>(record.intercept) - 1);
  if (!quarry) return false;
  const FixedVec3 &own = record.position, &other = quarry->position;
  // The limit is the whole area of effect, not the half that detonate_area takes as its radius.
  // With an area of 32, a quarry 31 units away counts and one 32 away does not.
  return squared_magnitude_high(own.x - other.x, own.y - other.y, own.z - other.z) <
         weapon.area_of_effect * weapon.area_of_effect;
}

}  // namespace

// Units are tested first, then the feature, then water and ground, and the first match wins. The
// record is changed on the way: its ground height, its noted feature plot and, in a bounce, its
// vertical speed.
Contact projectile_plot_contact(const World& world, Projectile& record, const ContactPlot* plot,
                                bool stay_above_water) {
  const WeaponDef* weapon = projectile_weapon(world, record);
  // Off the map or without a weapon nothing can be judged. resolve_projectile_contact retires such
  // a shot without an explosion.
  if (!plot || !weapon) return {.kind = ContactKind::unusable};
  // Closeness to the quarry is settled before the rest and kept apart from the kind, so each later
  // return carries it, even when nothing is touched.
  Contact contact{.hit_intercept = near_quarry(world, record, *weapon)};
  const auto touches = [&](ContactKind kind, UnitRef unit = no_unit) {
    contact.kind = kind;
    contact.unit = unit;
    return contact;
  };
  record.ground_height = static_cast<u16>((plot->top + plot->bottom) / 2);

  const i32 y = record.position.y;
  if (const Unit* unit = hostile_occupant(world, record, plot->unit_a)) {
    const UnitDef* def = definition_of(world, *unit);
    // There is no lower bound for this occupant: whatever is below its top hits it. The occupant
    // tested next also has an underside, and a shot can pass beneath it.
    if (def && y < unit->y + def->model_height) return touches(ContactKind::unit, plot->unit_a);
  }
  if (const Unit* unit = hostile_occupant(world, record, plot->unit_b)) {
    const UnitDef* def = definition_of(world, *unit);
    if (def && y >= unit->y + def->box_min_y && y <= unit->y + def->model_height) {
      return touches(ContactKind::unit, plot->unit_b);
    }
  }
  // These weapons fly on through features, water and ground; without this return they would go off
  // there.
  if (weapon->flags & weapon_flag_units_only) return contact;

  const i32 height = y >> 16;
  if (plot->has_feature && height < plot->bottom + plot->feature_height) {
    const i16 column = static_cast<i16>((record.position.x >> 16) / plot_size);
    const i16 row = static_cast<i16>((record.position.z >> 16) / plot_size);
    // The plot is noted in the shot, so one that outlives its blast does not touch the same
    // feature again in its next step there. Blast::struck reads the note later. With plots of 16
    // units, x = 40 gives column 2.
    if (record.feature_plot[0] != column || record.feature_plot[1] != row) {
      record.feature_plot[0] = column;
      record.feature_plot[1] = row;
      return touches(ContactKind::feature);
    }
  }

  if (height >= plot->bottom) {
    // Between the plot's bottom and the sea level a shot is under water: water weapons run on,
    // others touch the water. A height equal to the sea level still counts as dry.
    const bool dry = stay_above_water || height >= static_cast<u8>(world.sea_level);
    return dry || (weapon->flags & weapon_flag_water_weapon) ? contact : touches(ContactKind::water);
  }
  if (!(weapon->flags & weapon_flag_ground_bounce)) return touches(ContactKind::ground);
  // A quarter of the falling speed comes back as rise: -400 becomes 100. A shot that already rises
  // is left alone, or a second contact below the ground would turn it down again.
  if (record.velocity.y < 0) record.velocity.y = -(record.velocity.y >> 2);
  return touches(ContactKind::bounce);
}

// The feature is read from its anchor plot, since a plot that it merely reaches onto leads there.
// Null means no anchor or no definition.
const FeatureDef* plot_feature_def(const World& world, const MapPlot& plot) {
  const MapPlot* const anchor = feature_anchor(world, plot);
  return anchor ? feature_runtime::definition_of(world, anchor->feature) : nullptr;
}

ContactPlot contact_plot(const World& world, const MapPlot& plot) {
  const FeatureDef* const feature = plot_feature_def(world, plot);
  return {.unit_a = plot.occupant,
          .unit_b = plot.air_occupant,
          .top = plot.max_height,
          .bottom = plot.min_height,
          .has_feature = feature != nullptr,
          .feature_height = feature ? feature->height : u8{0}};
}

// Not called by the engine.
Contact projectile_map_contact(const World& world, Projectile& record, bool stay_above_water) {
  const i32 column = plot_of(record.position.x), row = plot_of(record.position.z);
  // The map test has to come before the plot is indexed in the next line.
  if (!world.plots || !feature_runtime::in_map(world, column, row)) return {.kind = ContactKind::unusable};
  const ContactPlot plot = contact_plot(world, world.plots[row * world.width_cells + column]);
  return projectile_plot_contact(world, record, &plot, stay_above_water);
}

i32 blast_reach_to_box(const FixedVec3& point, const FixedVec3& box_min, const FixedVec3& box_max) {
  // Each axis counts just the part that lies beyond the box, and 0 within it. A point 30 units out
  // in x, 40 in z and level in y is 50 away; a point inside is 0 away.
  const auto outside = [](i32 at, i32 low, i32 high) { return at < low ? low - at : at > high ? at - high : 0; };
  return truncated_length(outside(point.x, box_min.x, box_max.x), outside(point.y, box_min.y, box_max.y),
                          outside(point.z, box_min.z, box_max.z)) >>
         16;
}

void record_hit_reaction(u16& work_flags, i32 others, i32 own) {
  // A hit needs more than twice as much damage to others as to the shooter's own side. With 10 to
  // others, 4 to its own is a hit and 5 a miss; no damage at all is a miss too.
  work_flags |= own * 2 < others ? simulation_state::wake::shot_hit : simulation_state::wake::shot_missed;
}

}  // namespace zq::sim::weapon_execution
