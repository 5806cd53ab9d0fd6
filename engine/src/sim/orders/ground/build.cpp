// Ground missions: building.
#include <algorithm>
#include <cmath>
#include <span>

#include "base/game-math.h"
#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/pockets.h"
#include "sim/match-runtime/land/yard-exits.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/ground/construction-adapter.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/ground/making-way.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/economy/match-economy.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;

using activation_bit::building;
using data::UnitAnnouncementCategory;
using script_mark::in_build_stance;
using simulation_state::wake::goal_events;
constexpr u32 visible_ticks = 300;  // for which a builder cannot cloak
using unit_state::standing_orders;

// Half the diagonal of a footprint, in world units.
i32 footprint_reach(i32 width, i32 depth) {
  // A plot is 16 units wide, hence the 8 for half of it. A footprint of 3 by 4 plots has a
  // diagonal of 5 plots and so a reach of 40.
  return static_cast<i32>(trunc_i64(8 * base::game_math::hypotenuse(width, depth), 0));
}

}  // namespace

// The type's worker time counts work per second. The missions that build sleep one tick between
// steps, so they hand over one tick's share each time.
f32 TickHost::GroundMissions::work_per_tick() { return static_cast<f32>(def().worker_time / ticks_a_second); }

bool TickHost::GroundMissions::within_build_distance(const zq::Unit& unit) {
  return reaches(unit.x, unit.z, unit.footprint_width, unit.footprint_depth);
}

// Measures the gap between two footprints as if both were circles around their centres. With the
// centres 150 apart, an own footprint of 2 by 2 plots (reach 22) and a site of 3 by 4 (reach 40),
// the gap is 88, and a build distance of 88 or more is enough. Positions are 16.16 fixed point, so
// the shift leaves whole world units.
bool TickHost::GroundMissions::reaches(i32 x, i32 z, i32 width, i32 depth) {
  const auto away =
      static_cast<i32>(base::game_math::distance((slot.legacy.x >> 16) - (x >> 16), (slot.legacy.z >> 16) - (z >> 16)));
  const i32 own = footprint_reach(slot.legacy.footprint_width, slot.legacy.footprint_depth);
  return away - own - footprint_reach(width, depth) <= def().build_distance;
}

// Waits until the script has unfolded what it builds with. A weapon that aims just then may end that.
u32 TickHost::GroundMissions::wait_for_build_stance(u32 events) {
  constexpr u32 patience = 10 * ticks_a_second;
  // The bit may be there at once: without a script that answers, start_building or
  // set_activation_mask sets it directly, and the phase then passes without a sleep.
  if (slot.legacy.activation_extra & in_build_stance) return step_next;
  // When ten seconds pass without the stance, the script is called again. That needs the mark
  // which start_building leaves on the order; a factory opens through set_activation_mask, which
  // sets no such mark.
  if ((wake & wake::timer) && (order.class_flags & class_flag::told_script)) {
    const UnitView* const target = subject();
    start_building_toward(target ? target->legacy.place() : runtime.position);
  }
  // The events of the caller are added to the mask so that a cancelled order is noticed while the
  // script is still unfolding.
  sleep(patience, wake::script_value | events);
  return step_keep;
}

// One tick of work by a mobile builder, shared by mobile_build and help_build. It keeps its phase
// and wakes again on the next tick until nothing remains to be built.
u32 TickHost::GroundMissions::construct(UnitView& frame) {
  construction().construct(frame, work_per_tick());
  // Moved forward on each pass, also when no work could be done, so the time runs from the last
  // tick spent at the frame.
  slot.legacy.exposed_until = now() + visible_ticks;
  if (frame.legacy.finished()) return step_next;
  sleep(1, wake::cancelled | wake::work_stopped);
  return step_keep;
}

