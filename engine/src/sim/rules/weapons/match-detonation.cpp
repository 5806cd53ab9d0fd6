// Detonation in a match: what a projectile touches, and whom its explosion reaches.
#include <algorithm>
#include <vector>

#include "base/game-math.h"
#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "formats/objects3d.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/map/plots.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

using namespace weapon_execution;
using namespace base::game_math;

using shot_state::retired;
constexpr i32 direct_hit_area = 16;  // weapons up to this size hurt only the unit that they hit

// The plot of the match under a projectile, with the feature that reaches onto it.
ContactPlot contact_plot_of(Match& match, const spatial_state::Plot& plot) {
  // The offset within the spatial plots serves as index into the world's plots, so both grids must
  // have the same layout, and the plot must be an element of that vector, not a copy.
  const auto place = &plot - match.land->spatial_world.plots.data();
  const FeatureDef* const feature = plot_feature_def(match.world, match.world.plots[place]);
  return {.unit_a = plot.ground_occupant,
          .unit_b = plot.air_occupant,
          .top = plot.height_high,
          .bottom = plot.height_low,
          .has_feature = feature != nullptr,
          .feature_height = feature ? feature->height : u8{0}};
}

// A meteor falls on every machine of a shared match, and each takes care of what is its own.
// The blast of a burning feature has no owner either, but never flew, and happens on one machine only.
bool falls_everywhere(const zq::World& world, const Projectile& shot) {
  // A record outside the world's projectiles, such as the one that explode_unit builds on the
  // stack, has a negative number and did not fly.
  const bool flew = projectile_number(world, shot) >= 0;
  return (world.tick_flags & game_flag::network) && shot.owner == no_player && flew;
}

// Holds for such a meteor and a unit simulated on another machine: that machine has the same
// meteor and does the damage itself. Hurting the unit here too would count it twice.
bool spared_here(const zq::World& world, const Projectile& shot, const zq::Unit& unit) {
  return falls_everywhere(world, shot) && !simulation_state::locally_simulated(world, unit);
}

void record_shot_reaction(unit_spawn::Slot& shooter, i32 others, i32 own) {
  record_hit_reaction(shooter.legacy.work_flags, others, own);
}

// A direct hit does full damage, with scale 1. The shooter, if there still is one, learns of it at
// once, whereas a Blast adds up its damage and reports one sum.
i32 strike_unit(Match& match, Projectile& record, unit_spawn::Slot& target) {
  const bool own = target.legacy.player_id == record.owner;
  const i32 damage = apply_projectile_damage(match, record, target, 1);
  if (unit_spawn::Slot* shooter = projectile_source(match, record))
    record_shot_reaction(*shooter, own ? 0 : damage, own ? damage : 0);
  return damage;
}

// One explosion as it goes through the plots around it. Who stands in several is hurt once.
struct Blast {
  Match& match;
  Projectile& shot;
  const WeaponDef& weapon;
  i32 radius;  // world units
  // Null when the shot has no source unit. Otherwise this unit is left out of its own blast.
  unit_spawn::Slot* shooter;
  std::vector<u16> units{};     // that it came upon
  std::vector<u32> features{};  // that it hurt, by the plots of their anchors
  // Sums over the units struck, from which detonate_area derives one reaction for the shooter when
  // the blast is done.
  i32 hurt_others = 0, hurt_own = 0;

  void strike_unit(u16 unit);
  void strike_feature(const MapPlot& plot);

 private:
  bool struck(const zq::Unit& unit) const;
  bool struck(const MapPlot& anchor) const;
  i32 distance_to(unit_spawn::Slot& unit) const;
};

// Asking also notes the number, so a second call with it gives false. Callers therefore put it
// last among their conditions.
template <typename Number>
bool first_time(std::vector<Number>& noted, Number number) {
  if (std::ranges::find(noted, number) != noted.end()) return false;
  noted.push_back(number);
  return true;
}

