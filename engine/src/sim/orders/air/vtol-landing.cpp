// VTOL missions: landing, on pads and anywhere, and what aircraft do there and until then.
#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/orders/air/vtol-missions.h"
#include "sim/orders/units/mirrored-movement.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;

using data::UnitAnnouncementCategory;
using simulation_state::wake::goal_events;
// Brings aircraft down on pads or open ground, and keeps them busy while they rest or have no
// orders. landing() runs by order.phase: it circles until a pad piece is free, approaches, sinks
// and lets touch_down make the carry link. Nothing reserves a piece, so it is looked up again at
// each stage until the link exists. land_if_can uses seek_landing_site to try spots at random, and
// standby hands an empty flying aircraft over to it. The limit below ends walks along a list of
// carried units.
constexpr u32 most_carried = 256;

}  // namespace

// --- Pads ---

void TickHost::VtolMissions::approach_pad(UnitView& pad, i32 piece, i16 arrival_radius) {
  air::AirGoal goal =
      air::air_goal_over_unit(&order.pending_events, &slot.legacy, &pad.legacy, static_cast<i16>(piece));
  air::air_goal_set_arrival_radius(goal, arrival_radius);
  install(goal);
}

// Walks the pad's list of carried units. The piece number is kept narrow in the unit, so it is
// widened through i8 to let -1 compare as -1.
bool TickHost::VtolMissions::pad_piece_taken(const UnitView& pad, i32 piece) {
  const zq::World& world = host.match.world;
  const zq::Unit* carried = unit_of(world, pad.legacy.first_carried);
  for (u32 i = 0; i < most_carried && carried; ++i) {
    if (static_cast<i8>(carried->carried_piece) == piece) return true;
    carried = unit_of(world, carried->next_carried);
  }
  return false;
}

// Answers the wanted piece while it is still free, otherwise the first free one among up to four
// the pad's script offers, or -1. Passing -1 means no preference. A pad that is itself being
// carried offers nothing.
i32 TickHost::VtolMissions::free_pad_piece(UnitView& pad, i32 piece) {
  const bool carried = pad.legacy.carried_by != no_unit;
  if (piece != -1 && !carried && !pad_piece_taken(pad, piece)) return piece;
  std::array<i32, 4> pieces{-1, -1, -1, -1};
  ScriptInstance* const script = script_of(host.match, pad.legacy.index);
  if (!script || !script->query("QueryLandingPad", pieces) || carried) return -1;
  for (const i32 offered : pieces) {
    if (offered != -1 && !pad_piece_taken(pad, offered)) return offered;
  }
  return -1;
}

// Whoever rests on the pad, and isn't being repaired, leaves it to those who wait.
void TickHost::VtolMissions::make_room_on(const UnitView& pad) {
  const zq::World& world = host.match.world;
  const zq::Unit* guest = unit_of(world, pad.legacy.first_carried);
  for (u32 i = 0; i < most_carried && guest; ++i, guest = unit_of(world, guest->next_carried)) {
    const RuntimeOrder* const doing = runtime_order(host.match, host.match.unit_views[guest->index].queue.primary);
    // A guest rests if it has no order, is merely being carried, or has a transient order other
    // than self_repair. A guest under repair is therefore left alone, as are guests of another
    // player.
    const bool rests = !doing || doing->kind == kinds::be_carried ||
                       ((doing->order_flags & order_flag::transient) && doing->kind != kinds::self_repair);
    if (!rests || guest->player_id != slot.legacy.player_id) continue;
    if (def_of(*guest).unit_flags & unit_flag_can_fly) {
      issue_queued_command(host.match, guest->index, kinds::vtol_land_if_can, guest->place(), false);
    } else if (!get_off_pad(host.match, guest->index)) {
      continue;
    }
    // One guest is sent off per call. A ground unit that can't get off doesn't count, and the walk
    // goes on to the next.
    return;
  }
}

u32 TickHost::VtolMissions::refuse_landing(const char* message) {
  host.play_sound(slot.unit, host.match.inputs.display_rules.landing_fail_voice, message);
  return step_restart;
}

