// Allied sight: what allies see for each other, and what happens when alliances change.
#include <algorithm>

#include "data/match-rules.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/units/rule-memory.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::sim::match_runtime {

namespace {

// Alliances as they were when sight was last counted: 1, whose view is shown, and ten rows of ten players.
constexpr std::size_t snapshot_bytes = 102;

// The leading 1 tells a snapshot that was taken from the zero-filled one that
// `add_allied_sight_state` puts in place. The size is 2 + 10 * 10 = 102 bytes.
std::vector<u8> alliance_snapshot(const zq::World& world) {
  std::vector<u8> bytes{1, world.viewing_player};
  bytes.reserve(snapshot_bytes);
  for (const zq::Player& player : all_players(world)) {
    bytes.insert(bytes.end(), player.allies, player.allies + player_count);
  }
  return bytes;
}

}  // namespace

void add_allied_sight_state(Match& match) {
  if (!match.rules_view()->intel_allied_los_sharing.on) return;
  // Zeros mean that no alliances have been recorded yet, so the first call of
  // `follow_alliances_in_sight` stores its snapshot without a reset.
  match.knowledge->allied_sight.assign(snapshot_bytes, 0);
  const RuleStateTable table{
      .name = "intel.allied-sight",
      .user = &match,
      .bytes = [](void* match) { return std::span<const u8>(static_cast<Match*>(match)->knowledge->allied_sight); },
      .restore =
          [](void* match, std::span<const u8> bytes) {
            if (bytes.size() != snapshot_bytes) return false;
            static_cast<Match*>(match)->knowledge->allied_sight.assign(bytes.begin(), bytes.end());
            return true;
          }};
  if (!add_rule_state(match.rule_memory->rule_state, table))
    match.fault.raise("allied vision's rule state cannot be added");
}

void follow_alliances_in_sight(Match& match) {
  if (!match.rules_view()->intel_allied_los_sharing.on) return;
  std::vector<u8> now = alliance_snapshot(match.world);
  if (now == match.knowledge->allied_sight) return;
  // Has to be read before the move below replaces the old snapshot.
  const bool counted_before = !match.knowledge->allied_sight.empty() && match.knowledge->allied_sight[0] != 0;
  match.knowledge->allied_sight = std::move(now);
  if (counted_before) reset_sight_buffers(match, false);
}

// Asks the owner's row of allies, not the viewer's, so the answer can be one-sided: if player 2
// allies player 5 but not the reverse, 5 counts for units of 2, while 2 does not count for units
// of 5. A viewer other than the owner must be a valid player index.
bool owner_allies(const Match& match, const zq::Unit& unit, u8 viewer) {
  return unit.player_id == viewer || match.world.players[unit.player_id].allies[viewer] != 0;
}

}  // namespace zq::sim::match_runtime
