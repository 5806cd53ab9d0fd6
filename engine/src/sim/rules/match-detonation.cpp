// Detonation in a match: what a projectile touches, and whom its explosion reaches.
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

// Gives Match its entry points for finding a plot, meeting a contact and spreading an explosion;
// each passes its own name to unwritten, except explode_unit, which returns at once.
spatial_state::Plot* Match::plot_at(i32, i32) { unwritten("plot_at"); }
void Match::resolve_projectile_contact(Projectile&) { unwritten("resolve_projectile_contact"); }
void Match::detonate(Projectile&, Slot*) { unwritten("detonate"); }
i32 Match::strike_unit(Projectile&, Slot&) { unwritten("strike_unit"); }
void Match::detonate_area(Projectile&, const combat_state::WeaponDefinition&, const WeaponDef&) {
  unwritten("detonate_area");
}
// Leaves the slot as it is, so a caller must not count on the unit being gone afterwards.
void Match::explode_unit(Slot&, bool) {}
Match::Slot* Match::projectile_source(const Projectile&) { unwritten("projectile_source"); }
void Match::record_shot_reaction(Slot&, i32, i32) { unwritten("record_shot_reaction"); }

}  // namespace zq::sim::match_runtime
