// Binding: pieces get bodies and joints, and follow them.
#include "base/unwritten.h"
#include "sim/models/model-runtime.h"

namespace zq::sim::model_runtime {

bool Instance::bind_articulation(rigid_dynamics::World&, u32, const ArticulationProfile&) {
  unwritten("Instance::bind_articulation");
}
bool Instance::adopt_articulation(rigid_dynamics::World&, u32, const ArticulationProfile&,
                                  std::span<const ArticulationBinding>) {
  unwritten("Instance::adopt_articulation");
}
void Instance::unbind_articulation() { unwritten("Instance::unbind_articulation"); }
void Instance::detach_articulation() { unwritten("Instance::detach_articulation"); }
bool Instance::reset_articulation() { unwritten("Instance::reset_articulation"); }
bool Instance::publish_articulation() { unwritten("Instance::publish_articulation"); }
bool Instance::apply_piece_impulse(u32, const rigid_dynamics::Vector&) { unwritten("Instance::apply_piece_impulse"); }
bool Instance::apply_piece_impulse_at(u32, const rigid_dynamics::Vector&, const rigid_dynamics::Vector&) {
  unwritten("Instance::apply_piece_impulse_at");
}

}  // namespace zq::sim::model_runtime
