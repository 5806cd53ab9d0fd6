// Economy of units: credits, debits, building and repairing.
#include "base/unwritten.h"
#include "sim/rules/unit-health.h"

namespace zq::sim::unit_health {

// Each body hands its function's name to `unwritten` and reads none of its arguments, so stores,
// debits and units stay as they are here. All but `scale_resource_block` promise a result without
// a return statement, and for those the call must not come back.
f32 credit_metal(f32&, f32, bool, u8, i32) { unwritten("credit_metal"); }
f32 credit_energy(f32&, f32, bool, u8, i32) { unwritten("credit_energy"); }
// This overload passes the same name as the one without multipliers, so the name alone does not
// tell which was reached.
f32 credit_metal(f32&, f32, bool, u8, i32, const IncomeMultipliers&) { unwritten("credit_metal"); }
f32 credit_energy(f32&, f32, bool, u8, i32, const IncomeMultipliers&) { unwritten("credit_energy"); }
f32 scale_computer_credit(f32, u8, i32) { unwritten("scale_computer_credit"); }
f32 scale_computer_income(f32, i32, const IncomeMultipliers&) { unwritten("scale_computer_income"); }
bool debit_resource(EconomyDebit&, f32) { unwritten("debit_resource"); }
bool debit_resources(EconomyDebit&, EconomyDebit&, f32, f32) { unwritten("debit_resources"); }
void scale_resource_block(ResourceBlock&, f32, f32) { unwritten("scale_resource_block"); }
BuildStep apply_build_progress(Unit&, Unit&, f32, ConstructionHost&) { unwritten("apply_build_progress"); }
f32 build_decay_rate(const UnitType&, i32) { unwritten("build_decay_rate"); }
RepairStep recover_health(Unit&, Unit&, f32, RecoveryHost&) { unwritten("recover_health"); }

}  // namespace zq::sim::unit_health
