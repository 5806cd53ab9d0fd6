// Damage: hits, veterans and paralysis.
#include "base/unwritten.h"
#include "sim/rules/unit-health.h"

namespace zq::sim::unit_health {

// Each function here consists of one call that hands its own name to `unwritten`. No argument is
// read, so no unit, rule or world is changed by these bodies themselves. All of them promise a
// result yet hold no return statement, so `unwritten` must not come back: in C++, running off the
// end of such a function is undefined behaviour.
i32 projectile_damage(i32, f32, const zq::Unit*, const World&, const Rules&) { unwritten("projectile_damage"); }
f32 area_damage_scale(const WeaponDef&, i32, i32) { unwritten("area_damage_scale"); }
u16 impact_direction(i32, i32, const zq::Unit&) { unwritten("impact_direction"); }
u16 damage_cheat_flags(const World&) { unwritten("damage_cheat_flags"); }
// The first unit is a pointer and may be null by its type; the second is a reference, so a caller
// must have a real unit for it.
HealthEvent make_health_event(const Unit*, const Unit&, i32, u8, u16, const Rules&) { unwritten("make_health_event"); }
bool submit_damage(const Unit*, Unit&, i32, u8, DamageHost&, u16) { unwritten("submit_damage"); }
i16 healed_health(i16, u16, u32) { unwritten("healed_health"); }
bool within_unit_limit(u32, u32, i32, i32) { unwritten("within_unit_limit"); }
bool within_unit_limit_row(u32, u32, u32, std::span<const i32>, i32) { unwritten("within_unit_limit_row"); }
i32 veterancy_level(const Rules&, u16, u16) { unwritten("veterancy_level"); }
i32 veteran_damage_taken_percent(const Rules&, u16, u16) { unwritten("veteran_damage_taken_percent"); }
i32 veteran_damage_dealt_percent(const Rules&, u16, u16) { unwritten("veteran_damage_dealt_percent"); }
i32 veteran_reload_percent(const Rules&, u16, u16) { unwritten("veteran_reload_percent"); }
bool veteran_leads(const Rules&, u16, u16) { unwritten("veteran_leads"); }
i32 veteran_accuracy_divisor(const Rules&, u16, u16) { unwritten("veteran_accuracy_divisor"); }
i32 veteran_capture_level(const Rules&, u16, u16) { unwritten("veteran_capture_level"); }
ParalyzeAction paralyze_action(const World&, const zq::Unit&, bool) { unwritten("paralyze_action"); }
bool clear_weapon_target(zq::Unit&, u32, const ParalysisHooks&) { unwritten("clear_weapon_target"); }
u32 clear_tracked_weapon_targets(zq::Unit&, u32, const ParalysisHooks&) { unwritten("clear_tracked_weapon_targets"); }
ParalysisStep paralyzed_mission_step(zq::Unit&, u32&, const ParalysisHooks&) { unwritten("paralyzed_mission_step"); }

}  // namespace zq::sim::unit_health
