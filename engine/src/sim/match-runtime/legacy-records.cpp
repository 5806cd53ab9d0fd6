/*
 * Turns projectiles into their packed image and back, and finds unit definitions, unit ranges and
 * feature plots in the world's tables. Both conversions go through one shared member-by-member
 * copy and treat only the two unit references apart. The lookups copy nothing: they hand out
 * pointers or spans into the world's own arrays, and null or an empty span when a number leads
 * outside them.
 */
#include "sim/match-runtime/legacy-records.h"

#include "data/legacy-defs.h"

namespace zq {

namespace {

// The two overloads let one line of `carry_fields` serve both directions, since the image holds
// plain arrays where the projectile holds vectors.
void carry(i32 (&to)[3], const FixedVec3& from) { to[0] = from.x, to[1] = from.y, to[2] = from.z; }
void carry(FixedVec3& to, const i32 (&from)[3]) { to = {from[0], from[1], from[2]}; }

// All but the units, either way between a projectile and its image.
template <class To, class From>
void carry_fields(To& to, const From& from) {
  // A member added to both records must be added here too, or it is silently lost on the way out
  // and on the way back.
  to.weapon = from.weapon;
  carry(to.position, from.position);
  carry(to.origin, from.origin);
  carry(to.velocity, from.velocity);
  carry(to.target, from.target);
  to.speed = from.speed;
  to.distance = from.distance;
  to.launch_tick = from.launch_tick;
  to.expiry_tick = from.expiry_tick;
  to.heading = from.heading;
  to.pitch = from.pitch;
  to.state = from.state;
  to.created_tick = from.created_tick;
  to.intercept = from.intercept;
  to.feature_plot[0] = from.feature_plot[0];
  to.feature_plot[1] = from.feature_plot[1];
  to.ground_height = from.ground_height;
  to.burst_left = from.burst_left;
  to.piece = from.piece;
  to.owner = from.owner;
  to.number = from.number;
}

}  // namespace

ProjectileImage encode_projectile(const Projectile& p) {
  // The braces zero the image, so `spare`, which nothing below sets, goes out as zeros and not as
  // leftover memory.
  ProjectileImage image{};
  carry_fields(image, p);
  image.target_unit = static_cast<i32>(p.target_unit.number());
  image.source_unit = static_cast<i32>(p.source_unit.number());
  return image;
}

Projectile decode_projectile(const ProjectileImage& image) {
  Projectile p;
  carry_fields(p, image);
  // The cast undoes the one in `encode_projectile` bit for bit, so a number survives the trip even
  // if it looks negative in the image.
  p.target_unit = UnitRef::from_number(static_cast<u32>(image.target_unit));
  p.source_unit = UnitRef::from_number(static_cast<u32>(image.source_unit));
  return p;
}

const UnitDef* definition_of(const World& world, const Unit& unit) {
  // A `def_index` of 0 wraps to 4294967295 when 1 is taken off, so the one comparison turns away
  // both "no type" and numbers past the table.
  return unit.def_index - 1 < world.unit_def_count ? &world.unit_defs[unit.def_index - 1] : nullptr;
}

// Both ends of the range count, so slots 501 to 1000 make 500 units. A range that reaches past the
// pool gives nothing at all, not a shortened span. Free slots inside the range are included, so
// callers must test for them.
std::span<Unit> player_units(const World& world, const Player& player) {
  const u32 first = player.first_unit, last = player.last_unit;
  if (first == 0 || last < first || last >= world.unit_count) return {};
  return {world.units + first, last - first + 1};
}

// On a covered plot `feature_slot` holds the way back to the anchor, columns in the high byte and
// rows in the low one. With a map 100 plots wide, plot 1205 is column 5, row 12; a slot of 0x0201
// leads to column 3, row 11, which is plot 1103. Any other plot is its own anchor, even one that
// holds no feature.
const MapPlot* feature_anchor(const World& world, const MapPlot& plot) {
  if (plot.feature != feature_word::covered) return &plot;
  // The index comes from the address, so `plot` must be an element of `world.plots` and never a
  // copy.
  const i32 index = static_cast<i32>(&plot - world.plots);
  const i32 column = index % world.width_cells - (plot.feature_slot >> 8);
  const i32 row = index / world.width_cells - (plot.feature_slot & 0xFF);
  // Both steps only go left or up from a plot on the map, so the lower bounds are the only ones to
  // check.
  return column >= 0 && row >= 0 ? &world.plots[row * world.width_cells + column] : nullptr;
}

}  // namespace zq
