// Construction adapter: sites, frames and work.
#include "sim/orders/construction-adapter.h"

#include "base/unwritten.h"
#include "sim/rules/unit-health.h"

namespace zq::sim::match_runtime {

// Hands the name of the called construction step to unwritten, and changes no site, frame or unit
// itself. The members share no state in these bodies, so nothing here sets an order between them.
// Those with a result contain no return statement, which is valid only as long as unwritten does
// not come back.
auto TickHost::ConstructionAdapter::health_type(Slot&) -> unit_health::UnitType {
  unwritten("TickHost::ConstructionAdapter::health_type");
}
void TickHost::ConstructionAdapter::refresh_selected() { unwritten("TickHost::ConstructionAdapter::refresh_selected"); }
i16 TickHost::ConstructionAdapter::footprint_x() { unwritten("TickHost::ConstructionAdapter::footprint_x"); }
i16 TickHost::ConstructionAdapter::footprint_z() { unwritten("TickHost::ConstructionAdapter::footprint_z"); }
u8 TickHost::ConstructionAdapter::facing() { unwritten("TickHost::ConstructionAdapter::facing"); }
bool TickHost::ConstructionAdapter::site_clear() { unwritten("TickHost::ConstructionAdapter::site_clear"); }
void TickHost::ConstructionAdapter::snap_build_height() {
  unwritten("TickHost::ConstructionAdapter::snap_build_height");
}
// A type after the arrow is looked up inside the class, so UnitView needs no TickHost prefix; in
// front of the name it would be looked up before the class is known.
auto TickHost::ConstructionAdapter::spawn_nanoframe() -> UnitView* {
  unwritten("TickHost::ConstructionAdapter::spawn_nanoframe");
}
void TickHost::ConstructionAdapter::issue_get_built(UnitView&) {
  unwritten("TickHost::ConstructionAdapter::issue_get_built");
}
void TickHost::ConstructionAdapter::start_building(i16) { unwritten("TickHost::ConstructionAdapter::start_building"); }
// Takes the same argument types as construct, so a mix-up of the two compiles wherever the result
// is ignored.
bool TickHost::ConstructionAdapter::build_progress(UnitView&, f32) {
  unwritten("TickHost::ConstructionAdapter::build_progress");
}
void TickHost::ConstructionAdapter::construct(UnitView&, f32) { unwritten("TickHost::ConstructionAdapter::construct"); }
void TickHost::ConstructionAdapter::link_built(UnitView&) { unwritten("TickHost::ConstructionAdapter::link_built"); }
f32 TickHost::ConstructionAdapter::build_decay_rate(u32) {
  unwritten("TickHost::ConstructionAdapter::build_decay_rate");
}
// With a void return, the reference is the only way in the signature to hand a point back. This
// body writes nothing to it.
void TickHost::ConstructionAdapter::query_build_pad(FixedVec3&) {
  unwritten("TickHost::ConstructionAdapter::query_build_pad");
}
// The two small integers differ in sign: -1 fits the i8, but passed as the last argument it
// arrives as 255.
void TickHost::ConstructionAdapter::attach_child(UnitView&, i8, u8) {
  unwritten("TickHost::ConstructionAdapter::attach_child");
}
void TickHost::ConstructionAdapter::set_activation_mask(u8, bool) {
  unwritten("TickHost::ConstructionAdapter::set_activation_mask");
}

}  // namespace zq::sim::match_runtime
