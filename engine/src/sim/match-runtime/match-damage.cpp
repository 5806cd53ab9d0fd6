/*
 * Takes the calls for damage, paralysis, capture and transfer, and hands each function's name to
 * `unwritten`; the slots passed by reference are left unchanged.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/unit-health.h"

namespace zq::sim::match_runtime {

void Match::apply_damage_event(Slot&, Slot*, i16, u8, u8) { unwritten("apply_damage_event"); }
void Match::react_to_damage(Slot&, Slot*) { unwritten("react_to_damage"); }
void Match::paralyze(Slot&, i32) { unwritten("paralyze"); }
void Match::capture_unit(Slot&, Slot&) { unwritten("capture_unit"); }
void Match::transfer_unit(u16, u8, const TransferredUnit*) { unwritten("transfer_unit"); }

}  // namespace zq::sim::match_runtime
