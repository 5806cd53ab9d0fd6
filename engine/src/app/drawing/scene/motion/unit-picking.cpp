/*
 * Tests whether a point of the screen falls on a unit's model. The unit is first turned into a
 * PickUnit with its place, angles and model, and that is then held against the point with the
 * match's own camera.
 */
#include "app/drawing/scene/motion/unit-picking.h"

#include <optional>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "view/picking.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using sim::gameplay_input::PickUnit;

// Empty when the slot has no instance or the instance no model, and `unit_stands_at` then answers
// false.
std::optional<PickUnit> picked_unit(Runtime& runtime, const Unit& unit) {
  const auto& match = *runtime.match;
  const auto* instance = match.instance(unit.index);
  const auto* model = instance ? instance->model.model.get() : nullptr;
  if (!model) return {};
  // A mirrored pose replaces place and angles together. Without one, the record gives the place
  // and the instance the angles.
  if (const auto pose = mirrored_pose(&match, runtime.match_models.get(), unit)) {
    const auto& [place, heading, pitch, roll] = *pose;
    return PickUnit{unit.index, place.x, place.y, place.z, {roll, heading, pitch}, model};
  }
  return PickUnit{unit.index, unit.x, unit.y, unit.z, instance->rotation_words(), model};
}

sim::gameplay_input::Camera camera_of(Runtime& runtime) { return {runtime.view->camera_x, runtime.view->camera_z}; }

}  // namespace

bool unit_stands_at(Runtime& runtime, const Unit& unit, i32 x, i32 y) {
  const auto pick = picked_unit(runtime, unit);
  return pick && hits_root_bounds(*pick, camera_of(runtime), {x, y});
}

}  // namespace zq::app