// For what the match allows no more of. Players may take such an order back; a computer would keep its builder waiting.
bool TickHost::GroundMissions::waits_in_vain() {
  const zq::Player& owner = host.match.world.players[slot.legacy.player_id];
  // Asked after a frame could not be created. If the limit is not the cause, even a computer's
  // builder goes on waiting and tries again.
  return owner.controller == controller::computer &&
         !unit_spawn::allows_another(host.match.world, owner, static_cast<u16>(runtime.work_type));
}

// --- Factories ---

u32 TickHost::GroundMissions::abandon_frame() {
  // Both bits go off together: the yard closes and the work in it ends.
  constexpr u8 factory_work = activation_bit::active | building;
  // There may be no frame yet, as when the order is cancelled while the yard opens or when
  // start_frame gives up. Then the yard is closed and nothing is paid back.
  if (UnitView* const frame = subject()) {
    // Pays back metal for the part already built. A frame that costs 400 with 0.25 remaining
    // returns 300; fractions are cut off. The sum is taken before the frame is completed and
    // destroyed below, since it depends on what remains to be built.
    const f32 spent = def_of(frame->legacy).build_cost_metal * (1 - frame->legacy.build_remaining);
    credit_metal(host.match, slot.legacy, std::trunc(spent));
    construction().link_built(*frame);
    host.scaled_damage(&slot, host.slot(*frame), lethal, static_cast<u32>(DeathKind::removed_by_construction));
  }
  host.match.set_activation(slot, factory_work, false);
  return step_done;
}

// Who is on his way out would be shut in behind the next frame. Who rests there, since that is as near to his rally
// point as he gets, is sent out.
bool TickHost::GroundMissions::somebody_leaves_yard() {
  // Looks at each plot under the factory's own footprint, so a large unit may be met several
  // times. True means that somebody standing there has a moving order as his first one, and that
  // waiting will help.
  const zq::Unit& yard = slot.legacy;
  const spatial_state::World& map = host.match.land->spatial_world;
  for (i32 z = yard.footprint_z; z < yard.footprint_z + yard.footprint_depth; ++z) {
    for (i32 x = yard.footprint_x; x < yard.footprint_x + yard.footprint_width; ++x) {
      const u16 inside = map.plots[static_cast<u32>(z) * map.width + static_cast<u32>(x)].ground_occupant.index;
      // Index 0 marks a plot without an occupant, and the factory may occupy plots of its own
      // footprint.
      if (inside == 0 || inside == yard.index) continue;
      const Order* const first = host.match.unit_views[inside].queue.primary;
      if (first && (first->queue_flags & queue_flag::moves)) return true;
      // Units of other players are not given orders. A parked unit does not make the result true
      // by itself; site_clear decides in start_frame whether it still blocks the frame.
      if (host.match.state.units[inside].player_id == yard.player_id) park_if_idle(host.match, inside);
    }
  }
  return false;
}

u32 TickHost::GroundMissions::start_frame() {
  ConstructionAdapter builder = construction();
  // 255 stands for no pad and remains if the script names none. Cast to i8 for attach_child, it
  // becomes piece -1.
  runtime.build_pad = 255;
  // Must come before site_clear, which tests the plots around the position that is written here.
  builder.query_build_pad(runtime.position);
  const bool clear = builder.site_clear();
  // The yard is searched even when the site is blocked, because the search also sends idle units
  // away. Somebody already on his way out is checked again after 3 ticks, a blocked site after 15.
  if (somebody_leaves_yard() || !clear) {
    sleep(clear ? 3 : 15, wake::cancelled);
    return step_keep;
  }
  UnitView* const frame = builder.spawn_nanoframe();
  if (!frame) {
    // No target is set at this point, since open_yard cleared it and a failed spawn sets none.
    // Abandoning therefore just closes the yard and ends the order.
    if (waits_in_vain()) return abandon_frame();
    host.play_sound(slot.unit, UnitAnnouncementCategory::cant, "Unable to create any more units");
    sleep(300, wake::cancelled);
    return step_keep;
  }
  host.play_sound(slot.unit, UnitAnnouncementCategory::build, "Starting construction");
  builder.attach_child(*frame, static_cast<i8>(runtime.build_pad), 1);
  // The new unit takes over the factory's standing orders already as a frame. take_after copies
  // them once more on completion, in case the player changed them meanwhile.
  frame->legacy.state_flags =
      (frame->legacy.state_flags & ~standing_orders) | (slot.legacy.state_flags & standing_orders);
  builder.issue_get_built(*frame);
  host.match.set_activation(slot, building, true);
  refresh_selection();
  return step_next;
}

