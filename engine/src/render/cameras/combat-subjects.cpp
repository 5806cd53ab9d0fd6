/*
 * Turns units and hits of the simulation into the plain values that the combat cameras work with.
 * `combat_impact` is the gate for hits: it checks the units, the kind of damage, the players and
 * the sight of the target, and only then measures both sides with `combat_subject`. Sight is read
 * from the scene's visibility grid at the unit's place, not at the centre of its box. Nothing is
 * stored here, so a result describes the world as it was at the call.
 */
#include "render/cameras/combat-subjects.h"

#include "data/legacy-defs.h"
#include "render/scene/scene.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/rules/health/unit-health.h"

namespace kry::render {
namespace {

constexpr float least_radius = 2, greatest_radius = 4096;
constexpr std::uint8_t least_sight = 230;

// World coordinates have 16 fractional bits, so 98304 becomes 1.5. The division is done in double,
// which holds any 32-bit integer exactly, and rounding comes last.
Vec3 from_fixed(std::int32_t x, std::int32_t y, std::int32_t z) {
  return narrow(Vec3d{static_cast<double>(x), static_cast<double>(y), static_cast<double>(z)} / 65536.0);
}

Vec3 place_of(const zq::Unit& unit) { return from_fixed(unit.x, unit.y, unit.z); }

// Id 0 means no unit, and a slot whose type index is 0 counts as empty. The bound is checked
// before the array is read.
const zq::Unit* existing_unit(const zq::World& world, std::uint16_t id) {
  return id && id < world.unit_count && world.units[id].type_index ? &world.units[id] : nullptr;
}

}  // namespace

// A NaN extent fails the comparisons, so callers fall back to the sphere for it as they do for a
// zero one.
bool has_box(const CombatSubject& subject) {
  const Vec3 half = subject.half_extents;
  return half.x > 0 && half.y > 0 && half.z > 0 && finite(subject.centre + half) && finite(subject.centre - half);
}

float clamped_radius(float radius) {
  return std::isfinite(radius) ? std::clamp(radius, least_radius, greatest_radius) : usual_subject_radius;
}

CombatSubject combat_subject(const zq::World& world, const zq::Unit& unit) {
  const Vec3 place = place_of(unit);
  const zq::UnitDef* type = zq::definition_of(world, unit);
  float height = usual_subject_radius, size = 0;
  if (type) {
    const Box box{from_fixed(type->box_min_x, type->box_min_y, type->box_min_z),
                  from_fixed(type->box_max_x, type->box_max_y, type->box_max_z)};
    // The sphere goes through the corners of the box: sides of 6, 8 and 24 have a diagonal of 26
    // and give a radius of 13. `half_extents` stays zero, so `has_box` is false for the result.
    if (const Vec3 sides = box.size(); sides.x > 0 && sides.y > 0 && sides.z > 0)
      return {unit.index, place + box.center(), std::max(least_radius, length(sides) / 2)};
    if (box.maximum.y > 0) height = box.maximum.y;
    size = std::max(from_fixed(type->box_radius, 0, 0).x, 0.0f);
  }
  // Without a usable box the centre sits at half the height. A box radius of 16 and a height of 24
  // give a radius of 20; an unknown type gets a height and a radius of 12.
  return {unit.index, place + Vec3{0, height / 2, 0}, std::max(usual_subject_radius, std::hypot(size, height / 2))};
}

bool seen(Vec3 point, const Scene& fog) {
  // The tests are written as negated comparisons so that a NaN coordinate is refused too. They
  // also keep the casts below in range.
  if (!(point.x >= 0 && point.z >= 0 && fog.visibility_cell_size > 0 && std::isfinite(fog.visibility_cell_size)))
    return false;
  const float column = point.x / fog.visibility_cell_size, row = point.z / fog.visibility_cell_size;
  if (!(column < static_cast<float>(fog.visibility_width) && row < static_cast<float>(fog.visibility_height)))
    return false;
  // Cells are stored row by row. With cells of 32 and a width of 64, the point x 70, z 40 lies in
  // column 2 of row 1, which is cell 66.
  const std::size_t cell = static_cast<std::size_t>(row) * fog.visibility_width + static_cast<std::size_t>(column);
  return cell < fog.visibility.size() && fog.visibility[cell] >= least_sight;
}

bool cloaked(const zq::Unit& unit) { return unit.activation & zq::activation_bit::cloaked; }

bool fight_of_view_player(const zq::World& world, std::uint8_t a, std::uint8_t b, std::uint8_t view_player) {
  if (a >= zq::player_count || b >= zq::player_count || a == b || (view_player != a && view_player != b)) return false;
  const zq::Player &one = world.players[a], &other = world.players[b];
  // An alliance declared by either side, as recorded by either player, is enough to rule the fight
  // out.
  return !one.allies[b] && !one.allied_by[b] && !other.allies[a] && !other.allied_by[a];
}

bool is_weapon_damage(std::int16_t amount, std::uint8_t kind) {
  return amount > 0 && (kind == zq::sim::unit_health::weapon_hit || kind == zq::sim::unit_health::unanswered_damage);
}

std::optional<CombatImpact> combat_impact(const zq::World& world, std::uint16_t target_id, std::uint16_t source_id,
                                          std::int16_t amount, std::uint8_t kind, std::uint8_t view_player,
                                          const Scene& fog) {
  const zq::Unit *target = existing_unit(world, target_id), *source = existing_unit(world, source_id);
  if (!is_weapon_damage(amount, kind) || !target || !source) return std::nullopt;
  if (!fight_of_view_player(world, source->player_id, target->player_id, view_player)) return std::nullopt;
  if (target->health <= 0 || cloaked(*target) || !seen(place_of(*target), fog)) return std::nullopt;

  const CombatSubject subject = combat_subject(world, *target);
  // Damage is capped by the health left, while `lethal` compares the full amount: 50 against 30
  // health is recorded as 30 and lethal.
  CombatImpact impact{.tick = static_cast<std::uint32_t>(world.game_tick),
                      .id = target_id,
                      .source_player = source->player_id,
                      .target_player = target->player_id,
                      .point = subject.centre,
                      .damage = static_cast<std::uint32_t>(std::min(target->health, amount)),
                      .in_sight = true,
                      .hit = true,
                      .radius = subject.radius,
                      .lethal = amount >= target->health};
  // A hidden attacker does not cancel the impact. Its id and place stay empty, so the cameras
  // cannot give its position away.
  if (!cloaked(*source) && seen(place_of(*source), fog)) {
    impact.has_source = true;
    impact.source_point = combat_subject(world, *source).centre;
    impact.source_id = source_id;
  }
  return impact;
}

}  // namespace kry::render
