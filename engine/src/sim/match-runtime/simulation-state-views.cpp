// The views through which the rules reach the records of players and units.
#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::unit_spawn::legacy {

TypeField& TypeField::operator=(const simulation_state::UnitType* type) {
  const auto place = static_cast<std::size_t>(type - types_.data());
  word_ = type != nullptr && place < types_.size() ? static_cast<u32>(place + 1) : 0;
  return *this;
}

}  // namespace zq::sim::unit_spawn::legacy

namespace zq::sim::simulation_state {

OwnerField& OwnerField::operator=(const Player* player) {
  const auto place = static_cast<std::size_t>(player - players_.data());
  word_ = player != nullptr && place < players_.size() ? static_cast<u32>(place + 1) : 0;
  return *this;
}

Player::Player(zq::Player& player)
    : legacy(player), active(player.active), controller(player.controller), player_id(player.player_id) {}

Unit::Unit(zq::Unit& unit, OrderQueue& orders, std::span<const UnitType> types, std::span<Player> players)
    : legacy(unit),
      queue(orders),
      x(unit.x),
      y(unit.y),
      z(unit.z),
      definition(unit.def_index, types),
      owner(unit.owner_ref, players),
      has_script(unit.has_script),
      type_index(unit.type_index),
      squad(unit.squad),
      work_flags(unit.work_flags),
      death_cause(unit.death_cause),
      health_percent(unit.health_percent),
      health_percent_before(unit.health_percent_before),
      short_timer(unit.short_timer),
      action_timer(unit.action_timer),
      health(unit.health),
      activation(unit.activation),
      state_flags(unit.state_flags) {}

namespace {
template <std::size_t... Index>
std::array<Player, player_count> player_views(zq::World& world, std::index_sequence<Index...>) {
  return {Player(world.players[Index])...};
}
}  // namespace

World::World(zq::World& world)
    : legacy(world),
      players(player_views(world, std::make_index_sequence<player_count>())),
      game_tick(world.game_tick),
      units_ticked(world.units_ticked),
      sea_level(world.sea_level),
      report_local_players{world.tick_flags, 1},
      observer_camera{world.view_mode, 2},
      viewpoint_countdown(world.viewpoint_countdown),
      water_damage_on(world.water_damage_on),
      water_damage(world.water_damage) {}

}  // namespace zq::sim::simulation_state
