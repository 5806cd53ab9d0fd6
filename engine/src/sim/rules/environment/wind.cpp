// Wind: drawn anew every few seconds.
#include <algorithm>
#include <iterator>

#include "base/measures.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/environment/world-environment.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::sim::world_environment {

namespace {

// Draws a new wind whenever the current one has run out and turns it into a vector, a strength and
// a changed flag. The refresh functions work on a WindState copy; the Game overloads load that
// copy from the world and store it back. Random numbers come either from a host or from a
// generator that gives the same winds on machines with the same seed, speed limits and ticks. Both
// ways end in blow.
constexpr u32 twister_size = 624, twister_middle = 397;
constexpr i32 full_strength_speed = 5000;

// A new wind lasts 5 to 14 seconds.
u32 lasting_ticks(u32 tenth) { return (tenth + 5) * ticks_a_second; }

// Strength is the share of the full speed, capped at 1: 2500 / 5000 gives 0.5 and 8000 gives 1. A
// zero divisor is found only after x and z are written, so the caller must drop the state on that
// result.
WindRefresh blow(WindState& state) {
  using unit_movement::cosine_scaled, unit_movement::sine_scaled;
  state.x = -2 * sine_scaled(state.heading, state.speed);
  state.z = -2 * cosine_scaled(state.heading, state.speed);
  if (state.strength_divisor == 0) return WindRefresh::zero_divisor;
  state.strength = static_cast<f32>(std::min(1.0, static_cast<f64>(state.speed) / state.strength_divisor));
  state.changed = 1;
  return WindRefresh::changed;
}

template <typename Refresh>
WindRefresh initialize(WindState& state, Refresh refresh) {
  // With next_change at 0, the refresh draws at once for a tick of 1 or later; at tick 0 it
  // reports unchanged.
  state.next_change = 0;
  state.strength_divisor = full_strength_speed;
  return refresh(state);
}

template <typename Refresh>
WindRefresh in_world(Game& game, Refresh refresh) {
  WindState state = wind_state(game);
  const WindRefresh result = refresh(state);
  // The enum order matters here: unchanged and changed are stored, both errors are not. Unchanged
  // needs storing too, because the refresh has cleared the changed flag.
  if (result <= WindRefresh::changed) store_wind_state(game, state);
  return result;
}

}  // namespace

// --- The generator that all machines share ---

void seed_wind_generator(WindGenerator& generator, u32 seed) {
  generator.seeded = 1;
  // An index past the last word marks the block as used up, so the first draw renews it before
  // handing anything out.
  generator.index = twister_size;
  generator.words[0] = seed;
  for (u32 i = 1; i < twister_size; ++i) {
    const u32 previous = generator.words[i - 1];
    generator.words[i] = 1812433253 * (previous ^ previous >> 30) + i;
  }
}

u32 draw_wind_generator(WindGenerator& generator) {
  u32(&words)[twister_size] = generator.words;
  if (generator.index >= twister_size) {
    // The words are renewed in place and in rising order. Near the end the indices wrap round to
    // words already renewed in this pass, which the sequence depends on.
    for (u32 i = 0; i < twister_size; ++i) {
      const u32 joined = (words[i] & 0x80000000) | (words[(i + 1) % twister_size] & 0x7FFFFFFF);
      words[i] = words[(i + twister_middle) % twister_size] ^ joined >> 1 ^ (joined & 1 ? 0x9908B0DF : 0);
    }
    generator.index = 0;
  }
  u32 value = words[generator.index++];
  value ^= value >> 11;
  value ^= value << 7 & 0x9D2C5680;
  value ^= value << 15 & 0xEFC60000;
  return value ^ value >> 18;
}

bool wind_generator_valid(const WindGenerator& generator) {
  // An index of 624 is valid, as it stands for a used-up block; a generator not seeded yet passes
  // as well.
  return generator.index <= twister_size && generator.seeded < 2;
}