// The cargo stays on the pad; without cargo, the aircraft itself does, and is repaired.
u32 TickHost::VtolMissions::touch_down(UnitView& pad) {
  constexpr u32 repair_pad = unit_flag_builder | unit_flag_air_base;
  Match& match = host.match;
  // Another aircraft may have taken the piece during the descent, so this is the last check before
  // the link is made.
  if (pad.legacy.carried_by != no_unit || pad_piece_taken(pad, runtime.parameter)) {
    return refuse_landing("Landing aborted: no pads available");
  }
  const auto piece = static_cast<i8>(runtime.parameter);
  // Index 0 means no cargo. With cargo only the load is linked to the pad, and the aircraft itself
  // stays free.
  if (const u16 cargo = slot.legacy.first_carried.index) {
    run_script("EndTransport", false);
    set_carry_link(match, cargo, pad.legacy.index, piece, 0);
    return step_done;
  }
  set_carry_link(match, slot.index, pad.legacy.index, piece, 0);
  const bool damaged = slot.legacy.health < static_cast<i32>(def().max_damage);
  // Both flags are needed, and the pad must be finished: a pad with build_remaining above 0 holds
  // the aircraft but doesn't repair it.
  if (damaged && (def_of(pad.legacy).unit_flags & repair_pad) == repair_pad && pad.legacy.build_remaining == 0) {
    drop_goal();
    push_order_front(*create_order(kinds::self_repair, &pad, nullptr));
  }
  return step_done;
}

u32 TickHost::VtolMissions::landing() {
  enum Phase : u8 { take_off, wait_for_pad, fly_to_pad, choose_piece, reach_piece, go_down, land };
  // The bearing is overwritten once choose_piece stores a piece. A refused landing restarts the
  // mission, and take_off then draws a new bearing.
  i32 &bearing = runtime.parameter, &piece = runtime.parameter;  // one word, as it has no piece while it waits
  constexpr u32 wait_on_the_way = wake::work_stopped | goal_events;
  UnitView* const pad = subject();
  if (!pad || !(pad->legacy.state_flags & unit_state::in_play)) return fail_with("Landing aborted", step_failed);
  switch (order.phase) {
    case take_off:
      if (!ready_to_fly()) return step_give_up;
      announce("Landing");
      host.take_off(slot, runtime);
      bearing = static_cast<i32>(host.random_bounded(65536));
      return step_next;
    case wait_for_pad:  // in the air, while all its pieces are taken
      // The inner call finds a piece and the outer one confirms it. The result isn't kept, as
      // choose_piece asks again once the aircraft is near.
      if (free_pad_piece(*pad, free_pad_piece(*pad, -1)) != -1) {
        order.phase = fly_to_pad;
        return step_keep;
      }
      make_room_on(*pad);
      fly_to(forward(pad->legacy.place(), static_cast<u16>(bearing), reach() * whole), 128);
      // Each wait moves the waiting point a quarter turn around the pad. The sum may grow past a
      // full turn, since the cast to u16 wraps it.
      bearing += quarter_turn;
      order.wait_mask = wait_on_the_way;
      return step_keep;
    case fly_to_pad:
      approach_pad(*pad, -1, 160);
      order.wait_mask = wait_on_the_way;
      return step_next;
    case choose_piece:
      piece = free_pad_piece(*pad, -1);
      if (piece == -1) return refuse_landing("Landing failed");
      approach_pad(*pad, piece, 48);
      order.wait_mask = wait_on_the_way;
      return step_next;
    case reach_piece:
      return step_next;
    case go_down: {
      if (wake & wake::goal_reached) return step_next;
      // Asked anew at each pass, so the aircraft can switch to another piece while it sinks, and
      // gives up only when none is left.
      piece = free_pad_piece(*pad, piece);
      if (piece == -1) return refuse_landing("Landing aborted: all pads are occupied");
      const u16 cargo = slot.legacy.first_carried.index;
      // The aircraft stops above the pad by the height of its cargo, so that the cargo and not the
      // hull meets the pad. The shift drops the 16 fraction bits; without cargo it goes down to 0.
      const i32 below = cargo != 0 ? def_of(host.match.unit_views[cargo].legacy).model_height >> 16 : 0;
      run_script("EndTransport", true);
      install_with_altitude(
          air::air_goal_over_unit(&order.pending_events, &slot.legacy, &pad->legacy, static_cast<i16>(piece)),
          static_cast<i16>(below));
      sleep(15, wait_on_the_way);
      return step_keep;
    }
    case land:
      return wake & wake::goal_unreachable ? u32{step_failed} : touch_down(*pad);
    default:
      return step_give_up;
  }
}

