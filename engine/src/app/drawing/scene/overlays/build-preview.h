// Build preview: the building that is to be placed stands under the pointer as a glowing frame.
#pragma once

#include <string_view>

#include "app/match/placing/build-facing.h"
#include "present/model/model-renderer.h"

namespace zq::app {

struct MatchModels;

struct BuildPreview {
  sim::model_runtime::Instance instance;
  present::model::ModelState state;
  Unit unit;
  u16 type = 0;  // that the instance is of
  BuildFacing facing = {};
};

void draw_build_preview(Runtime&, MatchModels& models);

// A list such as "base, turret", without regard to case.
bool preview_lists_piece(std::string_view list, std::string_view piece);
// The frame grows again each second, by a fifth or, with `fill`, as a whole. 1 is a fresh frame.
f32 build_preview_remaining(bool fill, u64 milliseconds);

}  // namespace zq::app
