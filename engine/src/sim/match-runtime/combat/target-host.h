// Target host: what the rules for picking targets ask of a match.
#pragma once

#include "sim/rules/combat/combat-state.h"

namespace zq::sim::match_runtime {

class Match;

struct TargetHost final : combat_state::IntelligenceHost, combat_state::TargetSearchHost, combat_state::AttackHost {
  explicit TargetHost(Match& owner) : match(owner) {}

  bool unit_active(u32 unit) override;
  const combat_state::TargetUnit* resolve(u32 unit) override;
  u32 random_bounded(u32 bound) override;
  u32 search_radius(const combat_state::TargetSource&, const combat_state::TargetSearchRequest&) override;
  std::span<const combat_state::TargetUnit> gather_nearby(u8 player, const FixedVec3& position, u32 radius) override;
  bool global_target_override() override;
  u8 resolve_order(combat_state::OrderCommand command, const combat_state::AttackSource&,
                   const combat_state::TargetUnit* target, const FixedVec3* point) override;
  bool commit_orders(const combat_state::AttackSource&, std::span<const combat_state::AttackOrderRequest>) override;
  bool shielded(const combat_state::TargetUnit& source, const combat_state::TargetUnit& target, u32 slot) override;
  bool weapon_can_reach(const combat_state::TargetUnit& source, const combat_state::TargetUnit& target,
                        u32 slot) override;

  void strategic_refresh(u8 player);
  u16 place(u32 unit);  // 0, and a fault, for what is no unit

  Match& match;
};

// Whether ground stands between a weapon that fires straight and its target, from where its unit is or from a `place`.
bool ground_shields(Match& match, u16 target, u16 shooter, u32 weapon, const FixedVec3* place = nullptr);

}  // namespace zq::sim::match_runtime
