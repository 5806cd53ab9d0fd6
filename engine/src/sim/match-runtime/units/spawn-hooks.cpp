// What the match does for a unit while it comes to life, and for its script ever after.
#include <algorithm>

#include "base/game-math.h"
#include "data/definitions/unit-definitions.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

// How a switched unit reaches its script, the application and the other machines.
struct Activation final : unit_activation::Host {
  Activation(Match& owner, unit_spawn::Slot& switched) : match(owner), slot(switched) {}

  // The function is started but not run at once, so its instructions wait for a later tick. A unit
  // without a script is passed over.
  void script(std::string_view name) override {
    if (ScriptInstance* const script = script_of(match, slot.index)) script->call_no_arguments(name, false);
  }
  void sound(unit_activation::Sound event) override { match.services.activation_sound(slot, event); }
  void notify_attachments(u32 bits) override {
    wake_target_observers(match, slot.unit, bits);
    match.services.attachment_notification(slot, bits);
  }
  void refresh_selected_unit() override { match.services.refresh_selected_unit(slot); }
  bool owner_simulates_here() override { return simulation_state::locally_simulated(match.world, slot.legacy); }
  void flags_changed(u16 unit, u8 bits) override {
    // Outside a network game there is nobody to tell. Within one, a missing handler is a fault,
    // because the other machines would keep the old flags.
    if (!(match.world.tick_flags & game_flag::network)) return;
    const ReplicationHooks& hooks = match.listeners->replication_hooks;
    if (!hooks.unit_flags_changed) return match.fault.raise("unit flag change shared without a multiplayer handler");
    hooks.unit_flags_changed(hooks.user, unit, bits);
  }

  Match& match;
  unit_spawn::Slot& slot;
};

// Lets the combat setup ask the posed model where its weapons are, and hand the longest reload
// time back to the instance.
struct Geometry final : combat_state::SpawnGeometryHost {
  explicit Geometry(UnitInstance& posed) : instance(posed) {}
  FixedVec3 query_weapon_world(u32 weapon) override { return instance.query_weapon_world(static_cast<u8>(weapon)); }
  FixedVec3 aim_from_world(u32 weapon) override { return instance.aim_from_world(static_cast<u8>(weapon)); }
  void set_max_reload_time(i32 milliseconds) override { instance.set_max_reload_time(milliseconds); }

  UnitInstance& instance;
};

// An extractor's script hears how fast it turns.
struct SpeedScript final : visibility_state::SpeedHost {
  SpeedScript(Match& owner, unit_spawn::Slot& extractor, const visibility_state::SpeedUnit& result)
      : match(owner), slot(extractor), speed(result) {}
  void set_speed(i32 value) override {
    // The new rate is written to the unit before its script is called, so a script that looks at
    // the unit finds the rate that belongs to this speed. The speed record is a reference to the
    // caller's, and so shows its current figure.
    slot.legacy.metal_extraction = speed.metal_extraction;
    script_of(match, slot.index)->call("SetSpeed", std::array<i32, 1>{value}, false);
  }

  Match& match;
  unit_spawn::Slot& slot;
  const visibility_state::SpeedUnit& speed;
};

void observe_state(u16 unit, const char* label, const std::array<u32, 4>& words) {
  if (motion_observer && motion_observer->state_event) {
    motion_observer->state_event(motion_observer->data, unit, label, words);
  }
}

}  // namespace

// --- Weapons ---

void Match::stop_weapon(Slot& slot, u32 weapon) {
  // The hooks passed along here and in release_tracked_weapons lead to target_cleared, which is
  // how the unit's script learns that a weapon has lost its target.
  unit_health::clear_weapon_target(slot.legacy, weapon, weapon_target_hooks());
}

void Match::release_tracked_weapons(Slot& slot, u32 weapon) {
  unit_health::clear_tracked_weapon_targets(slot.legacy, weapon, weapon_target_hooks());
}

void Match::target_cleared(zq::Unit& unit, u32 weapon) {
  ScriptInstance* const script = script_of(*this, unit.index);
  if (script) script->call("TargetCleared", std::array<i32, 1>{static_cast<i32>(weapon)}, false);
}

unit_health::ParalysisHooks Match::weapon_target_hooks() {
  // The match travels as user data, so the function needs no capture and casts the pointer back.
  // The hooks must not be used after the match is gone.
  return {.user_data = this, .weapon_cleared = [](void* match, zq::Unit& unit, u32 weapon) {
            static_cast<Match*>(match)->target_cleared(unit, weapon);
          }};
}

