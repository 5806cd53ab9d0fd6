// Match: the features of its map, and what they ask of the match.
#include <algorithm>

#include "data/legacy-defs.h"
#include "formats/tnt.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/map/map-runtime.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

constexpr u8 no_owner = 10;
constexpr u8 fresh_flags = no_owner << feature_runtime::owner_shift;
constexpr u8 shared_flags = 0x79;  // which the plots of features hand on to those of units

Match& match_of(void* user) { return *static_cast<Match*>(user); }

u16 find_placed_feature(void* user, const char* name) {
  const zq::World& world = match_of(user).world;
  return static_cast<u16>(map_runtime::find_feature_index({world.feature_defs, world.feature_def_count}, name));
}

void credit_reclaim(void* user, zq::Unit& unit, f32 energy, f32 metal) {
  Match& match = match_of(user);
  const auto& multipliers = match.inputs.rules.ai_income_multipliers;
  unit_health::IncomeMultipliers table;
  std::copy(std::begin(multipliers.reclaim), std::end(multipliers.reclaim), table.by_difficulty);
  const unit_health::IncomeMultipliers* const used = multipliers.on ? &table : nullptr;
  match.credit_energy(unit, energy, used);
  match.credit_metal(unit, metal, used);
}

}  // namespace

feature_runtime::FeatureHost Match::feature_host() {
  feature_runtime::FeatureHost host;
  host.user = this;
  host.random_bounded = [](void* user, u32 bound) { return match_of(user).random.bounded(bound); };
  host.random_cosmetic = [](void* user) {
    const auto effects = match_of(user).effect_host();
    return effects.random_cosmetic ? effects.random_cosmetic(effects.user) : 0;
  };
  host.sequence_frame = [](void* user, u32 sequence, u32 frame, feature_runtime::FeatureSequenceFrame& out) {
    const auto& read = match_of(user).inputs.feature_frame;
    return read && read(sequence, frame, out);
  };
  host.footprint_changed = [](void* user, i32 column, i32 row, i32 width, i32 depth) {
    Match& match = match_of(user);
    match.project_feature_plots(column, row, width, depth);
    match.map_listeners.notify_footprint_changed({static_cast<i16>(column), static_cast<i16>(row)},
                                                 {static_cast<i16>(width), static_cast<i16>(depth)});
  };
  host.geothermal_smoke = [](void* user, const FixedVec3& position, u32 layer) {
    Match& match = match_of(user);
    effect_particles::spawn_feature_smoke(*match.effects, match.world, match.effect_host(), position, layer);
  };
  host.burning_smoke = [](void* user, const FixedVec3& position, u32 layer) {
    Match& match = match_of(user);
    effect_particles::spawn_white_smoke(*match.effects, match.world, match.effect_host(), position, layer);
  };
  host.play_sound = [](void* user, const char* event, const FixedVec3& position) {
    match_of(user).play_named_sound_at(event, position);
  };
  host.burn_weapon_blast = [](void* user, i32 weapon, const FixedVec3& position) {
    match_of(user).burn_weapon_blast(weapon, position);
  };
  host.credit_reclaim = credit_reclaim;
  host.damage_veto = [](void* user, u8 weapon, i32 column, i32 row) {
    const ReplicationHooks& hooks = match_of(user).replication_hooks;
    return hooks.feature_hit && hooks.feature_hit(hooks.user, weapon, column, row);
  };
  host.feature_changed = [](void* user, feature_runtime::FeatureChange change, i32 column, i32 row, zq::Unit* unit) {
    const ReplicationHooks& hooks = match_of(user).replication_hooks;
    if (hooks.feature_changed) hooks.feature_changed(hooks.user, change, column, row, unit ? unit->index : u16{0});
  };
  return host;
}

// --- The map's own features ---

