// Match: units that players give away. Buildings may have to wait.
#include "sim/match-runtime/units/gifts.h"

#include <algorithm>
#include <array>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/rule-memory.h"

namespace zq::sim::match_runtime {

// The state is made only when the rule is on, and the other functions take its presence as the
// switch. The rule-state table keeps a bare pointer to it, so it must not be replaced while the
// table is in use.
void keep_structure_gifts(Match& match) {
  if (!match.rules_view()->sharing_structure_gift_rate_limit.on) return;
  match.rule_memory->structure_gifts = std::make_unique<StructureGiftState>();
  const auto bytes = [](void* user) { return encode_structure_gifts(*static_cast<StructureGiftState*>(user)); };
  const auto restore = [](void* user, std::span<const u8> saved) {
    return decode_structure_gifts(*static_cast<StructureGiftState*>(user), saved);
  };
  if (!add_rule_state(match.rule_memory->rule_state,
                      {"structure-gifts", match.rule_memory->structure_gifts.get(), bytes, restore})) {
    match.fault.raise("the structure gift state found no room among the rule-state tables");
  }
}

// Starts one sharing: share_gift_unit then follows for each unit, and end_share_gift decides about
// the buildings collected.
void begin_share_gift(Match& match) {
  if (match.rule_memory->structure_gifts) match.rule_memory->structure_gifts->sharing.clear();
}

void share_gift_unit(Match& match, u16 unit, u8 player) {
  // Without the rule, or with a bmcode other than 0, the unit changes hands at once.
  const bool waits = match.rule_memory->structure_gifts && match_unit_def(match, match.state.units[unit]).bmcode == 0;
  if (!waits) {
    transfer_unit(match, unit, player, nullptr);
    return;
  }
  // Once the list is full, further buildings stay with their owner.
  if (match.rule_memory->structure_gifts->sharing.size() >= StructureGiftState::gift_capacity) return;
  const zq::Unit& record = match.state.units[unit];
  // Type and owner are kept as they are now, so that a slot that holds something else by the time
  // of giving can be told apart.
  match.rule_memory->structure_gifts->sharing.push_back({{unit}, record.type_index, record.player_id, player});
}

namespace {

// Gives what is still as it was when promised: same type, same owner, alive, and with a receiver
// who takes part. Others are passed over and not counted.
u32 give_structure_batch(Match& match, std::span<const StructureGift> gifts) {
  u32 given = 0;
  for (const StructureGift& gift : gifts) {
    const zq::Unit& unit = view_of(match, gift.unit.index).legacy;
    const bool unchanged = unit.type_index == gift.type && unit.player_id == gift.owner;
    if (!unchanged || !lives(unit)) continue;
    // Saved games may name anybody; the record behind the ten players takes no part.
    if (!simulation_state::takes_part(match.world.players[std::min(gift.receiver, no_player)])) continue;
    transfer_unit(match, gift.unit.index, gift.receiver, nullptr);
    ++given;
  }
  // What was given counts against the limit of later gifts; an empty batch leaves no mark.
  if (match.rule_memory->structure_gifts && given != 0)
    note_structure_gift(*match.rule_memory->structure_gifts, match.world.game_tick, static_cast<i32>(given));
  return given;
}

}  // namespace

// Gives the collected buildings together or defers them together; a batch is not split to fill up
// the limit.
SharedGift end_share_gift(Match& match) {
  if (!match.rule_memory->structure_gifts || match.rule_memory->structure_gifts->sharing.empty()) return {};
  const auto& rule = match.rules_view()->sharing_structure_gift_rate_limit;
  const auto gifts = std::exchange(match.rule_memory->structure_gifts->sharing, {});
  // Gifts older than the window have to go before the count, or they would still use up the limit.
  prune_structure_gifts(*match.rule_memory->structure_gifts, match.world.game_tick, rule.window_ticks);
  // With a limit of 5 and 3 recent gifts, a batch of 2 goes at once, while a batch of 3 makes 6
  // and has to wait.
  if (rule.immediate_max >=
      recent_structure_gifts(*match.rule_memory->structure_gifts) + static_cast<i32>(gifts.size())) {
    return {.given = static_cast<u16>(give_structure_batch(match, gifts))};
  }
  const u32 deferred =
      defer_structure_gifts(*match.rule_memory->structure_gifts, match.world.game_tick + rule.defer_ticks, gifts);
  return {.given = 0, .deferred = static_cast<u16>(deferred), .seconds = rule.defer_ticks / ticks_a_second};
}

// Takes due gifts until none is left, gives those that carry nobody, and puts the rest back for
// the next call.
void give_due_structure_gifts(Match& match) {
  if (!match.rule_memory->structure_gifts) return;
  StructureGiftState& state = *match.rule_memory->structure_gifts;
  const i32 now = match.world.game_tick;
  prune_structure_gifts(state, now, match.rules_view()->sharing_structure_gift_rate_limit.window_ticks);
  std::array<StructureGift, StructureGiftState::gift_capacity> due;
  std::vector<StructureGift> busy;  // nobody gave whom they carry, so they follow when he has left
  const auto carries = [&](const StructureGift& gift) {
    return view_of(match, gift.unit.index).legacy.first_carried != no_unit;
  };
  while (const u32 count = take_due_structure_gifts(state, now, due)) {
    // Carriers move to the front and both groups keep their order: of A, B and C, with A and C
    // carrying, B is given and A and C wait.
    const auto end = due.begin() + count, free = std::stable_partition(due.begin(), end, carries);
    busy.insert(busy.end(), due.begin(), free);
    give_structure_batch(match, {free, end});
  }
  if (busy.empty()) return;
  // Put back only after the loop, which would otherwise take them again without end, as they are
  // due now. Gifts and batch both go to the front, so that the batch's count covers just these
  // gifts.
  state.queued.insert(state.queued.begin(), busy.begin(), busy.end());
  state.batches.insert(state.batches.begin(), {now, static_cast<u16>(busy.size())});
}

}  // namespace zq::sim::match_runtime
