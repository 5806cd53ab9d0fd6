// Economy of a match: credits to units and the settlement of each player.
#include "sim/rules/economy/match-economy.h"

#include <algorithm>

#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/land/wind.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::match_runtime {

namespace {

using activation_bit::active;
using activation_bit::cloaked;
using unit_health::IncomeMultipliers;

// Sums of one resource over the units in play and the staging block; energy and metal each have
// their own.
struct Totals {
  f32 produced = 0, requested = 0, granted = 0, unpaid = 0;
  void add(const ResourceBlock& block) {
    produced += block.produced;
    requested += block.requested;
    granted += block.granted;
    unpaid += block.unpaid;
  }
};

// How much of what was owed could be paid.
struct Paid {
  // Shares from nothing paid at 0 to paid in full at 1, separate for debts and for grants.
  f32 debts = 1, grants = 1;
};

// Rates that hold for all units of one settlement.
struct Income {
  bool present;
  u8 controller;
  i32 difficulty;
  // Null when the rules bring no multipliers of their own; the call without a table is then used.
  const IncomeMultipliers* table;
  f32 wind, tide;

  // The block passed in decides which resource grows, so energy too goes through credit_metal
  // here.
  void credit(ResourceBlock& block, f32 amount) const {
    if (table) {
      unit_health::credit_metal(block.produced, amount, present, controller, difficulty, *table);
    } else {
      unit_health::credit_metal(block.produced, amount, present, controller, difficulty);
    }
  }
};

void generate(EconomyRecord& account, const UnitDef& def, const Income& income) {
  // Wind comes first: a type with both generators earns from wind alone.
  if (def.wind_generator > 0) {
    income.credit(account.energy, def.wind_generator * income.wind);
  } else if (def.tidal_generator > 0) {
    income.credit(account.energy, def.tidal_generator * income.tide);
  }
}

void run_structure(zq::Unit& unit, const UnitDef& def, const Income& income) {
  EconomyRecord& account = unit.economy;
  // Decides two things below: whether a paid energy bill earns metal, and whether wind or tide is
  // looked at.
  const bool yields_metal = def.extracts_metal > 0 || def.makes_metal != 0;
  // A negative use is a yield: -20 credits 20 energy. Such a structure makes no metal on this
  // path, since metal hangs on a debit that went through.
  if (def.energy_use < 0) {
    income.credit(account.energy, -def.energy_use);
  } else if (unit_health::debit_resource(account.energy, def.energy_use) && yields_metal) {
    // An extractor earns what this unit extracts, a value kept on the unit, while a metal maker
    // earns the fixed amount of its type.
    income.credit(account.metal, def.extracts_metal > 0 ? unit.metal_extraction : def.makes_metal);
  }
  if (!yields_metal) generate(account, def, income);
}

void run_vehicle(zq::Unit& unit, const UnitDef& def, const Income& income) {
  // Movement counts as use even when the unit is switched off; one that is off and standing still
  // neither pays nor earns here.
  if (!(unit.activation & active) && !unit.moving()) return;
  if (def.energy_use < 0) {
    income.credit(unit.economy.energy, -def.energy_use);
  } else {
    // The answer is not needed, as no income of a vehicle depends on this payment.
    unit_health::debit_resource(unit.economy.energy, def.energy_use);
  }
}

bool may_cloak(const Match& match, const zq::Unit& unit) {
  // A unit may cloak if it wants to, is not marked exposed and its exposure time is over. The end
  // tick itself is allowed: exposed_until 100 permits it at tick 100. With the rule on, an
  // unfinished unit has to wait.
  return (unit.state_flags & unit_state::cloak_wanted) && !(unit.state_flags & unit_state::exposed) &&
         !(match.rules_view()->units_init_cloaked_after_build.on && unit.build_remaining != 0) &&
         unit.exposed_until <= static_cast<u32>(match.world.game_tick);
}

// The cloak is paid at once and falls when it cannot be.
void keep_cloak(Match& match, zq::Player& player, zq::Unit& unit, const UnitDef& def) {
  // Stays false for a cloaked unit that may no longer cloak, so the call at the end drops its
  // cloak without a payment.
  bool paid = false;
  if (may_cloak(match, unit)) {
    // The fraction of the cost is dropped before paying: 7.9 costs 7.
    const i32 cost = trunc_i32(unit.moving() ? def.cloak_cost_moving : def.cloak_cost);
    paid = unit_spawn::player_pay_energy(player, unit.economy.energy.requested, static_cast<f32>(cost));
  } else if (!(unit.activation & cloaked)) {
    // Neither cloaked nor allowed to be, so there is nothing to pay or to switch.
    return;
  }
  match.set_activation(match.slots[unit.index], cloaked, paid);
}

// A second of one unit.
void run(Match& match, zq::Player& player, zq::Unit& unit, const Income& income) {
  const UnitDef& def = match_unit_def(match, unit);
  // Structures run only while active; run_vehicle makes its own check because movement counts
  // there as well.
  if (!(unit.state_flags & unit_state::structure)) {
    run_vehicle(unit, def, income);
  } else if (unit.activation & active) {
    run_structure(unit, def, income);
  }
  // Unfinished units give no fixed income and no storage. For finished ones this does not depend
  // on being active.
  if (unit.build_remaining == 0) {
    income.credit(unit.economy.energy, def.energy_make);
    income.credit(unit.economy.metal, def.metal_make);
    player.energy_storage += def.energy_storage;
    player.metal_storage += def.metal_storage;
  }
  const bool remote = player.controller == controller::remote && player.active != 0;
  // Comes after the income of the unit, and is left out for units of an active remote player.
  if (!remote) keep_cloak(match, player, unit, def);
}

// Running totals grow by what single precision makes of the sum.
void add_to_total(f64& total, f32 amount) { total = static_cast<f32>(total) + amount; }

// Pays debts first, then grants, from stock and new income together. With stock 10, income 5,
// debts 20 and grants 4, debts get 15 / 20 = 0.75 and grants 0.
Paid settle(f32& stock, f32 storage, f64& wasted, const Totals& totals) {
  Paid paid;
  f32 left = stock + totals.produced;
  const auto pay = [&left](f32 owed) {
    // With nothing owed and nothing left the comparison is false and the share is 1, which also
    // avoids dividing by zero.
    const f32 share = left < owed ? left / owed : 1;
    left -= std::min(left, owed);
    return share;
  };
  paid.debts = pay(totals.unpaid);
  paid.grants = pay(totals.granted);
  // Storage is applied after paying, so income beyond it can still cover what is owed. If 130
  // remain and storage is 100, 30 are counted as wasted.
  if (left > storage) {
    add_to_total(wasted, left - storage);
    left = storage;
  }
  stock = left;
  return paid;
}

// Each resource is scaled by its own shares, so a lack of metal does not touch the energy block.
void roll_over(EconomyRecord& account, const Paid& energy, const Paid& metal) {
  unit_health::scale_resource_block(account.energy, energy.debts, energy.grants);
  unit_health::scale_resource_block(account.metal, metal.debts, metal.grants);
}

// What the player reads of this second and of the whole match.
void note_totals(zq::Player& player, const Totals& energy, const Totals& metal) {
  player.energy_produced = energy.produced;
  player.energy_requested = energy.requested;
  player.metal_produced = metal.produced;
  player.metal_requested = metal.requested;
  add_to_total(player.energy_produced_total, energy.produced);
  add_to_total(player.energy_requested_total, energy.requested);
  add_to_total(player.metal_produced_total, metal.produced);
  add_to_total(player.metal_requested_total, metal.requested);
}

// The defaults describe a unit whose owner cannot be found.
struct Owner {
  bool present = false;
  u8 controller = 0;
};

Owner owner_of(const zq::World& world, const zq::Unit& unit) {
  // Owners are counted from one: owner 1 is players[0], and 0 finds nobody.
  const zq::Player* const player = base::find_at(world.players, unit.economy.owner - 1);
  return player ? Owner{player->active != 0, player->controller} : Owner{};
}

}  // namespace