void Match::place_map_features() {
  const u32 count = static_cast<u32>(spatial_world.plots.size());
  for (u32 i = 0; i < count; ++i) {
    const spatial_state::Plot& plot = spatial_world.plots[i];
    MapPlot& cell = world.plots[i];
    cell = {};
    cell.height = i < inputs.map->attributes.size() ? inputs.map->attributes[i].height : u8{0};
    cell.max_height = plot.height_high;
    cell.min_height = plot.height_low;
    cell.metal = plot.plot_metal;
    cell.flags = fresh_flags;
  }
  if (!feature_runtime::init_feature_pool(world)) {
    return fault.raise("placed-feature pool is smaller than the game's");
  }
  feature_runtime::FeatureHost host = feature_host();
  host.footprint_changed = nullptr;  // all is projected at the end
  const auto place = [&](u32 plot) {
    feature_runtime::place_feature(world, host, plot, spatial_world.plots[plot].feature, nullptr, nullptr, no_owner);
  };
  for (u32 i = 0; i < count; ++i) {
    const u16 word = spatial_world.plots[i].feature;
    if (word > feature_word::last_feature && word < feature_word::covered) place(i);
  }
  if (!inputs.resuming) {
    for (u32 i = 0; i < count; ++i) {
      if (feature_runtime::definition_of(world, spatial_world.plots[i].feature)) place(i);
    }
    for (u32 i = 0; i < count; ++i) {
      const spatial_state::Plot& plot = spatial_world.plots[i];
      if (world.plots[i].feature != feature_word::none || plot.feature == feature_word::none) continue;
      world.plots[i].feature = plot.feature;
      if (plot.feature == feature_word::covered) world.plots[i].feature_slot = static_cast<u16>(plot.dy | plot.dx << 8);
    }
    feature_runtime::apply_feature_placements(world, host, inputs.feature_placements, {this, find_placed_feature});
    paint_feature_metal();
  }
  if (count != 0) feature_runtime::void_hidden_edges(world, lava_world != 0);
  project_feature_plots(0, 0, world.width_cells, world.height_cells);
}

void Match::paint_feature_metal() {
  const i32 width = world.width_cells, height = world.height_cells;
  for (i32 row = 0; row < height; ++row) {
    for (i32 column = 0; column < width; ++column) {
      const FeatureDef* const def = feature_runtime::definition_of(world, world.plots[row * width + column].feature);
      if (!def || def->metal == 0 || !(def->flags & feature_flag_indestructible)) continue;
      const auto metal = static_cast<u8>(static_cast<i64>(def->metal));
      const i32 right = std::min(column + def->footprint_x, width), bottom = std::min(row + def->footprint_z, height);
      for (i32 z = row; z < bottom; ++z) {
        for (i32 x = column; x < right; ++x) {
          const auto place = static_cast<std::size_t>(z * width + x);
          world.plots[place].metal = spatial_world.plots[place].plot_metal = metal;
          if (place < plot_metal.size()) plot_metal[place] = metal;
        }
      }
    }
  }
}

// --- What units, builders and shots know of the features ---

void Match::project_feature_plots(i32 column, i32 row, i32 columns, i32 rows) {
  const i32 right = std::min(column + columns, world.width_cells), bottom = std::min(row + rows, world.height_cells);
  for (i32 z = std::max(row, 0); z < bottom; ++z) {
    for (i32 x = std::max(column, 0); x < right; ++x) {
      const i32 place = z * world.width_cells + x;
      const MapPlot& cell = world.plots[place];
      spatial_state::Plot& plot = spatial_world.plots[static_cast<std::size_t>(place)];
      plot.plot_flags = static_cast<u8>((plot.plot_flags & ~shared_flags) | (cell.flags & shared_flags));
      plot.feature = cell.feature;
      plot.dx = plot.dy = 0;
      const FeatureDef* def = nullptr;
      if (cell.feature == feature_word::covered) {
        plot.dx = static_cast<u8>(cell.feature_slot >> 8);
        plot.dy = static_cast<u8>(cell.feature_slot);
        const i32 first = place - plot.dy * world.width_cells - plot.dx;
        def = first >= 0 ? feature_runtime::definition_of(world, world.plots[first].feature) : nullptr;
        plot.blocking = def && (def->flags & feature_flag_blocking);
      } else {
        def = feature_runtime::definition_of(world, cell.feature);
        plot.blocking = def ? (def->flags & feature_flag_blocking) != 0 : cell.feature != feature_word::none;
      }
      plot.feature_height = def ? def->height : u8{0};
      plot.feature_metal = def ? def->metal : 0;
      plot.has_metal = def && def->metal != 0;
      plot.geothermal = def && (def->flags & feature_flag_geothermal);
      plot.indestructible = def && (def->flags & feature_flag_indestructible);
    }
  }
}

