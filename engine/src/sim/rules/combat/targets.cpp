// Target selection: whom a unit shoots at, and with which orders it attacks.
#include "base/game-math.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::sim::combat_state {

namespace {

using activation_bit::paralysed;
using base::game_math::squared_magnitude_high;

// Picks targets for a weapon slot, collects sighted units around a point, and turns a chosen
// target into orders. The automatic search draws nearby candidates in random order through Lots,
// filters them with suits, and keeps the lowest random score in one of two Best records.
// Everything about the world comes through the hosts, random numbers included, so the order of the
// calls shapes the outcome. This limit bounds the draws of one search and also sizes the list of
// moves in Lots, so the two have to change together.
constexpr u32 draws_limit = 50;
constexpr u8 shoot_me = unit_flag_shoot_me >> 8;  // among the flags that a target shows
constexpr u32 all_orders = 3;

// Draws candidates without repetition. The list stays as it is: where a candidate was moved to is noted instead.
class Lots {
 public:
  explicit Lots(std::span<const TargetUnit> candidates) : candidates_(candidates), left_(candidates.size()) {}

  bool empty() const { return left_ == 0; }

  // Needs a list that isn't empty, and at most draws_limit calls for one object. With five
  // candidates, drawing place 1 returns candidate 1 and notes that place 1 now holds candidate 4;
  // drawing place 1 again returns candidate 4.
  const TargetUnit& draw(TargetSearchHost& host) {
    const u32 place = host.random_bounded(static_cast<u32>(left_));
    const u32 found = at(place);
    --left_;
    // The last candidate moves into the place of the drawn one.
    const u32 last = at(static_cast<u32>(left_));
    moves_[move_count_++] = {place, last};
    return candidates_[found];
  }

 private:
  struct Move {
    u32 place, candidate;
  };
  u32 at(u32 place) const {
    // Newest first, since a place can be refilled several times and the latest move tells what it
    // holds.
    for (u32 i = move_count_; i-- > 0;) {
      if (moves_[i].place == place) return moves_[i].candidate;
    }
    return place;
  }

  std::span<const TargetUnit> candidates_;
  std::size_t left_;
  Move moves_[draws_limit];
  u32 move_count_ = 0;
};

// The lowest score wins, the first on a tie.
struct Best {
  // Unit 0 means that nothing was offered yet, so the first offer is taken whatever its score.
  u32 unit = 0, score = 0;
  void offer(u32 candidate, u32 its_score) {
    if (unit == 0 || its_score < score) *this = {candidate, its_score};
  }
};

// The plain flag tests come before the questions to the host. A kamikaze unit skips the test of
// reach, and a paralyzer passes over units that are paralysed already.
bool suits(const TargetSource& source, const TargetSearchRequest& request, const TargetUnit& target, bool any_type,
           TargetSearchHost& host) {
  if (!(target.state_flags & unit_state::in_play) || (target.state_flags & unit_state::dying)) return false;
  if (!(target.type_flags_high & shoot_me) && !any_type && !host.global_target_override()) return false;
  if (!(source.unit_flags & unit_flag_kamikaze) && !host.weapon_can_reach(source, target, request.slot)) return false;
  if (!request.ignore_no_chase && source.categories->no_chase.contains(target.type_index)) return false;
  return !(source.slot_flags[request.slot] & weapon_flag_paralyzer) || !(target.activation & paralysed);
}

// Height is left out: a target straight above counts as distance 0.
u32 squared_distance(const FixedVec3& a, const TargetUnit& b) {
  return static_cast<u32>(squared_magnitude_high(b.x - a.x, 0, b.z - a.z));
}

void gather(std::span<const u16> units, const FixedVec3& centre, u32 radius, IntelligenceHost& host,
            std::vector<TargetUnit>& out) {
  for (const u16 unit : units) {
    if (!host.unit_active(unit)) continue;
    const TargetUnit* target = host.resolve(unit);
    if (target && squared_distance(centre, *target) <= radius * radius) out.push_back(*target);
  }
}

}  // namespace

u32 select_automatic_target(const TargetSource& source, const TargetSearchRequest& request, TargetSearchHost& host) {
  if (request.slot >= weapon_slot_count) return 0;
  const FixedVec3 position{source.x, source.y, source.z};
  // Computer players also shoot at types that don't carry the shoot_me flag.
  const bool any_type = source.owner_present && source.owner_controller == controller::computer;
  const u32 radius = host.search_radius(source, request);
  Lots lots(host.gather_nearby(source.owner_id, position, radius));

  Best wanted, unwanted;
  for (u32 round = 0; round < draws_limit && !lots.empty(); ++round) {
    const TargetUnit& target = lots.draw(host);
    if (!suits(source, request, target, any_type, host)) continue;
    // A random number scaled by the squared distance favours near targets without making them
    // certain: at distances 10 and 20 the bounds are 100 and 400.
    const u32 score = host.random_bounded(squared_distance(position, target));
    // Can't beat the best wanted target any more, so the test for a hill in between is spared.
    if (wanted.unit != 0 && score >= wanted.score) continue;
    // Whoever is behind a hill can wait until there is nobody else.
    const bool bad = source.categories->bad_targets[request.slot].contains(target.type_index) ||
                     host.shielded(source, target, request.slot);
    (bad ? unwanted : wanted).offer(target.index, score);
  }
  // A bad or shielded target is returned only if no wanted one turned up in the draws.
  return wanted.unit != 0 ? wanted.unit : unwanted.unit;
}

void gather_sightings(std::span<const u16> primary, std::span<const u16> secondary, bool use_secondary,
                      const FixedVec3& centre, u32 radius, IntelligenceHost& host, std::vector<TargetUnit>& out) {
  // The list may hold entries from earlier calls, so only growth tells whether the primary units
  // gave anything.
  const std::size_t before = out.size();
  gather(primary, centre, radius, host, out);
  if (use_secondary && out.size() == before) gather(secondary, centre, radius, host, out);
}

bool issue_attack_order(const AttackSource& source, const TargetUnit& target, bool forced, AttackHost& host) {
  if (source.unit.index == target.index) return false;
  const u32 move_order = source.state_flags >> unit_state::move_order_shift & all_orders;
  const u32 fire_order = source.state_flags >> unit_state::fire_order_shift & all_orders;
  // An order value of 0 for either moving or firing stops attacks, unless the attack is forced.
  if (!forced && (move_order == 0 || fire_order == 0)) return false;

  AttackOrder attack{.kind = host.resolve_order(OrderCommand::attack, source, &target, nullptr),
                     .target = {static_cast<u16>(target.index)}};
  if (attack.kind == 0) return false;
  // Only move order 1, when not forced, gets the leash and the way back; the others get the bare
  // attack.
  if (forced || move_order != 1) return host.commit_orders(source, {&attack, 1});

  // A unit that holds its ground comes back.
  attack.leash = source.leash;
  attack.anchor_x = source.anchor_x;
  attack.anchor_z = source.anchor_z;
  const AttackOrder orders[] = {{.kind = host.resolve_order(OrderCommand::move, source, nullptr, &source.position),
                                 .has_point = true,
                                 .point = source.position},
                                attack};
  return host.commit_orders(source, orders);
}

}  // namespace zq::sim::combat_state
