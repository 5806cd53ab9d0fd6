// Script state: a unit's running script as saved games keep it.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "sim/models/scripts/script-vm.h"

namespace zq::sim::script_state {

using ContextRecord = script_vm::ContextView;

struct PieceRecord {  // triples go by axis x, y, z
  std::array<i32, 3> move_target{}, move_speed{};
  std::array<u32, 3> turn_target{};
  std::array<i32, 3> turn_speed{}, spin_target_speed{}, spin_acceleration{}, position{}, angle{};
  i32 visible = 0, cached = 0, shaded = 0;
};

struct State {
  u32 identity = 0;  // of the program the state belongs to
  std::array<ContextRecord, script_vm::context_count> contexts{};
  u32 active = 0;
  std::vector<i32> statics;
  std::vector<PieceRecord> pieces;
};

struct DecodeFailure {
  u32 code = 0;
  const char* message = "";
};
struct DecodeResult {
  std::optional<State> state;
  std::optional<DecodeFailure> error;
};

std::optional<u64> encoded_size(u64 statics, u64 pieces);
std::vector<u8> encode(const State& state);
DecodeResult decode(std::span<const u8> bytes, u32 identity, u64 statics, u64 pieces);
u32 claim_context(State& state, i32 script, std::span<const u32> entries);  // all ones when none is free

}  // namespace zq::sim::script_state

namespace zq::sim::script_vm {
struct StateResult {
  std::optional<script_state::State> state;
  std::optional<Fault> fault;
};
}  // namespace zq::sim::script_vm
