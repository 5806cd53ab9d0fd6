// Mesh sample: one surface as the renderer drew it in a tick.
#pragma once

#include <string>

#include "render/scene/scene.h"

namespace zq::app::motion_clearance {

struct SurfaceName {
  std::uint32_t unit_id = 0, object_index = 0, surface_index = 0;  // all 0 for terrain
  auto operator<=>(const SurfaceName&) const = default;
};

struct MeshSample : SurfaceName {
  kry::render::Mat4 source_piece_matrix{}, surface_rest_matrix{};
  std::shared_ptr<const kry::render::Mesh> mesh{};
  kry::render::Mat4 final_selected_matrix{};
  int lod = -1;
  bool visible = true, terrain = false;
  std::string geometry_sha256{};
};

}  // namespace zq::app::motion_clearance
