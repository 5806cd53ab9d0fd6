// Balance: a walking model stays upright over its feet.
#include "base/unwritten.h"
#include "sim/models/model-runtime.h"

namespace zq::sim::model_runtime {

bool Instance::prepare_balance(bool) { unwritten("Instance::prepare_balance"); }
auto Instance::source_support_bounds(const RotationWords&) const -> std::vector<PieceBox> {
  unwritten("Instance::source_support_bounds");
}

}  // namespace zq::sim::model_runtime
