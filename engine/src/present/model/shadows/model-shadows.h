// Model shadows: what a unit casts on the ground, from its shape or from its picture.
#pragma once

#include "present/model/model-images.h"

namespace zq::present::model {

inline constexpr i32 shadow_shift = 5;  // screen pixels from the unit's own place to the right

SpriteFrame measure_shadow_bounds(const Instance& instance);
void draw_shadow_silhouette(const Sprite& sprite, const ModelRef& ref);  // of the pieces that the image shows
// Builds the shadow that the unit's state keeps, without what the unit itself covers. False when it is too large.
bool build_shadow_image(ModelRenderer& renderer, const ModelRef& ref, const Sprite& unit_image);

// The image as one dark shape, in the composite. False when there is no room for it.
bool copy_silhouette(ModelRenderer& renderer, const Sprite& image);
// Where the image itself is drawn afterwards, which hides most of its shadow.
struct ShadowCover {
  i32 x = 0, y = 0;
};
// The same straight onto a surface, without what is going to be hidden.
void draw_silhouette_blended(const ModelRenderer& renderer, const Surface& surface, const Sprite& image, i32 x, i32 y,
                             const ShadowCover* cover = nullptr);
void draw_shadow_sprite(const ModelRenderer& renderer, const Surface* surface, const Sprite& sprite, i32 x, i32 y);

}  // namespace zq::present::model
