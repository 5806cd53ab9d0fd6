/*
 * Answers the questions that the draws of the model stage share: where map pixels land in the
 * target, which mesh a model has, and how a palette entry looks after gamma. Meshes are built on
 * first request and kept in the stage's state for later draws. World positions are made relative
 * to the camera first, and the view test works on map pixels measured from there.
 */
#include "app/drawing/full-tier/models/emitter.h"

#include "present/display-context.h"

namespace zq::app::full {

Canvas canvas_of(const SceneView& view) {
  const f32 scale = pixels_per_map_pixel(view);
  return {{view.target, scissor_of(view)},
          static_cast<f32>(view.left - scale * view.offset_x),
          static_cast<f32>(view.top - scale * view.offset_y),
          scale};
}

const ModelMesh* Emitter::mesh_of(const ModelRef& ref) {
  if (!ref.instance || !ref.prepared || !inputs.textures) return nullptr;
  const auto& model = ref.instance->model;
  MeshEntry& entry = stage.meshes[model.get()];
  // True for a new entry and for one whose model has died. A failed build is remembered too, so it
  // isn't tried again while the model lives.
  if (entry.model.expired()) {
    entry.model = model;
    entry.failed = !build_model_mesh(model, *ref.prepared, *inputs.textures, stage.palette, stage.gamma, entry.mesh);
    stage.counts.meshes_built += !entry.failed;
  }
  return entry.failed ? nullptr : &entry.mesh;
}

card::Colour Emitter::palette_colour(u8 index, f32 alpha) const {
  const PaletteEntry& entry = stage.palette[index];
  const auto channel = [this](u8 value) { return static_cast<f32>(present::gamma_channel(value, stage.gamma)) / 255; };
  return {channel(entry.red), channel(entry.green), channel(entry.blue), alpha};
}

f32 Emitter::blue_of_water() const { return static_cast<f32>(present::gamma_channel(50, stage.gamma)) / 255; }

FixedVector3 Emitter::from_camera(const FixedVector3& position) const {
  // Places have 16 fraction bits and the camera has none: place 5.5 less camera 3 gives 2.5.
  // Unsigned arithmetic wraps where signed would overflow.
  const auto less = [](i32 place, u32 camera) { return static_cast<i32>(static_cast<u32>(place) - (camera << 16)); };
  return {less(position.x, view.camera_x), position.y, less(position.z, view.camera_y)};
}

bool Emitter::in_view(const Rect32& area) const {
  return area.right >= 0 && area.bottom >= 0 && (area.left - view.offset_x) * view.zoom < view.width &&
         (area.top - view.offset_y) * view.zoom < view.height;
}

}  // namespace zq::app::full
