// Allied sight: what allies see for each other, and what happens when alliances change.
#include <algorithm>

#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

namespace {

// Alliances as they were when sight was last counted: 1, whose view is shown, and ten rows of ten players.
constexpr std::size_t snapshot_bytes = 102;

std::vector<u8> alliance_snapshot(const zq::World& world) {
  std::vector<u8> bytes{1, world.viewing_player};
  bytes.reserve(snapshot_bytes);
  for (u32 p = 0; p < player_count; ++p) {
    bytes.insert(bytes.end(), world.players[p].allies, world.players[p].allies + player_count);
  }
  return bytes;
}

}  // namespace

void Match::add_allied_sight_state() {
  if (!inputs.rules.intel_allied_los_sharing.on) return;
  allied_sight.assign(snapshot_bytes, 0);
  const RuleStateTable table{
      .name = "intel.allied-sight",
      .user = this,
      .bytes = [](void* match) { return std::span<const u8>(static_cast<Match*>(match)->allied_sight); },
      .restore =
          [](void* match, std::span<const u8> bytes) {
            if (bytes.size() != snapshot_bytes) return false;
            static_cast<Match*>(match)->allied_sight.assign(bytes.begin(), bytes.end());
            return true;
          }};
  if (!add_rule_state(rule_state, table)) fault.raise("allied vision's rule state cannot be added");
}

void Match::follow_alliances_in_sight() {
  if (!inputs.rules.intel_allied_los_sharing.on) return;
  std::vector<u8> now = alliance_snapshot(world);
  if (now == allied_sight) return;
  const bool counted_before = !allied_sight.empty() && allied_sight[0] != 0;
  allied_sight = std::move(now);
  if (counted_before) reset_sight_buffers(false);
}

bool Match::owner_allies(const zq::Unit& unit, u8 viewer) const {
  const u32 owner = unit.owner_ref - 1;
  return owner < player_count && viewer < player_count && (owner == viewer || world.players[owner].allies[viewer] != 0);
}

}  // namespace zq::sim::match_runtime
