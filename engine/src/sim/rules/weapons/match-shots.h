// Shots of a match: they are placed, fly, hit and hurt.
#pragma once

#include "base/numbers.h"
#include "sim/match-runtime/unit-ref.h"

namespace zq {
// Forward declarations are enough here because the functions below take or return these types only
// by reference or pointer. A file that reads their fields must include the definitions itself.
struct FixedVec3;
struct Projectile;
struct WeaponDef;
}  // namespace zq
namespace zq::sim::combat_state {
struct WeaponDefinition;
}
namespace zq::sim::spatial_state {
struct Plot;
}
namespace zq::sim::unit_spawn {
struct Slot;
}
namespace zq::sim::weapon_execution {
struct ProjectileLaunch;
}

namespace zq::sim::match_runtime {

class Match;
struct ShotEvent;

void update_projectiles(Match& match);
// `target` is a pointer, so a shot can be placed without a target point, while `launch` and
// `source` are references and must exist.
void place_shot(Match& match, Projectile& record, unit_spawn::Slot& shooter, u32 weapon,
                const weapon_execution::ProjectileLaunch& launch, const FixedVec3& source, const FixedVec3* target,
                UnitRef target_unit, i32 intercept, u16 piece);
void run_fire_scripts(Match& match, unit_spawn::Slot& shooter, u32 weapon, u16 heading, const FixedVec3& source);
// Takes the same event type as apply_shot, so a change to ShotEvent concerns both functions.
void share_shot(Match& match, const ShotEvent& event);
void apply_shot(Match& match, const ShotEvent& event);  // heard from another machine
spatial_state::Plot* plot_at(Match& match, i32 x, i32 z);
void resolve_projectile_contact(Match& match, Projectile& record);
// `hit` is a pointer, unlike the record, so null can stand for a detonation that struck no unit.
void detonate(Match& match, Projectile& record, unit_spawn::Slot* hit);
void detonate_area(Match& match, Projectile& record, const combat_state::WeaponDefinition& definition,
                   const WeaponDef& weapon);
void explode_unit(Match& match, unit_spawn::Slot& slot, bool self_destruct);
unit_spawn::Slot* projectile_source(Match& match, const Projectile& record);
i32 apply_projectile_damage(Match& match, Projectile& record, unit_spawn::Slot& target, f32 scale);

}  // namespace zq::sim::match_runtime
