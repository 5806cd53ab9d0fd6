// Rule state: the blocks that some rules keep beside the world, so that they are saved and compared with it.
#pragma once

#include <span>
#include <string_view>

#include "base/numbers.h"

namespace zq::sim::match_runtime {

// What the texts and `user` point to must outlive the match.
struct RuleStateTable {
  const char* name = nullptr;  // 1 to 23 characters
  void* user = nullptr;
  std::span<const u8> (*bytes)(void* user) = nullptr;
  bool (*restore)(void* user, std::span<const u8> bytes) = nullptr;  // false when they do not fit
};

struct RuleState {
  static constexpr u8 capacity = 16;
  RuleStateTable entries[capacity];
  u8 count = 0;
};

// False, and nothing changes, when the registry is full, the name is unfit or already there.
bool add_rule_state(RuleState& registry, const RuleStateTable& entry);

const RuleStateTable* find_rule_state(const RuleState& registry, std::string_view name);

// Folds `leading`, then name, length and bytes of every block, into `hash`.
u64 digest_rule_state(u64 hash, const RuleState& registry, std::span<const u8> leading);

}  // namespace zq::sim::match_runtime
