// Construction adapter: sites, frames and work.
#include "sim/orders/ground/construction-adapter.h"

#include <array>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/health-host.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::match_runtime {

namespace {

using script_mark::in_build_stance;

// Looks up what the order wants built. The type is cut to 16 bits, and place 0 counts as no type
// even if the table has an entry there. A miss raises a fault and gives null, which the callers
// must handle.
const unit_spawn::Type* loaded_type(Match& match, i32 type) {
  const u32 place = static_cast<u16>(type);
  const unit_spawn::Type* const loaded = base::find_at(match.inputs.types, place);
  if (loaded && place != 0) return loaded;
  match.fault.raise("construction type is not loaded");
  return nullptr;
}

}  // namespace

// --- Sites ---

u8 TickHost::ConstructionAdapter::facing() {
  return build_facing(host.match, static_cast<u16>(order.work_type), order.build_facing);
}

// Extent along x after turning. An odd facing is a quarter turn and swaps the sides, so a type 3
// wide and 4 deep gives 4 here and 3 from footprint_z. A type that is not loaded gives 0.
i16 TickHost::ConstructionAdapter::footprint_x() {
  const auto* const type = loaded_type(host.match, order.work_type);
  return !type ? i16{0} : facing() & 1 ? type->footprint_depth() : type->footprint_width();
}

i16 TickHost::ConstructionAdapter::footprint_z() {
  const auto* const type = loaded_type(host.match, order.work_type);
  return !type ? i16{0} : facing() & 1 ? type->footprint_width() : type->footprint_depth();
}

// Tests the turned footprint around the order's position, so that position must be final before
// the call. A factory passes the layer bits of its own state, other orders a fixed 1.
bool TickHost::ConstructionAdapter::site_clear() {
  const bool in_factory = order.kind == data::mission_types::building_build;
  const u8 mode = in_factory ? static_cast<u8>(slot.legacy.state_flags & unit_state::layer_mask) : u8{1};
  return site_clear_for(host.match, static_cast<u16>(order.work_type), first_plot(order.position.x, footprint_x()),
                        first_plot(order.position.z, footprint_z()), 0, mode, facing());
}

void TickHost::ConstructionAdapter::snap_build_height() {
  const auto* const type = loaded_type(host.match, order.work_type);
  // Types with a nonzero bmcode keep the position they were ordered to.
  if (!type || type->bmcode != 0) return;
  const i16 width = footprint_x(), depth = footprint_z();
  // Snapping comes first, because the plots whose height is read below are derived from the
  // snapped position.
  order.position = snap_build_position(order.position, width, depth);
  const std::span<const u8> yard = build_yard(host.match, static_cast<u16>(order.work_type), facing());
  // An empty yard map is accepted, but one with fewer cells than the footprint is not: a footprint
  // of 4 by 3 needs at least 12. The fault leaves the height unset.
  if (width < 0 || depth < 0 || (!yard.empty() && yard.size() < static_cast<std::size_t>(width * depth))) {
    return host.match.fault.raise("building yard map does not cover its footprint");
  }
  const u8 height = spatial_state::footprint_build_height(
      width, depth, yard, static_cast<i8>(type->waterline), first_plot(order.position.x, width),
      first_plot(order.position.z, depth), host.match.land->spatial_world);
  // Heights are whole units, positions 16.16 fixed point: a height of 70 is stored as 4587520.
  order.position.y = height * 65536;
}

// --- Frames ---

auto TickHost::ConstructionAdapter::spawn_nanoframe() -> UnitView* {
  Slot* const frame = host.match.create({.player = slot.legacy.player_id,
                                         .type = static_cast<u16>(order.work_type),
                                         .place = order.position,
                                         .quarter_turns = facing()});
  // The order's target is left as it was on failure, so callers can wait and try again.
  if (!frame) return nullptr;
  // Without in_play, begun_on_site would not find the frame and link_built would pass it over.
  frame->unit.legacy.state_flags |= unit_state::selectable | unit_state::in_play;
  // Later phases reach the frame through the order's target, so it is set here for factories and
  // mobile builders alike.
  host.retarget(order, &frame->unit);
  return &frame->unit;
}

// Passes the builder's index along, from which get_built later finds whose rally and standing
// orders to take.
void TickHost::ConstructionAdapter::issue_get_built(UnitView& unit) {
  insert_ground_order(host.match, unit.legacy.index, data::mission_types::get_built, nullptr, 0, slot.index);
}

void TickHost::ConstructionAdapter::attach_child(UnitView& unit, i8 piece, u8 flag) {
  set_carry_link(host.match, unit.legacy.index, slot.index, piece, flag);
}

