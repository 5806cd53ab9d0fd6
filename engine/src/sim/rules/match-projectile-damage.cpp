// Projectile damage: what a hit takes from a unit of a match.
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

i32 Match::apply_projectile_damage(Projectile&, Slot&, f32) { unwritten("apply_projectile_damage"); }

}  // namespace zq::sim::match_runtime
