// Quad strips: a textured quad cut into rows, so that its texture runs as the processor draws it, without the kink that
// two triangles put along their diagonal.
#pragma once

#include "app/drawing/full-tier/models/model-shape.h"

namespace zq::app::full {

// `vertices` are the corners on the target, whose rows from `top` to `bottom` show. Appends triangles and answers true,
// unless two will do or the quad has a dent.
bool walk_strips(std::span<const Corner, 4> corners, std::span<const card::Vertex, 4> vertices, f32 top, f32 bottom,
                 std::vector<card::Vertex>& strip_vertices, std::vector<u32>& strip_indices);

}  // namespace zq::app::full
