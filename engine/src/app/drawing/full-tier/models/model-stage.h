// Model stage: the units, shots, debris and shadows of a frame's draw list as triangles for the graphics card.
#pragma once

#include <memory>

#include "app/drawing/full-tier/card/card-executor.h"
#include "app/drawing/full-tier/scene-view.h"
#include "app/drawing/scene/world-draw-list.h"

namespace zq::present::model {
struct ModelDisplay;
}

namespace zq::app::full {

// The models of the list must have been planned with the same renderer, so that both draw the same picture.
struct ModelFrameInputs {
  const WorldDrawList* draws = nullptr;
  const present::model::ModelRenderer* renderer = nullptr;  // for its settings and its world
  const present::model::TextureLibrary* textures = nullptr;
  const present::model::ModelDisplay* display = nullptr;  // for its shade table; may be missing
  const Sprite* shot_shadow = nullptr;                    // may be missing
};

// Since the stage was made.
struct ModelStageCounts {
  u64 units = 0, carried_models = 0, projectiles = 0, debris_pieces = 0, fragments = 0;
  u64 polygons = 0, dropped_polygons = 0;  // the second look away, or their texture found no room
  u64 shadows = 0;                         // polygons and quads
  u64 meshes_built = 0, frames_placed = 0, page_uploads = 0, shadow_targets = 0;
};

constexpr bool model_kind(WorldDrawKind kind) {
  return kind >= WorldDrawKind::model && kind <= WorldDrawKind::fragment;
}

struct StageState;

// For each frame: the shadows, the draws in their order, then the upload. What can't be made is left out.
class ModelStage {
 public:
  ModelStage();
  ~ModelStage();

  void set_palette(const Palette& palette, f32 gamma);
  void close(card::Executor& executor);  // gives its textures back, and forgets all models

  void emit_shadows(const ModelFrameInputs& inputs, const SceneView& view, card::Executor& executor,
                    card::CardFrame& frame);
  void emit_draw(const ModelFrameInputs& inputs, const SceneView& view, const WorldDraw& draw, card::Executor& executor,
                 card::CardFrame& frame);
  // Both for the whole list.
  void emit_frame(const ModelFrameInputs& inputs, const SceneView& view, card::Executor& executor,
                  card::CardFrame& frame);
  bool upload(card::Executor& executor);

  ModelStageCounts counts() const;
  const std::string& error() const;  // the last problem; empty when it met none
  u64 mesh_count() const;
  u64 mesh_bytes() const;

 private:
  std::unique_ptr<StageState> state_;
};

}  // namespace zq::app::full
