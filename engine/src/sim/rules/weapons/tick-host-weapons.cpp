// Weapons of the tick host: one tick of a unit's three weapons.
#include <algorithm>

#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "formats/cob.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/models/scripts/script-effects.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/weapons/ballistics.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

using combat_state::UnitWeapons;
using combat_state::WeaponDefinition;
using combat_state::WeaponSlot;
using weapon_execution::Angles;
using weapon_execution::Target;

// Indexed by weapon slot. The same name starts the aim, tells the other machines of it and answers
// whether the unit's script has such an entry at all.
constexpr const char* aim_scripts[weapon_slot_count] = {"AimPrimary", "AimSecondary", "AimTertiary"};

// The record keeps angles signed, the turret check takes them unsigned. The bits stay the same: a
// stored -16384 becomes 49152.
Angles aim_of(const UnitWeapon& record) {
  return {static_cast<u16>(record.aim_heading), static_cast<u16>(record.aim_pitch)};
}

// Tells ask_target whether a query can be left out. A missing program or a missing SweetSpot
// script counts as having no effects.
bool sweet_spot_has_effects(const formats::cob::CobProgram* program) {
  if (!program) return false;
  const auto script = std::ranges::find(program->scripts, std::string_view("SweetSpot"), &formats::cob::Script::name);
  return script != program->scripts.end() && !script_vm::only_answers(program->code, script->entry);
}

// A script may refuse to aim for as long as it likes, and all machines are told of each try.
constexpr u32 aim_retry_period = 5;  // ticks

// An aiming script has ended when it answered, when another one stopped it, or when it found no free context.
bool aims_still(const ScriptInstance& script, u32 weapon) {
  // start_aim_script tags its call with weapon + 1, so slot 0 looks for tag 1. Binding i belongs
  // to context i, and an idle context no longer runs the aim.
  const auto callbacks = script.vm.return_callback_bindings();
  for (u64 i = 0; i < callbacks.size(); ++i) {
    if (callbacks[i].callback_tag == weapon + 1 && script.vm.context(i).state != script_vm::Vm::idle) return true;
  }
  // Without such a script nothing could be started again, so the aim is reported as still going
  // and aim_lost never asks for another try.
  return script.find(aim_scripts[weapon]) < 0;
}

// The weapons of one unit of a match.
class WeaponTickHost final : public weapon_execution::Host {
 public:
  // Lives for one unit's tick and holds references into the match. The unit must have an instance,
  // as it is dereferenced here; the ground runtime may be missing and stays a pointer.
  WeaponTickHost(Match& owner, zq::Unit& shooter)
      : match_(owner),
        slot_(owner.slots[shooter.index]),
        unit_(shooter),
        weapons_(owner.arms->unit_weapons[shooter.index]),
        instance_(*owner.instance(shooter.index)),
        runtime_(owner.movement->ground_runtimes[shooter.index].get()) {
    // The field belongs to the base class, so the initializer list cannot set it. The weapon tick
    // reads its rules through it.
    rules = owner.rules_view();
  }

  // target_z decides what kind of target the record holds. Any value but no_weapon_target means a
  // place on the ground, and target_unit is then a coordinate, not a unit.
  bool has_target(u32 weapon) override {
    const UnitWeapon& record = unit_.weapons[weapon];
    if (record.target_z != no_weapon_target) return true;
    const UnitRef target = record.target();
    if (!target) return false;
    // This must come before the unit table is indexed below.
    if (target.index >= match_.slots.size()) {
      match_.fault.raise("weapon target outside pool");
      return false;
    }
    // Type 0 marks a place without a unit: the target is gone, so the weapon is told to stop
    // rather than aim at an empty record.
    if (match_.state.units[target.index].type_index != 0) return true;
    match_.stop_weapon(slot_, weapon);
    return false;
  }

  // Call it only after has_target said yes, since the unit index is used here without another
  // check.
  Target resolve_target(u32 weapon) override {
    const UnitWeapon& record = unit_.weapons[weapon];
    if (record.target_z != no_weapon_target) return ground_target(record);
    return {unit_target_point(match_.state.units[record.target().index], weapon), record.target()};
  }

