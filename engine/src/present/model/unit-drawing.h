// Unit drawing: a unit with its shadow, its moving pieces and what it carries, brought onto a surface.
#pragma once

#include "present/model/model-images.h"

namespace zq::present::model {

// Cameras are in 16.16. `frozen`: moving textures stand still.
// These two do everything at once, on the main thread.
void draw_model(ModelRenderer& renderer, const Surface* surface, const ModelRef& ref, i32 camera_x, i32 camera_y,
                bool frozen);
void draw_unit_model(ModelRenderer& renderer, const Surface* surface, const ModelRef& ref, i32 camera_x, i32 camera_y,
                     bool frozen);
void draw_linked_model(ModelRenderer& renderer, const Surface* surface, const ModelRef& ref, bool frozen_default);

// These two share the work: the main thread plans, and any thread with a renderer of its own draws.
void plan_model_draw(ModelRenderer& renderer, const ModelRef& ref, ModelDrawPlan& plan);
void draw_planned_model(ModelRenderer& renderer, const Surface* surface, const ModelRef& ref, i32 camera_x,
                        i32 camera_y, bool frozen, const ModelDrawPlan& plan);

}  // namespace zq::present::model