// To the nearest side of the unit: what hits a large building hurts it.
i32 Blast::distance_to(unit_spawn::Slot& unit) const {
  // Only the first of these two is a reference; the unit's place is a copy.
  const FixedVec3 &from = shot.position, to = unit.legacy.place();
  const auto* box = bounds_for(match, unit.unit);
  // Without bounds the distance runs to the unit's place instead of its box.
  if (!box) return point_distance(from, to);
  return blast_reach_to_box(from, to + box->minimum, to + box->maximum);
}

void Blast::strike_unit(u16 index) {
  unit_spawn::Slot& unit = base::at_or_first(match.slots, index);
  // Slots with type 0 hold nothing to hurt. A unit is noted before its distance is known, since
  // that would come out the same from any other plot it stands in.
  if (unit.legacy.type_index == 0 || &unit == shooter || !first_time(units, index)) return;
  const i32 distance = struck(unit.legacy) ? 0 : distance_to(unit);
  // The edge itself is out of reach: with a radius of 48, a unit 47 away is hurt and one 48 away
  // is not.
  if (distance >= radius || spared_here(match.world, shot, unit.legacy)) return;
  const bool own = unit.legacy.player_id == shot.owner;
  const i32 damage =
      apply_projectile_damage(match, shot, unit, unit_health::area_damage_scale(weapon, distance, radius));
  (own ? hurt_own : hurt_others) += damage;
}

// What the shot went off at feels all of it, however large it is.
bool Blast::struck(const zq::Unit& unit) const {
  // Repeats the unit tests of projectile_plot_contact at the shot's present place, but without
  // regard to the owner, so a player's own unit can count as struck too.
  const spatial_state::Plot* plot = plot_at(match, shot.position.x, shot.position.z);
  const UnitDef* def = plot ? definition_of(match.world, unit) : nullptr;
  if (!def || shot.position.y > unit.y + def->model_height) return false;
  return plot->ground_occupant.index == unit.index ||
         (plot->air_occupant.index == unit.index && shot.position.y >= unit.y + def->box_min_y);
}

// The plot in which a shot touched a feature is noted.
bool Blast::struck(const MapPlot& anchor) const {
  // The note must name the plot in which the shot is now; one left from an earlier plot does not
  // count. Comparing anchors then tells whether that plot belongs to this very feature.
  const i32 column = plot_of(shot.position.x), row = plot_of(shot.position.z);
  return shot.feature_plot[0] == column && shot.feature_plot[1] == row &&
         feature_anchor(match.world, match.world.plots[row * match.world.width_cells + column]) == &anchor;
}

void Blast::strike_feature(const MapPlot& plot) {
  zq::World& world = match.world;
  // A feature has no owner whose machine could be asked, so where the world is judged elsewhere, a
  // meteor's harm to features is left out here.
  if (world.judged_elsewhere && falls_everywhere(world, shot)) return;
  const MapPlot* anchor = feature_anchor(world, plot);
  const FeatureDef* const feature = anchor ? feature_runtime::definition_of(world, anchor->feature) : nullptr;
  if (!feature) return;
  // The index of the anchor stands for the feature, from whichever plot it was found. On a map 100
  // plots wide, place 305 is column 5, row 3.
  const u32 place = static_cast<u32>(anchor - world.plots);
  const i32 column = static_cast<i32>(place) % world.width_cells, row = static_cast<i32>(place) / world.width_cells;

  FixedVec3 centre;
  // A feature with a record keeps its own position there; for others the centre follows from the
  // anchor plot. If the flag is set but no record is found, the feature is left alone.
  if (anchor->flags & feature_runtime::has_record) {
    const auto* record = feature_runtime::feature_record(world, anchor->feature_slot);
    if (!record) return;
    centre = record->position;
  } else {
    centre = feature_runtime::feature_center(world, column, row, *feature);
  }
  // Unlike a unit, a feature is measured to its centre, unless the shot touched it. It is noted
  // once it is in reach, so that its further plots do not hurt it again.
  const bool reached = struck(*anchor) || static_cast<i16>(point_distance(shot.position, centre)) < radius;
  if (!reached || !first_time(features, place)) return;
  // No distance is handed over, so nothing here lessens the damage towards the rim, as happens for
  // units.
  feature_runtime::damage_feature(world, feature_host(match), place, column, row, weapon);
}

