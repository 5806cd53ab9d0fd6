// Building and repairing: how work becomes a unit, and what it costs.
#include <algorithm>

#include "data/match-rules.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::unit_health {

namespace {

// Turns steps of work into construction progress or healing, and charges the working unit for
// them. `apply_build_progress` moves `build_remaining` between 1, nothing built, and 0, finished,
// with health and cost following in proportion; negative work, as from `build_decay_rate`, takes
// the unit apart again. `recover_health` heals by the mode in the rules, and the exact mode
// carries remainders from step to step in the host. Payment comes first, and without it neither
// progress nor healing happens.
constexpr f64 all_undone = 1.0 - 1.0 / 33554432;  // from here on nothing is left of a frame

// The rules store these as numbers in `repair_rate.mode`, so their order must stay.
enum RepairMode : u8 { one_at_a_time, at_least_one, exact };

i32 points(f64 share, u32 full) { return static_cast<i32>(trunc_i64(share * full, 0)); }

// Rounds up what a step of work does with `total`, of which the whole build time would do all.
i32 share_of(f64 work, f64 total, i32 build_time) { return trunc_i32((work * total - 1) / build_time + 1, 0); }

void heal(Unit& repairer, Unit& target, i32 amount, RecoveryHost& host) {
  // A health event carries 16 bits, and 65536 would arrive as 0.
  submit_damage(&repairer, target, std::min(amount, 65535), healing, host, 0);
}

// The remainder that `repairer` keeps for `target`. A third target takes over the place of the first.
i32& remainder_of(const Unit& repairer, const Unit& target, RecoveryHost& host) {
  auto& pairs = host.remainders[repairer.index].pairs;
  const u32 name = UnitRef{target.index}.number();
  for (auto& pair : pairs) {
    if (pair.target == name) return pair.remainder;
  }
  // With two targets known, a third drops the first one's remainder, and the first would start
  // again at 0 on its return.
  auto& pair = pairs[0].target != 0 && pairs[1].target == 0 ? pairs[1] : pairs[0];
  pair = {name, 0};
  return pair.remainder;
}

// Hit points for whole points of work; what a point leaves over counts at the next step.
i32 exact_healing(const Unit& repairer, const Unit& target, i32 work, RecoveryHost& host) {
  // With work 3, health 500 and build time 400, a step gives 3 points and leaves 300. The next
  // makes 600 of that, so it gives 4 and keeps 200.
  const i64 full = i64{work} * target.type->max_health, build_time = target.type->build_time;
  i32 amount = static_cast<i32>(full / build_time);
  i32& remainder = remainder_of(repairer, target, host);
  remainder += static_cast<i32>(full % build_time);
  // Both parts are below `build_time`, so taking it off once is enough.
  if (remainder >= build_time) {
    remainder -= static_cast<i32>(build_time);
    ++amount;
  }
  return amount;
}

RepairStep recover_exactly(Unit& repairer, Unit& target, f32 work, RecoveryHost& host) {
  const UnitType& type = *target.type;
  // The build time divides both here and in `exact_healing`.
  if (type.build_time <= 0) return {};
  const i32 energy = std::max(trunc_i32((f64{work} * type.build_cost_energy - 1) / type.build_time + 1, 1), 1);
  if (!debit_resource(host.energy_debit(repairer), static_cast<f32>(energy))) return {.energy = energy};
  RepairStep step{.applied = true, .energy = energy};
  // Fractions of work cost energy but heal nothing, and aren't carried over.
  const i32 whole_work = trunc_i32(work, 0);
  if (whole_work <= 0) return step;
  step.health = exact_healing(repairer, target, whole_work, host);
  if (step.health > 0) heal(repairer, target, step.health, host);
  return step;
}

}  // namespace

BuildStep apply_build_progress(Unit& builder, Unit& target, f32 work, ConstructionHost& host) {
  if (!target.type) return {.no_type = true};
  // A finished unit takes no more work, so `complete_construction` isn't called for it again.
  if (target.build_remaining == 0) return {};
  if (work >= 0) target.work_flags |= simulation_state::wake::worked_on;
  if (work == 0) return {};

  const UnitType& type = *target.type;
  const f64 before = target.build_remaining;
  const f64 after = std::min(1.0, std::max(0.0, before - f64{work} / type.build_time));
  // Subtracting rounded totals keeps rounding from piling up. With 10 health, going from 0.5 to
  // 0.375 gives 5 - 3 = 2, and on to 0.25 gives 1, together the same 3 as in one step.
  const i32 gain = points(before, type.max_health) - points(after, type.max_health);
  BuildStep step;
  step.metal = static_cast<f32>(type.build_cost_metal * (before - after));
  if (work > 0) {
    step.energy = static_cast<f32>((before - after) * type.build_cost_energy);
    // If the payment fails, nothing but the `worked_on` mark remains of the step.
    if (!debit_resources(host.energy_debit(builder), host.metal_debit(builder), step.energy, step.metal)) return {};
    step.progressed = true;
    target.health = static_cast<i16>(std::min(static_cast<u32>(target.health + gain), type.max_health));
    target.state_flags |= unit_state::completed;
    target.build_remaining = static_cast<f32>(after);
  } else {
    // `step.metal` is negative when work is undone, so the refund is positive. Energy isn't given
    // back.
    host.refund_metal(target, -step.metal);
    target.health = static_cast<i16>(std::max(target.health + gain, 0));
    target.state_flags |= unit_state::completed;
    target.build_remaining = static_cast<f32>(after);
    // From this limit on, `after` becomes exactly 1 when stored as f32. The unit then ends itself
    // through lethal damage.
    if (after >= all_undone)
      submit_damage(&target, target, match_runtime::lethal,
                    static_cast<u8>(match_runtime::DeathKind::removed_by_construction), host, 0);
  }
  if (target.build_remaining == 0) {
    step.completed = true;
    host.complete_construction(builder, target);
  }
  return step;
}

f32 build_decay_rate(const UnitType& type, i32 ticks) {
  // Divided by the build time again in `apply_build_progress`, this undoes one energy's worth per
  // tick: 10 ticks, build time 300 and cost 1000 give -3, which is 0.01 of the unit.
  return static_cast<f32>(-(static_cast<f64>(ticks) * type.build_time) / type.build_cost_energy);
}

RepairStep recover_health(Unit& repairer, Unit& target, f32 work, RecoveryHost& host) {
  if (!target.type) return {.no_type = true};
  const UnitType& type = *target.type;
  if (target.health >= static_cast<i32>(type.max_health)) return {};
  const u8 mode = host.rules->repair_rate.mode;
  if (mode == exact) return recover_exactly(repairer, target, work, host);

  RepairStep step{.health = share_of(work, type.max_health, type.build_time),
                  .energy = share_of(work, type.build_cost_energy, type.build_time)};
  const auto limit = [mode](i32 value) { return mode == at_least_one ? std::max(value, 1) : std::min(value, 1); };
  step.health = limit(step.health);
  step.energy = limit(step.energy);
  // An unpaid step still reports its amounts, with `applied` left false.
  if (!debit_resource(host.energy_debit(repairer), static_cast<f32>(step.energy))) return step;
  heal(repairer, target, step.health, host);
  step.applied = true;
  return step;
}

}  // namespace zq::sim::unit_health
