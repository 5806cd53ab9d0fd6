// Script state: to bytes and back.
#include "sim/models/script-state.h"

#include "base/unwritten.h"

namespace zq::sim::script_state {

// Routes the size, encode, decode and claim functions to unwritten, each under its bare name and
// without a look at its arguments.
std::optional<u64> encoded_size(u64, u64) { unwritten("encoded_size"); }
std::vector<u8> encode(const State&) { unwritten("encode"); }
DecodeResult decode(std::span<const u8>, u32, u64, u64) { unwritten("decode"); }
u32 claim_context(State&, i32, std::span<const u32>) { unwritten("claim_context"); }

}  // namespace zq::sim::script_state
