// Match: sounds and effects. They show what happens and never change it.
#include "sim/match-runtime/land/effects.h"

#include <algorithm>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "formats/objects3d.h"
#include "formats/pictures/gaf.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

// Turns what happens in a match into sounds, particles and screen shake. Callers pass a place, a
// unit or a weapon; the functions here test sight or water, look up the art and hand it to the
// effect_particles pools in match.scenery. Those spawners ask their questions through the
// callbacks of effect_host, which carry the Match as their user pointer. Cosmetic randomness runs
// on match.effect_seed, while synced_rand draws from match.random. The art tables are filled by
// resolve_effect_sequences and allocate_flash_tiers.
constexpr u32 smoke_layer = 9, nano_layer = 6;

Match& match_behind(void* user) { return *static_cast<Match*>(user); }

// A linear congruential generator on its own seed, so cosmetic draws leave match.random alone. The
// unsigned product wraps at 32 bits, and bits 16 to 30 are returned, which gives 0 to 32767. A
// seed of 1 becomes 2745024 and returns 41.
i32 effect_random(void* user) {
  u32& seed = match_behind(user).effect_seed;
  seed = seed * 214013 + 2531011;
  return static_cast<i32>(seed >> 16 & 0x7FFF);
}

// A new shake joins one still running: what is left of the old countdown and the new duration are
// added and halved, and the magnitudes add up. With 10 ticks left and a weapon of 30, the shake
// goes on for 20. A sum below 2 halves to nothing and therefore starts no shake.
void shake_screen(ScreenShake& shake, const combat_state::WeaponDefinition& weapon) {
  const i32 ticks = shake.countdown + weapon.shake_duration_ticks;
  shake.duration = shake.countdown = ticks / 2;
  shake.magnitude_x = weapon.shake_magnitude + (shake.active ? shake.magnitude_x : 0);
  shake.magnitude_y = weapon.shake_magnitude + (shake.active ? shake.magnitude_y : 0);
  shake.active = shake.active || ticks >= 2;
}

}  // namespace

// --- Sounds ---

void play_sound_at(Match& match, const char* name, const FixedVec3& position) {
  // The volume for a place outside the heard area. Such a sound is still played, only with this
  // volume, and positional sounds do not use it.
  constexpr i32 out_of_view = -1585;
  const SoundHook& hook = match.listeners->sound_hook;
  if (!name || !*name || !hook.play || !match.world.plots) return;
  const i32 column = position.x / (plot_size * whole), row = position.z / (plot_size * whole);
  // The sign is tested on the position itself, because division rounds towards zero and a place
  // just left of the map would otherwise count as column 0.
  if (position.x < 0 || position.z < 0 || column >= match.world.width_cells || row >= match.world.height_cells) return;
  if (!point_visible(match, match.world.viewing_player, position)) return;

  const HeardArea view = hook.heard_area ? hook.heard_area(hook.user) : HeardArea{};
  const i32 x = position.x >> 16, z = position.z >> 16;
  PointSound sound;
  sound.position = position;
  if (hook.positional && hook.positional(hook.user, name)) {
    sound.positional = true;
    // Offsets are measured from the middle of the heard area, whose width and height count plots
    // while its x and z are world units. Halving comes before the multiplication, so a width of 5
    // plots puts the middle 2 plots in.
    sound.dx = x - view.x - view.width / 2 * plot_size;
    // The shift by 17 takes half the height in whole units: a place 40 units up adds 20 to dy. dy
    // grows towards smaller z.
    sound.dy = (position.y >> 17) - z + view.z + view.height / 2 * plot_size;
    sound.view_size = static_cast<f32>((view.width + view.height) / 2 * plot_size);
    sound.map_size = static_cast<f32>((match.world.width_cells + match.world.height_cells) * plot_size);
  } else if (x < view.x || z < view.z || x > view.x + view.width * plot_size || z > view.z + view.height * plot_size) {
    sound.volume = out_of_view;
  }
  hook.play(hook.user, name, sound, match);
}

// The scenario hook turns the event into the name of a sound. Without the hook nothing is heard,
// and a null or empty name ends in play_sound_at.
void play_named_sound_at(Match& match, const char* event, const FixedVec3& position) {
  if (match.listeners->scenario_hooks.sound_name)
    play_sound_at(match,
                  match.listeners->scenario_hooks.sound_name(match.listeners->scenario_hooks.user, event, position),
                  position);
}

// --- Art ---

namespace {

const formats::gaf::Sequence* weapon_effect_sequence(Match& match, std::string_view archive,
                                                     std::string_view sequence) {
  // Null is an ordinary answer here for a weapon that names no art, and callers pass it on to
  // log_explosion as it is.
  if (archive.empty() || sequence.empty() || !match.inputs.sequence_lookup) return nullptr;
  return match.inputs.sequence_lookup(archive, sequence);
}

const formats::gaf::Sequence* water_effect_sequence(Match& match, const combat_state::WeaponDefinition& weapon) {
  return weapon_effect_sequence(match, weapon.assets[combat_state::water_explosion_sheet],
                                weapon.assets[combat_state::water_explosion_art]);
}

}  // namespace

