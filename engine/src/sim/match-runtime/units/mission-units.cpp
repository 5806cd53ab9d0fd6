/*
 * Connects the rules for mission units to a running match through a table of callbacks. The
 * binding travels as the user pointer, and the callbacks that need the match find it there.
 * Lookups answer from the world's definitions and players, while creating, ordering and carrying
 * go through the match's own functions. The first problem reported stays in the binding until
 * create_mission_units turns it into a fault.
 */
#include "sim/match-runtime/units/mission-units.h"

#include "base/look-up.h"
#include "base/measures.h"
#include "data/campaigns/mission-records.h"
#include "data/definitions/units.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/selection/gameplay-input.h"

namespace zq::sim::match_runtime {

namespace {

Match& match_of(void* user) { return static_cast<MissionUnitBinding*>(user)->match; }

// Asks the rules of the pointer which order fits. The cursor hooks get the same binding as user
// data, so their callback can use match_of too.
u8 order_kind(void* user, mission_units::OrderCategory category, zq::Unit& unit, zq::Unit* target,
              const FixedVec3* point) {
  Match& match = match_of(user);
  gameplay_input::OrderCursorHooks hooks;
  hooks.user_data = user;
  hooks.has_movement = [](void* binding, zq::World&, const zq::Unit& asked) {
    return match_of(binding).movement->ground_runtimes.at(asked.index) != nullptr;
  };
  hooks.rules = match.rules_view();
  return gameplay_input::unit_order(match.world, category, unit, target, point, hooks);
}

void fit_position(void* user, const UnitDef& def, FixedVec3& position) {
  Match& match = match_of(user);
  // Only definitions with a bmcode of 0 are fitted to the plots; others keep the position they
  // were given.
  if (def.bmcode != 0) return;
  const auto width = static_cast<i16>(def.footprint_x), depth = static_cast<i16>(def.footprint_z);
  position = snap_build_position(position, width, depth);
  // Measured after the snapping, since the height has to belong to the plots that the building
  // will really cover.
  position.y =
      footprint_height(match, def.type_id, first_plot(position.x, width), first_plot(position.z, depth), 0) * whole;
}

}  // namespace

// The table keeps the address of the binding, not a copy, so it must not be used after the binding
// is gone.
mission_units::Hooks mission_unit_hooks(MissionUnitBinding& binding) {
  mission_units::Hooks hooks;
  hooks.user = &binding;
  hooks.type_id = [](void* user, const char* name) {
    const zq::World& world = match_of(user).world;
    return data::defs::unit_defs_type_id(world.unit_defs, world.unit_def_count, name);
  };
  hooks.find_definition = [](void* user, const char* name) -> const UnitDef* {
    const zq::World& world = match_of(user).world;
    const u16 type = data::defs::unit_defs_type_id(world.unit_defs, world.unit_def_count, name);
    // Type 0 stands for an unknown name and becomes null, so definition 0 is never handed out.
    return type != 0 ? &world.unit_defs[type] : nullptr;
  };
  hooks.player_record = [](void* user, u32 player) -> zq::Player* {
    zq::Player* const record = base::find_at(all_players(match_of(user).world), player);
    // A record counts only if it is active and its controller lies between human and remote;
    // otherwise the caller gets null.
    const bool plays = record && record->active != 0 && record->controller >= controller::human &&
                       record->controller <= controller::remote;
    return plays ? record : nullptr;
  };
  hooks.report = [](void* user, const char* text) {
    auto& binding = *static_cast<MissionUnitBinding*>(user);
    // Later reports are dropped, as they may only follow from the first.
    if (binding.report.empty()) binding.report = text;
  };
  hooks.fit_position = fit_position;
  hooks.create_unit = [](void* user, u8 player, u16 type, const FixedVec3& position, bool finished, u32 life_stage,
                         u16 slot) -> zq::Unit* {
    unit_spawn::Slot* const created = match_of(user).create({player, type, position, finished, life_stage, slot});
    return created ? &created->legacy : nullptr;
  };
  hooks.has_ground_runtime = [](void* user, const zq::Unit& unit) {
    return match_of(user).movement->ground_runtimes.at(unit.index) != nullptr;
  };
  hooks.order_kind = order_kind;
  hooks.kind_for_name = [](void*, const char* name) { return data::mission_types::index_for_name(name); };
  hooks.issue_order = [](void* user, u8 kind, bool queued, zq::Unit& unit, zq::Unit* target, const FixedVec3* point,
                         i32 a, i32 b) {
    Match& match = match_of(user);
    const bool flies = match_unit_def(match, unit).unit_flags & unit_flag_can_fly;
    // Flyers have a building order of their own, so the kind is exchanged before the order is
    // issued.
    if (flies && kind == data::mission_types::mobile_build) kind = data::mission_types::vtol_mobile_build;
    // No target becomes index 0, the slot where nobody stands.
    issue_order(match, unit.index, kind, queued, target ? target->index : u16{0}, point, a, b);
  };
  hooks.carry = [](void* user, zq::Unit& unit, zq::Unit& carrier, i32 piece, i32 mode) {
    // Goes by way of set_carry_link, so the usual tests apply and the replication hook hears of
    // it.
    set_carry_link(match_of(user), unit.index, carrier.index, static_cast<i8>(piece), static_cast<u8>(mode));
  };
  hooks.disable_scenario = [](void* user) { disable_scenario(match_of(user)); };
  hooks.kill = [](void*, zq::Unit& unit, u8 cause) {
    // A unit that is not in play keeps its record untouched. Others are only marked with cause and
    // flag here; nothing is removed from the match at this point.
    if (!(unit.state_flags & unit_state::in_play)) return;
    unit.death_cause = cause;
    unit.state_flags |= unit_state::dying;
  };
  return hooks;
}

bool create_mission_units(Match& match, std::span<const data::campaign::MissionUnit> units) {
  // Lives only for this call, and the hooks with it.
  MissionUnitBinding binding{match, {}};
  const bool done = mission_units::create_mission_units(match.world, units, mission_unit_hooks(binding));
  if (!done) match.fault.raise("mission unit table cannot be allocated");
  // A report raises a fault but does not change the result: the function can return true after a
  // unit went wrong.
  if (!binding.report.empty()) match.fault.raise(binding.report);
  return done;
}

}  // namespace zq::sim::match_runtime
