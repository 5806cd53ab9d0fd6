/*
 * Gathers what the renderer needs to draw a unit: model instance, prepared model, draw state, unit
 * record and definition. `unit_model` points at the live match, while `presented_unit` points at a
 * copy kept in `models.motions`, which `pose_between_ticks` brings up to date once in a frame.
 * Positions follow one order of preference here: a mirrored pose, then a blend of the last two
 * ticks, then the record itself. The tracking camera asks for its position by the same path, so
 * that it agrees with what is drawn.
 */
#include "app/drawing/scene/motion/unit-poses.h"

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera/match-camera.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/units/unit-instance.h"

namespace zq::app {
namespace {

using present::model::ModelRef;

// The state is kept for each slot from frame to frame. When the slot's generation has changed, the
// old state is dropped and its transforms are marked dirty. `unit` must be below the world's unit
// count, because the list grows to just that size; `slot_runtime` has checked this for
// `unit_model`.
present::model::ModelState& unit_draw_state(MatchModels& models, u16 unit, u32 generation) {
  if (models.unit_states.size() <= unit) models.unit_states.resize(models.match->state.world->unit_count);
  // Entries are held by pointer, so a later growth of the list doesn't move a state that was
  // already handed out.
  auto& place = models.unit_states[unit];
  if (!place) place = std::make_unique<UnitDrawState>();
  UnitDrawState& entry = *place;
  if (entry.generation != generation) {
    entry.generation = generation;
    entry.state = {};
    entry.state.transforms_dirty = true;
  }
  return entry.state;
}

// Null for index 0, for an index past the world's units, and for a slot whose instance is absent
// or has no pieces. The other functions take null to mean that there is nothing to pose.
sim::match_runtime::SlotRuntime* slot_runtime(MatchModels& models, u16 unit) {
  if (!unit || unit >= models.match->state.world->unit_count) return nullptr;
  sim::match_runtime::SlotRuntime& runtime = models.match->spawn->runtimes[unit];
  return runtime.instance && !runtime.instance->model.pieces.empty() ? &runtime : nullptr;
}

// Then the poses of its pieces are all that has to be copied. Pieces with bodies of their own have more.
bool takes_pose_of(const sim::model_runtime::Instance& copy, const sim::model_runtime::Instance& live) {
  // When this fails, `pose_between_ticks` copies the whole instance instead, which costs more but
  // brings model, pieces and bindings into step again.
  return copy.model == live.model && copy.pieces.size() == live.pieces.size() && copy.bindings.empty() &&
         live.bindings.empty();
}

void stand_at(const present::unit_playout::UnitPose& pose, Unit& unit) {
  unit.x = pose.position.x;
  unit.y = pose.position.y;
  unit.z = pose.position.z;
  unit.heading = pose.heading;
  unit.pitch = static_cast<i16>(pose.pitch);
  unit.roll = static_cast<i16>(pose.roll);
}

}  // namespace

ModelRef unit_model(MatchModels& models, u16 unit) {
  sim::match_runtime::SlotRuntime* runtime = slot_runtime(models, unit);
  if (!runtime) return {};
  const World& world = *models.match->state.world;
  auto& instance = runtime->instance->model;
  return {&instance, present::model::prepare_model(models.library, instance.model),
          &unit_draw_state(models, unit, runtime->generation), &world.units[unit],
          definition_of(world, world.units[unit])};
}

// Touches only the motion entry of this unit and otherwise reads shared state, which is why
// different units can be posed at the same time but one unit can't be posed twice at once.
void pose_between_ticks(MatchModels& models, u16 unit) {
  const sim::match_runtime::SlotRuntime* runtime = slot_runtime(models, unit);
  if (!runtime || unit >= models.motions.size()) return;
  const Unit& record = models.match->state.world->units[unit];
  UnitMotion& motion = models.motions[unit];
  if (!motion.shown) motion.shown = std::make_unique<ShownUnit>();
  ShownUnit& shown = *motion.shown;
  const MatchPresentation& moment = models.presentation;
  // A second call in the same frame ends here, so `presented_unit` may follow an earlier pass over
  // the units at little cost.
  if (shown.frame == moment.frame) return;
  // The order matters: the fresh record wipes last frame's blend, the blend moves it, and a
  // mirrored pose overrides both. The mirrored pose is asked for with the live record, not with
  // the blended copy.
  shown.unit = record;
  if (motion.moving) blend_unit_position(motion, moment.fraction, shown.unit);
  const auto pose = mirrored_pose(models, record);
  if (pose) stand_at(*pose, shown.unit);
  const auto& live = runtime->instance->model;
  // Has to be decided before the copy is replaced, since afterwards the two would match. A whole
  // copy makes the transforms dirty even if `pose_pieces` reports false.
  const bool known = takes_pose_of(shown.instance, live);
  if (!known) shown.instance = live;
  if (pose_pieces(motion, moment.fraction, pose.has_value(), live, shown.instance) || !known)
    shown.state.transforms_dirty = true;
  // Stamped last, once record and pieces belong to this frame.
  shown.frame = moment.frame;
}

// The shallow step asks for the entries that the deep step has to read in order to find further
// addresses. `unit` must be a valid slot, as the runtime entry is taken without a check. A null
// `motion` does no harm there, because a prefetch of a bad address doesn't fault.
void prefetch_unit(const MatchModels& models, u16 unit, bool deep) {
  const sim::match_runtime::SlotRuntime& runtime = models.match->spawn->runtimes[unit];
  const UnitMotion* motion = unit < models.motions.size() ? &models.motions[unit] : nullptr;
  if (!deep) {
    __builtin_prefetch(&runtime);
    __builtin_prefetch(motion);
    return __builtin_prefetch(&models.match->state.world->units[unit]);
  }
  if (runtime.instance) __builtin_prefetch(&runtime.instance->model);
  if (!motion || !motion->shown) return;
  __builtin_prefetch(&motion->shown->unit);
  __builtin_prefetch(&motion->shown->instance);
  __builtin_prefetch(&motion->shown->frame);
}

ModelRef presented_unit(MatchModels& models, u16 unit) {
  pose_between_ticks(models, unit);
  // The same conditions under which `pose_between_ticks` returns without a copy. Past this line
  // `shown` is therefore set.
  if (!slot_runtime(models, unit) || unit >= models.motions.size()) return unit_model(models, unit);
  const World& world = *models.match->state.world;
  ShownUnit& shown = *models.motions[unit].shown;
  // Record and pieces come from the copy, but the definition is looked up through the live record.
  return {&shown.instance, present::model::prepare_model(models.library, shown.instance.model), &shown.state,
          &shown.unit, definition_of(world, world.units[unit])};
}

FixedVec3 shown_unit_position(const MatchModels& models, const Unit& unit, u32 fraction) {
  if (const auto pose = mirrored_pose(models, unit, playout_moment(models.presentation, fraction)))
    return pose->position;
  const UnitMotion* motion = unit.index < models.motions.size() ? &models.motions[unit.index] : nullptr;
  // From a whole tick on there is nothing left to blend, and the record's own place is used.
  if (motion && motion->moving && fraction < whole_tick)
    return blend_point(motion->previous.position, motion->current.position, fraction);
  return {unit.x, unit.y, unit.z};
}

FixedVec3 shown_unit_position(const MatchModels& models, const Unit& unit) {
  return shown_unit_position(models, unit, models.presentation.fraction);
}

// Does nothing unless the match screen is shown, a match runs, tracking is on, the menu is closed
// and the followed unit is present.
void place_tracking_camera(Runtime& runtime) {
  const MatchCamera& camera = match_camera(runtime);
  if (runtime.state.screen != Screen::match || !runtime.match || !camera.tracking || match_menu_shown(runtime) ||
      !match_unit_present(runtime, camera.tracked_unit)) {
    return;
  }
  MatchModels& models = match_models(runtime);
  observe_match_tick(models);
  const Unit& unit = runtime.match->world.units[camera.tracked_unit];
  // The fraction is worked out from the runtime's `tick_alpha` here, not taken from
  // `models.presentation` as in the shorter overload.
  const FixedVec3 shown = shown_unit_position(models, unit, tick_fraction(runtime.state.tick_alpha));
  center_camera_on(runtime, {shown.x, 0, shown.z});
}

}  // namespace zq::app
