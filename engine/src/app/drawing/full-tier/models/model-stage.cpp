/*
 * Turns the units, shots, debris and fragments of a draw list into triangles in a card frame, with
 * their shadows first. Each call wraps the stage's one lasting state in a fresh emitter and hands
 * it to the drawing function for that kind of draw. That state holds the texture pages, the
 * meshes, the counts and the working shape, so calls build on each other. The palette is set
 * before drawing, and the pages are uploaded once the draws are emitted.
 */
#include "app/drawing/full-tier/models/model-stage.h"

#include "app/drawing/full-tier/models/emitter.h"

namespace zq::app::full {

ModelStage::ModelStage() : state_(std::make_unique<StageState>()) {}
ModelStage::~ModelStage() = default;

// Setting the same palette and gamma again costs only the comparison. A real change drops the
// meshes too, so they are built anew under the new colours.
void ModelStage::set_palette(const Palette& palette, f32 gamma) {
  StageState& stage = *state_;
  if (stage.has_palette && stage.gamma == gamma && stage.palette == palette) return;
  stage.has_palette = true;
  stage.palette = palette;
  stage.gamma = gamma;
  stage.pages.set_palette(palette, gamma);
  stage.meshes.clear();
}

// The target is emptied in the state as its handle is given back, so no stale handle stays behind.
void ModelStage::close(card::Executor& executor) {
  StageState& stage = *state_;
  stage.pages.close(executor);
  executor.destroy_target(std::exchange(stage.shadow_target, {}).handle);
  stage.meshes.clear();
  stage.plane_orders = {};
}

void ModelStage::emit_shadows(const ModelFrameInputs& inputs, const SceneView& view, card::Executor& executor,
                              card::CardFrame& frame) {
  if (!inputs.draws || !inputs.renderer) return;
  Emitter emitter{*state_, inputs, view, executor, frame};
  draw_shadows(emitter);
}

void ModelStage::emit_draw(const ModelFrameInputs& inputs, const SceneView& view, const WorldDraw& draw,
                           card::Executor& executor, card::CardFrame& frame) {
  if (!inputs.draws || !inputs.renderer || !model_kind(draw.kind)) return;
  Emitter emitter{*state_, inputs, view, executor, frame};
  // All draws share one working shape, so the polygons of the last one must go first.
  state_->shape.clear();
  const WorldDrawList& list = *inputs.draws;
  if (draw.kind == WorldDrawKind::model) {
    if (const auto* unit = record_of(list.models, draw)) draw_unit(emitter, *unit);
  } else if (draw.kind == WorldDrawKind::projectile) {
    if (const auto* shot = record_of(list.projectiles, draw)) draw_projectile(emitter, *shot);
  } else if (draw.kind == WorldDrawKind::debris) {
    if (const auto* piece = record_of(list.debris, draw)) draw_debris(emitter, *piece);
  } else if (const auto* fragment = record_of(list.fragments, draw)) {
    draw_fragment(emitter, *fragment);
  }
}

void ModelStage::emit_frame(const ModelFrameInputs& inputs, const SceneView& view, card::Executor& executor,
                            card::CardFrame& frame) {
  // The loop below needs the list itself. A missing renderer is caught in each call.
  if (!inputs.draws) return;
  emit_shadows(inputs, view, executor, frame);
  for (const WorldDraw& draw : inputs.draws->draws) emit_draw(inputs, view, draw, executor, frame);
}

bool ModelStage::upload(card::Executor& executor) { return state_->pages.upload(executor); }

ModelStageCounts ModelStage::counts() const {
  ModelStageCounts counts = state_->counts;
  counts.frames_placed = state_->pages.frames_placed();
  counts.page_uploads = state_->pages.uploads();
  return counts;
}

const std::string& ModelStage::error() const { return state_->message; }

// Not called by the engine.
u64 ModelStage::mesh_count() const {
  u64 count = 0;
  // Models whose mesh failed keep an entry, but don't count.
  for (const auto& [model, entry] : state_->meshes) count += !entry.failed;
  return count;
}

u64 ModelStage::mesh_bytes() const {
  u64 bytes = 0;
  for (const auto& [model, entry] : state_->meshes) bytes += present::gpu_world::mesh_bytes(entry.mesh);
  return bytes;
}

}  // namespace zq::app::full