  // Stands in for resolve_target while the place is not needed. The target's script still runs and
  // its answer is thrown away, so its side effects do not depend on the shooter's reload.
  void ask_target(u32 weapon) override {
    const UnitWeapon& record = unit_.weapons[weapon];
    if (record.target_z != no_weapon_target) return;
    const zq::Unit& target = match_.state.units[record.target().index];
    if (!sweet_spot_has_effects(match_.inputs.loaded_types[target.type_index].script.get())) return;
    std::array<i32, 4> unused{};
    if (ScriptInstance* const script = script_of(match_, target.index)) script->query("SweetSpot", unused);
  }

  FixedVec3 source_position() override { return unit_.place(); }

  // On false the record keeps its old angles and no script starts. The caller then leaves
  // aim_started clear and tries again next tick.
  bool begin_turret_aim(u32 weapon, const Target& target) override {
    const ballistics::TurretAim aim = desired_aim(weapon, target);
    if (!aim.valid) return false;
    unit_.weapons[weapon].aim_heading = aim.heading;
    unit_.weapons[weapon].aim_pitch = aim.pitch;
    start_aim_script(weapon, aim.heading, aim.pitch);
    return true;
  }

  // A vertical launch has no direction to turn to, so the script gets zeros and the angles in the
  // record stay as they are.
  void begin_vlaunch_aim(u32 weapon) override { start_aim_script(weapon, 0, 0); }
  bool aim_ready(u32 weapon) override { return unit_.weapons[weapon].aim_ready != 0; }
  bool aim_lost(u32 weapon) override {
    // Adding the unit's index spreads the retries over the ticks. With a period of 5, unit 7 is
    // due at ticks 3, 8 and 13.
    const bool due = (static_cast<u32>(match_.world.game_tick) + unit_.index) % aim_retry_period == 0;
    return due && !aim_ready(weapon) && instance_.script && !aims_still(*instance_.script, weapon);
  }

  // Joins the weapon's flags and range with the match rules for that weapon id, which say whether
  // air, surface or underwater targets are allowed.
  bool can_reach(u32 weapon, const FixedVec3& source, const Target& target) override {
    const WeaponDefinition* definition = weapons_.bound[weapon];
    const auto& own = rules.weapon(definition->id);
    // Heights are 16.16, and the check takes whole units: 1,638,400 becomes 25.
    const i16 height = static_cast<i16>(match_unit_def(match_, unit_).model_height >> 16);
    return ballistics::fire_can_reach({.flags = definition->flags,
                                       .range = definition->range,
                                       .ballistics = ballistics_of(*definition),
                                       .not_to_air = own.not_to_air,
                                       .surface_fire = own.surface_fire,
                                       .not_to_underwater = own.not_to_underwater},
                                      {source, height}, target.position, static_cast<u8>(match_.world.sea_level));
  }

  // Works out the aim afresh and compares it with the angles last given to the script. A target
  // that moved on while the turret turned thus shows up as a difference beyond the tolerance.
  weapon_execution::TurretState turret_aim(u32 weapon, const Target& target) override {
    const ballistics::TurretAim aim = desired_aim(weapon, target);
    if (!aim.valid) return weapon_execution::turret_no_solution;
    const WeaponDefinition& definition = *weapons_.bound[weapon];
    const bool on_target = weapon_execution::turret_within_tolerance(
        {.tolerance = definition.tolerance,
         .pitch_tolerance = definition.pitch_tolerance,
         .current = aim_of(unit_.weapons[weapon]),
         .desired = {static_cast<u16>(aim.heading), static_cast<u16>(aim.pitch)},
         .moving = (unit_.state_flags & unit_state::move_rate_mask) != 0});
    return on_target ? weapon_execution::turret_on_target : weapon_execution::turret_turning;
  }

  bool fire_projectile(u32 weapon, const Target& target) override;

