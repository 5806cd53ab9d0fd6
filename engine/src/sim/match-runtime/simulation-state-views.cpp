// The views through which the rules reach the records of players and units.
#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::unit_spawn::legacy {

// Turns pointers to types and players into the words kept in the records, and builds the views
// over those records. A word is the place + 1, so the fifth entry is stored as 5, while null or a
// pointer outside the span is stored as 0, which reads back as null. The views refer to the
// records, so writing through them changes the match itself.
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

Player::Player(zq::Player& player) : legacy(player) {}

Unit::Unit(zq::Unit& unit, OrderQueue& orders, std::span<const UnitType> types, std::span<Player> players)
    : legacy(unit), queue(orders), definition(unit.def_index, types), owner(unit.owner_ref, players) {}

namespace {
template <std::size_t... Index>
std::array<Player, player_count> player_views(zq::World& world, std::index_sequence<Index...>) {
  // A `Player` holds a reference and has no default constructor, so the array has to be filled as
  // it is created, one view for each index.
  return {Player(world.players[Index])...};
}
}  // namespace

World::World(zq::World& world)
    : legacy(world),
      players(player_views(world, std::make_index_sequence<player_count>())),
      report_local_players{world.tick_flags, game_flag::network},
      observer_camera{world.view_mode, zq::observer_camera} {}

}  // namespace zq::sim::simulation_state
