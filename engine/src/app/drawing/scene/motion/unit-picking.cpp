#include "app/drawing/scene/motion/unit-picking.h"

#include <cstdlib>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/drawing/scene/motion/unit-poses.h"
#include "data/legacy-defs.h"
#include "present/model/model-picking.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "view/picking.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// Farther away no part of it can show.
bool is_near(const UnitDef& type, i32 right, i32 down) {
  const i32 reach = static_cast<i32>((i64{type.box_size_x} + type.box_size_z + type.model_height) >> 16);
  return std::abs(right) <= reach && std::abs(down) <= reach;
}

}  // namespace

bool unit_lies_at(Runtime& runtime, const Unit& unit, i32 x, i32 y) {
  const auto& match = *runtime.match;
  const auto* instance = match.instance(unit.index);
  const auto* model = instance ? instance->model.model.get() : nullptr;
  if (!model) return false;
  sim::gameplay_input::PickUnit pick{unit.index, unit.x, unit.y, unit.z, instance->rotation_words(), model};
  MatchModels* const drawn = runtime.match_models.get();
  if (const auto pose = mirrored_pose(&match, drawn, unit)) {
    const auto& [place, heading, pitch, roll] = *pose;
    pick = {unit.index, place.x, place.y, place.z, {roll, heading, pitch}, model};
  }
  const sim::gameplay_input::Camera camera{runtime.view->camera_x, runtime.view->camera_z};
  if (hits_root_bounds(pick, camera, {x, y})) return true;

  const auto foot = project({}, {pick.x, pick.y, pick.z}, camera);
  const UnitDef* const type = definition_of(match.world, unit);
  if (!drawn || drawn->match != &match || !type || !is_near(*type, x - foot.x, y - foot.y)) return false;
  const auto shown = unit_model(*drawn, unit.index);
  return shown.instance && present::model::shows_at(shown, x - foot.x, y - foot.y);
}

}  // namespace zq::app
