// Match: sounds and effects. They show what happens and never change it.
#include <algorithm>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "formats/objects3d.h"
#include "formats/pictures/gaf.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/match-runtime/world-view.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

constexpr u32 smoke_layer = 9, nano_layer = 6;

Match& match_of(void* user) { return *static_cast<Match*>(user); }

i32 effect_random(void* user) {
  u32& seed = match_of(user).effect_seed;
  seed = seed * 214013 + 2531011;
  return static_cast<i32>(seed >> 16 & 0x7FFF);
}

// The part of the map that the view shows, in world units.
struct View {
  explicit View(const zq::World& world)
      : x(world.view.camera_x),
        z(world.view.camera_z),
        width((world.view.view_rect[2] - world.view.view_rect[0] + 1) / plot_size),
        height((world.view.view_rect[3] - world.view.view_rect[1] + 1) / plot_size) {}

  i32 x, z;
  i32 width, height;  // plots
};

void shake_screen(ScreenShake& shake, const combat_state::WeaponDefinition& weapon) {
  const i32 ticks = shake.countdown + weapon.shake_duration_ticks;
  shake.duration = shake.countdown = ticks / 2;
  shake.magnitude_x = weapon.shake_magnitude + (shake.active ? shake.magnitude_x : 0);
  shake.magnitude_y = weapon.shake_magnitude + (shake.active ? shake.magnitude_y : 0);
  shake.active = shake.active || ticks >= 2;
}

}  // namespace

// --- Sounds ---

void Match::play_sound_at(const char* name, const FixedVec3& position) {
  constexpr i32 out_of_view = -1585;
  if (!name || !*name || !sound_hook.play || !world.plots) return;
  const i32 column = position.x / (plot_size * whole), row = position.z / (plot_size * whole);
  if (position.x < 0 || position.z < 0 || column >= world.width_cells || row >= world.height_cells) return;
  if (!point_visible(world.viewing_player, position)) return;

  const View view(world);
  const i32 x = position.x >> 16, z = position.z >> 16;
  PointSound sound;
  sound.position = position;
  if (sound_hook.positional && sound_hook.positional(sound_hook.user, name)) {
    sound.positional = true;
    sound.dx = x - view.x - view.width / 2 * plot_size;
    sound.dy = (position.y >> 17) - z + view.z + view.height / 2 * plot_size;
    sound.view_size = static_cast<f32>((view.width + view.height) / 2 * plot_size);
    sound.map_size = static_cast<f32>((world.width_cells + world.height_cells) * plot_size);
  } else if (x < view.x || z < view.z || x > view.x + view.width * plot_size || z > view.z + view.height * plot_size) {
    sound.volume = out_of_view;
  }
  sound_hook.play(sound_hook.user, name, sound, *this);
}

void Match::play_named_sound_at(const char* event, const FixedVec3& position) {
  if (scenario_hooks.sound_name)
    play_sound_at(scenario_hooks.sound_name(scenario_hooks.user, event, position), position);
}

// --- Art ---

const formats::gaf::Sequence* Match::weapon_effect_sequence(std::string_view archive, std::string_view sequence) {
  if (archive.empty() || sequence.empty() || !inputs.sequence_lookup) return nullptr;
  return inputs.sequence_lookup(archive, sequence);
}

const formats::gaf::Sequence* Match::water_effect_sequence(const combat_state::WeaponDefinition& weapon) {
  return weapon_effect_sequence(weapon.assets[combat_state::water_explosion_sheet],
                                weapon.assets[combat_state::water_explosion_art]);
}

void Match::resolve_effect_sequences() {
  if (effect_art_found || !inputs.sequence_lookup) return;
  for (u32 fx = 0; fx < effect_particles::fx_count; ++fx) {
    if (!effects->fx[fx]) effects->fx[fx] = inputs.sequence_lookup({}, effect_particles::fx_name(fx));
    effect_art_found = effect_art_found || effects->fx[fx];
  }
}

void Match::allocate_flash_tiers() {
  explosion_sequences.resize(effect_particles::flash_tier_count);
  for (u32 tier = 0; tier < effect_particles::flash_tier_count; ++tier) {
    const auto& shape = effect_particles::flash_tier_shapes[tier];
    auto& frames = explosion_sequences[tier].frames;
    frames.resize(static_cast<std::size_t>(shape.frame_count));
    for (std::size_t i = 0; i < frames.size(); ++i) {
      const auto side =
          static_cast<std::size_t>(std::max(effect_particles::flash_frame_side(shape, static_cast<i32>(i)), 0));
      frames[i].pixels.assign(side * side, 0);
      frames[i].mask.assign(side * side, 1);
    }
  }
}

bool Match::loaded_primitives(const formats::objects3d::Model& model, u32 piece,
                              std::vector<effect_particles::PiecePrimitive>& out, i32& count) {
  if (!inputs.piece_primitives) return false;
  count = inputs.piece_primitives(model, piece, out);
  return true;
}

// --- What the particles ask ---

