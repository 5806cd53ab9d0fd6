// Economy of a match. Each credit answers what was credited.
#pragma once

#include "base/measures.h"
#include "base/numbers.h"

namespace zq {
struct Unit;
}
namespace zq::sim::unit_health {
struct IncomeMultipliers;
}

namespace zq::sim::match_runtime {

class Match;

inline constexpr i32 settlement_ticks = ticks_a_second;  // from one payment of income to the next

f32 credit_metal(Match& match, zq::Unit& unit, f32 amount, const unit_health::IncomeMultipliers* table = nullptr);
f32 credit_energy(Match& match, zq::Unit& unit, f32 amount, const unit_health::IncomeMultipliers* table = nullptr);
void update_player_economy(Match& match, u8 player);

}  // namespace zq::sim::match_runtime
