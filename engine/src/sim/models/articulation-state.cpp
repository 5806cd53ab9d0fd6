// Articulation state: to bytes and back.
#include "base/unwritten.h"
#include "sim/models/model-runtime.h"

namespace zq::sim::model_runtime {

auto Instance::articulation_state() const -> ArticulationState { unwritten("Instance::articulation_state"); }
bool Instance::restore_articulation_state(const ArticulationState&) {
  unwritten("Instance::restore_articulation_state");
}
std::vector<u8> encode_articulation_state(const ArticulationState&) { unwritten("encode_articulation_state"); }
bool decode_articulation_state(std::span<const u8>, ArticulationState&) { unwritten("decode_articulation_state"); }

}  // namespace zq::sim::model_runtime