// Whatever else flies near the one that intercepts goes up with it.
void detonate_neighbours(Match& match, Projectile& interceptor, i32 area) {
  const u16 state = interceptor.state;
  interceptor.state |= retired;  // so that none of them sets it off again
  // Taken once, so shots added while the neighbours go off are not visited.
  const i32 count = match.world.projectile_count;
  for (i32 i = 0; i < count; ++i) {
    Projectile& other = match.world.projectiles[i];
    if (&other == &interceptor || (other.state & retired)) continue;
    const FixedVec3 &a = other.position, &b = interceptor.position;
    // As in near_quarry, the whole area of effect is the limit, twice the radius within which
    // units are hurt.
    if (squared_magnitude_high(a.x - b.x, a.y - b.y, a.z - b.z) >= area * area) continue;
    // This may come back here for another interceptor, which sets off its own neighbours. The
    // retired marks keep the two from setting each other off without end.
    detonate(match, other, nullptr);
    const ReplicationHooks& hooks = match.listeners->replication_hooks;
    if (hooks.shot_intercepted) hooks.shot_intercepted(hooks.user, interceptor, other);
  }
  // The mark was borrowed: an interceptor that outlives its blasts gets its old state back and
  // flies on, while one retired earlier stays retired.
  interceptor.state = state;
}

}  // namespace

// Takes fixed-point coordinates and gives null off the map.
spatial_state::Plot* plot_at(Match& match, i32 x, i32 z) {
  return find_plot(match.land->spatial_world, plot_of(x), plot_of(z));
}

void resolve_projectile_contact(Match& match, Projectile& record) {
  const spatial_state::Plot* plot = plot_at(match, record.position.x, record.position.z);
  const ContactPlot ground = plot ? contact_plot_of(match, *plot) : ContactPlot{};
  const Contact contact = projectile_plot_contact(match.world, record, plot ? &ground : nullptr, false);
  if (contact.hit_intercept) {
    detonate(match, record, nullptr);
    // A shot that outlives its blasts goes on to what it touched in the same step, and may go off
    // there again.
    if (record.state & retired) return;
  }
  switch (contact.kind) {
    case ContactKind::none:
    case ContactKind::bounce:
      // A bounce needs nothing more: projectile_plot_contact has already turned the velocity.
      return;
    case ContactKind::unusable:
      return retire_projectile(match.world, record);
    case ContactKind::unit:
      return detonate(match, record, base::find_at(match.slots, contact.unit.index));
    case ContactKind::feature:
    case ContactKind::ground:
    case ContactKind::water:
      return detonate(match, record, nullptr);
  }
}

void detonate(Match& match, Projectile& record, unit_spawn::Slot* hit) {
  // The listener comes first and sees the shot before it is retired, even when nothing is hurt
  // afterwards.
  if (match.listeners->event_hooks.shot_detonated)
    match.listeners->event_hooks.shot_detonated(match.listeners->event_hooks.user, match.world, record, hit);
  const WeaponDef* weapon = projectile_weapon(match.world, record);
  if (!weapon) return retire_projectile(match.world, record);
  const combat_state::WeaponDefinition& definition = match.inputs.weapons->definition(weapon->weapon_id);
  // Retired before the blast does its work, so that a neighbour going off does not set it off
  // again. The record stays readable below, since retired shots are removed at the end of
  // update_projectiles.
  if (!(weapon->flags & weapon_flag_no_explode)) retire_projectile(match.world, record);
  // Without its explosion the shot does no damage, and even one that would outlive its blasts ends
  // here.
  if (!spawn_weapon_explosion(match, definition, record.position, hit != nullptr))
    return retire_projectile(match.world, record);

  // The machine of a remote shooter tells what its shots do.
  if (record.owner < player_count && match.world.players[record.owner].active != 0 &&
      match.world.players[record.owner].controller == controller::remote) {
    return;
  }
  // An area of 16 still hurts just the unit hit, 17 spreads. A small weapon that hit no unit goes
  // through detonate_area as well.
  if (hit && definition.area_of_effect <= direct_hit_area) {
    if (!spared_here(match.world, record, hit->legacy)) strike_unit(match, record, *hit);
    return;
  }
  // All three must hold. A shot with a source unit, or a weapon with default damage, goes through
  // the plots even if the rule is set.
  const bool harmless = match.rules_view().weapon(weapon->weapon_id).no_map_alert == 1 && !record.source_unit &&
                        definition.default_damage == 0;
  if (!harmless) detonate_area(match, record, definition, *weapon);
}