effect_particles::EffectHost Match::effect_host() {
  effect_particles::EffectHost host;
  host.user = this;
  host.random_cosmetic = effect_random;
  host.grid_height = [](void* user, const FixedVec3& position) {
    return match_of(user).sample_terrain_height(position.x, position.z);
  };
  host.ground_height = [](void* user, const FixedVec3& position) {
    const spatial_state::World& map = match_of(user).spatial_world;
    const i32 x = position.x >> 16, z = position.z >> 16;
    const i32 column = x / plot_size, row = z / plot_size;
    const bool inside =
        x > -plot_size && z > -plot_size && column < static_cast<i32>(map.width) && row < static_cast<i32>(map.height);
    if (!inside) return -1;
    const auto& plot = map.plots[static_cast<std::size_t>(row) * map.width + static_cast<std::size_t>(column)];
    return (plot.height_high + plot.height_low) / 2;
  };
  host.synced_rand = [](void* user, u32 bound) { return match_of(user).random.bounded(bound); };
  return host;
}

u32 Match::particle_count() const {
  return effects->trails.live + effects->nanos.live + effects->flames.live + effects->wakes.live + effects->smokes.live;
}

// --- Builders at work ---

FixedVec3 Match::nano_nozzle(Slot& builder, const UnitView&) {
  if (UnitInstance* const posed = instance(builder.index)) return posed->query_nano_world();
  return {builder.legacy.x, builder.legacy.y, builder.legacy.z};
}

void Match::spray_nano(Slot& builder, const UnitView& target, NanoSpray kind) {
  const FixedVec3 place{target.legacy.x, target.legacy.y, target.legacy.z};
  effect_particles::Box box{place, place};
  if (const auto* const bounds = bounds_for(target)) {
    const auto &low = bounds->minimum, &high = bounds->maximum;
    box.min = {place.x + low.x, kind == NanoSpray::build ? place.y + low.y : place.y, place.z + low.z};
    box.max = {place.x + high.x, place.y + high.y, place.z + high.z};
  }
  const FixedVec3 nozzle = nano_nozzle(builder, target);
  if (kind == NanoSpray::reclaim) {
    effect_particles::spawn_nano_inward(*effects, world, effect_host(), box, nozzle, nano_layer);
  } else {
    effect_particles::spawn_nano_outward(*effects, world, effect_host(), nozzle, box, nano_layer);
  }
}

void Match::spray_nano_feature(Slot& builder, i32 column, i32 row, const FeatureDef& feature, bool inward) {
  const i32 side = plot_size * whole, x = column * side, z = row * side, height = sample_terrain_height(x, z);
  const effect_particles::Box box{
      {x, height * whole, z},
      {x + feature.footprint_x * side, (height + feature.height) * whole, z + feature.footprint_z * side}};
  const FixedVec3 nozzle = nano_nozzle(builder, builder.unit);
  if (inward) {
    effect_particles::spawn_nano_inward(*effects, world, effect_host(), box, nozzle, nano_layer);
  } else {
    effect_particles::spawn_nano_outward(*effects, world, effect_host(), nozzle, box, nano_layer);
  }
}

void Match::spawn_light_puff(const FixedVec3& position) {
  effect_particles::spawn_white_smoke(*effects, world, effect_host(), position, smoke_layer);
}

// --- Shots ---

void Match::projectile_trail_effects(Projectile& shot, i32 height_before) {
  const WeaponDef* const weapon = weapon_execution::projectile_weapon(world, shot);
  if (!weapon || !inputs.weapons) return;
  if ((weapon->flags & weapon_flag_smoke_trail) && world.game_tick < shot.expiry_tick &&
      world.game_tick > shot.launch_tick) {
    spawn_light_puff(shot.position);
    shot.launch_tick += weapon->smoke_delay_ticks;  // when the next puff is due
  }
  const i32 sea = static_cast<u8>(world.sea_level);  // whole world units, as `height_before`
  if (height_before <= sea || shot.position.y >> 16 > sea || effects->no_sea_level_trigger) return;
  const spatial_state::Plot* const plot = plot_at(shot.position.x, shot.position.z);
  if (!plot || plot->height_high >= static_cast<u8>(world.sea_level)) return;
  effect_particles::log_explosion(*effects, world, effect_host(), shot.position,
                                  water_effect_sequence(inputs.weapons->definition(weapon->weapon_id)), 0, true);
}

bool Match::spawn_weapon_explosion(const combat_state::WeaponDefinition& weapon, const FixedVec3& position,
                                   bool forced) {
  using namespace combat_state;
  constexpr u16 no_shake = 0x10;
  const spatial_state::Plot* const plot = plot_at(position.x, position.z);
  bool underwater = plot && plot->height_high < static_cast<u8>(world.sea_level);
  if (!forced && effects->no_sea_level_trigger && underwater) return false;
  if (!(world.game_options & no_shake)) shake_screen(world.view.shake, weapon);

  const formats::gaf::Sequence* sequence = nullptr;
  if (forced || !underwater) {
    play_sound_at(weapon.assets[hit_sound].c_str(), position);
    if (weapon.flags & weapon_flag_end_smoke) {
      spawn_light_puff(position);
      if (!inputs.display_rules.endsmoke_explosion) return true;
    }
    sequence = weapon_effect_sequence(weapon.assets[explosion_sheet], weapon.assets[explosion_art]);
  } else {
    play_sound_at(weapon.assets[water_sound].c_str(), position);
    sequence = water_effect_sequence(weapon);
    underwater = true;
  }
  effect_particles::log_explosion(*effects, world, effect_host(), position, sequence, 0, underwater);
  return true;
}

}  // namespace zq::sim::match_runtime
