// Match: units that players give away. Buildings may have to wait.
#include <algorithm>
#include <array>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

void Match::keep_structure_gifts() {
  if (!inputs.rules.sharing_structure_gift_rate_limit.on) return;
  structure_gifts = std::make_unique<StructureGiftState>();
  const auto bytes = [](void* user) { return encode_structure_gifts(*static_cast<StructureGiftState*>(user)); };
  const auto restore = [](void* user, std::span<const u8> saved) {
    return decode_structure_gifts(*static_cast<StructureGiftState*>(user), saved);
  };
  if (!add_rule_state(rule_state, {"structure-gifts", structure_gifts.get(), bytes, restore})) {
    fault.raise("the structure gift state found no room among the rule-state tables");
  }
}

void Match::begin_share_gift() {
  if (structure_gifts) structure_gifts->sharing.clear();
}

void Match::share_gift_unit(u16 unit, u8 player) {
  const bool waits = structure_gifts && player < player_count && unit < state.units.size() &&
                     match_unit_def(*this, state.units[unit]).bmcode == 0;
  if (!waits) return transfer_unit(unit, player, nullptr);
  if (structure_gifts->sharing.size() >= StructureGiftState::gift_capacity) return;
  const zq::Unit& record = state.units[unit];
  structure_gifts->sharing.push_back({unit, record.type_index, record.player_id, player});
}

SharedGift Match::end_share_gift() {
  if (!structure_gifts || structure_gifts->sharing.empty()) return {};
  const auto& rule = inputs.rules.sharing_structure_gift_rate_limit;
  const auto gifts = std::exchange(structure_gifts->sharing, {});
  prune_structure_gifts(*structure_gifts, world.game_tick, rule.window_ticks);
  if (rule.immediate_max >= recent_structure_gifts(*structure_gifts) + static_cast<i32>(gifts.size())) {
    return {.given = static_cast<u16>(give_structure_batch(gifts))};
  }
  const u32 deferred = defer_structure_gifts(*structure_gifts, world.game_tick + rule.defer_ticks, gifts);
  return {.given = 0, .deferred = static_cast<u16>(deferred), .seconds = rule.defer_ticks / ticks_a_second};
}

void Match::give_due_structure_gifts() {
  if (!structure_gifts) return;
  const auto& rule = inputs.rules.sharing_structure_gift_rate_limit;
  prune_structure_gifts(*structure_gifts, world.game_tick, rule.window_ticks);
  std::array<StructureGift, StructureGiftState::gift_capacity> due;
  while (const u32 count = take_due_structure_gifts(*structure_gifts, world.game_tick, due)) {
    give_structure_batch(std::span(due).first(count));
  }
}

u32 Match::give_structure_batch(std::span<const StructureGift> gifts) {
  u32 given = 0;
  for (const StructureGift& gift : gifts) {
    if (gift.unit >= state.units.size() || gift.receiver >= player_count) continue;
    const zq::Unit& unit = state.units[gift.unit];
    const bool unchanged = unit.type_index == gift.type && unit.player_id == gift.owner;
    if (!unchanged || !lives(unit)) continue;
    if (!simulation_state::takes_part(world.players[gift.receiver])) continue;
    transfer_unit(gift.unit, gift.receiver, nullptr);
    ++given;
  }
  if (structure_gifts && given != 0) note_structure_gift(*structure_gifts, world.game_tick, static_cast<i32>(given));
  return given;
}

}  // namespace zq::sim::match_runtime
