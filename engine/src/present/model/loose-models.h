// Loose models: shots, flying pieces and splinters, drawn anew in every frame.
#pragma once

#include "present/model/model-renderer.h"

namespace zq::sim::effect_particles {
struct ShatterFragment;
}

namespace zq::present::model {

using formats::objects3d::Object;

// Positions are world positions. Nothing shows whose own place is outside `clip`. `logo` picks the emblem.
void draw_rotated_debris(const ModelRenderer& renderer, const Surface* surface, const Rect32& clip,
                         const Object& object, const PreparedObject& prepared, const RotationWords& words,
                         const FixedVector3& position, u8 logo, std::vector<FixedVector3>& scratch);
void draw_debris_piece(const ModelRenderer& renderer, const Surface* surface, const Rect32& clip, const Object& object,
                       const PreparedObject& prepared, std::span<const FixedVector3> vertices,
                       const FixedVector3& position, u8 logo);

// Positions from the camera's corner on.
void draw_rotated_object(const ModelRenderer& renderer, const Surface* surface, const FixedVector3& position,
                         std::span<const FixedVector3> vertices, const Object& object, const PreparedObject& prepared,
                         const RotationWords& words);
void draw_projectile_model(const ModelRenderer& renderer, const Surface* surface, const FixedVector3& position,
                           const Object& object, const PreparedObject& prepared, const RotationWords& words);
// A box between the fragment's corners. `primitive`: the face that it broke from.
void draw_shatter_fragment(const ModelRenderer& renderer, const Surface* surface, const FixedVector3& position,
                           const sim::effect_particles::ShatterFragment& fragment, const PreparedPrimitive& primitive,
                           const RotationWords& words);

// The faces of that box, and what they look like. The second holds until the thread asks again.
const Object& shatter_box();
const PreparedObject& shatter_sides(const sim::effect_particles::ShatterFragment& fragment,
                                    const PreparedPrimitive& primitive);

}  // namespace zq::present::model
