/*
 * Questions about what a player sees or has mapped hand their name to unwritten. The sight context
 * is a default-built one, and the calls that update sight or reset its buffers do nothing, so
 * moving a unit changes no sight here.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

visibility_state::SightContext Match::sight_context() { return {}; }
std::span<const i8> Match::player_coverage(u8) { unwritten("player_coverage"); }
bool Match::point_visible(u8, const FixedVec3&) { unwritten("point_visible"); }
bool Match::point_mapped(const FixedVec3&) { unwritten("point_mapped"); }
bool Match::point_seen_by(u8, const FixedVec3&) { unwritten("point_seen_by"); }
bool Match::cell_or_footprint_corner_visible(u8, i32, i32, i32, i32, i32) {
  unwritten("cell_or_footprint_corner_visible");
}
bool Match::unit_visible(u8, const zq::Unit&) { unwritten("unit_visible"); }
void Match::update_sight(Slot&) {}
void Match::update_moving_sight(Slot&) {}
void Match::update_player_sight(zq::Player&) {}
void Match::reset_sight_buffers(bool) {}

}  // namespace zq::sim::match_runtime