// --- Anywhere ---

u32 TickHost::VtolMissions::land_if_can() {
  // Landing is only a pastime: any order queued behind it ends it at once.
  if (order.next || (wake & wake::goal_unreachable)) return step_done;
  if (return_to_map()) return step_keep;
  switch (order.phase) {
    case 0:
      if (!ready_to_fly()) return step_give_up;
      // An all-zero position is taken as no position given, and the search then centres on where
      // the aircraft is.
      if (runtime.position.x == 0 && runtime.position.y == 0 && runtime.position.z == 0) runtime.position = place();
      runtime.parameter = draw_bearing();
      host.take_off(slot, runtime);
      return step_next;
    case 1:
      return seek_landing_site();
    case 2:
      // The phase was entered to wait for the descent. Waking for any other reason means it isn't
      // down, so it must not be put on the ground layer.
      if (!(wake & wake::goal_reached)) return step_failed;
      set_movement_layer(host.match, slot.index, unit_state::on_ground);
      return step_done;
    default:
      return step_give_up;
  }
}

u32 TickHost::VtolMissions::seek_landing_site() {
  i32& bearing = runtime.parameter;
  Match& match = host.match;
  const spatial_state::Unit& record = project_spatial(match, slot);
  const FixedVec3 here = place();
  // The spot right below is tested first. Flying to a candidate keeps this phase, so a chosen spot
  // is tested again here on arrival, when it may have been taken.
  if (can_land_at(record, here.x, here.z)) {
    run_script("EndTransport", true);
    const i32 ground = match.sample_terrain_height(here.x, here.z), sea = match.world.sea_level;
    install_with_altitude(air::air_goal_at_point(&order.pending_events, &slot.legacy, here),
                          static_cast<i16>(ground > sea ? 0 : ground - sea));
    order.wait_mask = goal_events;
    match.set_activation(slot, activation_bit::active, false);
    return step_next;
  }
  for (i32 ring = 0; ring < 12; ++ring) {  // wider and wider around
    const auto draw = [&] {
      // The range is symmetric and grows by 16 a side: ring 0 draws from -64 to 64, ring 11 from
      // -240 to 240. x and z are drawn apart, so the area is a square that includes the inner
      // ones.
      return (static_cast<i32>(host.random_bounded(static_cast<u32>(129 + 32 * ring))) - (64 + 16 * ring)) * whole;
    };
    FixedVec3 spot = here;
    spot.x += draw();
    spot.z += draw();
    ground_orders::snap_to_footprint_centre(spot, slot.legacy.footprint_width, slot.legacy.footprint_depth);
    if (!can_land_at(record, spot.x, spot.z)) continue;
    fly_to(spot);
    order.wait_mask = goal_events;
    return step_keep;
  }
  // Compares the whole mask, so goal_reached or any higher bit turns the bearing. A plain timeout
  // leaves it alone.
  if (wake >= wake::goal_reached) bearing -= third_of_turn;
  // Measured from the order's position and not from the aircraft, so repeated failures circle that
  // position at 160 instead of drifting away.
  fly_to(forward(runtime.position, static_cast<u16>(bearing), 160 * whole), 64);
  order.wait_mask |= goal_events;
  return step_keep;
}

