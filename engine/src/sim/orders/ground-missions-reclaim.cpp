// Ground missions: reclaiming, resurrecting and capturing.
#include "base/unwritten.h"
#include "sim/orders/ground-missions.h"

namespace zq::sim::match_runtime {

// Tells unwritten which reclaim, resurrect or capture member was called, and takes nothing from
// any unit or feature.
bool TickHost::GroundMissions::can_reclaim(const zq::Unit&) { unwritten("TickHost::GroundMissions::can_reclaim"); }
// The ticks are unsigned, so a negative difference turns huge: -1 arrives as 4294967295.
u32 TickHost::GroundMissions::reclaim_bite(const zq::Unit&, u32) {
  unwritten("TickHost::GroundMissions::reclaim_bite");
}
// A default ReclaimChoice already stands for no choice: any is false and both picks are invalid
// with value 0. Test these flags before using a position.
auto TickHost::GroundMissions::choose_reclaim_features(const FixedVec3&, i32) -> ground::ReclaimChoice {
  unwritten("TickHost::GroundMissions::choose_reclaim_features");
}
u32 TickHost::GroundMissions::reclaim() { unwritten("TickHost::GroundMissions::reclaim"); }
u32 TickHost::GroundMissions::reclaim_unit() { unwritten("TickHost::GroundMissions::reclaim_unit"); }
u32 TickHost::GroundMissions::repair_patrol() { unwritten("TickHost::GroundMissions::repair_patrol"); }
u32 TickHost::GroundMissions::resurrect() { unwritten("TickHost::GroundMissions::resurrect"); }
u32 TickHost::GroundMissions::capture() { unwritten("TickHost::GroundMissions::capture"); }

}  // namespace zq::sim::match_runtime
