/*
 * Takes the bounds of a model's root and raises their entry 1 to the lowest corner of its
 * selection primitive, if there is such a primitive and that corner lies above zero.
 */
#include "formats/selection-ground.h"

#include <algorithm>
#include <utility>

namespace zq::formats::objects3d {

std::array<i32, 6> selection_bounds(const Object& root) {
  std::array<i32, 6> box = object_bounds(root);
  if (root.selection_primitive < 0 || std::cmp_greater_equal(root.selection_primitive, root.primitives.size()))
    return box;
  i32 bottom = box[4];
  for (const u16 corner : root.primitives[static_cast<std::size_t>(root.selection_primitive)].vertices) {
    if (corner < root.vertices.size()) bottom = std::min(bottom, root.vertices[corner].y);
  }
  if (bottom > 0) box[1] = bottom;
  return box;
}

}  // namespace zq::formats::objects3d
