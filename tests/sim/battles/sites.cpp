// Sites: whoever stands where something shall be built, buildings that are turned, and frames that nobody finishes.
#include <algorithm>

#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/kickout.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/movement.h"

namespace zq::test {

void change_sites(MatchSetup& setup) {
  setup.rules.orders_build_site_kickout = {.on = true, .place_over_own_units = true, .kickout = true};
  setup.rules.units_id_reuse_delay = {.on = true, .ticks = 90};
  setup.rules.units_build_rotation.on = true;
  constexpr u8 all_ways = 15;
  setup.unit_type_rules.assign(setup.kinds.size(), {});
  for (auto& rules : setup.unit_type_rules) rules.build_facings = all_ways;
  for (UnitDef& def : setup.records) {
    if (std::string_view(def.unit_name) == "FXARADR") def.unit_limit = 2;
  }
}

void clear_sites(Field& f, u32 tick) {
  auto& match = f.match;
  constexpr i32 left = 600, top = 600, apart = 160;
  if (tick == 0) {
    // On each site somebody else is busy: with a frame that has just begun, one that is nearly done, a wreck, a friend.
    for (i32 i = 0; i < 6; ++i) {
      const i32 x = left + apart * i;
      const u16 builder = f.add(0, i % 2 ? "ARMCOM" : "FXAWRIT", x, top),
                inside = f.add(0, "FXAWRIT", x + 70, top + 10);
      const u16 frame = f.add(0, i % 3 ? "ARMSOLAR" : "FXAWRIT", x + 70, top + 70, false);
      f.fixture->unit(frame).build_remaining = i < 2 ? 0.9F : 0.2F;
      if (i != 4) issue_help_build(match, inside, frame, false);
      if (i == 4) issue_patrol(match, inside, f.at(x, top + 200), false);
      if (i > 2) issue_help_build(match, f.add(0, "FXAWRIT", x + 120, top + 90), frame, false);
      const char* const wanted[] = {"ARMSOLAR", "FXAESTO", "FXARADR", "ARMLAB", "FXARADR", "FXARADR"};
      issue_mobile_build(match, builder, f.type(wanted[i]), f.at(x + 70, top + 8), false, static_cast<u8>(i % 4));
      f.named[i == 0 ? "first" : "last"] = inside;
    }
    f.named["frame"] = f.add(1, "FXCLAB", 1300, 1100, false);  // nobody comes back to it
    f.fixture->unit(f.named["frame"]).build_remaining = 0.98F;
    f.named["lab"] = f.add(1, "FXCLAB", 1100, 1100);
    queue_factory_build(match, f.named["lab"], f.type("CORAK"), 2);
  }
  if (tick == 10) {
    const u16 mine = f.add(1, "FXCTOWR", 1300, 800);
    issue_order(match, mine, data::mission_types::standby_mine, false, 0, nullptr, 0, 0);
    issue_ground_move(match, f.add(0, "ARMFAV", 1000, 800), f.at(1300, 860), false);
  }
  if (tick == 300) {  // a works ends with a long list
    for (const char* const wanted : {"CORCK", "CORAK", "CORCK", "CORAK"}) {
      queue_factory_build(match, f.named["lab"], f.type(wanted), 1);
    }
  }
  if (tick == 310) kill_unit(match, f.named["lab"], sim::match_runtime::DeathKind::weapon);
  if (tick == 60) f.note({send_ahead_of_orders(match, f.named["first"], f.at(left + 30, top + 160))});
  if (tick == 70) f.note({send_ahead_of_orders(match, f.named["last"], f.at(left + apart * 4, top + 160))});
  // Numbers that have just come free are not given anew at once.
  if (tick % 40 == 30) {
    const u16 short_lived = f.add(1, "CORFAV", 1000, 900);
    f.note({short_lived});
    kill_unit(match, short_lived, sim::match_runtime::DeathKind::left_wreck);
  }
  if (tick % 100 == 0) f.pay();
}

}  // namespace zq::test