// Credits outside the settlement: the amount goes into the produced field of the unit, which the
// next update_player_economy adds up. Without a table the call that takes none is used.
f32 credit_metal(Match& match, zq::Unit& unit, f32 amount, const IncomeMultipliers* table) {
  const auto [present, controller] = owner_of(match.world, unit);
  f32& produced = unit.economy.metal.produced;
  return table ? unit_health::credit_metal(produced, amount, present, controller, match.world.ai_difficulty, *table)
               : unit_health::credit_metal(produced, amount, present, controller, match.world.ai_difficulty);
}

f32 credit_energy(Match& match, zq::Unit& unit, f32 amount, const IncomeMultipliers* table) {
  const auto [present, controller] = owner_of(match.world, unit);
  f32& produced = unit.economy.energy.produced;
  return table ? unit_health::credit_energy(produced, amount, present, controller, match.world.ai_difficulty, *table)
               : unit_health::credit_energy(produced, amount, present, controller, match.world.ai_difficulty);
}

void update_player_economy(Match& match, u8 index) {
  if (index >= player_count) {
    match.fault.raise("player index outside the ten players");
    // The settlement goes on after the fault, so the players array needs an entry at player_count,
    // behind the ten.
    index = player_count;
  }
  zq::Player& player = match.world.players[index];
  const auto& multipliers = match.rules_view()->ai_income_multipliers;
  IncomeMultipliers table;
  // Income keeps a pointer to this local copy, so it must not be used after the function ends.
  std::copy(std::begin(multipliers.production), std::end(multipliers.production), table.by_difficulty);
  const Income income{.present = player.active != 0,
                      .controller = player.controller,
                      .difficulty = match.world.ai_difficulty,
                      .table = multipliers.on ? &table : nullptr,
                      .wind = match.weather->wind.strength,
                      .tide = match.world.tidal_strength};

  // Rebuilt from nothing each time, because run adds the storage of every finished unit. Without
  // the reset it would grow at each settlement.
  player.energy_storage = player.metal_storage = 0;
  Totals energy, metal;
  const std::span<zq::Unit> units = player_units(match.world, player);
  for (zq::Unit& unit : units) {
    if (!(unit.state_flags & unit_state::in_play)) continue;
    run(match, player, unit, income);
    // Read after run, so that the unit's income, use and cloak cost of this second are already in
    // the sums.
    energy.add(unit.economy.energy);
    metal.add(unit.economy.metal);
  }

  // What allies gave and what was paid outside units.
  EconomyRecord none;
  // Counted from one, like the owner of a unit.
  EconomyRecord* staging = base::find_at(match.world.staging_blocks, player.staging_block - 1);
  if (!staging) {
    match.fault.raise("player has no economy staging block");
    // A local record stands in so that the units are still settled; it is gone when the function
    // returns.
    staging = &none;
  }
  energy.add(staging->energy);
  metal.add(staging->metal);
  // Only the lowest bit grants the starting storage. It has to be added before settle compares the
  // stock with the storage.
  if (player.start_storage_granted & 1) {
    player.energy_storage += player.start_energy_storage;
    player.metal_storage += player.start_metal_storage;
  }

  note_totals(player, energy, metal);
  const Paid energy_paid = settle(player.energy, player.energy_storage, player.energy_wasted_total, energy);
  const Paid metal_paid = settle(player.metal, player.metal_storage, player.metal_wasted_total, metal);
  // Needs a second pass, since the shares are known only once the whole player has been added up.
  for (zq::Unit& unit : units) {
    if (unit.state_flags & unit_state::in_play) roll_over(unit.economy, energy_paid, metal_paid);
  }
  // Takes the staging block's income back out of the match totals, leaving this second's figures
  // as they are. It has to come before the staging block is rolled over, while its amounts are
  // still those that were added.
  if (match.rules_view()->economy_stats_exclude_shared_income.on) {
    player.energy_produced_total -= staging->energy.produced;
    player.metal_produced_total -= staging->metal.produced;
  }
  roll_over(*staging, energy_paid, metal_paid);
}

}  // namespace zq::sim::match_runtime
