/*
 * Each function passes its own name to `unwritten` and does nothing else: the gift state is
 * neither read nor changed, and the spans handed in are left as they are.
 */
#include "sim/match-runtime/structure-gifts.h"

#include "base/unwritten.h"

namespace zq::sim::match_runtime {

void prune_structure_gifts(StructureGiftState&, i32, i32) { unwritten("prune_structure_gifts"); }
i32 recent_structure_gifts(const StructureGiftState&) { unwritten("recent_structure_gifts"); }
void note_structure_gift(StructureGiftState&, i32, i32) { unwritten("note_structure_gift"); }
u32 defer_structure_gifts(StructureGiftState&, i32, std::span<const StructureGift>) {
  unwritten("defer_structure_gifts");
}
u32 take_due_structure_gifts(StructureGiftState&, i32, std::span<StructureGift>) {
  unwritten("take_due_structure_gifts");
}
std::span<const u8> encode_structure_gifts(StructureGiftState&) { unwritten("encode_structure_gifts"); }
bool decode_structure_gifts(StructureGiftState&, std::span<const u8>) { unwritten("decode_structure_gifts"); }

}  // namespace zq::sim::match_runtime
