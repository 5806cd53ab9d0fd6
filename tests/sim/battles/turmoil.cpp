// Turmoil: players who know what each unit can do have all kinds of them on a half-drowned hill, and much befalls them.
#include <algorithm>
#include <array>
#include <vector>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/battles/clicks.h"
#include "sim/battles/fights.h"
#include "sim/battles/hands/hands.h"
#include "sim/battles/plants.h"
#include "sim/battles/whim.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::test {

namespace kinds = data::mission_types;
using sim::gameplay_input::OrderCommand;

namespace {

// Gives four players units of many types and pours random orders and mishaps over them, tick after
// tick. Two functions change the MatchSetup, and two others, called once a tick, hand their square
// of land to live. It seeds the draws, lists the living and lets command, build, arrive and befall
// draw from one shared Fate, so moving one of these calls changes what the later ones get. Tick 0
// has to be among the ticks, for it brings the first units.
constexpr u8 players = 4;

// What happens next, and where all of it happens.
struct Fate : Whim {
  // The square from which somewhere picks: here x and z run from 400 to 1299. The state that comes
  // from Whim is set in live, so callers choose the square alone.
  i32 left = 400, top = 400, side = 900;
};

FixedVec3 somewhere(Field& f, Fate& whim) {
  const auto side = static_cast<u32>(whim.side);
  // A statement of its own, so that x takes the first draw and z the second. The language doesn't
  // fix the order of two draws among the arguments of one call.
  const i32 x = whim.left + static_cast<i32>(whim(side));
  return f.at(x, whim.top + static_cast<i32>(whim(side)));
}

// Now and then where it can neither stand nor swim.
void arrive(Field& f, Fate& whim, u8 player, u16 type) {
  constexpr u32 tries = 12;
  // One arrival in ten skips the check of the site, and one in eight is left unfinished. Both are
  // settled before the loop, so the tries differ by place alone. After twelve unsuitable places
  // nobody arrives.
  const bool anywhere = whim(10) == 0, finished = whim(8) != 0;
  for (u32 i = 0; i < tries; ++i) {
    const FixedVec3 place = somewhere(f, whim);
    if (!anywhere && !site_clear_for(f.match, type, place.x >> 20, place.z >> 20, 0, 1, 0)) continue;
    f.fixture->add(player, type, place.x >> 16, place.z >> 16, finished);
    return;
  }
}

void arrive_all(Field& f, Fate& whim) {
  for (u16 type = 1; type < f.match.world.unit_def_count; ++type) {
    for (u8 player = 0; player < players; ++player) {
      // Two of the four players get each type: even types go to players 0 and 2, odd ones to 1 and
      // 3.
      if ((type + player) % 2 == 0) arrive(f, whim, player, type);
    }
  }
  f.named["first"] = 1;
}

// As somebody does who points at whatever is there.
void command(Field& f, Fate& whim, u16 index, u16 other) {
  auto& match = f.match;
  zq::Unit& unit = match.state.units[index];
  if (unit.carried_by != no_unit || unit.build_remaining != 0 || index == other) return;
  FixedVec3 place = somewhere(f, whim);
  zq::Unit* const target = whim(3) ? &match.state.units[other] : nullptr;
  if (target) place = {target->x, target->y, target->z};
  const auto as = static_cast<OrderCommand>(1 + whim(static_cast<u32>(OrderCommand::capture)));
  const u8 kind = unit_order(match.world, as, unit, target, &place, order_hooks(match));
  if (kind == kinds::none) return;
  give_order(match, index, kind, {.target = target ? UnitRef{other} : no_unit, .ground = &place, .feature = &place},
             whim(3) == 0);
}

void build(Field& f, Fate& whim, u16 index) {
  auto& match = f.match;
  const zq::Unit& unit = match.state.units[index];
  const UnitDef& def = match.world.unit_defs[unit.type_index];
  if ((def.unit_flags & unit_flag_builder) == 0 || unit.build_remaining != 0 || unit.carried_by != no_unit) return;
  const auto type = static_cast<u16>(1 + whim(match.world.unit_def_count - 1u));
  const bool moves = match.world.unit_defs[type].bmcode != 0;
  // What stands still makes what moves, and what moves builds what stands still. The other two
  // pairings give no order.
  if (def.bmcode == 0 && moves) queue_factory_build(match, index, type, 1 + static_cast<i32>(whim(2)));
  if (def.bmcode != 0 && !moves)
    issue_mobile_build(match, index, type, somewhere(f, whim), whim(3) == 0, static_cast<u8>(whim(4)));
}

void befall(Field& f, Fate& whim, u16 index, u16 other) {
  auto& match = f.match;
  // Drawn before the switch, though planting alone uses it, so that every mishap takes the same
  // number of draws up to here.
  const FixedVec3 place = somewhere(f, whim);
  switch (whim(12)) {
    case 0:
      transfer_unit(match, index, static_cast<u8>(whim(players)), nullptr);
      return;
    case 1:
      return paralyze(match, match.slots[index], 60);
    case 2:
      return kill_unit(match, index, sim::match_runtime::DeathKind::left_wreck);
    case 3:
      return apply_damage_event(match, match.slots[index], &match.slots[other], static_cast<i16>(whim(400)), 1, 0);
    case 4:
      plant(f, match.world.feature_defs[whim(match.world.feature_def_count)].name, place.x >> 20, place.z >> 20);
      return sim::feature_runtime::ignite_feature(match.world, feature_host(match), place.x >> 20, place.z >> 20,
                                                  false);
    case 5:
      issue_cloak(match, index, whim(2) == 0);
      return;
    case 6:
      return toggle_activation(match, index, 1);
    case 7:
      issue_state_order(match, index, kinds::standing_move_order, static_cast<i32>(whim(3)));
      return;
    case 8:
      issue_state_order(match, index, kinds::standing_fire_order, static_cast<i32>(whim(3)));
      return;
    case 9:
      return toggle_self_destruct(match, std::array{index});
    case 10:
      return set_unit_squad(match, index, static_cast<i32>(whim(10)));
    default:
      return stop_orders(match, index);
  }
}

void live(Field& f, u32 tick, Fate whim) {
  auto& match = f.match;
  // Seeded anew each tick, so a run can be repeated, and the number of draws one tick used up
  // doesn't shift those of the next. Another set of unit types or another controller for the first
  // player gives other draws.
  whim.state = (tick + match.world.unit_def_count) * 7919 + match.world.players[0].controller;
  if (tick == 0) arrive_all(f, whim);
  // Listed after the arrivals of tick 0, who can thus be chosen at once. Later arrivals have to
  // wait for the next tick.
  std::vector<u16> living;
  for (const zq::Unit& unit : match.state.units) {
    if (unit.type_index != 0 && unit.health > 0) living.push_back(unit.index);
  }
  // whim takes a remainder by the size of this list, which must not be 0.
  if (living.empty()) return;
  const auto anybody = [&] { return living[whim(static_cast<u32>(living.size()))]; };
  for (i32 orders = 0; orders < 2; ++orders) command(f, whim, anybody(), anybody());
  if (tick % 3 == 0) build(f, whim, anybody());
  if (tick % 8 == 0)
    arrive(f, whim, static_cast<u8>(whim(players)), static_cast<u16>(1 + whim(match.world.unit_def_count - 1u)));
  if (tick % 10 == 0) f.pay();
  if (tick % 5 == 0) befall(f, whim, anybody(), anybody());
  select_by_hand(f, tick);
}

}  // namespace

