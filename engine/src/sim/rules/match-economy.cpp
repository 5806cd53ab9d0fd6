// Economy of a match: credits to units and the settlement of each player.
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

f32 Match::credit_metal(zq::Unit&, f32, const unit_health::IncomeMultipliers*) { unwritten("credit_metal"); }
f32 Match::credit_energy(zq::Unit&, f32, const unit_health::IncomeMultipliers*) { unwritten("credit_energy"); }
void Match::update_player_economy(u8) {}

}  // namespace zq::sim::match_runtime