u32 shared_wind_seed(const World& world, u32 fallback) {
  for (const Player& player : std::span(world.players).first(player_count)) {
    const PlayerSetupInfo* const setup = scenario::setup_of(world, player);
    if ((player.active & 0xFF) != 1 || !setup || setup->state != controller::human) continue;
    // The first active human decides alone: if that player's network_id is below 1, the fallback
    // is used and no later player is asked.
    return player.network_id >= 1 ? static_cast<u32>(player.network_id) : fallback;
  }
  return fallback;
}

// --- The world's copy ---

WindState wind_state(const World& world) {
  return {.x = world.wind_x,
          .y = world.wind_y,
          .z = world.wind_z,
          .next_change = world.wind_next_change_tick,
          .strength_divisor = world.wind_strength_divisor,
          .heading = world.wind_heading,
          .speed = world.wind_speed,
          .strength = world.wind_strength,
          .changed = world.wind_changed,
          .min_speed = world.min_wind_speed,
          .max_speed = world.max_wind_speed,
          .now = static_cast<u32>(world.game_tick)};
}

// The speed limits and the tick are only inputs of a refresh, so they are not written back.
void store_wind_state(World& world, const WindState& state) {
  world.wind_x = state.x;
  world.wind_y = state.y;
  world.wind_z = state.z;
  world.wind_next_change_tick = state.next_change;
  world.wind_strength_divisor = state.strength_divisor;
  world.wind_heading = state.heading;
  world.wind_speed = state.speed;
  world.wind_strength = state.strength;
  world.wind_changed = state.changed;
}

// --- Drawing a new wind ---

WindRefresh refresh_wind(WindState& state, WindRandomHost& random) {
  state.changed = 0;
  if (state.next_change >= state.now) return WindRefresh::unchanged;
  const u32 draw = random.lcg_rand_15();
  if (draw > 32767) return WindRefresh::bad_random;
  // The time is added to the old deadline, not to now, so late calls do not shift the schedule. A
  // draw of 16384 gives 163840 >> 15 = 5, hence 10 seconds.
  state.next_change += lasting_ticks(draw * 10 >> 15);
  state.speed = state.min_speed + static_cast<i32>(random.shared_random(state.max_speed - state.min_speed));
  if (state.speed != 0) state.heading = static_cast<u16>(random.shared_random(65536));
  return blow(state);
}

WindRefresh refresh_shared_wind(WindState& state, WindGenerator& generator, u32 seed) {
  state.changed = 0;
  if (state.next_change >= state.now) return WindRefresh::unchanged;
  if (!generator.seeded) seed_wind_generator(generator, seed);
  state.next_change += lasting_ticks(draw_wind_generator(generator) % 10);
  state.speed = state.min_speed;
  const u32 range = static_cast<u32>(state.max_speed - state.min_speed);
  // The test keeps the remainder from dividing by zero when both limits are equal. Limits of 500
  // and 3000 give speeds of 500 to 2999.
  if (state.min_speed < state.max_speed) state.speed += static_cast<i32>(draw_wind_generator(generator) % range);
  // A calm keeps the old heading and takes no draw, so machines stay in step only if they agree on
  // the speed as well.
  if (state.speed != 0) state.heading = static_cast<u16>(draw_wind_generator(generator));
  return blow(state);
}

WindRefresh initialize_wind(WindState& state, WindRandomHost& random) {
  return initialize(state, [&](WindState& fresh) { return refresh_wind(fresh, random); });
}

WindRefresh initialize_shared_wind(WindState& state, WindGenerator& generator, u32 seed) {
  return initialize(state, [&](WindState& fresh) { return refresh_shared_wind(fresh, generator, seed); });
}

WindRefresh initialize_wind(Game& game, WindRandomHost& random) {
  return in_world(game, [&](WindState& state) { return initialize_wind(state, random); });
}

WindRefresh refresh_wind(Game& game, WindRandomHost& random) {
  return in_world(game, [&](WindState& state) { return refresh_wind(state, random); });
}

}  // namespace zq::sim::world_environment