  // Nothing to do: the reduced stockpile goes back to the unit's record when tick_weapon_aim
  // copies the slots.
  void stockpile_consumed(u32) override {}

  // Both resources must suffice, and having exactly the price is enough.
  bool can_pay_shot_cost(f32 energy, f32 metal) override { return owner().energy >= energy && owner().metal >= metal; }
  void pay_shot_cost(f32 energy, f32 metal) override {
    EconomyRecord& account = unit_.economy;
    unit_spawn::player_pay_resources(owner(), account.energy.requested, account.metal.requested, energy, metal);
  }

 private:
  // Aiming and reach use the bound definition, while lead and shot planning use the world's
  // record. The shared id joins the two.
  const WeaponDef& record_of(const WeaponDefinition& definition) const {
    return match_.world.weapon_defs[definition.id];
  }

  ballistics::BallisticParameters ballistics_of(const WeaponDefinition& definition) const {
    return {definition.velocity, definition.min_barrel_angle, match_.world.gravity,
            rules->weapons_high_arc_ballistic.on};
  }

  // For a ground target, target_unit holds x in whole units. The height is the terrain or the sea,
  // whichever is higher: ground 40 under a sea level of 75 gives y = 75 * 65536 = 4,915,200.
  Target ground_target(const UnitWeapon& record) const {
    const i32 x = record.target_unit * 65536, z = record.target_z * 65536;
    const i32 ground = match_.sample_terrain_height(x, z);
    return {{x, std::max(static_cast<i32>(static_cast<u8>(match_.world.sea_level)), ground) * 65536, z}, 0};
  }

  // Starts from the posed sweet spot, or the unit's place if it has no instance, then raises the
  // point and last adds the lead.
  FixedVec3 unit_target_point(const zq::Unit& target, u32 weapon) const {
    UnitInstance* posed = match_.instance(target.index);
    FixedVec3 point = posed ? posed->sweet_spot_world() : target.place();
    const WeaponDefinition* definition = weapons_.bound[weapon];
    // Some have their sweet spot at their feet, and shots from afar would end in the ground before them.
    const bool swims = definition && (definition->flags & weapon_flag_water_weapon);
    // At least a quarter of the model's height above the unit's position: a model 40 high standing
    // at 100 is aimed at no lower than 110. Water weapons keep the sweet spot as it is.
    if (!swims) point.y = std::max(point.y, target.y + match_unit_def(match_, target).model_height / 4);
    const ground_orders::GroundRuntime* moving = match_.movement->ground_runtimes[target.index].get();
    // The definition is tested first because record_of dereferences it. Targets without a ground
    // runtime have no velocity to read here and get no lead.
    if (!definition || !moving || !weapon_execution::lead_applies(record_of(*definition), unit_, true, rules)) {
      return point;
    }
    return point +
           weapon_execution::veteran_lead_offset(record_of(*definition), unit_.place(), point, moving->motion.velocity);
  }

  ballistics::TurretAim desired_aim(u32 weapon, const Target& target) const {
    const WeaponDefinition& definition = *weapons_.bound[weapon];
    // The ground runtime's heading goes before the one in the unit's record, which serves units
    // without a runtime.
    const u16 heading = runtime_ ? runtime_->unit.heading : unit_.heading;
    return ballistics::turret_aim(definition.flags, ballistics_of(definition),
                                  {.aim_from = instance_.aim_from_world(static_cast<u8>(weapon)),
                                   .target = target.position,
                                   .heading = static_cast<i16>(heading)});
  }

  void start_aim_script(u32 weapon, i16 heading, i16 pitch) {
    UnitWeapon& record = unit_.weapons[weapon];
    // Cleared before the script starts, so that the answer to an earlier aim cannot pass for the
    // answer to this one.
    record.aim_ready = 0;
    if (instance_.script) {
      // The callback may run long after this host is gone. It refers to the weapon record in the
      // unit, not to the host, so that record must stay in place while the script runs.
      const auto finished = [&record](i32 result) { weapon_execution::record_aim_result(record, result); };
      instance_.script->call(aim_scripts[weapon], std::array<i32, 2>{heading, pitch}, false, finished, weapon + 1);
    }
    // Sent even when this unit has no script here; the 2 counts the arguments in use.
    share_named_script_start(match_, unit_.index, aim_scripts[weapon], 2, {heading, pitch, 0, 0});
  }

