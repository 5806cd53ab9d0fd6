// Transforms: where the posed pieces of a model are.
#include "base/unwritten.h"
#include "sim/models/model-runtime.h"

namespace zq::sim::model_runtime {

void Instance::rebuild_transforms(const RotationWords&) { unwritten("Instance::rebuild_transforms"); }
auto Instance::attachment_position(u32, const RotationWords&) const -> FixedVector3 {
  unwritten("Instance::attachment_position");
}
auto Instance::turning_words(u32, const RotationWords&) const -> RotationWords { unwritten("Instance::turning_words"); }
auto Instance::piece_box(u32, const RotationWords&, const PieceBox&) const -> PieceBox {
  unwritten("Instance::piece_box");
}
FixedVector3 rotate_vector(const FixedVector3&, const RotationWords&) { unwritten("rotate_vector"); }

}  // namespace zq::sim::model_runtime
