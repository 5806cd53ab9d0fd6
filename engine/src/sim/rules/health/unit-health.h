// Unit health: damage, veterans, paralysis, and the resources that building and repairing cost.
#pragma once

#include <span>

#include "base/numbers.h"
#include "data/match-rules-view.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq {
struct WeaponDef;
}

namespace zq::sim::unit_health {

using Rules = data::match_rules::MatchRulesView;

// --- Views that a caller fills for one step ---

struct UnitType {
  i32 damage_modifier = 0;  // 16.16
  f32 build_cost_energy = 0;
  i32 build_time = 0;
  u32 max_health = 0;
  f32 build_cost_metal = 0;
};

struct Unit {
  u16 index = 0;
  u8 activation = 0;
  u16 kill_count = 0;
  i16 health = 0;
  const UnitType* type = nullptr;  // none for a source of damage
  f32 build_remaining = 0;
  u32 work_flags = 0, state_flags = 0;
  u16 type_index = 0;
};

// Changes of health, numbered as the deaths that they may lead to.
enum HealthKind : u8 {
  weapon_hit = static_cast<u8>(match_runtime::DeathKind::weapon),
  paralysis = static_cast<u8>(match_runtime::DeathKind::paralysis),
  healing = static_cast<u8>(match_runtime::DeathKind::healing),
  unanswered_damage = static_cast<u8>(match_runtime::DeathKind::unnoticed)
};

// Travels between machines as it stands.
struct HealthEvent {
  UnitRef target{}, source{};
  u16 amount = 0;    // ticks for paralysis
  u8 direction = 0;  // high byte of the angle of the hit, relative to the target's heading
  u8 kind = 0;       // HealthKind, or another way to die
};
static_assert(sizeof(HealthEvent) == 8);

using EconomyDebit = zq::EconomyDebit;

// --- Hosts ---

struct DamageHost {
  virtual ~DamageHost() = default;
  virtual bool target_is_live(const Unit& unit) = 0;
  virtual void apply_health_event(Unit& target, const Unit* source, const HealthEvent& event) = 0;
  virtual bool target_owner_present(const Unit& unit) = 0;
  virtual u8 target_owner_status(const Unit& unit) = 0;  // controller; 3 is another machine
  virtual u64 source_owner_route(const Unit& source) = 0;
  virtual u64 fallback_route() = 0;
  virtual void share_health_event(u64 route, const HealthEvent& event) = 0;

  Rules rules;
};

// What a repairer owes to its two last targets: hit points that its work did not yet complete.
struct RepairRemainder {
  struct {
    u32 target = 0;  // `UnitRef::number`, as saved games keep it
    i32 remainder = 0;
  } pairs[2];
};
static_assert(sizeof(RepairRemainder) == 16);

struct RecoveryHost : DamageHost {
  virtual EconomyDebit& energy_debit(const Unit& unit) = 0;
  virtual EconomyDebit& metal_debit(const Unit& unit) = 0;

  std::span<RepairRemainder> remainders;  // by repairer
};

struct ConstructionHost : RecoveryHost {
  virtual void refund_metal(const Unit& unit, f32 amount) = 0;
  virtual void complete_construction(Unit& builder, Unit& target) = 0;
};

// --- Damage ---

// `shooter` may be missing.
i32 projectile_damage(i32 base, f32 scale, const zq::Unit* shooter, const World& world, const Rules& rules);
f32 area_damage_scale(const WeaponDef& weapon, i32 distance, i32 radius);
u16 impact_direction(i32 x, i32 z, const zq::Unit& unit);
u16 damage_cheat_flags(const World& world);

HealthEvent make_health_event(const Unit* source, const Unit& target, i32 amount, u8 kind, u16 direction,
                              const Rules& rules);
// False when the target has no type.
bool submit_damage(const Unit* source, Unit& target, i32 amount, u8 kind, DamageHost& host, u16 direction);
i16 healed_health(i16 health, u16 amount, u32 full);

// --- Veterans ---

i32 veterancy_level(const Rules& rules, u16 type, u16 kills);
i32 veteran_damage_taken_percent(const Rules& rules, u16 type, u16 kills);
i32 veteran_damage_dealt_percent(const Rules& rules, u16 type, u16 kills);
i32 veteran_reload_percent(const Rules& rules, u16 type, u16 kills);
bool veteran_leads(const Rules& rules, u16 type, u16 kills);
i32 veteran_accuracy_divisor(const Rules& rules, u16 type, u16 kills);
i32 veteran_capture_level(const Rules& rules, u16 type, u16 kills);

// --- Paralysis ---

// Missing hooks are passed over.
struct ParalysisHooks {
  void* user_data = nullptr;
  void (*weapon_cleared)(void* user, zq::Unit& unit, u32 slot) = nullptr;
  void (*set_unit_flag)(void* user, zq::Unit& unit, u8 bit, bool on) = nullptr;
  void (*released)(void* user, u32 slots) = nullptr;
};

enum class ParalyzeAction : u8 { none, extend, insert };
ParalyzeAction paralyze_action(const World& world, const zq::Unit& unit, bool already_paralysed);

// True when the slot had a target.
bool clear_weapon_target(zq::Unit& unit, u32 slot, const ParalysisHooks& hooks);
// Bit s for every slot s whose target was reset.
u32 clear_tracked_weapon_targets(zq::Unit& unit, u32 slot, const ParalysisHooks& hooks);

struct ParalysisStep {
  u32 result = 0;  // 1 waits for `ticks`, 5 is the end of the order
  u32 ticks = 0;
};
// Takes the ticks out of `remaining`.
ParalysisStep paralyzed_mission_step(zq::Unit& unit, u32& remaining, const ParalysisHooks& hooks);

// --- Economy ---

struct IncomeMultipliers {
  f64 by_difficulty[3] = {1.0, 1.0, 1.0};
};

// Each answers the amount that was credited.
f32 credit_metal(f32& slot, f32 amount, bool owner_present, u8 controller, i32 difficulty);
f32 credit_energy(f32& slot, f32 amount, bool owner_present, u8 controller, i32 difficulty);
f32 credit_metal(f32& slot, f32 amount, bool owner_present, u8 controller, i32 difficulty,
                 const IncomeMultipliers& table);
f32 credit_energy(f32& slot, f32 amount, bool owner_present, u8 controller, i32 difficulty,
                  const IncomeMultipliers& table);
f32 scale_computer_credit(f32 amount, u8 controller, i32 difficulty);
f32 scale_computer_income(f32 amount, i32 difficulty, const IncomeMultipliers& table);

// False when the consumer is stalled and must not do its work.
bool debit_resource(EconomyDebit& debit, f32 amount);
bool debit_resources(EconomyDebit& energy, EconomyDebit& metal, f32 energy_amount, f32 metal_amount);

// The end of a settlement: the fractions say how much of the old debt and of the new grants was paid.
void scale_resource_block(ResourceBlock& block, f32 debt_paid, f32 grants_paid);

// --- Building and repairing ---

struct BuildStep {
  bool progressed = false, completed = false;
  f32 energy = 0, metal = 0;
  bool no_type = false;
};
// `work` is in build time; negative work undoes.
BuildStep apply_build_progress(Unit& builder, Unit& target, f32 work, ConstructionHost& host);
f32 build_decay_rate(const UnitType& type, i32 ticks);

struct RepairStep {
  bool applied = false;
  i32 health = 0, energy = 0;
  bool no_type = false;
};
RepairStep recover_health(Unit& repairer, Unit& target, f32 work, RecoveryHost& host);

}  // namespace zq::sim::unit_health