// Needs the model instance, since the positions of the weapons are asked of it. The order inside
// matters too: flags, then definitions by name, then arming.
void Match::initialize_weapons(Slot& slot, SlotRuntime& runtime) {
  if (!runtime.instance) return fault.raise("combat initialization precedes model");
  combat_state::UnitWeapons& weapons = arms->unit_weapons[slot.index];
  for (u32 i = 0; i < weapon_slot_count; ++i) {
    weapons.slots[i].flags = slot.legacy.weapons[i].weapon_flags;
  }
  combat_state::WeaponNames names;
  // A type without a definition leaves the names as they were created, and the setup still runs.
  if (const auto* definition = fields(slot).definition) {
    std::copy(std::begin(definition->weapons), std::end(definition->weapons), names.begin());
  }
  Geometry geometry(*runtime.instance);
  if (combat_state::initialize_spawn_combat(weapons, *inputs.weapons, names, geometry).failed) {
    return fault.raise("geometry callback cleared weapon definition");
  }
  // Arming comes last because it takes the definition of each slot, and it is not reached when the
  // setup has failed.
  for (u32 i = 0; i < weapon_slot_count; ++i) {
    weapon_execution::arm_weapon_slot(slot.legacy.weapons[i], weapons.slots[i], weapons.slots[i].definition);
  }
}

// --- Economy and squads ---

void Match::initialize_extraction_rate(Slot& slot, SlotRuntime&) {
  const zq::Unit& unit = slot.legacy;
  const auto* definition = fields(slot).definition;
  visibility_state::SpeedUnit speed{.extracts_metal = definition ? definition->extracts_metal : 0,
                                    .column = unit.footprint_x,
                                    .row = unit.footprint_z,
                                    .width = unit.footprint_width,
                                    .depth = unit.footprint_depth,
                                    .metal_extraction = unit.metal_extraction};
  const visibility_state::TerrainGrid grid{world.width_cells, world.height_cells, land->plot_metal};
  SpeedScript script(*this, slot, speed);
  // The script host is given only to a unit that has a script. The assignment below stores the
  // rate for units without one, whose set_speed is never called.
  visibility_state::initialize_terrain_speed(speed, grid, unit.has_script ? &script : nullptr);
  slot.legacy.metal_extraction = speed.metal_extraction;
}

void Match::assign_squad(Slot& slot, i32 squad) {
  constexpr i32 none = -1;
  // Squads are kept per player and looked up by the unit's present player, so a unit has to leave
  // its squad before it changes hands.
  auto& groups = order_book->squads[slot.legacy.player_id];
  if (slot.legacy.squad != none) {
    std::vector<u16>& members = groups[slot.legacy.squad];
    const auto place = std::find(members.begin(), members.end(), slot.index);
    // The last member takes the place of the one that leaves, which saves moving the rest but does
    // not keep the order: when slot 4 leaves 4, 9, 12, the list becomes 12, 9.
    if (place != members.end()) {
      *place = members.back();
      members.pop_back();
    }
  }
  if (squad != none) groups[squad].push_back(slot.index);
  slot.legacy.squad = squad;
}

// --- Movement ---

ground_orders::GroundRuntime* Match::create_movement(Slot& slot) {
  const RuntimeTypeFields& type_fields = fields(slot);
  const u64 movement_class = type_fields.movement_class;
  // A class of 0 is accepted only when the type names none. A name without a resolved class raises
  // a fault and leaves the slot's old movement untouched.
  if (movement_class == 0 && !type_fields.definition->movement_class_name.empty()) {  // aircraft name none
    fault.raise("movement class pointer has not been resolved");
    return nullptr;
  }
  const u16 type = slot.legacy.type_index;
  auto& runtime = movement->ground_runtimes[slot.index];
  // Any earlier runtime of the slot is destroyed here, so pointers to it end. The movement table
  // owns the new one, and the caller gets only a plain pointer. Air driver and goal are cleared as
  // well, so nothing of a former unit remains.
  runtime = std::make_unique<ground_orders::GroundRuntime>(slot, state.unit_defs[type], movement_class);
  air::AirDriver& driver = movement->air_drivers[slot.index] = {};
  movement->air_goals[slot.index] = {};
  if (inputs.types[type].unit_flags & unit_flag_can_fly) {
    // A unit that another machine moves gets the mirrored start for its air driver, others the
    // local one.
    const auto start = runtime->mirrored ? air::air_driver_init_mirrored : air::air_driver_init_local;
    start(driver, slot.legacy);
  }
  return runtime.get();
}

