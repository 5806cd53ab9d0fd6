// Profiles: bodies and joints made from the shape of a model.
#include "base/unwritten.h"
#include "sim/models/articulation.h"

namespace zq::sim::model_runtime {

ArticulationProfile derive_articulation_profile(const formats::objects3d::Model&, i64, rigid_dynamics::WorldScale, u32,
                                                u32) {
  unwritten("derive_articulation_profile");
}
ArticulationProfile derive_supported_articulation_profile(const formats::objects3d::Model&, i64,
                                                          rigid_dynamics::WorldScale, u32, i64) {
  unwritten("derive_supported_articulation_profile");
}
ArticulationProfile derive_vehicle_articulation_profile(const formats::objects3d::Model&, i64,
                                                        rigid_dynamics::WorldScale, u32, i64) {
  unwritten("derive_vehicle_articulation_profile");
}
bool has_source_walking_structure(const formats::objects3d::Model&) { unwritten("has_source_walking_structure"); }
i64 ground_vehicle_mass(const formats::objects3d::Model&, i32, rigid_dynamics::WorldScale) {
  unwritten("ground_vehicle_mass");
}

}  // namespace zq::sim::model_runtime
