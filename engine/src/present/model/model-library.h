// Model library: models made ready to be drawn, with the order of their faces and the textures on them.
#pragma once

#include "formats/objects3d.h"
#include "present/model/textures/texture-library.h"
#include "sim/models/sprite-animation.h"

namespace zq::present::model {

enum PrimitiveFlag : i32 {
  primitive_flat = 1,      // drawn in its colour
  primitive_sequence = 2,  // its texture has several frames
  primitive_logo = 4       // of which the player's emblem picks one
};

struct PreparedPrimitive {
  u32 primitive = 0;  // in its object
  i32 flags = 0;
  u8 colour = 0;
  const Sprite* texture = nullptr;      // one that never changes
  const TextureEntry* entry = nullptr;  // of a sequence
  sim::sprite_animation::Cursor cursor;
};

struct PreparedObject {
  std::vector<PreparedPrimitive> primitives;  // in drawing order
  bool selectable = false;                    // the first one is its selection outline

  // Those that are drawn.
  std::span<const PreparedPrimitive> faces() const { return std::span{primitives}.subspan(selectable ? 1 : 0); }
};

struct PreparedModel {
  const formats::objects3d::Model* model = nullptr;
  std::weak_ptr<const formats::objects3d::Model> owner;
  std::vector<PreparedObject> objects;
};

struct ModelLibrary {
  TextureLibrary textures;
  std::unordered_map<const formats::objects3d::Model*, std::unique_ptr<PreparedModel>> prepared;
  std::vector<sim::sprite_animation::Cursor*> cursors;  // of all moving textures
};

// Stays until its model is gone and `release_expired_models` was called. Throws std::invalid_argument without a model.
const PreparedModel* prepare_model(ModelLibrary& library,
                                   const std::shared_ptr<const formats::objects3d::Model>& model);
const PreparedModel* find_prepared_model(const ModelLibrary& library, const formats::objects3d::Model* model);
std::size_t release_expired_models(ModelLibrary& library);

// Null for a face without a picture. `hold_first_frame` stops moving textures; `logo` picks the emblem.
const Sprite* primitive_texture(const PreparedPrimitive& primitive, bool hold_first_frame, u8 logo);
void step_texture_animations(ModelLibrary& library);  // by a tick

// The selection outline first, then from the lowest face to the highest.
void sort_object_primitives(const formats::objects3d::Object& object, std::vector<u32>& order);

}  // namespace zq::present::model
