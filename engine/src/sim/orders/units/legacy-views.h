// Legacy views: named access to the records of a match. The records stay the only place where its state lives.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/units/unit-spawn.h"

namespace zq::sim::unit_spawn {

// One slot of the pool. Its address stands for the unit where machines, models and scripts name an owner.
struct Slot {
  Slot(simulation_state::Unit& unit, SlotAssets& assets);

  zq::Unit& legacy;
  simulation_state::Unit& unit;
  const u16& index;
  std::array<u8, 3>& spawn_marks;
  u64 &script, &model, &movement;
};

struct PlayerRange {
  PlayerRange(zq::World& world, zq::Player& player, SetupBytes& setup);

  zq::Player& legacy;
  u32 first = 0, count = 0;  // slots; 0 and 0 until bound
  u8 &setup_side, &setup_second;
};

struct World {
  World(zq::World& world, simulation_state::World& tick_world, std::span<const Type> types,
        std::span<SetupBytes> setups);

  zq::World& legacy;
  simulation_state::World& tick;
  std::span<Slot> slots;
  std::span<const Type> types;
  std::array<PlayerRange, player_count> players;
};

// All views of one match. The records must not move while they live.
class LegacyViews {
 public:
  // `setups` needs ten entries; with fewer the views keep their own.
  LegacyViews(zq::World& world, std::span<const Type> types, std::span<SlotAssets> assets, std::span<SetupBytes> setups,
              std::span<simulation_state::OrderQueue> queues);
  LegacyViews(const LegacyViews&) = delete;
  LegacyViews& operator=(const LegacyViews&) = delete;

  void bind_player_ranges();  // after every change of a player's slot range
  Slot& slot(const zq::Unit& unit);

  zq::World& legacy;
  simulation_state::World tick;
  std::vector<simulation_state::Unit> units;
  std::vector<Slot> slots;
  std::array<SetupBytes, player_count> own_setups{};
  World spawn;
};

// A world of its own, in which units can run without a match.
class LegacyWorld {
 public:
  LegacyWorld(u32 unit_count, u32 definition_count);
  ~LegacyWorld();
  void load_types();  // after the caller changed `types`
  void range(u32 player, u32 first, u32 count);

  std::unique_ptr<zq::World> world;
  std::vector<zq::Unit> units;
  std::vector<zq::UnitDef> definitions;
  std::vector<Type> types;
  std::vector<SlotAssets> assets;
  std::vector<simulation_state::OrderQueue> queues;
  std::unique_ptr<LegacyViews> views;
};

}  // namespace zq::sim::unit_spawn
