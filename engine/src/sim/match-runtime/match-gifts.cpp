/*
 * Takes the calls for shared and structure gifts: the two about keeping and giving due structure
 * gifts do nothing, the others go to `unwritten`.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

void Match::keep_structure_gifts() {}
void Match::begin_share_gift() { unwritten("begin_share_gift"); }
void Match::share_gift_unit(u16, u8) { unwritten("share_gift_unit"); }
SharedGift Match::end_share_gift() { unwritten("end_share_gift"); }
void Match::give_due_structure_gifts() {}
u32 Match::give_structure_batch(std::span<const StructureGift>) { unwritten("give_structure_batch"); }

}  // namespace zq::sim::match_runtime
