/*
 * Turns the base on which the room has agreed into offers to the net match, one for each building
 * and each player whose notes want it. A plain name is offered as it stands; a name with a leading
 * star is a use, resolved through the build list of that player's commander. This reads the world,
 * so the match must be loaded.
 */
#include "app/outside/network/starting/starting-base.h"

#include "data/definitions/units.h"
#include "data/legacy-defs.h"
#include "netgame/match/net-match.h"
#include "sim/match-runtime/match.h"
#include "ui/multiplayer/room/lobby.h"

namespace zq::app {
namespace {

namespace net = zq::netgame::match;
using zq::netgame::RecorderBase;

bool serves(const UnitDef& def, std::string_view use) {
  if (def.bmcode != 0) return false;
  // A negative use of energy counts as making it.
  if (use == RecorderBase::any_energy) return def.energy_make > 0 || def.energy_use < 0;
  if (use == RecorderBase::any_metal) return def.extracts_metal > 0;
  return use == RecorderBase::any_factory && def.build_list_count > 0;
}

// A name, or the cheapest building of that use that the player's commander can build.
std::string_view building_for(const World& world, u8 player, std::string_view name) {
  if (!name.starts_with('*')) return name;
  const u8 side = world.setups[player].side;
  if (side >= world.side_count) return {};
  const UnitDef& commander =
      world
          .unit_defs[data::defs::unit_defs_type_id(world.unit_defs, world.unit_def_count, world.sides[side].commander)];
  const UnitDef* cheapest = nullptr;
  for (const u16 type : std::span{commander.build_list, static_cast<std::size_t>(commander.build_list_count)}) {
    if (type == 0 || type >= world.unit_def_count || !serves(world.unit_defs[type], name)) continue;
    const UnitDef& def = world.unit_defs[type];
    // Only metal is compared, and at equal cost the earlier entry of the build list stays.
    if (!cheapest || def.build_cost_metal < cheapest->build_cost_metal) cheapest = &def;
  }
  return cheapest ? cheapest->unit_name : std::string_view{};
}

}  // namespace

// The host's seats are those of the match.
void offer_starting_base(net::NetMatch& match, const ui::frontend_multiplayer::Lobby& lobby) {
  for (u8 player = 0; player < player_count && lobby.quick_base; ++player) {
    if (!lobby.notes[player].quick_base) continue;
    for (const RecorderBase::Building& building : lobby.base.buildings) {
      const std::string_view name = building_for(match.match->world, player, building.unit);
      // A use that no building serves is skipped; the other buildings are still offered.
      if (name.empty()) continue;
      // The first value is a mask with the player's bit: player 2 gives 4.
      net_match_offer_base(match, {static_cast<u16>(1 << player), net::name_id(name), building.x, building.z});
    }
  }
}

}  // namespace zq::app
