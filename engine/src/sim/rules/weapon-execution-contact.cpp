// Contact: what a projectile touches.
#include "base/unwritten.h"
#include "sim/rules/weapon-execution.h"

namespace zq::sim::weapon_execution {

// Each body hands its function's name to `unwritten`, and neither the projectile nor the visit
// lists are touched here. Except for `record_hit_reaction`, all promise a result without a return
// statement, so the call must not come back.
const FeatureDef* plot_feature_def(const World&, const MapPlot&) { unwritten("plot_feature_def"); }
ContactPlot contact_plot(const World&, const MapPlot&) { unwritten("contact_plot"); }
Contact projectile_plot_contact(const World&, Projectile&, const ContactPlot*, bool) {
  unwritten("projectile_plot_contact");
}
Contact projectile_map_contact(const World&, Projectile&, bool) { unwritten("projectile_map_contact"); }
bool note_blast_unit(AreaBlastVisits&, u16) { unwritten("note_blast_unit"); }
bool note_blast_feature(AreaBlastVisits&, u32) { unwritten("note_blast_feature"); }
i32 blast_reach_to_box(const FixedVec3&, const FixedVec3&, const FixedVec3&) { unwritten("blast_reach_to_box"); }
void record_hit_reaction(u8&, i32, i32) { unwritten("record_hit_reaction"); }

}  // namespace zq::sim::weapon_execution
