/*
 * Runs one small skirmish with modern dynamics in two modes, supported and balanced, and saves and
 * restores their state in the middle. Both battles start from the same gathering of units; the
 * longer one also adds a unit and kills another on the way. Failures are reported with the fault
 * text of the match.
 */
#include "sim/battles/bodies.h"

#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/dynamics/match-dynamics.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/models/heavy-world.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::test {
namespace {

void gather(Field& f, sim::match_runtime::ModernDynamicsMode mode) {
  auto& match = f.match;
  const char* const ours[] = {"ARMCOM", "ARMPW", "ARMFLASH", "ARMFAV"};
  for (i32 i = 0; i < 4; ++i) {
    const u16 unit = f.add(0, ours[i], 700, 700 + 60 * i);
    issue_ground_move(match, unit, f.at(900, 720 + 50 * i), false);
  }
  issue_patrol(match, f.add(1, "FXCTANK", 1000, 760), f.at(760, 800), false);
  f.named["late"] = f.add(1, "CORAK", 1000, 840);
  issue_attack_command(match, f.add(0, "ARMPW", 620, 640), f.add(1, "CORMSTOR", 720, 600), false);  // its gun kicks
  EXPECT_TRUE(configure_modern_dynamics(match, heavy_world(), mode)) << match.fault.text;
}

// As they were when they were written down, whatever has happened to them since.
void write_and_restore(Field& f) {
  auto& match = f.match;
  const std::vector<u8> state = modern_dynamics_state(match);
  // Each byte goes into the notes, so a change in the saved state shows up even if no unit moves
  // differently.
  for (const u8 byte : state) f.note({byte});
  // Speed and turn step are wiped between saving and restoring, so the match no longer matches
  // what was saved. Slots without a ground runtime are null and skipped.
  for (const auto& runtime : match.movement->ground_runtimes) {
    if (runtime) runtime->motion.speed = runtime->motion.turn_step = 0;
  }
  EXPECT_TRUE(restore_modern_dynamics(match, state)) << match.fault.text;
}

}  // namespace

void drive_bodies(Field& f, u32 tick) {
  auto& match = f.match;
  if (tick == 0) gather(f, sim::match_runtime::ModernDynamicsMode::supported);
  if (tick == 60) issue_ground_move(match, f.add(0, "ARMFLASH", 640, 700), f.at(700, 900), false);
  if (tick == 120) kill_unit(match, f.named["late"], sim::match_runtime::DeathKind::left_wreck);
  // The first round comes after a newcomer at tick 60, the second after a death at tick 120.
  if (tick == 100 || tick == 150) write_and_restore(f);
}

void balance_bodies(Field& f, u32 tick) {
  if (tick == 0) gather(f, sim::match_runtime::ModernDynamicsMode::balanced);
  if (tick == 25) write_and_restore(f);
}

}  // namespace zq::test
