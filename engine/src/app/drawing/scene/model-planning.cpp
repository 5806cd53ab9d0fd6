#include "app/drawing/scene/model-planning.h"

#include <algorithm>

#include "app/drawing/scene/match-models.h"
#include "base/geometry.h"
#include "platform/processes/job-pool.h"
#include "present/model/model-changes.h"
#include "present/model/model-faces.h"
#include "present/model/model-images.h"
#include "present/model/shadows/model-shadows.h"

namespace zq::app {
namespace {

namespace model = present::model;

constexpr i32 frame_border = 16;

i32 whole(i32 fixed) { return fixed >> 16; }

// Everything on the picture that drawing a unit may touch, also where its shadow falls.
Rect32 model_rect(const model::ModelRenderer& renderer, const model::ModelRef& ref) {
  const Unit& unit = *ref.unit;
  const i32 x = renderer.origin_x + whole(unit.x) - renderer.camera_x;
  const i32 y = renderer.origin_y + whole(unit.z) - renderer.camera_y;
  const i32 ground = renderer.ground_height(renderer.host, {unit.x, unit.y, unit.z});
  const model::ScreenPoint at{x, y - (unit.y >> 17)}, below{x, y - (ground >> 1)};
  Rect32 rect{x, at.y, x, at.y};
  const auto include = [&rect](const model::SpriteFrame& frame, const model::ScreenPoint& point) {
    const i32 left = point.x - frame.origin_x, top = point.y - frame.origin_y;
    rect = {std::min(rect.left, left), std::min(rect.top, top),
            std::max(rect.right, left + frame.width + model::shadow_shift), std::max(rect.bottom, top + frame.height)};
  };
  std::optional<model::ModelFrames>& frames = ref.state->frames;
  if (!frames)
    frames = {model::measure_model_bounds(*ref.instance, nullptr), model::measure_shadow_bounds(*ref.instance)};
  include(frames->body, at);
  include(frames->body, below);
  include(frames->shadow, below);
  for (const present::SpriteBuffer* picture : {&ref.state->image, &ref.state->shadow}) {
    if (!picture->sprite.pixels) continue;
    include(model::frame_of(picture->sprite), at);
    include(model::frame_of(picture->sprite), below);
  }
  // A long load reaches out on both sides of a small carrier.
  model::ModelBounds loads;
  model::each_carried(renderer.world, unit, [&](const Unit& load) {
    const model::ModelRef carried = renderer.carried_model(renderer.host, load);
    if (!carried.instance || !carried.unit) return true;
    const Unit& shown = *carried.unit;
    model::expand_model_bounds(loads, *carried.instance, shown.x - unit.x, shown.y - unit.y, shown.z - unit.z);
    return true;
  });
  rect = {std::min(rect.left, at.x + loads.x_min), std::min(rect.top, at.y + loads.y_min),
          std::max(rect.right, at.x + loads.x_max), std::max(rect.bottom, at.y + loads.y_max)};
  return {rect.left - frame_border, rect.top - frame_border, rect.right + frame_border, rect.bottom + frame_border};
}

bool in_view(const zq::Surface& canvas, const Rect32& rect) {
  const Rect32 view{0, 0, canvas.width - 1, canvas.height - 1};
  return base::geometry::rects_overlap(&rect, &view);
}

// Whether the picture of a copy between two ticks is the same when it is made later: then whatever has moved something
// on it also makes it anew. A piece that isn't on it doesn't, though it may move others that are.
bool picture_can_wait(const model::ModelRef& ref) {
  const auto on_picture = [](const model::PieceState& piece) { return piece.flags & sim::model_runtime::piece_cached; };
  const auto follows_picture = [&](const model::PieceState& piece) {
    const model::PieceState* parent = ref.instance->find_piece(piece.parent);
    return !on_picture(piece) || !parent || on_picture(*parent);
  };
  return !model::under_construction(*ref.unit) && ref.unit->first_carried == no_unit &&
         std::ranges::all_of(ref.instance->pieces, follows_picture);
}

void plan(MatchModels& models, model::ModelRenderer& renderer, ModelDraw& draw) {
  SceneRendererHost host{&models, draw.presented};
  renderer.host = &host;
  // The pose of a copy between two ticks says itself when a piece has changed.
  if (!draw.presented || draw.ref.state->transforms_dirty) model::note_piece_changes(draw.ref);
  model::update_linked_transforms(renderer, draw.ref);
  draw.plan.clip = model_rect(renderer, draw.ref);
  if (draw.presented && !in_view(models.bridge.canvas, draw.plan.clip) && picture_can_wait(draw.ref)) {
    draw.ref.state->finer.reset();
    return;
  }
  model::plan_unit_supersampled(renderer, models.bridge, draw.ref, draw.plan.clip, draw.still, draw.supersampling,
                                draw.plan);
}

}  // namespace

void plan_model_draws(MatchModels& models, platform::job_pool::Pool* pool) {
  WorldDrawList& list = models.draws;
  for (ModelDraw& draw : list.models)
    if (draw.unit_snapshot >= 0) draw.ref.unit = &list.unit_snapshots[static_cast<std::size_t>(draw.unit_snapshot)];

  const u32 bands = prepare_band_tools(models.renderer, models.bands, pool);
  run_scene_bands(pool, bands, models.display, [&](u32 band) {
    // Neighbours in the list are often alike: this way each band gets some of the costly ones.
    for (std::size_t i = band; i < list.models.size(); i += bands)
      plan(models, models.bands.tools[band].renderer, list.models[i]);
  });
}

}  // namespace zq::app