void resolve_effect_sequences(Match& match) {
  // The flag is set as soon as one sequence has been found. Until then each call tries again;
  // afterwards the lookup is not repeated, and entries that were missing stay null.
  if (match.scenery->effect_art_found || !match.inputs.sequence_lookup) return;
  for (u32 fx = 0; fx < effect_particles::fx_count; ++fx) {
    if (!match.scenery->effects->fx[fx])
      match.scenery->effects->fx[fx] =
          match.inputs.sequence_lookup({}, effect_particles::fx_name(static_cast<effect_particles::Fx>(fx)));
    match.scenery->effect_art_found |= match.scenery->effects->fx[fx] != nullptr;
  }
}

// Gives each frame of each flash tier a square buffer, with pixels at 0 and the mask at 1. A later
// call sets the buffers back to these values.
void allocate_flash_tiers(Match& match) {
  match.scenery->explosion_sequences.resize(effect_particles::flash_tier_count);
  for (u32 tier = 0; tier < effect_particles::flash_tier_count; ++tier) {
    const auto& shape = effect_particles::flash_tier_shapes[tier];
    auto& frames = match.scenery->explosion_sequences[tier].frames;
    frames.resize(static_cast<std::size_t>(shape.frame_count));
    for (std::size_t i = 0; i < frames.size(); ++i) {
      const auto side =
          static_cast<std::size_t>(std::max(effect_particles::flash_frame_side(shape, static_cast<i32>(i)), 0));
      // The side was held at 0 or more above, since a negative one would turn into a huge size_t.
      // A side of 8 takes 64 entries, and a side of 0 leaves the frame empty.
      frames[i].pixels.assign(side * side, 0);
      frames[i].mask.assign(side * side, 1);
    }
  }
}

// False means that the match has no reader for primitives, and then out and count keep their old
// values. True says only that the reader was asked.
bool loaded_primitives(Match& match, const formats::objects3d::Model& model, u32 piece,
                       std::vector<effect_particles::PiecePrimitive>& out, i32& count) {
  if (!match.inputs.piece_primitives) return false;
  count = match.inputs.piece_primitives(model, piece, out);
  return true;
}

// --- What the particles ask ---

effect_particles::EffectHost effect_host(Match& match) {
  // The host keeps the bare address of the match, so it must not outlive it. It is cheap enough to
  // be built anew for each spawn.
  effect_particles::EffectHost host;
  host.user = &match;
  host.random_cosmetic = effect_random;
  host.grid_height = [](void* user, const FixedVec3& position) {
    return match_behind(user).sample_terrain_height(position.x, position.z);
  };
  host.ground_height = [](void* user, const FixedVec3& position) {
    const spatial_state::World& map = match_behind(user).land->spatial_world;
    const i32 x = position.x >> 16, z = position.z >> 16;
    const i32 column = x / plot_size, row = z / plot_size;
    // Places less than one plot beyond the left or upper edge pass, because division rounds
    // towards zero and gives them column or row 0. They read the edge plot; farther out the answer
    // is -1.
    const bool inside =
        x > -plot_size && z > -plot_size && column < static_cast<i32>(map.width) && row < static_cast<i32>(map.height);
    if (!inside) return -1;
    const auto& plot = map.plots[static_cast<std::size_t>(row) * map.width + static_cast<std::size_t>(column)];
    return (plot.height_high + plot.height_low) / 2;
  };
  // This draws from the same generator as random_bounded in feature_host, so an additional or
  // missing call shifts every later draw.
  host.synced_rand = [](void* user, u32 bound) { return match_behind(user).random.bounded(bound); };
  return host;
}

u32 particle_count(const Match& match) {
  return match.scenery->effects->trails.live + match.scenery->effects->nanos.live +
         match.scenery->effects->flames.live + match.scenery->effects->wakes.live + match.scenery->effects->smokes.live;
}

// --- Builders at work ---

namespace {

// The nozzle follows the pose of the builder's instance; a builder without one sprays from its own
// place.
FixedVec3 nano_nozzle(Match& match, unit_spawn::Slot& builder, const simulation_state::Unit&) {
  if (UnitInstance* const posed = match.instance(builder.index)) return posed->query_nano_world();
  return builder.legacy.place();
}

}  // namespace

void spray_nano(Match& match, unit_spawn::Slot& builder, const simulation_state::Unit& target, NanoSpray kind) {
  const FixedVec3 place = target.legacy.place();
  // Without bounds the box stays a single point at the target's place.
  effect_particles::Box box{place, place};
  if (const auto* const bounds = bounds_for(match, target)) {
    const auto &low = bounds->minimum, &high = bounds->maximum;
    // Only building starts at the lowest point of the model. With the place at height 100, a low
    // of -5 and a high of 30, building covers 95 to 130, repair and reclaim 100 to 130.
    box.min = {place.x + low.x, kind == NanoSpray::build ? place.y + low.y : place.y, place.z + low.z};
    box.max = place + high;
  }
  const FixedVec3 nozzle = nano_nozzle(match, builder, target);
  if (kind == NanoSpray::reclaim) {
    effect_particles::spawn_nano_inward(*match.scenery->effects, match.world, effect_host(match), box, nozzle,
                                        nano_layer);
  } else {
    effect_particles::spawn_nano_outward(*match.scenery->effects, match.world, effect_host(match), nozzle, box,
                                         nano_layer);
  }
}

