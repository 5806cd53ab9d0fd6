// Model shadows: what a unit casts on the ground, from its shape or from its picture.
#pragma once

#include "present/model/model-images.h"
#include "present/world/viewport.h"

namespace zq::present::model {

using world_renderer::ScreenPoint;

inline constexpr i32 shadow_shift = 5;  // screen pixels from the unit's own place to the right

SpriteFrame measure_shadow_bounds(const Instance& instance);
void draw_shadow_silhouette(const Sprite& sprite, const ModelRef& ref);  // of the pieces that the image shows
// Builds the shadow that the unit's state keeps, without what the unit itself covers. False when it is too large.
bool build_shadow_image(ModelRenderer& renderer, const ModelRef& ref, const Sprite& unit_image);

// The image as one dark shape, in the composite. False when there is no room for it.
bool copy_silhouette(ModelRenderer& renderer, const Sprite& image);
// The same straight onto a surface, without what the image itself hides when it is drawn at `cover` afterwards.
void draw_silhouette_blended(const ModelRenderer& renderer, const Surface& surface, const Sprite& image, i32 x, i32 y,
                             const ScreenPoint* cover = nullptr);
void draw_shadow_sprite(const ModelRenderer& renderer, const Surface* surface, const Sprite& sprite, i32 x, i32 y);

}  // namespace zq::present::model