// Builds a series, one unit for each round through the phases. With a work count of 2, the first
// finish leaves 1 and restarts, the second leaves 0, and open_yard then closes the yard and
// reports the order done. Between two units the yard stays active, because finish clears just the
// building bit.
u32 TickHost::GroundMissions::building_build() {
  enum Phase : u8 { open_yard, unfold, place_frame, build, finish };
  // Tested before the phases, so that a cancelled order ends the same way wherever it stands.
  if (wake & wake::cancelled) return abandon_frame();
  if (wake & wake::work_stopped) {
    host.play_sound(slot.unit, UnitAnnouncementCategory::cant, "Construction stopped");
    host.match.set_activation(slot, building, false);
    // The stopped unit counts as dealt with, so the restart goes on to the next one instead of
    // trying it again.
    --runtime.work_count;
    refresh_selection();
    return step_restart;
  }
  switch (order.phase) {
    case open_yard: {
      // A round ended by work_stopped restarts with its old target still set. Without this, a
      // later cancel would refund and destroy that unit in abandon_frame.
      host.retarget(runtime, nullptr);
      if (!(slot.legacy.state_flags & unit_state::structure)) return step_give_up;
      const bool wanted = runtime.work_count > 0;
      // Refuses a type that could not get out of this yard before anything is opened or paid for.
      if (wanted && leaves_yard(host.match, static_cast<u16>(runtime.work_type), slot.legacy)) {
        construction().set_activation_mask(activation_bit::active, true);
        return step_next;
      }
      host.match.set_activation(slot, activation_bit::active, false);
      // Units still wanted here mean that the type does not fit through the yard, which is a
      // failure; a count of zero is the normal end.
      return wanted ? step_failed : step_done;
    }
    case unfold:
      return wait_for_build_stance(wake::cancelled);
    case place_frame:
      return start_frame();
    case build: {
      UnitView* const frame = subject();
      if (!frame) return step_give_up;
      // The nano spray appears just on ticks with real progress, so it pauses when the work
      // stalls.
      if (construction().build_progress(*frame, work_per_tick())) {
        spray_nano(host.match, slot, *frame, NanoSpray::repair);
      }
      if (frame->legacy.finished()) return step_next;
      sleep(1, wake::cancelled | wake::work_stopped);
      return step_keep;
    }
    case finish:
      host.play_sound(slot.unit, UnitAnnouncementCategory::unit_complete);
      host.match.set_activation(slot, building, false);
      host.retarget(runtime, nullptr);
      --runtime.work_count;
      refresh_selection();
      return step_restart;
    default:
      return step_give_up;
  }
}

// --- Mobile builders ---

u32 TickHost::GroundMissions::approach_site(i16 width, i16 depth) {
  // The ordered position may lie anywhere in a plot. It is moved to the middle of the plots the
  // building will cover, and begun_on_site and the reach test later compare against this snapped
  // place.
  const i32 column = first_plot(runtime.position.x, width), row = first_plot(runtime.position.z, depth);
  runtime.position.x = middle_of_plots(column, width);
  runtime.position.z = middle_of_plots(row, depth);
  // wait_for_site counts its waits in this field, so it must start from zero.
  runtime.work_progress = 0;
  outline_goal(static_cast<i16>(column), static_cast<i16>(row), width, depth);
  order.wait_mask = goal_events;
  return step_next;
}