  // owner_ref counts from 1, so it must not be 0 here.
  zq::Player& owner() const { return match_.world.players[unit_.owner_ref - 1]; }

  Match& match_;
  unit_spawn::Slot& slot_;
  zq::Unit& unit_;
  UnitWeapons& weapons_;
  UnitInstance& instance_;
  // Null for units without ground movement; the heading then comes from the unit and the speed
  // counts as 0.
  ground_orders::GroundRuntime* runtime_;
};

// False means that no shot was made: the caller then sets no reload and takes no payment, and the
// slot tries again on a later tick.
bool WeaponTickHost::fire_projectile(u32 weapon, const Target& target) {
  const WeaponDefinition* definition = weapons_.bound[weapon];
  // Asked first, so that a refused shot neither queries the script for its muzzle nor plans
  // anything.
  if (!weapon_execution::may_begin_shot(match_.world)) return false;
  u16 piece = 0;
  // Without a script the shot leaves from the unit's own place, with piece 0.
  FixedVec3 source = source_position();
  if (instance_.script) {
    const i32 muzzle = instance_.query_weapon_piece(static_cast<u8>(weapon));
    piece = static_cast<u16>(muzzle);
    source = instance_.piece_world(muzzle);
  }

  UnitWeapon& record = unit_.weapons[weapon];
  zq::World& world = match_.world;
  // The generator travels as a plain pointer because the function pointer can hold no capture. The
  // lambda's own source hides the muzzle position of that name.
  const weapon_execution::RandomSource random{
      &match_.random, [](void* source, u32 bound) { return static_cast<SharedRandom*>(source)->bounded(bound); }};
  const weapon_execution::ShotPlan plan =
      weapon_execution::plan_weapon_shot(record_of(*definition), unit_, definition_of(world, unit_), weapon, source,
                                         target.position, runtime_ ? runtime_->motion.speed : 0, world, random, rules);
  // Written before the plan is checked, so later turret checks compare with these angles even if
  // no shot came of them.
  record.aim_heading = static_cast<i16>(plan.aim.heading);
  record.aim_pitch = static_cast<i16>(plan.aim.pitch);
  // A failed plan must not take up a place in the projectile table.
  Projectile* shot = plan.ok ? weapon_execution::allocate_projectile(world) : nullptr;
  if (!shot) return false;

  place_shot(match_, *shot, slot_, weapon, plan.launch, source, &target.position, target.unit, plan.intercept, piece);
  // The turret then waits until an aim begun later has been answered.
  if (plan.fresh_aim) record.aim_ready = 0;
  if (plan.fire_scripts) run_fire_scripts(match_, slot_, weapon, plan.aim.heading, source);

  // Line weapons are announced from the unit's place, others from the muzzle. The shot itself
  // starts at the muzzle either way.
  const bool faces_target =
      weapon_execution::select_fire_mode(definition->flags, rules->weapons_vlaunch_before_turret.on) ==
      weapon_execution::FireMode::line;
  // Reached only when the shot has its place in the table, so no refused shot is announced.
  share_shot(match_, {.position = faces_target ? source_position() : source,
                      .target = target.position,
                      .weapon = definition->id,
                      .interceptor = (definition->flags & weapon_flag_interceptor) != 0,
                      .heading = plan.aim.heading,
                      .pitch = plan.aim.pitch,
                      .target_unit = target.unit,
                      .unit = {unit_.index},
                      .slot = static_cast<u8>(weapon)});
  return true;
}

