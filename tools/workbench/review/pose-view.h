// Pose view: a posed unit as instances of its prepared meshes.
#pragma once

#include "workbench/review/scripted-unit.h"

namespace kry::workbench {

struct UnitView {
  std::vector<render::Instance> instances;
  render::UnitVisualBounds bounds;  // of what the script shows, without debris
  std::uint64_t triangles = 0, surfaces = 0;
};

UnitView pose_view(const UnitModel& unit, const ModelInstance& posed, std::span<const LooseDraw> loose,
                   std::uint64_t detail, render::Vec4 team, bool hidden_parts);

}  // namespace kry::workbench