// What another builder has begun on this very site, or none.
auto TickHost::GroundMissions::begun_on_site() -> UnitView* {
  for (zq::Unit& unit : player_units(host.match.world, host.match.world.players[slot.legacy.player_id])) {
    // Finished units match as well as frames; help_with tells them apart.
    const bool same =
        unit.type_index == static_cast<u16>(runtime.work_type) && (unit.state_flags & unit_state::in_play);
    // Both axes must agree to less than half a plot, so a neighbour of the same type one plot
    // further on is not mistaken for this building.
    if (!same || std::abs(unit.x - runtime.position.x) >= half_plot) continue;
    if (std::abs(unit.z - runtime.position.z) < half_plot) return &host.unit_view(unit);
  }
  return nullptr;
}

u32 TickHost::GroundMissions::help_with(UnitView& frame) {
  if (frame.legacy.finished()) return step_done;
  // The order is rewritten in place into a helping order rather than replaced by a new one. Its
  // flags must follow the new kind, apart from the latest bit, which is kept. The restart then
  // begins help_build at its first phase, with the frame as target.
  order.kind = can_fly() ? kinds::vtol_help_build : kinds::help_build;
  const kinds::OrderBits& bits = kinds::order_kind(order.kind).bits;
  order.queue_flags = bits.queue;
  runtime.order_flags = static_cast<u8>((runtime.order_flags & order_flag::latest) | bits.order);
  order.class_flags = bits.kind_class;
  host.retarget(runtime, &frame);
  return step_restart;
}

namespace {

// A finished wall is no unit any more, only the feature that it leaves.
bool wall_stands(const Match& match, const RuntimeOrder& order) {
  const std::span types(match.world.unit_defs, match.world.unit_def_count);
  const zq::UnitDef* const type = base::find_at(types, static_cast<u16>(order.work_type));
  // Types that do not turn into a feature, or that leave none, can never match, so an empty plot
  // is not taken for a finished wall.
  if (!type || !(type->unit_flags & unit_flag_is_feature) || type->corpse == feature_word::none) return false;
  return feature_word_under(match, order.position) == type->corpse;
}

}  // namespace

u32 TickHost::GroundMissions::wait_for_site(i16 width, i16 depth) {
  i32& times_waited = runtime.work_progress;
  // A frame of the same type on the site would block it for good, so joining in is tried before
  // waiting and before units are asked to leave.
  if (UnitView* const frame = begun_on_site()) return help_with(*frame);
  if (wall_stands(host.match, runtime)) return step_done;  // another builder was quicker
  const auto& kickout = host.match.rules_view()->orders_build_site_kickout;
  // With the kickout rule off, clear_build_site is not called and blockers count as staying.
  const bool they_leave = kickout.kickout && clear_build_site(width, depth, runtime.position);
  if (times_waited == 0) {
    host.play_sound(slot.unit, UnitAnnouncementCategory::cant, "Waiting for target area to clear");
  } else if (times_waited > kickout.retry_limit) {
    return fail_with("Target area was blocked", step_failed);
  }
  // While units are leaving, the count stays at 1 after the first wait, so a limit of at least 1
  // is not used up by them. The first wait always counts, or the announcement would be repeated.
  if (!they_leave || times_waited == 0) ++times_waited;
  sleep(they_leave ? 10 : 30);  // before others take their place
  return step_keep;
}

namespace {

// False when he is busy with something else.
bool send_out(Match& match, const WayOut& way, const simulation_state::Unit& builder) {
  // The result tells whether waiting for him makes sense, not whether a new order was given.
  if (call_to(match, way.unit, way.place)) return true;
  const Order* const doing = match.unit_views[way.unit].queue.primary;
  if (!doing) return false;
  // A follower is busy by his order but free to step aside, so he gets a move to the place
  // outside.
  if (doing->kind == kinds::follow_ground) {
    insert_ground_order(match, way.unit, kinds::move_ground, &way.place, 0, 0);
    return true;
  }
  const RuntimeOrder* const next = runtime_order(match, doing->next);
  const bool helps_him = next && next->kind == kinds::follow_ground && next->target == &builder;  // and is free soon
  // Somebody already moving, or about to follow this builder, needs no further order; he counts as
  // coming.
  return helps_him || doing->kind == kinds::move_ground;
}

}  // namespace

