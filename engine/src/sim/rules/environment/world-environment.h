// World environment: wind, meteor showers, and how deep a unit stands in the sea.
#pragma once

#include <span>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::world_environment {

// --- Wind ---

struct WindState {
  i32 x = 0, y = 0, z = 0;   // 16.16 world units per tick
  u32 next_change = 0;       // tick after which a new wind is drawn
  i32 strength_divisor = 0;  // the speed that gives full strength
  u16 heading = 0;           // 65,536 to the turn
  i32 speed = 0;
  f32 strength = 0;  // 0 to 1
  u8 changed = 0;    // by the last refresh
  i32 min_speed = 0, max_speed = 0;
  u32 now = 0;  // tick of this refresh
};

enum class WindRefresh : u8 { unchanged, changed, bad_random, zero_divisor };

// The 32-bit Mersenne Twister, when all machines must draw the same wind.
struct WindGenerator {
  u32 seeded = 0;
  u32 index = 0;
  u32 words[624] = {};
};
static_assert(sizeof(WindGenerator) == 2504);

struct WindRandomHost {
  virtual ~WindRandomHost() = default;
  virtual u32 lcg_rand_15() = 0;  // 0 to 32767
  virtual u32 shared_random(u32 bound) = 0;
};

void seed_wind_generator(WindGenerator& generator, u32 seed);
u32 draw_wind_generator(WindGenerator& generator);
bool wind_generator_valid(const WindGenerator& generator);
// The network identity of the first human player, or `fallback` without one.
u32 shared_wind_seed(const World& world, u32 fallback);

WindState wind_state(const World& world);
void store_wind_state(World& world, const WindState& state);

WindRefresh initialize_wind(WindState& state, WindRandomHost& random);
WindRefresh initialize_shared_wind(WindState& state, WindGenerator& generator, u32 seed);
WindRefresh refresh_wind(WindState& state, WindRandomHost& random);
WindRefresh refresh_shared_wind(WindState& state, WindGenerator& generator, u32 seed);
WindRefresh initialize_wind(Game& game, WindRandomHost& random);
WindRefresh refresh_wind(Game& game, WindRandomHost& random);

// --- Sea ---

struct SeaOccupyHost {
  void* user_data = nullptr;
  void (*notify)(void* user, Unit& unit, i32 value) = nullptr;
  bool water_state_rules = false;
};

i32 sea_occupy(const Unit& unit);
// Tells the script when the depth class of the unit changes.
void update_sea_occupy(Unit& unit, const UnitDef& def, u8 sea_level, const SeaOccupyHost& host);

// --- Meteors ---

struct MeteorSettings {
  char weapon[32] = {};
  i32 radius = 0;    // world units
  f32 density = 0;   // meteors per second
  f32 duration = 0;  // seconds of one shower
  f32 interval = 0;  // seconds between showers
};

struct MeteorState {
  u32 next_strike = 0;
  char weapon_name[32] = {};
  i32 radius = 0;
  i32 spacing = 0;  // ticks between meteors
  i32 active = 0;
  i32 strike_end = 0;
  i16 start_column = 0, start_row = 0;
  i32 duration = 0;
  i32 weapon = 0;  // weapon id + 1
  i32 enabled = 0;
  i32 next_meteor = 0;
  i16 target_column = 0, target_row = 0;
  i32 interval = 0;
};
static_assert(sizeof(MeteorState) == 80);

struct MeteorHost {
  void* user_data = nullptr;
  i32 (*random)(void* user) = nullptr;  // 0 to 32767
  i32 (*find_weapon)(void* user, const char* name) = nullptr;
  void (*launch)(void* user, i32 weapon, const FixedVec3& position, const FixedVec3& velocity) = nullptr;
};

void configure_meteors(MeteorState& state, const MeteorSettings& settings);
void enable_meteors(MeteorState& state);
void disable_meteors(MeteorState& state);
void reset_meteors(MeteorState& state, const World& world, const MeteorHost& host);
void start_meteor_strike(MeteorState& state, const World& world, const MeteorHost& host);
void step_meteors(MeteorState& state, const World& world, const MeteorHost& host);

}  // namespace zq::sim::world_environment
