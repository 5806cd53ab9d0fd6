// Rule state: the registry and its digest.
#include "sim/rules/rule-state.h"

namespace zq::sim::match_runtime {

namespace {

// Keeps a small registry of named state blocks and folds them into a hash. Adding checks room,
// name and duplicates before it writes anything. The digest walks the entries in the order they
// were added, so two sides agree only if they register the same blocks in the same order.
constexpr std::size_t max_name_bytes = 23;

// An unfit name counts as one byte too long; no more of it is read.
std::string_view entry_name(const char* name) {
  std::size_t length = 0;
  while (name && length <= max_name_bytes && name[length]) ++length;
  // A null name gives an empty view, and one of 30 characters a view of 24, so add_rule_state
  // refuses both.
  return {name, length};
}

u64 fold(u64 hash, std::span<const u8> bytes) {
  // Xor before multiply is the FNV-1a step, which makes the order of bytes count.
  for (u8 byte : bytes) hash = (hash ^ byte) * 0x100000001B3;
  return hash;
}

}  // namespace

bool add_rule_state(RuleState& registry, const RuleStateTable& entry) {
  const std::string_view name = entry_name(entry.name);
  if (registry.count >= RuleState::capacity || name.empty() || name.size() > max_name_bytes) return false;
  if (find_rule_state(registry, name)) return false;
  registry.entries[registry.count++] = entry;
  return true;
}

const RuleStateTable* find_rule_state(const RuleState& registry, std::string_view name) {
  for (u8 i = 0; i < registry.count; ++i) {
    if (entry_name(registry.entries[i].name) == name) return &registry.entries[i];
  }
  return nullptr;
}

u64 digest_rule_state(u64 hash, const RuleState& registry, std::span<const u8> leading) {
  hash = fold(hash, leading);
  for (u8 i = 0; i < registry.count; ++i) {
    const RuleStateTable& entry = registry.entries[i];
    const std::string_view name = entry_name(entry.name);
    hash = fold(hash, {reinterpret_cast<const u8*>(name.data()), name.size()});
    // An entry without a bytes function still adds its name and a length of 0.
    const std::span<const u8> bytes = entry.bytes ? entry.bytes(entry.user) : std::span<const u8>{};
    const u32 size = static_cast<u32>(bytes.size());
    // Shifts fix the byte order on every machine: a size of 300 gives 44, 1, 0, 0.
    const u8 length[4] = {static_cast<u8>(size), static_cast<u8>(size >> 8), static_cast<u8>(size >> 16),
                          static_cast<u8>(size >> 24)};
    hash = fold(fold(hash, length), bytes);
  }
  return hash;
}

}  // namespace zq::sim::match_runtime