// Whom the building would shut in comes out first: the builder himself, and others who build for his player. Who is
// busy or does not come for a while is left behind.
bool TickHost::GroundMissions::somebody_comes_out(i16 width, i16 depth) {
  constexpr i32 patience = 30;
  i32& times_waited = runtime.leash;  // which these orders have not, and which saved games keep
  const auto* const building = base::find_at(host.match.inputs.types, static_cast<u16>(runtime.work_type));
  // Types with a nonzero bmcode are left out, as in snap_build_height; these steps are for
  // buildings. After 30 waits the builder goes ahead whoever is still inside.
  if (!building || building->bmcode != 0 || times_waited >= patience) return false;
  const auto column = static_cast<i16>(first_plot(runtime.position.x, width)),
             row = static_cast<i16>(first_plot(runtime.position.z, depth));
  bool goes = false, sends = false;
  for (const WayOut& way : ways_out_before_building(host.match, slot.legacy, {column, row, width, depth})) {
    // The builder's own way out replaces the goal that approach_site set. Radius 0 asks for the
    // exact place.
    if (way.unit == slot.index) {
      circle_goal(way.place, 0);
      goes = true;
    } else {
      sends |= send_out(host.match, way, slot.unit);
    }
  }
  // His own walk takes precedence: he waits for its end, even if others were sent too. With others
  // alone he looks again every 30 ticks, at most 30 times, which makes 900 ticks.
  if (goes) {
    order.wait_mask = goal_events;
  } else if (sends) {
    sleep(30);
  } else {
    return false;
  }
  ++times_waited;
  return true;
}

// A mobile builder walks to the site, places the frame, unfolds and works until it is finished.
// Unlike a factory, he leaves the frame standing when the order is cancelled or stopped; nothing
// is refunded.
u32 TickHost::GroundMissions::mobile_build() {
  enum Phase : u8 { go_there, place_frame, unfold, build, report };
  if (wake & (wake::work_stopped | wake::cancelled)) {
    refresh_selection();
    // If both events arrive together, cancelling wins and no failure is announced.
    return wake & wake::cancelled ? u32{step_done} : fail_with("Construction terminated", step_failed);
  }
  ConstructionAdapter builder = construction();
  const i16 width = builder.footprint_x(), depth = builder.footprint_z();
  switch (order.phase) {
    case go_there:
      return approach_site(width, depth);
    case place_frame: {
      // A goal that cannot be reached is no failure as long as the site lies within build distance
      // from where he stopped.
      if ((wake & wake::goal_unreachable) && !reaches(runtime.position.x, runtime.position.z, width, depth)) {
        return fail_with("I can't reach the construction site", step_failed);
      }
      // Comes before the site test: units inside the outline are led out first, and what still
      // blocks is left to wait_for_site.
      if (somebody_comes_out(width, depth)) return step_keep;
      if (!builder.site_clear()) return wait_for_site(width, depth);
      occupy_weapons_while_busy(BusyState::nanolathe);
      // Must precede the spawn, which creates the frame at the position and height stored in the
      // order.
      builder.snap_build_height();
      UnitView* const frame = builder.spawn_nanoframe();
      if (!frame) {
        if (waits_in_vain()) return step_failed;
        host.play_sound(slot.unit, UnitAnnouncementCategory::cant, "Unable to create any more units");
        // The phase is kept, so all tests of the site run again after the wait; others may have
        // moved in by then.
        sleep(300);
        return step_keep;
      }
      host.play_sound(slot.unit, UnitAnnouncementCategory::build, "Starting construction");
      refresh_selection();
      // The frame needs an order of its own, since get_built makes it decay when nobody works on
      // it and sends it off when it is finished.
      builder.issue_get_built(*frame);
      start_building_toward(frame->legacy.place());
      return step_next;
    }
    case unfold:
      return wait_for_build_stance(wake::cancelled | wake::work_stopped);
    case build: {
      UnitView* const frame = subject();
      // The frame may have been destroyed between two ticks.
      return frame ? construct(*frame) : u32{step_give_up};
    }
    case report:
      host.play_sound(slot.unit, UnitAnnouncementCategory::unit_complete, "Building complete");
      return step_done;
    default:
      return step_give_up;
  }
}

