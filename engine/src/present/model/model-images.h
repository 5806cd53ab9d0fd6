// Model images: the picture of a posed unit, made once and drawn until something about it changes.
#pragma once

#include "present/model/model-faces.h"

namespace zq::present::model {

inline SpriteFrame frame_of(const Sprite& sprite) {
  return {sprite.width, sprite.height, sprite.origin_x, sprite.origin_y};
}

// Which pieces an image shows. A unit under construction always shows all of them.
enum class PieceChoice : i8 { all = -1, moving = 0, cached = 1 };

// The frame of a unit's image. `offset` moves the model in it.
SpriteFrame measure_model_bounds(const Instance& instance, const FixedVector3* offset, u32 level = 1);
// Grows a box by a model that stands so far away, with a margin.
void expand_model_bounds(ModelBounds& bounds, const Instance& instance, i32 dx, i32 dy, i32 dz, u32 level = 1);

void allocate_image(SpriteBuffer& image, i32 width, i32 height);        // free when there are too many pixels
void allocate_depth_image(SpriteBuffer& image, i32 width, i32 height);  // the same, with room for depth

// Builds the image that the unit's state keeps. False without one.
bool prepare_model_image(ModelRenderer& renderer, const ModelRef& ref, bool with_depth, PieceChoice pieces);
bool build_image_into(ModelRenderer& renderer, const ModelRef& ref, SpriteBuffer& image, bool with_depth,
                      PieceChoice pieces);
// Into a sprite that has its size and ground already.
void build_model_image(ModelRenderer& renderer, const Sprite& sprite, const ModelRef& ref, PieceChoice pieces);
void build_shaded_model_image(ModelRenderer& renderer, const Sprite& sprite, const ModelRef& ref, PieceChoice pieces);

// Every other pixel of a plane that is twice as wide and high.
void copy_sparse_depth(const Sprite& from, const Sprite& to);

// One piece of a unit straight onto a surface. The camera is in 16.16.
void draw_piece_flat(const ModelRenderer& renderer, const Surface* surface, const Unit& unit, i32 camera_x,
                     i32 camera_y, const formats::objects3d::Object& object, const PreparedObject& prepared,
                     const PieceState& piece, bool frozen);

}  // namespace zq::present::model