void TickHost::ConstructionAdapter::query_build_pad(FixedVec3& position) {
  // The unit's own place is the answer when there is no script or it names no piece. The order's
  // build_pad then keeps what the caller put there.
  position = slot.legacy.place();
  ScriptInstance* const script = script_of(host.match, slot.index);
  // Starts at -1 so that a query which writes nothing is not read as piece 0.
  std::array<i32, 4> values{-1};
  if (!script || !script->query("QueryBuildInfo", values) || values[0] < 0) return;
  order.build_pad = static_cast<u8>(values[0]);
  position = host.match.piece_world_position(slot, values[0]);
}

// --- Work ---

// Not called by the engine.
void TickHost::ConstructionAdapter::refresh_selected() { GroundMissions(host, slot, order, 0).refresh_selection(); }

// Tells the script to turn its building arm by the given angle, relative to the unit's heading.
// Its script is expected to set the stance bit for which wait_for_build_stance waits.
void TickHost::ConstructionAdapter::start_building(i16 heading_delta) {
  const std::array<i32, 4> arguments{heading_delta};
  ScriptInstance* const script = script_of(host.match, slot.index);
  if (script && script->call_with_locals("StartBuilding", arguments, 1, false)) {
    // The start is shared just when the call succeeded, so that others do not run a script that
    // did not run here.
    share_named_script_start(host.match, slot.index, "StartBuilding", 1, arguments);
  } else {
    slot.legacy.activation_extra |= in_build_stance;  // nobody else will
  }
  // Set in both cases; it allows wait_for_build_stance to repeat the call when the stance does not
  // come.
  order.class_flags |= simulation_state::class_flag::told_script;
}

void TickHost::ConstructionAdapter::set_activation_mask(u8 mask, bool on) {
  host.match.set_activation(slot, mask, on);
  // With no script to unfold the yard, nothing else would end the wait in the unfold phase of
  // building_build.
  if (mask == activation_bit::active && on && !script_of(host.match, slot.index))
    slot.legacy.activation_extra |= in_build_stance;
}

// Applies work, or decay, to the target and tells whether anything changed. The rules work on
// copies of both units, and the results are written back at the end, so the order of the steps
// matters.
bool TickHost::ConstructionAdapter::build_progress(UnitView& target, f32 work) {
  Slot& built = host.slot(target);
  const unit_health::UnitType builder_type = health_type(host.match, slot), built_type = health_type(host.match, built);
  unit_health::Unit builder_unit = health_unit(slot, &builder_type), built_unit = health_unit(built, &built_type);
  HealthHost health(host.match, slot.legacy);
  health.mirror(built_unit);
  // Read before the work is applied, to tell the listeners how much this step achieved.
  const f32 before = built.legacy.build_remaining;
  const auto step = unit_health::apply_build_progress(builder_unit, built_unit, work, health);
  const ReplicationHooks& hooks = host.match.listeners->replication_hooks;
  // Reported just for targets that are simulated elsewhere; for local ones the write below is
  // enough.
  if (step.progressed && hooks.build_helped && !locally_simulated(target)) {
    // The last step is told a little larger, so that no rounding leaves the real frame unfinished.
    const f32 progress = before - built_unit.build_remaining + (step.completed ? 1.0f / 1024 : 0);
    hooks.build_helped(hooks.user, built.index, slot.index, std::min(progress, 1.0f));
  }
  health.write_mirrored();
  health.store();
  return step.progressed;
}

void TickHost::ConstructionAdapter::construct(UnitView& target, f32 work) {
  if (build_progress(target, work)) spray_nano(host.match, slot, target, NanoSpray::build);
}

void TickHost::ConstructionAdapter::link_built(UnitView& target) {
  // Both units must be in play, which the combined mask tests at once; otherwise nothing happens.
  if (!(slot.legacy.state_flags & target.legacy.state_flags & unit_state::in_play)) return;
  Slot& built = host.slot(target);
  const unit_health::UnitType builder_type = health_type(host.match, slot), built_type = health_type(host.match, built);
  unit_health::Unit builder_unit = health_unit(slot, &builder_type), built_unit = health_unit(built, &built_type);
  HealthHost health(host.match, slot.legacy);
  health.complete_construction(builder_unit, built_unit);
}

// The rate depends on the type of this adapter's own unit, so a decaying frame must ask through an
// adapter made for itself.
f32 TickHost::ConstructionAdapter::build_decay_rate(u32 ticks) {
  return unit_health::build_decay_rate(health_type(host.match, slot), static_cast<i32>(ticks));
}

}  // namespace zq::sim::match_runtime
