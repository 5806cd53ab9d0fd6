// Health host: how damage, repair and building reach the units of a match.
#pragma once

#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::match_runtime {

// Works on copies of the accounts of the unit that pays; `store` writes them back.
class TickHost::HealthHost final : public unit_health::ConstructionHost {
 public:
  HealthHost(Match& match, zq::Unit& payer);

  bool target_is_live(const unit_health::Unit&) override;
  void apply_health_event(unit_health::Unit& target, const unit_health::Unit* source,
                          const unit_health::HealthEvent&) override;
  bool target_owner_present(const unit_health::Unit&) override;
  u8 target_owner_status(const unit_health::Unit&) override;
  u64 source_owner_route(const unit_health::Unit&) override;
  u64 fallback_route() override;
  void share_health_event(u64 route, const unit_health::HealthEvent&) override;
  EconomyDebit& energy_debit(const unit_health::Unit&) override;
  EconomyDebit& metal_debit(const unit_health::Unit&) override;
  void refund_metal(const unit_health::Unit&, f32 amount) override;
  void complete_construction(unit_health::Unit& builder, unit_health::Unit& built) override;

  void store();

  // From now on `unit` is kept equal to its record around each event.
  void mirror(unit_health::Unit& unit);
  void write_mirrored();

  Match& match;
  EconomyDebit energy, metal;
  zq::Unit& payer;

 private:
  void read_mirrored();

  unit_health::Unit* mirrored = nullptr;
};

// What the health rules must know of a slot's type and unit.
unit_health::UnitType health_type(Match&, const unit_spawn::Slot&);
unit_health::Unit health_unit(const unit_spawn::Slot&, const unit_health::UnitType* type);

}  // namespace zq::sim::match_runtime