void drown_the_hill(MatchSetup& setup) {
  setup.players = players;
  std::vector<u8> heights;
  for (const auto& plot : setup.map.attributes) heights.push_back(plot.height);
  // nth_element puts here what sorting would put here. Of the heights 10, 20, 30, 40, 50 and 60
  // that is the one at position 2, so the sea rises to 30. The heights are a copy, because they
  // get shuffled and the plots must keep their order. The map needs at least one plot.
  const auto third = heights.begin() + static_cast<std::ptrdiff_t>(heights.size() / 3);
  std::ranges::nth_element(heights, third);
  setup.map.sea_level = *third;
}

void change_everything(MatchSetup& setup) {
  drown_the_hill(setup);
  change_rules(setup);
  change_computers(setup);
  setup.rules.units_id_reuse_delay = {.on = true, .ticks = 90};
  setup.rules.intel_allied_jammers_ignored = {.on = true, .view_switch_branch = true};
  setup.seed = 0x4321;
}

void live_in_turmoil(Field& f, u32 tick) { live(f, tick, {}); }

// Where nobody's sight counts, or hills hide what lies behind them, and the map ends.
void live_in_the_corner(Field& f, u32 tick) {
  auto& match = f.match;
  if (tick == 0) {
    const bool hidden = match.world.players[0].controller == controller::computer;
    // The first player's controller decides which of two battles this is. The rules and the
    // buffers are settled before live adds the first units.
    match.world.sight_rules = hidden ? sight_flag::mapping | sight_flag::line_of_sight | sight_flag::altitude : 0;
    reset_sight_buffers(match, true);
  }
  live(f, tick, {{}, 24, 24, 560});
}

}  // namespace zq::test
