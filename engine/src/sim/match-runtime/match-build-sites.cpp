/*
 * Takes the calls about build facings, yards and building sites. All but `keep_unit_rules`, which
 * returns at once, hand their own name to `unwritten` without reading an argument.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

void Match::keep_unit_rules() {}
// No return follows the call here or in the other functions with a result, so they count on
// `unwritten` not coming back; running off their end would be undefined behaviour.
u8 Match::build_facing(u16, u8) const { unwritten("build_facing"); }
u8 Match::build_facings(u16) const { unwritten("build_facings"); }
u8 Match::build_facing_of_heading(u16, u16) const { unwritten("build_facing_of_heading"); }
u8 Match::unit_build_facing(const zq::Unit&) const { unwritten("unit_build_facing"); }
std::span<const u8> Match::turned_yard(u16, u8) const { unwritten("turned_yard"); }
std::span<const u8> Match::build_yard(u16, u8) const { unwritten("build_yard"); }
std::span<const u8> Match::unit_yard(const Slot&) { unwritten("unit_yard"); }
bool Match::own_mobile_unit(u16, u8) const { unwritten("own_mobile_unit"); }
// The order is passed by reference but stays as it was.
void Match::set_build_facing(simulation_state::Order&, u8) { unwritten("set_build_facing"); }
u16 Match::building_site(u16, i32, i32, u16, u8, const BuildSiteOptions&) { unwritten("building_site"); }
u8 Match::footprint_height(u16, i32, i32, u8) { unwritten("footprint_height"); }
u16 Match::feature_word_under(const FixedVec3&, i16*, i16*) const { unwritten("feature_word_under"); }
bool Match::site_clear_for(u16, i32, i32, u16, u8, u8) { unwritten("site_clear_for"); }

}  // namespace zq::sim::match_runtime