void detonate_area(Match& match, Projectile& record, const combat_state::WeaponDefinition& definition,
                   const WeaponDef& weapon) {
  // Half the area is the radius, and a plot is 16 units wide, hence 32; one more plot allows for
  // where in its plot the shot is. An area of 96 has radius 48 and reach 4, so columns from column
  // - 4 to column + 3 are visited.
  const i32 area = definition.area_of_effect, reach = area / 32 + 1;
  const i32 column = (record.position.x >> 16) / plot_size, row = (record.position.z >> 16) / plot_size;
  Blast blast{match, record, weapon, area / 2, projectile_source(match, record)};
  const i32 last_row = std::min(row + reach, static_cast<i32>(match.land->spatial_world.height));
  const i32 last_column = std::min(column + reach, static_cast<i32>(match.land->spatial_world.width));
  for (i32 z = std::max(0, row - reach); z < last_row; ++z) {
    for (i32 x = std::max(0, column - reach); x < last_column; ++x) {
      const std::size_t place =
          static_cast<std::size_t>(z) * match.land->spatial_world.width + static_cast<std::size_t>(x);
      const spatial_state::Plot& plot = match.land->spatial_world.plots[place];
      // Both occupants are read before either is struck, so what the first blow does to the plot
      // cannot change who is struck next.
      const u16 on_ground = plot.ground_occupant.index, in_air = plot.air_occupant.index;
      blast.strike_unit(on_ground);
      blast.strike_unit(in_air);
      if (!(weapon.flags & weapon_flag_units_only)) blast.strike_feature(match.world.plots[place]);
    }
  }
  // Neighbours follow after the units and features of this blast, and their damage is not part of
  // its sums.
  if (weapon.flags & weapon_flag_interceptor) detonate_neighbours(match, record, area);
  if (blast.shooter) record_shot_reaction(*blast.shooter, blast.hurt_others, blast.hurt_own);
}

void explode_unit(Match& match, unit_spawn::Slot& slot, bool self_destruct) {
  const UnitDef* const def = definition_of(match.world, slot.legacy);
  const u32 weapon = def ? (self_destruct ? def->self_destruct_as : def->explode_as) : 0;
  // Also covers a unit without a definition, whose weapon was set to 0 above.
  if (weapon <= 1) return;  // 1 is the weapon that stands for none
  const FixedVec3 position = slot.legacy.place();
  // This record never enters the world's projectiles. It gets an owner, so the damage is told
  // apart by player, but no source unit is set.
  Projectile explosion{.weapon = static_cast<i32>(weapon), .position = position, .origin = position};
  explosion.owner = slot.legacy.player_id;
  detonate(match, explosion, nullptr);
}

unit_spawn::Slot* projectile_source(Match& match, const Projectile& record) {
  // Callers must expect null: a shot may have no source unit, or an index beyond the slots.
  return record.source_unit ? base::find_at(match.slots, record.source_unit.index) : nullptr;
}

}  // namespace zq::sim::match_runtime
