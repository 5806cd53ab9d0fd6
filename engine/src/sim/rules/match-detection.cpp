// Detection in a match: contact scans and what each player knows of its enemies.
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

u16 Match::participant_count() const { return 0; }
void Match::for_each_unit_in_radius(const FixedVec3&, i32, RadiusVisitor, void*) {
  unwritten("for_each_unit_in_radius");
}
void Match::scan_contacts() {}
void Match::scan_contacts_for(zq::Player&, bool) {}
bool Match::jammer_jams(const zq::Player&, const zq::Unit&) const { unwritten("jammer_jams"); }
void Match::refresh_player_knowledge(u8) {}

}  // namespace zq::sim::match_runtime
