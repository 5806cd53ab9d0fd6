// Economy of units: what they are credited and charged.
#include "sim/rules/health/unit-health.h"

namespace zq::sim::unit_health {

namespace {

// Adds income to a slot that the caller owns, records what consumers ask for and are granted, and
// closes a settlement. Every credit ends in one adder, after a cut or a table factor for computer
// players whose owner is present. A debit notes the request first and is granted only while
// nothing is unpaid; scale_resource_block carries unpaid debt and uncovered grants into the next
// round.
f32 credit(f32& slot, f32 amount) {
  slot += amount;
  return amount;
}

}  // namespace

f32 credit_metal(f32& slot, f32 amount, bool owner_present, u8 controller, i32 difficulty) {
  return credit(slot, owner_present ? scale_computer_credit(amount, controller, difficulty) : amount);
}
f32 credit_energy(f32& slot, f32 amount, bool owner_present, u8 controller, i32 difficulty) {
  return credit_metal(slot, amount, owner_present, controller, difficulty);
}

f32 credit_metal(f32& slot, f32 amount, bool owner_present, u8 controller, i32 difficulty,
                 const IncomeMultipliers& table) {
  const bool scaled = owner_present && controller == controller::computer;
  return credit(slot, scaled ? scale_computer_income(amount, difficulty, table) : amount);
}
f32 credit_energy(f32& slot, f32 amount, bool owner_present, u8 controller, i32 difficulty,
                  const IncomeMultipliers& table) {
  return credit_metal(slot, amount, owner_present, controller, difficulty, table);
}

// Easy computer players get half, medium ones seven tenths.
f32 scale_computer_credit(f32 amount, u8 controller, i32 difficulty) {
  if (controller != controller::computer) return amount;
  if (difficulty == 0) return amount * 0.5f;
  // The plain 0.7 makes the product a double that is rounded once to f32; 0.7f could change the
  // last bit.
  return difficulty == 1 ? static_cast<f32>(amount * 0.7) : amount;
}

f32 scale_computer_income(f32 amount, i32 difficulty, const IncomeMultipliers& table) {
  // A negative difficulty turns into a huge unsigned number and so takes row 2, as does anything
  // above 1.
  const u32 row = static_cast<u32>(difficulty) < 2 ? static_cast<u32>(difficulty) : 2;
  return static_cast<f32>(amount * table.by_difficulty[row]);
}

bool debit_resource(EconomyDebit& debit, f32 amount) {
  debit.requested += amount;
  if (debit.unpaid > 0) return false;
  debit.granted += amount;
  return true;
}

bool debit_resources(EconomyDebit& energy, EconomyDebit& metal, f32 energy_amount, f32 metal_amount) {
  energy.requested += energy_amount;
  metal.requested += metal_amount;
  // Debt in either resource stalls both, so nothing is granted for half of a job.
  if (energy.unpaid > 0 || metal.unpaid > 0) return false;
  energy.granted += energy_amount;
  metal.granted += metal_amount;
  return true;
}

void scale_resource_block(ResourceBlock& block, f32 debt_paid, f32 grants_paid) {
  block.last_produced = block.produced;
  block.last_requested = block.requested;
  block.produced = block.requested = 0;
  // With 10 unpaid, half of it paid, and 8 granted, three quarters paid, 5 + 2 = 7 stays owed.
  // This must read the grants before they are reset.
  block.unpaid = (block.unpaid - debt_paid * block.unpaid) + (block.granted - grants_paid * block.granted);
  block.granted = 0;
}

}  // namespace zq::sim::unit_health