// Id 0 means an empty slot; tick_slot leaves such a slot waiting.
weapon_execution::WeaponSummary summary_of(const WeaponDefinition& definition) {
  return {.has_weapon = definition.id != 0,
          .flags = definition.flags,
          .reload_ticks = definition.reload_ticks,
          .range = definition.range,
          .energy_per_shot = definition.energy_per_shot,
          .metal_per_shot = definition.metal_per_shot};
}

// One hint for each 64 bytes, so 512 bytes take eight. It changes no state.
void fetch(const void* object, std::size_t bytes) {
  for (std::size_t i = 0; i < bytes; i += 64) __builtin_prefetch(static_cast<const char*>(object) + i);
}

// Units lie all over the memory, so what the next ones need is sent for while this one has its turn.
void fetch_next_units(Match& match, u32 unit) {
  // Two distances because the second step reads pointers inside the instance: it was sent for two
  // turns earlier, when it was still four units ahead.
  constexpr u32 far = 4, near = 2;
  // The larger distance guards both, so the last four units of the table fetch nothing.
  if (unit + far >= match.slots.size()) return;
  if (const UnitInstance* later = match.instance(static_cast<u16>(unit + far))) fetch(later, sizeof(UnitInstance));
  const UnitInstance* next = match.instance(static_cast<u16>(unit + near));
  if (next && next->script) {
    fetch(next->script.get(), 12 * 64);
    fetch(reinterpret_cast<const char*>(next->script.get()) + sizeof(ScriptInstance) - 192, 192);
  }
  if (const auto* runtime = match.movement->ground_runtimes[unit + near].get()) fetch(runtime, 512);
  if (const auto* order = match.state.order_queues[unit + near].primary) fetch(order, 128);
}

}  // namespace

// Copies the unit's weapon records into a UnitState, lets tick_weapons work on it through a host,
// and copies the results back. The returned work flags are also stored in the unit.
u16 TickHost::tick_weapon_aim(zq::Unit& unit) {
  fetch_next_units(match, unit.index);
  UnitWeapons& weapons = match.arms->unit_weapons[unit.index];
  weapon_execution::UnitState state;
  u8 armed = 0;
  for (u32 i = 0; i < weapon_slot_count; ++i) {
    weapons.slots[i].flags = unit.weapons[i].weapon_flags;
    // The flags of all slots are joined, so one armed slot is enough to go on and a wholly unarmed
    // unit leaves early.
    armed |= unit.weapons[i].weapon_flags;
  }
  if (!(armed & WeaponSlot::has_weapon)) return unit.work_flags;

  for (u32 i = 0; i < weapon_slot_count; ++i) {
    // The slot's own definition goes before the bound one. With neither, the summary stays empty
    // and the slot only waits.
    const WeaponDefinition* definition = weapons.slots[i].definition ? weapons.slots[i].definition : weapons.bound[i];
    if (definition) state.slots[i].weapon = summary_of(*definition);
    // A pointer, so the reload counts down in the unit itself; stockpile and flags are copies and
    // need the loop after the tick.
    state.slots[i].record = &unit.weapons[i];
    state.slots[i].stockpile = unit.weapons[i].stockpile;
    state.slots[i].weapon_flags = unit.weapons[i].weapon_flags;
  }
  state.position = unit.place();
  state.kill_count = unit.kill_count;
  state.type_index = unit.type_index;
  state.health = unit.health;
  // At least 1, as the reload formula divides by it and a 0 would end the tick with no_health.
  state.full_health = std::max(match.inputs.types[unit.type_index].max_damage, 1u);
  state.work_flags = unit.work_flags;

  WeaponTickHost host(match, unit);
  weapon_execution::tick_weapons(state, host);

  for (u32 i = 0; i < weapon_slot_count; ++i) {
    unit.weapons[i].stockpile = state.slots[i].stockpile;
    // The unit's record and its mirror in the arms table must leave the tick with the same flags.
    unit.weapons[i].weapon_flags = weapons.slots[i].flags = state.slots[i].weapon_flags;
  }
  return unit.work_flags = state.work_flags;
}

}  // namespace zq::sim::match_runtime
