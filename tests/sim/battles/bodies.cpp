// Bodies: a battle of units with mass.
#include <stdexcept>

#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/dynamics/match-dynamics.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/models/heavy-world.h"

namespace zq::test {
namespace rigid_dynamics = sim::rigid_dynamics;

bool bodies_can_move() {
  try {
    rigid_dynamics::World world(heavy_world());
    return true;
  } catch (const std::runtime_error&) {
    return false;
  }
}

void drive_bodies(Field& f, u32 tick) {
  auto& match = f.match;
  if (tick == 0) {
    const char* const ours[] = {"ARMCOM", "ARMPW", "ARMFLASH", "ARMFAV"};
    for (i32 i = 0; i < 4; ++i) {
      const u16 unit = f.add(0, ours[i], 700, 700 + 60 * i);
      issue_ground_move(match, unit, f.at(900, 720 + 50 * i), false);
    }
    issue_patrol(match, f.add(1, "FXCTANK", 1000, 760), f.at(760, 800), false);
    f.named["late"] = f.add(1, "CORAK", 1000, 840);
    EXPECT_TRUE(configure_modern_dynamics(match, heavy_world(), sim::match_runtime::ModernDynamicsMode::supported))
        << match.fault.text;
  }
  if (tick == 60) issue_ground_move(match, f.add(0, "ARMFLASH", 640, 640), f.at(700, 900), false);
  if (tick == 120) kill_unit(match, f.named["late"], sim::match_runtime::DeathKind::left_wreck);
  if (tick == 100 || tick == 180) {
    const std::vector<u8> state = modern_dynamics_state(match);
    for (const u8 byte : state) f.note({byte});
    if (tick == 180) {
      EXPECT_TRUE(restore_modern_dynamics(match, state)) << match.fault.text;
    }
  }
}

}  // namespace zq::test