void Match::adopt_plot_metal() {
  for (std::size_t i = 0; i < spatial_world.plots.size(); ++i) {
    spatial_world.plots[i].plot_metal = world.plots[i].metal;
    if (i < plot_metal.size()) plot_metal[i] = world.plots[i].metal;
  }
}

void Match::project_plot_occupants() {
  const auto project = [&](u32 place) {
    world.plots[place].occupant = spatial_world.plots[place].ground_occupant;
    world.plots[place].air_occupant = spatial_world.plots[place].air_occupant;
  };
  const auto count = static_cast<u32>(spatial_world.plots.size());
  auto& changed = spatial_world.changed_plots;
  if (occupants_projected && !spatial_world.changes_overflowed && changed.size() < count / 8) {
    std::for_each(changed.begin(), changed.end(), project);
  } else {
    for (u32 i = 0; i < count; ++i) project(i);
    occupants_projected = true;
  }
  changed.clear();
  spatial_world.changes_overflowed = false;
}

bool Match::reclaim_feature(zq::Unit& unit, const FixedVec3& position) {
  return feature_runtime::reclaim_feature(world, feature_host(), unit, position);
}

// --- Saved games ---

void Match::place_saved_feature(u32 cell, u16 feature, const FixedVec3* position,
                                const feature_runtime::Angles* angles) {
  feature_runtime::place_feature(world, feature_host(), cell, feature, position, angles, no_owner);
}

void Match::ignite_saved_feature(i32 column, i32 row) {
  feature_runtime::ignite_feature(world, feature_host(), column, row, false);
}

void Match::restart_saved_feature_sequence(i32 column, i32 row, bool reclaimed) {
  using feature_runtime::SequenceKind;
  feature_runtime::start_feature_sequence(world, feature_host(), column, row,
                                          reclaimed ? SequenceKind::reclaim : SequenceKind::dying);
}

void Match::adopt_feature_defs(std::span<const FeatureDef> definitions) {
  state.feature_defs.assign(definitions.begin(), definitions.end());
  world.feature_defs = state.feature_defs.data();
  world.feature_def_count = world.feature_def_total = static_cast<u32>(state.feature_defs.size());
}

// --- Weapons without a shooter ---

void Match::launch_meteor(i32 weapon, const FixedVec3& position, const FixedVec3& velocity, bool share) {
  Projectile* const meteor = weapon_execution::spawn_free_projectile(world, weapon, position, velocity);
  if (!meteor) return;
  if (event_hooks.shot_placed) {
    event_hooks.shot_placed(event_hooks.user, world, *meteor, ShotSource::free, nullptr, 0);
  }
  if (weapon < 1 || weapon > 256) return;
  const auto id = static_cast<u8>(weapon - 1);
  play_sound_at(inputs.weapons->definition(id).assets[combat_state::start_sound].c_str(), position);
  if (share) share_shot({.position = position, .target = velocity, .weapon = id});
}

void Match::burn_weapon_blast(i32 weapon, const FixedVec3& position) {
  if (weapon < 1 || weapon > 256) return;
  Projectile blast{.weapon = weapon, .position = position, .origin = position};
  blast.owner = no_owner;
  detonate_area(blast, inputs.weapons->definition(static_cast<u8>(weapon - 1)), world.weapon_defs[weapon - 1]);
}

}  // namespace zq::sim::match_runtime
