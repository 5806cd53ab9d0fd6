// Selection ground: the part of a unit's model that a click must hit, and around which a selected unit has its frame.
#pragma once

#include <array>

#include "formats/objects3d.h"

namespace zq::formats::objects3d {

// The bounds of the model's root. Their bottom is the face for selecting where a model has that half way up, as tall
// ones may, so that the frame lies around the unit and not around its feet.
std::array<i32, 6> selection_bounds(const Object& root);

}  // namespace zq::formats::objects3d
