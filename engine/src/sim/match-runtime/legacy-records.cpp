#include "sim/match-runtime/legacy-records.h"

#include "data/legacy-defs.h"

namespace zq {

namespace {

void put(i32 (&out)[3], const FixedVec3& v) { out[0] = v.x, out[1] = v.y, out[2] = v.z; }
FixedVec3 vector(const i32 (&v)[3]) { return {v[0], v[1], v[2]}; }

}  // namespace

ProjectileImage encode_projectile(const Projectile& p) {
  ProjectileImage image{};
  image.weapon = p.weapon;
  put(image.position, p.position);
  put(image.origin, p.origin);
  put(image.velocity, p.velocity);
  put(image.target, p.target);
  image.speed = p.speed;
  image.distance = p.distance;
  image.launch_tick = p.launch_tick;
  image.expiry_tick = p.expiry_tick;
  image.heading = p.heading;
  image.pitch = p.pitch;
  image.state = p.state;
  image.created_tick = p.created_tick;
  image.target_unit = static_cast<i32>(p.target_unit.number());
  image.source_unit = static_cast<i32>(p.source_unit.number());
  image.intercept = p.intercept;
  image.feature_plot[0] = p.feature_plot[0];
  image.feature_plot[1] = p.feature_plot[1];
  image.ground_height = p.ground_height;
  image.burst_left = p.burst_left;
  image.piece = p.piece;
  image.owner = p.owner;
  image.number = p.number;
  return image;
}

Projectile decode_projectile(const ProjectileImage& image) {
  Projectile p;
  p.weapon = image.weapon;
  p.position = vector(image.position);
  p.origin = vector(image.origin);
  p.velocity = vector(image.velocity);
  p.target = vector(image.target);
  p.speed = image.speed;
  p.distance = image.distance;
  p.launch_tick = image.launch_tick;
  p.expiry_tick = image.expiry_tick;
  p.heading = image.heading;
  p.pitch = image.pitch;
  p.state = image.state;
  p.created_tick = image.created_tick;
  p.target_unit = UnitRef::from_number(static_cast<u32>(image.target_unit));
  p.source_unit = UnitRef::from_number(static_cast<u32>(image.source_unit));
  p.intercept = image.intercept;
  p.feature_plot[0] = image.feature_plot[0];
  p.feature_plot[1] = image.feature_plot[1];
  p.ground_height = image.ground_height;
  p.burst_left = image.burst_left;
  p.piece = image.piece;
  p.owner = image.owner;
  p.number = image.number;
  return p;
}

const UnitDef* definition_of(const World& world, const Unit& unit) {
  return unit.def_index - 1 < world.unit_def_count ? &world.unit_defs[unit.def_index - 1] : nullptr;
}

std::span<Unit> player_units(const World& world, const Player& player) {
  const u32 first = player.first_unit, last = player.last_unit;
  if (first == 0 || last < first || last >= world.unit_count) return {};
  return {world.units + first, last - first + 1};
}

const MapPlot* feature_anchor(const World& world, const MapPlot& plot) {
  if (plot.feature != feature_word::covered) return &plot;
  const i32 index = static_cast<i32>(&plot - world.plots);
  const i32 column = index % world.width_cells - (plot.feature_slot >> 8);
  const i32 row = index / world.width_cells - (plot.feature_slot & 0xFF);
  return column >= 0 && row >= 0 ? &world.plots[row * world.width_cells + column] : nullptr;
}

}  // namespace zq
