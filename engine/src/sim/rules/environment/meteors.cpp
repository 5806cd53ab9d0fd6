// Meteors: showers and where they fall.
#include <cstring>

#include "base/measures.h"
#include "base/numbers.h"
#include "data/legacy-defs.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/environment/world-environment.h"

namespace zq::sim::world_environment {

namespace {

// Runs meteor showers on a tick schedule kept in MeteorState. configure_meteors turns settings in
// seconds into ticks, reset_meteors then picks the weapon and the first strike, and step_meteors
// starts showers and drops meteors through host.launch. Configuring has to come before resetting,
// which reads the weapon name and the spacing.
constexpr i32 fall_ticks = 90, fall_speed = 15;  // world units per tick

i32 ticks(f64 value) { return static_cast<i32>(trunc_i64(value)); }
i32 draw(const MeteorHost& host) { return host.random ? host.random(host.user_data) : 0; }
// Draws of 0 to 32767 give 0 to bound - 1: for a bound of 30, 32767 gives 983010 / 32768 = 29.
i32 draw_below(const MeteorHost& host, i32 bound) { return bound * draw(host) / 32768; }

// The velocity covers the way from start to target in 90 ticks, the time in which 15 units a tick
// use up the starting height of 1350. The random offset moves only the starting point, so the
// paths of one shower stay parallel and scatter around the target by less than the radius.
void drop_meteor(const MeteorState& state, const MeteorHost& host) {
  const i32 columns = state.target_column - state.start_column, rows = state.target_row - state.start_row;
  const FixedVec3 velocity{columns * fixed_plot / fall_ticks, -fall_speed * 65536, rows * fixed_plot / fall_ticks};
  const i32 distance = draw_below(host, state.radius) * 65536;
  const u16 angle = static_cast<u16>(2 * draw(host));
  const FixedVec3 position{state.start_column * fixed_plot - unit_movement::sine_scaled(angle, distance),
                           fall_ticks * fall_speed * 65536,
                           state.start_row * fixed_plot - unit_movement::cosine_scaled(angle, distance)};
  if (host.launch) host.launch(host.user_data, state.weapon, position, velocity);
}

}  // namespace

void configure_meteors(MeteorState& state, const MeteorSettings& settings) {
  std::memcpy(state.weapon_name, settings.weapon, sizeof state.weapon_name);
  state.weapon_name[sizeof state.weapon_name - 1] = 0;
  state.radius = settings.radius;
  state.spacing = ticks(f64{ticks_a_second} / settings.density);
  state.duration = ticks(settings.duration * f64{ticks_a_second});
  state.interval = ticks(settings.interval * f64{ticks_a_second});
}

void enable_meteors(MeteorState& state) { state.enabled = 1; }
void disable_meteors(MeteorState& state) { state.enabled = 0; }

void reset_meteors(MeteorState& state, const World& world, const MeteorHost& host) {
  state.active = 0;
  state.next_strike = static_cast<u32>(state.spacing);
  const i32 found = host.find_weapon ? host.find_weapon(host.user_data, state.weapon_name) : 0;
  // The range test must come before the lookup, since found is an id plus one and 0 means no
  // weapon.
  const bool falls = found >= 1 && found <= weapon_type_count && world.weapon_defs &&
                     (world.weapon_defs[found - 1].flags & weapon_flag_meteor);
  state.weapon = falls ? found : 1;
}

void start_meteor_strike(MeteorState& state, const World& world, const MeteorHost& host) {
  state.active = 1;
  state.strike_end = world.game_tick + state.duration;
  state.next_strike = static_cast<u32>(state.strike_end + state.interval);
  state.next_meteor = world.game_tick;
  state.target_row = static_cast<i16>(draw_below(host, world.height_cells));
  state.target_column = static_cast<i16>(draw_below(host, world.width_cells));
  // The start lies 15 to 6 rows before the target and from 15 columns before it to 14 after, so it
  // may be off the map.
  state.start_row = static_cast<i16>(state.target_row + draw_below(host, 10) - 15);
  state.start_column = static_cast<i16>(state.target_column + draw_below(host, 30) - 15);
}

void step_meteors(MeteorState& state, const World& world, const MeteorHost& host) {
  const i32 now = world.game_tick;
  if (state.next_strike <= static_cast<u32>(now)) {
    start_meteor_strike(state, world, host);
    // A disabled shower still makes its draws and moves the schedule on. Disabling during a shower
    // lets it run out, since the switch is read only here.
    if (!state.enabled) state.active = 0;
  }
  if (state.active && state.next_meteor <= now) {
    state.next_meteor = now + state.spacing;
    drop_meteor(state, host);
  }
  if (state.strike_end <= now) state.active = 0;
}

}  // namespace zq::sim::world_environment