u32 TickHost::GroundMissions::help_build() {
  enum Phase : u8 { go_there, arrive, unfold, build, report };
  if (wake & wake::cancelled) {
    refresh_selection();
    return step_done;
  }
  UnitView* const frame = subject();
  // work_stopped has no branch of its own here. It wakes the mission, and a frame that is gone is
  // then noticed at this point.
  if (!frame) return fail_with("Construction terminated", step_failed);
  const FixedVec3 there = frame->legacy.place();
  switch (order.phase) {
    case go_there: {
      const zq::UnitDef &own = def(), &type = def_of(frame->legacy);
      if (!slot.legacy.has_movement || !(own.unit_flags & unit_flag_builder)) return step_give_up;
      // The ring begins at the frame's half diagonal and ends a build distance further out. A type
      // of 3 by 4 plots with plots of 16 units gives 80 / 2 = 40, so a build distance of 100 makes
      // a ring from 40 to 140.
      const i32 squares = type.footprint_x * type.footprint_x + type.footprint_z * type.footprint_z;
      const i32 half = trunc_i32(plot_size * base::game_math::square_root(squares), 0) / 2;
      ring_goal(there, own.build_distance + half, half);
      order.wait_mask = wake::work_stopped | goal_events;
      return step_next;
    }
    case arrive:
      if (wake & wake::goal_unreachable) return pass_by(fail_with("I can't get there", step_failed));
      // Others may have completed it while he was on his way.
      if (frame->legacy.finished()) return step_done;
      occupy_weapons_while_busy(BusyState::help_build);
      start_building_toward(there);
      refresh_selection();
      return step_next;
    case unfold:
      return wait_for_build_stance(wake::cancelled | wake::work_stopped);
    case build:
      return construct(*frame);
    case report:
      host.play_sound(slot.unit, UnitAnnouncementCategory::unit_complete, "Building complete");
      order.wait_mask |= wake::cancelled;
      return step_done;
    default:
      return step_give_up;
  }
}

// --- The frame itself ---

u32 TickHost::GroundMissions::be_worked_on() {
  constexpr u32 patience = 30, decay_ticks = 11;
  switch (order.phase) {
    case 0:
      weapons().release_weapon_targets(all_weapons);
      sleep(300, wake::worked_on);
      return step_next;
    case 1:
      sleep(patience, wake::worked_on);
      return step_next;
    case 2:
      // Work puts the decay off by another 30 ticks. Afterwards the mask takes in worked_on again,
      // so that the next work can wake the frame early.
      if (wake & wake::worked_on) {
        sleep(patience);
      } else if (wake & wake::timer) {
        sleep(decay_ticks);
        ConstructionAdapter frame = construction();
        // The frame acts as builder and target at once, here with the decay rate in place of work.
        frame.build_progress(slot.unit, frame.build_decay_rate(decay_ticks));
      }
      order.wait_mask |= wake::worked_on;
      return step_keep;
    default:
      return step_give_up;
  }
}

// Gives a new unit the rally orders of its factory. True when there was one.
bool TickHost::GroundMissions::copy_rally_orders(UnitView& factory) {
  bool copied = false;
  walk_queue(factory.queue.primary, [&](Order& rally) {
    const RuntimeOrder* const owned = runtime_order(host.match, &rally);
    const u8 kind = rally.kind == kinds::queued_patrol ? patrol_command_kind()
                    : rally.kind == kinds::queued_move ? move_command_kind()
                                                       : u8{0};
    // Other kinds in the factory's queue, such as its building orders, map to 0 and are skipped.
    // The walk keeps the sequence of the rally points.
    if (owned && kind != 0) {
      queue_order(kind, &owned->position);
      copied = true;
    }
    return true;
  });
  return copied;
}