void Match::fit_spawn_height(Slot& slot) {
  zq::Unit& unit = slot.legacy;
  const UnitDef& def = state.unit_defs[unit.type_index];
  const bool hovers = def.unit_flags & unit_flag_can_hover;
  // Units that do not hover are fitted only after a move; hovering ones are fitted on every call.
  // The mark is cleared before the next checks, so it is used up even when those end the fit.
  if (!hovers && !(unit.state_flags & unit_state::moved)) return;
  unit.state_flags &= ~unit_state::moved;
  if (unit.has_movement == 0 || !unit.on_ground()) return;

  // The height in whole units at which the hull rests on water. With sea level 40 and waterline 3
  // it is 37; over ground at 20, an upright hovering unit gets 37 and a plain upright one 20, each
  // times 65536 for the fixed-point height.
  const i32 surface = static_cast<u8>(world.sea_level) - def.waterline;
  if (def.unit_flags & unit_flag_upright) {
    const i32 ground = sample_terrain_height(unit.x, unit.z);
    unit.y = (hovers ? std::max(ground, surface) : ground) * 65536;
    return;
  }
  if (def.unit_flags & unit_flag_floater) {
    unit.y = surface * 65536;
    return;
  }
  unit_movement::GroundClock clock{.now = static_cast<u32>(world.game_tick), .corners = {}};
  if (hovers) {
    if (!inputs.clock) return fault.raise("floating ground fit requires platform clock");
    // The clock is read anew for each corner, so the corners need not share one bob tick.
    for (u32& corner : clock.corners) {
      corner = unit_movement::scaled_bob_tick(inputs.clock(), static_cast<u32>(inputs.tick_rate));
    }
  }
  // Uses the slot's ground runtime and model without a check, so create_movement and the model
  // have to come before this step.
  movement->ground_runtimes[slot.index]->fit_height(land->terrain, *instance(slot.index)->model.model, clock);
}

// --- Those who must know ---

void Match::notify_created(Slot& slot) {
  if (!(world.tick_flags & game_flag::network)) return;
  // A missing handler is a fault here, whereas notify_finished lets it pass in silence.
  if (!listeners->replication_hooks.unit_created)
    return fault.raise("unit creation shared without a multiplayer handler");
  listeners->replication_hooks.unit_created(listeners->replication_hooks.user, slot.index);
}

// A unit that comes finished without a builder is reported as its own builder.
void Match::notify_finished(Slot& slot) { notify_finished(slot, slot); }

void Match::notify_finished(Slot& slot, Slot& builder) {
  if (!(world.tick_flags & game_flag::network) || !listeners->replication_hooks.unit_finished) return;
  // Only the machine that simulates the unit reports it, so the others do not send the same event
  // again.
  if (!simulation_state::locally_simulated(world, slot.legacy)) return;
  listeners->replication_hooks.unit_finished(listeners->replication_hooks.user, slot.index, builder.index);
}

void Match::notify_scenario_created(Slot&) {}

// --- What scripts ask for ---

void Match::set_activation(Slot& slot, u8 mask, bool on) {
  Activation host(*this, slot);
  unit_activation::change(slot.legacy.activation, slot.index, mask, on, host);
  // Observed after the change, so the third word shows the flags that resulted, beside the mask
  // and state asked for.
  observe_state(slot.index, "activation", {mask, on, slot.legacy.activation, 0});
}

void Match::set_yard_open(Slot& slot, bool open) {
  // The spatial record is fetched first, because change_yard works on that record and on the
  // land's map, not on the slot.
  spatial_state::Unit& record = begin_spatial_change(*this, slot);
  spatial_state::change_yard(record, open, land->spatial_world, land->map_listeners);
  // The first word is what was asked and the second what the unit's mark now says; they differ
  // when the yard did not change as asked.
  observe_state(slot.index, "yard",
                {open, (slot.legacy.activation_extra & script_mark::yard_open) != 0, slot.legacy.activation_extra, 0});
}

FixedVec3 Match::piece_world_position(Slot& slot, i32 piece) {
  if (UnitInstance* posed = instance(slot.index)) return posed->piece_world(piece);
  // Asked too early, this raises a fault and answers with the unit's own place, so the caller
  // still gets a usable position.
  fault.raise("piece query before instance");
  return slot.legacy.place();
}

u16 Match::direction_to(i32 dx, i32 dz) { return static_cast<u16>(base::game_math::direction(dx, dz)); }
i32 Match::distance(i32 dx, i32 dz) { return static_cast<i32>(base::game_math::distance(dx, dz)); }
i32 Match::sample_terrain_height(i32 x, i32 z) { return static_cast<i32>(land->terrain.height(x, z)); }

}  // namespace zq::sim::match_runtime
