/*
 * Saves and restores what is left behind in projectile slots and in unit places that have no type.
 * The two visit templates name the fields once, and saving and loading each pass them a lambda
 * that writes or reads, so both sides keep the same order. The shots come first in fixed number,
 * then numbered units until the bytes end. Loading has to wait until the living units are back,
 * since it tells free places by their missing type.
 */
#include "data/persist/free-records.h"

#include <stdexcept>

#include "data/persist/byte-stream.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/rules/weapon-execution.h"

namespace zq::data::persist {
namespace {

constexpr i32 shot_records = sim::weapon_execution::projectile_capacity;

template <class Visit>
void visit_unit(auto& unit, Visit visit) {
  visit(unit.death_cause, unit.health_percent, unit.health_percent_before);
  for (auto& weapon : unit.weapons) visit(weapon.aim_ready, weapon.aim_heading, weapon.aim_pitch, weapon.muzzle_offset);
}

template <class Visit>
void visit_shot(auto& shot, Visit visit) {
  visit(shot.target.x, shot.target.y, shot.target.z, shot.feature_plot[0], shot.feature_plot[1], shot.ground_height);
}

}  // namespace

std::vector<u8> encode_free_records(const World& world) {
  RuntimeBytesWriter out;
  const auto add = [&](auto... values) { out.add(values...); };
  for (i32 i = 0; i < shot_records; ++i) visit_shot(world.projectiles[i], add);
  for (u32 i = 1; i < world.unit_count; ++i) {
    if (world.units[i].type_index) continue;
    out.add(static_cast<u16>(i));
    visit_unit(world.units[i], add);
  }
  return std::move(out.bytes);
}

void apply_free_records(World& world, std::span<const u8> bytes) {
  constexpr const char* unfit = "the saved free records do not fit this match";
  RuntimeBytesReader in{bytes, unfit};
  // Takes references where the saving lambda takes copies, so that the values land in the world's
  // own records.
  const auto read = [&](auto&... values) { in.read(values...); };
  for (i32 i = 0; i < shot_records; ++i) visit_shot(world.projectiles[i], read);
  while (in.left()) {
    const u16 number = in.get<u16>();
    // A number past the units, or one whose place is taken, means that the bytes belong to another
    // match. Records read before it have already been changed by then.
    if (number >= world.unit_count || world.units[number].type_index) throw std::runtime_error(unfit);
    visit_unit(world.units[number], read);
  }
}

}  // namespace zq::data::persist