bool TickHost::VtolMissions::can_land_at(const spatial_state::Unit& unit, i32 x, i32 z) {
  // True for a flyer that isn't amphibious, which has to keep to dry land.
  const bool dry_land = (def().unit_flags & (unit_flag_can_fly | unit_flag_amphibious)) == unit_flag_can_fly;
  const auto cell = [](i32 middle, i32 plots) {
    // Shifting by 21 drops 16 fraction bits and divides by 32, which gives the cell of the
    // footprint's first plot. Adding a quarter of the plots moves to its middle: 4 plots add 1
    // cell, 8 add 2.
    return static_cast<i32>(static_cast<u32>(middle - plots * half_plot + half_plot) >> 21) + (plots >> 2);
  };
  const auto& grid = host.match.knowledge->sight_grid;
  const i64 place = i64{cell(z, unit.record->footprint_depth)} * grid.width + cell(x, unit.record->footprint_width);
  // Each cell holds one bit per player. The shift binds tighter than the &, so this picks the bit
  // of the aircraft's owner.
  const bool mapped = base::at_or(grid.mapped, static_cast<std::size_t>(place), 0) >> slot.legacy.player_id & 1;
  return spatial_state::can_unload_at(unit, x, z, mapped, dry_land, host.match.land->spatial_world);
}

// --- On a pad, and without orders ---

u32 TickHost::VtolMissions::get_repaired() {
  if (!subject()) return fail_with("Repair aborted.", step_failed);
  if (order.phase == 1) {
    host.play_sound(slot.unit, UnitAnnouncementCategory::repair, "Unit repaired");
    return step_done;
  }
  if (order.phase != 0) return step_give_up;
  const zq::UnitDef* const type = definition_of(host.match.world, slot.legacy);
  if (!type) {
    host.match.fault.raise("VTOL_GetRepaired unit has no type");
    return step_failed;
  }
  // Full health moves on to phase 1, which reports the repair. Until then the phase is kept and
  // health is looked at again after each sleep. This mission only waits; it adds no health itself.
  if (i64{type->max_damage} <= slot.legacy.health) return step_next;
  sleep(30, wake::work_stopped);
  return step_keep;
}

u32 TickHost::VtolMissions::standby() {
  enum Phase : u8 { settle, look_out, stay };
  if (!slot.legacy.has_movement || !can_fly()) return step_give_up;
  switch (order.phase) {
    case settle:
      host.match.release_tracked_weapons(slot, all_weapons);
      sleep(1, wake::target_cloaked);
      // The anchor is kept in whole units to fit 16 bits; circle() scales it back.
      runtime.anchor_x = static_cast<i16>(slot.legacy.x >> 16);
      runtime.anchor_z = static_cast<i16>(slot.legacy.z >> 16);
      return step_next;
    case look_out: {
      auto view = host.view(slot, host.ground(slot.unit));
      UnitView* const target = host.find_target(view);
      if (!target || !host.issue_attack(view, *target)) return step_next;
      // Settling again after the attack takes a new anchor where the fight ended, so the aircraft
      // doesn't fly back to the old one.
      order.phase = settle;
      return step_rest;
    }
    case stay:
      // Set before circle(), which mostly keeps the phase, so that the next wake looks for targets
      // again.
      order.phase = look_out;
      return circle();
    default:
      return step_give_up;
  }
}

u32 TickHost::VtolMissions::circle() {
  u32 longest_delay = 30;
  if (!slot.legacy.in_air()) {
    order.wait_mask |= wake::target_cloaked;
  } else {
    // An empty aircraft doesn't hover: it gets a landing order and standby ends. Only one with
    // cargo goes on to circle the anchor.
    if (slot.legacy.first_carried == no_unit) {
      insert_ground_order(host.match, slot.index, kinds::vtol_land_if_can, nullptr, 0, 0);
      return step_done;
    }
    const auto angle = static_cast<u16>(host.random_bounded(65536));
    // From 8 to 39 units around the anchor.
    const i32 radius = (static_cast<i32>(host.random_bounded(32)) + 8) * whole;
    const FixedVec3 anchor{runtime.anchor_x * whole, 0, runtime.anchor_z * whole};
    install_with_altitude(air::air_goal_at_point(&order.pending_events, &slot.legacy, forward(anchor, angle, radius)),
                          cruise_altitude());
    longest_delay = 15;
  }
  // The random part keeps aircraft from waking together: 30 to 59 on the ground, 30 to 44 in the
  // air.
  sleep(30 + host.random_bounded(longest_delay));
  return step_keep;
}

}  // namespace zq::sim::match_runtime