void spray_nano_feature(Match& match, unit_spawn::Slot& builder, i32 column, i32 row, const FeatureDef& feature,
                        bool inward) {
  // x and z are fixed-point values, while the sampled height is in whole units and has to be
  // multiplied by whole for the box. The ground is sampled only at the corner of the plot given,
  // not over the whole footprint.
  const i32 side = plot_size * whole, x = column * side, z = row * side, height = match.sample_terrain_height(x, z);
  const effect_particles::Box box{
      {x, height * whole, z},
      {x + feature.footprint_x * side, (height + feature.height) * whole, z + feature.footprint_z * side}};
  const FixedVec3 nozzle = nano_nozzle(match, builder, builder.unit);
  if (inward) {
    effect_particles::spawn_nano_inward(*match.scenery->effects, match.world, effect_host(match), box, nozzle,
                                        nano_layer);
  } else {
    effect_particles::spawn_nano_outward(*match.scenery->effects, match.world, effect_host(match), nozzle, box,
                                         nano_layer);
  }
}

void spawn_light_puff(Match& match, const FixedVec3& position) {
  effect_particles::spawn_white_smoke(*match.scenery->effects, match.world, effect_host(match), position, smoke_layer);
}

// --- Shots ---

void projectile_trail_effects(Match& match, Projectile& shot, i32 height_before) {
  // Expects the shot already moved: height_before is its height before the step, and shot.position
  // the one after it.
  const WeaponDef* const weapon = weapon_execution::projectile_weapon(match.world, shot);
  if (!weapon) return;
  if ((weapon->flags & weapon_flag_smoke_trail) && match.world.game_tick < shot.expiry_tick &&
      match.world.game_tick > shot.launch_tick) {
    spawn_light_puff(match, shot.position);
    // launch_tick thus changes while the shot flies. Launched at tick 100 with a delay of 5, and
    // looked at every tick, a shot puffs at 101, which sets 105, and then at 106.
    shot.launch_tick += weapon->smoke_delay_ticks;  // when the next puff is due
  }
  const i32 sea = static_cast<u8>(match.world.sea_level);  // whole world units, as `height_before`
  // Only the step that goes through the surface makes a splash. With the sea at 50, going from 51
  // to 50 counts, but a shot that was at 50 already does not splash again.
  if (height_before <= sea || shot.position.y >> 16 > sea || match.scenery->effects->no_sea_level_trigger) return;
  const spatial_state::Plot* const plot = plot_at(match, shot.position.x, shot.position.z);
  // Where the highest point of the plot reaches the sea level the ground is dry, and a shot coming
  // down there has met no water.
  if (!plot || plot->height_high >= static_cast<u8>(match.world.sea_level)) return;
  effect_particles::log_explosion(*match.scenery->effects, match.world, effect_host(match), shot.position,
                                  water_effect_sequence(match, match.inputs.weapons->definition(weapon->weapon_id)), 0,
                                  true);
}

// Returns false only when the explosion is held back: unforced, over water and with
// no_sea_level_trigger set. A forced one takes the sound and art of dry land even in water, though
// log_explosion is still told that the plot lies under the sea. A place without a plot counts as
// dry.
bool spawn_weapon_explosion(Match& match, const combat_state::WeaponDefinition& weapon, const FixedVec3& position,
                            bool forced) {
  using namespace combat_state;
  const spatial_state::Plot* const plot = plot_at(match, position.x, position.z);
  bool underwater = plot && plot->height_high < static_cast<u8>(match.world.sea_level);
  if (!forced && match.scenery->effects->no_sea_level_trigger && underwater) return false;
  // This comes before the branches, so weapons that end in smoke alone shake the screen too.
  if (!(match.world.game_options & game_option::no_shake)) shake_screen(match.scenery->shake, weapon);

  const formats::gaf::Sequence* sequence = nullptr;
  if (forced || !underwater) {
    play_sound_at(match, weapon.assets[hit_sound].c_str(), position);
    if (weapon.flags & weapon_flag_end_smoke) {
      spawn_light_puff(match, position);
      // Unless the display rules ask for both, the puff replaces the explosion, and the caller
      // still learns that something was shown.
      if (!match.inputs.display_rules.endsmoke_explosion) return true;
    }
    sequence = weapon_effect_sequence(match, weapon.assets[explosion_sheet], weapon.assets[explosion_art]);
  } else {
    play_sound_at(match, weapon.assets[water_sound].c_str(), position);
    sequence = water_effect_sequence(match, weapon);
    underwater = true;
  }
  effect_particles::log_explosion(*match.scenery->effects, match.world, effect_host(match), position, sequence, 0,
                                  underwater);
  return true;
}

}  // namespace zq::sim::match_runtime
