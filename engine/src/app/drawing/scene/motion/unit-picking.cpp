#include "app/drawing/scene/motion/unit-picking.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <ranges>
#include <vector>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/drawing/scene/motion/unit-poses.h"
#include "data/legacy-defs.h"
#include "present/model/model-picking.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/selection/selection-units.h"
#include "view/picking.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using sim::gameplay_input::PickUnit;
using sim::selection::free_of_carrier;

// Farther away no part of it can show.
bool is_near(const UnitDef& type, i32 right, i32 down) {
  const i32 reach = static_cast<i32>((i64{type.box_size_x} + type.box_size_z + type.model_height) >> 16);
  return std::abs(right) <= reach && std::abs(down) <= reach;
}

std::optional<PickUnit> picked_unit(Runtime& runtime, const Unit& unit) {
  const auto& match = *runtime.match;
  const auto* instance = match.instance(unit.index);
  const auto* model = instance ? instance->model.model.get() : nullptr;
  if (!model) return {};
  if (const auto pose = mirrored_pose(&match, runtime.match_models.get(), unit)) {
    const auto& [place, heading, pitch, roll] = *pose;
    return PickUnit{unit.index, place.x, place.y, place.z, {roll, heading, pitch}, model};
  }
  return PickUnit{unit.index, unit.x, unit.y, unit.z, instance->rotation_words(), model};
}

sim::gameplay_input::Camera camera_of(Runtime& runtime) { return {runtime.view->camera_x, runtime.view->camera_z}; }

bool shows_at(Runtime& runtime, MatchModels& drawn, const Unit& unit, i32 x, i32 y) {
  const UnitDef* const type = unit.type_index != 0 ? definition_of(drawn.match->world, unit) : nullptr;
  if (!type || !free_of_carrier(drawn.match->world, unit)) return false;
  const auto pick = picked_unit(runtime, unit);
  if (!pick) return false;
  const auto foot = project({}, {pick->x, pick->y, pick->z}, camera_of(runtime));
  if (!is_near(*type, x - foot.x, y - foot.y)) return false;
  const auto shown = unit_model(drawn, unit.index);
  return shown.instance && present::model::shows_at(shown, x - foot.x, y - foot.y);
}

// From the first to the last. What is carried is painted with its carrier.
std::vector<u16> painted_units(const World& world, const SceneSites& sites) {
  using present::world_renderer::BattlefieldDraw;
  std::vector<u16> units;
  const auto add = [&](u32 site) {
    const Unit& unit = world.units[sites.units[site]];
    if (unit.carried_by != no_unit) return;
    units.push_back(unit.index);
    present::model::each_carried(&world, unit, [&](const Unit& carried) {
      units.push_back(carried.index);
      return true;
    });
  };
  for (const BattlefieldDraw& draw : sites.plan.interleaved)
    if (draw.kind == BattlefieldDraw::unit) add(draw.index);
  std::ranges::for_each(sites.plan.other_units, add);
  return units;
}

}  // namespace

bool unit_stands_at(Runtime& runtime, const Unit& unit, i32 x, i32 y) {
  const auto pick = picked_unit(runtime, unit);
  return pick && hits_root_bounds(*pick, camera_of(runtime), {x, y});
}

u16 unit_drawn_at(Runtime& runtime, i32 x, i32 y, u16 standing) {
  MatchModels* const drawn = runtime.match_models.get();
  if (!drawn || drawn->match != runtime.match.get()) return standing;
  const World& world = runtime.match->world;
  const auto is_built = [&](u16 unit) { return definition_of(world, world.units[unit])->bmcode == 0; };
  bool before = false;  // `standing` is painted later than the next one
  for (const u16 unit : std::views::reverse(painted_units(world, drawn->sites))) {
    before |= unit == standing;
    if (!shows_at(runtime, *drawn, world.units[unit], x, y)) continue;
    return before && is_built(unit) && !is_built(standing) ? standing : unit;
  }
  return standing;
}

}  // namespace zq::app