void TickHost::GroundMissions::take_after(UnitView& factory) {
  constexpr u32 alive = unit_state::in_play | unit_state::dying;
  // Both must be in play and neither may be dying; comparing the two masked bits tests this in one
  // step.
  if ((slot.legacy.state_flags & alive) != unit_state::in_play ||
      (factory.legacy.state_flags & alive) != unit_state::in_play) {
    return;
  }
  slot.legacy.state_flags = (slot.legacy.state_flags & ~(standing_orders | unit_state::dying)) |
                            (factory.legacy.state_flags & standing_orders);
  const simulation_state::Player* const owner = slot.unit.owner;
  // Squads are kept for active human players; for others the unit just takes the standing orders.
  if (owner && owner->legacy.active && owner->legacy.controller == controller::human)
    host.match.assign_squad(slot, factory.legacy.squad);
}

u32 TickHost::GroundMissions::get_built() {
  // The remaining work is asked on each wake, so completion ends the decay whatever phase it has
  // reached.
  if (slot.legacy.build_remaining != 0) return be_worked_on();
  refresh_selection();
  // Without a ground runtime the unit cannot move, so it needs neither parking nor rally orders.
  if (!host.match.movement->ground_runtimes.at(slot.index)) return step_done;
  queue_order(kinds::park);
  if (UnitView* const factory = subject()) {
    copy_rally_orders(*factory);
    take_after(*factory);
  }
  return step_done;
}

// --- Ammunition ---

u32 TickHost::GroundMissions::build_weapon() {
  constexpr u8 full_store = 200;
  constexpr i32 step_ticks = 5;
  const auto weapon = static_cast<u32>(runtime.work_counter);
  // The index comes from the order and is used on the weapon array right below, so it is checked
  // on each call.
  if (weapon >= all_weapons) return step_give_up;
  u8& stockpile = slot.legacy.weapons[weapon].stockpile;
  switch (order.phase) {
    case 0:
      if (runtime.work_count < 1) return step_done;
      // A full store keeps the order alive and looks again every 300 ticks, until shots are used
      // up.
      if (stockpile >= full_store) {
        sleep(300);
        return step_keep;
      }
      runtime.work_progress = 0;
      return step_next;
    case 1: {
      const auto* const definition = host.match.arms->unit_weapons.at(slot.index).bound[weapon];
      if (!definition || definition->id == 0) return step_give_up;
      // At least one tick, since the price below divides by it.
      const i32 whole = std::max<i32>(definition->reload_ticks, 1), done = runtime.work_progress;
      const i32 next = std::min(done + step_ticks, whole);
      // Each step pays the difference, so that a whole shot costs exactly its price.
      const auto price = [&](f32 cost) {
        const auto until = [&](i32 ticks) { return trunc_i32(f64{cost} * ticks / whole, 0); };
        return static_cast<f32>(until(next) - until(done));
      };
      if (!unit_health::debit_resources(slot.legacy.economy.energy, slot.legacy.economy.metal,
                                        price(definition->energy_per_shot), price(definition->metal_per_shot))) {
        // Progress stays as it is when the step cannot be paid, and the same step is tried again.
        sleep(10);
        return step_keep;
      }
      runtime.work_progress = next;
      if (next >= whole) return step_next;
      sleep(step_ticks);
      return step_keep;
    }
    case 2:
      // Phase 0 lets no shot begin at 200 or more, so the u8 counter cannot overflow here.
      ++stockpile;
      --runtime.work_count;
      refresh_selection();
      return step_restart;
    default:
      return step_give_up;
  }
}

}  // namespace zq::sim::match_runtime
