/*
 * Ties views to the records of a match, so that named access reads and writes the records
 * themselves. LegacyViews pairs units with queues and assets, then binds each player's slot range.
 * LegacyWorld owns such records and sets them up before it creates the views. Since views hold
 * references and spans, the storage behind them must stay in place while they live.
 */
#include "sim/orders/units/legacy-views.h"

#include <algorithm>

#include "base/look-up.h"
#include "data/legacy-defs.h"

namespace zq::sim::unit_spawn {

// `index` is bound through `legacy`, which works because `legacy` is declared first. The asset
// fields are references too, so `assets` must outlive the slot.
Slot::Slot(simulation_state::Unit& view, SlotAssets& assets)
    : legacy(view.legacy),
      unit(view),
      index(legacy.index),
      spawn_marks(assets.spawn_marks),
      script(assets.script),
      model(assets.model),
      movement(assets.movement) {}

PlayerRange::PlayerRange(zq::World&, zq::Player& player, SetupBytes& setup)
    : legacy(player), setup_side(setup[0]), setup_second(setup[1]) {}

namespace {
template <std::size_t... Index>
std::array<PlayerRange, player_count> player_ranges(zq::World& world, std::span<SetupBytes> setups,
                                                    std::index_sequence<Index...>) {
  // PlayerRange has reference members and can't be created empty and filled later, so the array is
  // built in one expression. It reads player_count entries of `setups`.
  return {PlayerRange(world, world.players[Index], setups[Index])...};
}
}  // namespace

World::World(zq::World& world, simulation_state::World& tick_world, std::span<const Type> unit_types,
             std::span<SetupBytes> setups)
    : legacy(world),
      tick(tick_world),
      types(unit_types),
      players(player_ranges(world, setups, std::make_index_sequence<player_count>())) {}

// Only an empty `setups` selects `own_setups`. That array is declared before `spawn`, so it exists
// by the time `spawn` binds to it.
LegacyViews::LegacyViews(zq::World& world, std::span<const Type> types, std::span<SlotAssets> assets,
                         std::span<SetupBytes> setups, std::span<simulation_state::OrderQueue> queues)
    : legacy(world),
      tick(world),
      spawn(world, tick, types, setups.empty() ? std::span<SetupBytes>(own_setups) : setups) {
  // The shortest list decides: 10 assets, 8 queues and 12 units give 8 slots.
  const std::size_t count = std::min({assets.size(), queues.size(), std::size_t{world.unit_count}});
  units.reserve(count);  // slots keep references into it
  slots.reserve(count);
  for (std::size_t i = 0; i < count; ++i) {
    units.emplace_back(world.units[i], queues[i], types, tick.players);
    slots.emplace_back(units[i], assets[i]);
  }
  // Set only after the loop, when the vector has its final size; slots added later would not be in
  // the span.
  spawn.slots = slots;
  bind_player_ranges();
}

void LegacyViews::bind_player_ranges() {
  for (u32 p = 0; p < player_count; ++p) {
    const std::span<zq::Unit> own = player_units(legacy, legacy.players[p]);
    u32 first = own.empty() ? 0 : legacy.players[p].first_unit, count = static_cast<u32>(own.size());
    // A range that leaves the views is dropped whole, not trimmed: first 6 and count 4 with 8
    // views become 0 and 0.
    if (first + count > units.size()) first = count = 0;
    tick.players[p].units = std::span(units).subspan(first, count);
    spawn.players[p].first = first;
    spawn.players[p].count = count;
  }
}

Slot& LegacyViews::slot(const zq::Unit& unit) {
  // The subtraction gives a place only for a unit inside the `legacy.units` array; a copy of a
  // unit won't do.
  const auto place = static_cast<std::size_t>(&unit - legacy.units);
  return base::at_or_first(slots, place);
}

LegacyWorld::LegacyWorld(u32 unit_count, u32 definition_count)
    : world(std::make_unique<zq::World>()),
      units(unit_count),
      definitions(definition_count),
      types(definition_count),
      assets(unit_count),
      queues(unit_count) {
  // The world gets bare pointers into the vectors, so these must not be resized afterwards.
  world->units = units.data();
  world->unit_count = unit_count;
  world->unit_defs = definitions.data();
  world->unit_def_count = definition_count;
  for (u32 i = 0; i < unit_count; ++i) units[i].index = static_cast<u16>(i);
  load_types();
  // Comes last, because the views read the unit pointer and count set above.
  views = std::make_unique<LegacyViews>(*world, types, assets, std::span<SetupBytes>(), queues);
}

LegacyWorld::~LegacyWorld() = default;

void LegacyWorld::load_types() {
  // Overwrites the definitions in place, so the world's pointer to them stays valid.
  for (std::size_t i = 0; i < types.size(); ++i) load_unit_def(types[i], definitions[i]);
}

void LegacyWorld::range(u32 player, u32 first, u32 count) {
  if (player >= player_count) return;
  world->players[player].first_unit = static_cast<u16>(count ? first : 0);
  // The last slot is inclusive: first 10 and count 5 give 14. A count of zero stores 0 for both,
  // which avoids first - 1.
  world->players[player].last_unit = static_cast<u16>(count ? first + count - 1 : 0);
  // The views keep their own copy of the range and would otherwise still show the old one.
  views->bind_player_ranges();
}

}  // namespace zq::sim::unit_spawn
