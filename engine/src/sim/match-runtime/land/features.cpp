// Match: the features of its map, and what they ask of the match.
#include "sim/match-runtime/land/features.h"

#include <algorithm>

#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "formats/tnt.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/map/map-runtime.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/economy/match-economy.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

using feature_runtime::no_owner;
// Keeps the map's features in step between two arrays of plots: match.world.plots, on which
// feature_runtime works, and those of land->spatial_world, which the movement maps read. Calls
// that change features pass a host from feature_host, whose footprint_changed copies the changed
// rectangle across and then tells the listeners. place_map_features fills both sides at the start.
// Occupants go the other way, from the spatial world to the match, through project_plot_occupants.
// Weapons without a shooter, burning features and meteors, are set off here as well.
constexpr u8 fresh_flags = no_owner << feature_runtime::owner_shift;
// Which the plots of features hand on to those of units.
constexpr u8 shared_flags = feature_runtime::has_record | feature_runtime::owner_bits;

Match& match_of(void* user) { return *static_cast<Match*>(user); }

u16 find_placed_feature(void* user, const char* name) {
  const zq::World& world = match_of(user).world;
  return static_cast<u16>(map_runtime::find_feature_index({world.feature_defs, world.feature_def_count}, name));
}

void credit_reclaim(void* user, zq::Unit& unit, f32 energy, f32 metal) {
  Match& match = match_of(user);
  const auto& multipliers = match.rules_view()->ai_income_multipliers;
  unit_health::IncomeMultipliers table;
  std::copy(std::begin(multipliers.reclaim), std::end(multipliers.reclaim), table.by_difficulty);
  // Null stands for no multipliers when the rule is off. The table lives on the stack, so the
  // pointer holds only until the two credits below are done.
  const unit_health::IncomeMultipliers* const used = multipliers.on ? &table : nullptr;
  credit_energy(match, unit, energy, used);
  credit_metal(match, unit, metal, used);
}

// The blast is a projectile on the stack that never flies: it is detonated where it lies, with no
// owner. Weapon numbers count from 1 here and definitions from 0, so weapon 1 reads definition 0.
// A number without a weapon does nothing.
void burn_weapon_blast(Match& match, i32 weapon, const FixedVec3& position) {
  Projectile blast{.weapon = weapon, .position = position, .origin = position};
  blast.owner = no_owner;
  const WeaponDef* const def = weapon_execution::projectile_weapon(match.world, blast);
  if (def) detonate_area(match, blast, match.inputs.weapons->definition(static_cast<u8>(weapon - 1)), *def);
}

}  // namespace

feature_runtime::FeatureHost feature_host(Match& match) {
  feature_runtime::FeatureHost host;
  host.user = &match;
  host.random_bounded = [](void* user, u32 bound) { return match_of(user).random.bounded(bound); };
  host.random_cosmetic = [](void* user) {
    const auto effects = effect_host(match_of(user));
    return effects.random_cosmetic ? effects.random_cosmetic(effects.user) : 0;
  };
  host.sequence_frame = [](void* user, u32 sequence, u32 frame, feature_runtime::FeatureSequenceFrame& out) {
    const auto& read = match_of(user).inputs.feature_frame;
    return read && read(sequence, frame, out);
  };
  host.footprint_changed = [](void* user, i32 column, i32 row, i32 width, i32 depth) {
    Match& match = match_of(user);
    // The plots have to be copied before the listeners hear of it, because the movement maps
    // classify cells from the spatial world and would otherwise see the old feature.
    project_feature_plots(match, column, row, width, depth);
    match.land->map_listeners.notify_footprint_changed({static_cast<i16>(column), static_cast<i16>(row)},
                                                       {static_cast<i16>(width), static_cast<i16>(depth)});
  };
  host.geothermal_smoke = [](void* user, const FixedVec3& position, u32 layer) {
    Match& match = match_of(user);
    effect_particles::spawn_feature_smoke(*match.scenery->effects, match.world, effect_host(match), position, layer);
  };
  host.burning_smoke = [](void* user, const FixedVec3& position, u32 layer) {
    Match& match = match_of(user);
    effect_particles::spawn_white_smoke(*match.scenery->effects, match.world, effect_host(match), position, layer);
  };
  host.play_sound = [](void* user, const char* event, const FixedVec3& position) {
    play_named_sound_at(match_of(user), event, position);
  };
  host.burn_weapon_blast = [](void* user, i32 weapon, const FixedVec3& position) {
    burn_weapon_blast(match_of(user), weapon, position);
  };
  host.credit_reclaim = credit_reclaim;
  host.damage_veto = [](void* user, u8 weapon, i32 column, i32 row) {
    const ReplicationHooks& hooks = match_of(user).listeners->replication_hooks;
    // Without a hook the answer is false.
    return hooks.feature_hit && hooks.feature_hit(hooks.user, weapon, column, row);
  };
  host.feature_changed = [](void* user, feature_runtime::FeatureChange change, i32 column, i32 row, zq::Unit* unit) {
    const ReplicationHooks& hooks = match_of(user).listeners->replication_hooks;
    // Index 0 is sent when no unit had a part in the change.
    if (hooks.feature_changed) hooks.feature_changed(hooks.user, change, column, row, unit ? unit->index : u16{0});
  };
  return host;
}

// --- The map's own features ---

namespace {

// Writes the metal of indestructible features into the ground beneath their whole footprint. The
// value is kept in three places, and all three are written together so that they agree.
void paint_feature_metal(Match& match) {
  const i32 width = match.world.width_cells, height = match.world.height_cells;
  for (i32 row = 0; row < height; ++row) {
    for (i32 column = 0; column < width; ++column) {
      const FeatureDef* const def =
          feature_runtime::definition_of(match.world, match.world.plots[row * width + column].feature);
      if (!def || def->metal == 0 || !(def->flags & feature_flag_indestructible)) continue;
      // Only the low eight bits survive the way through i64: 200 stays 200, but 260 becomes 4.
      const auto metal = static_cast<u8>(static_cast<i64>(def->metal));
      // A footprint may reach over the edge of the map. At column 62 of a map 64 wide, a feature 4
      // wide paints columns 62 and 63.
      const i32 right = std::min(column + def->footprint_x, width), bottom = std::min(row + def->footprint_z, height);
      for (i32 z = row; z < bottom; ++z) {
        for (i32 x = column; x < right; ++x) {
          const auto place = static_cast<std::size_t>(z * width + x);
          match.world.plots[place].metal = match.land->spatial_world.plots[place].plot_metal = metal;
          match.land->plot_metal[place] = metal;
        }
      }
    }
  }
}

}  // namespace

// Fills the match's plots from the spatial world, places the features in several passes, and at
// last projects the result back. The spatial plots must be complete before the call, and
// world.plots must have room for as many.
void place_map_features(Match& match) {
  const u32 count = static_cast<u32>(match.land->spatial_world.plots.size());
  for (u32 i = 0; i < count; ++i) {
    const spatial_state::Plot& plot = match.land->spatial_world.plots[i];
    MapPlot& cell = match.world.plots[i];
    cell = {};
    cell.height = base::at_or(match.inputs.map->attributes, i, {}).height;
    cell.max_height = plot.height_high;
    cell.min_height = plot.height_low;
    cell.metal = plot.plot_metal;
    // The cell has just been zeroed, so the owner bits must be set to no_owner by hand.
    cell.flags = fresh_flags;
  }
  if (!feature_runtime::init_feature_pool(match.world)) {
    // A pool that cannot be set up ends the work here: no features are placed and nothing is
    // projected.
    return match.fault.raise("placed-feature pool is smaller than the game's");
  }
  feature_runtime::FeatureHost host = feature_host(match);
  // A projection halfway would also overwrite the words in the spatial plots, from which the
  // passes below still read.
  host.footprint_changed = nullptr;  // all is projected at the end
  const auto place = [&](u32 plot) {
    feature_runtime::place_feature(match.world, host, plot, match.land->spatial_world.plots[plot].feature, nullptr,
                                   nullptr, no_owner);
  };
  // Words between last_feature and covered go first, and are placed when a game is resumed too.
  // The passes for ordinary features are left out in that case.
  for (u32 i = 0; i < count; ++i) {
    const u16 word = match.land->spatial_world.plots[i].feature;
    if (word > feature_word::last_feature && word < feature_word::covered) place(i);
  }
  if (!match.inputs.resuming) {
    for (u32 i = 0; i < count; ++i) {
      if (feature_runtime::definition_of(match.world, match.land->spatial_world.plots[i].feature)) place(i);
    }
    for (u32 i = 0; i < count; ++i) {
      const spatial_state::Plot& plot = match.land->spatial_world.plots[i];
      // Copies over the words of the map that placing has not filled in. Running after it, this
      // pass leaves alone any plot that already holds something.
      if (match.world.plots[i].feature != feature_word::none || plot.feature == feature_word::none) continue;
      match.world.plots[i].feature = plot.feature;
      if (plot.feature == feature_word::covered)
        match.world.plots[i].feature_slot = static_cast<u16>(plot.dy | plot.dx << 8);
    }
    feature_runtime::apply_feature_placements(match.world, host, match.inputs.feature_placements,
                                              {&match, find_placed_feature});
    // Painted after the additional placements, so that features set by them leave their metal too.
    paint_feature_metal(match);
  }
  // Has to run before the projection, or the spatial world would miss what it changes in the
  // match's plots.
  if (count != 0) feature_runtime::void_hidden_edges(match.world, match.land->lava_world != 0);
  project_feature_plots(match, 0, 0, match.world.width_cells, match.world.height_cells);
}

// --- What units, builders and shots know of the features ---

void project_feature_plots(Match& match, i32 column, i32 row, i32 columns, i32 rows) {
  // The rectangle may stick out of the map on any side; it is cut here and at the starts of the
  // loops.
  const i32 right = std::min(column + columns, match.world.width_cells),
            bottom = std::min(row + rows, match.world.height_cells);
  for (i32 z = std::max(row, 0); z < bottom; ++z) {
    for (i32 x = std::max(column, 0); x < right; ++x) {
      const i32 place = z * match.world.width_cells + x;
      const MapPlot& cell = match.world.plots[place];
      spatial_state::Plot& plot = match.land->spatial_world.plots[static_cast<std::size_t>(place)];
      // Only the record and owner bits are taken over; the other flags of the spatial plot keep
      // their values.
      plot.plot_flags = static_cast<u8>((plot.plot_flags & ~shared_flags) | (cell.flags & shared_flags));
      plot.feature = cell.feature;
      // Clears the offsets left by an earlier feature; only a covered plot gets new ones.
      plot.dx = plot.dy = 0;
      // A covered plot has no definition of its own, so height, metal and flags come from the
      // anchor of its feature.
      const MapPlot* const anchor = feature_anchor(match.world, cell);
      const FeatureDef* const def = anchor ? feature_runtime::definition_of(match.world, anchor->feature) : nullptr;
      if (cell.feature == feature_word::covered) {
        plot.dx = static_cast<u8>(cell.feature_slot >> 8);
        plot.dy = static_cast<u8>(cell.feature_slot);
        plot.blocking = def && (def->flags & feature_flag_blocking);
      } else {
        // A word that is neither none nor a known feature blocks the plot. A covered plot whose
        // anchor has no definition does not.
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

// Takes the metal of the match's plots as the true one and brings both copies in land into line
// with it. The three arrays must be of the same length.
void adopt_plot_metal(Match& match) {
  for (std::size_t i = 0; i < match.land->spatial_world.plots.size(); ++i) {
    match.land->spatial_world.plots[i].plot_metal = match.world.plots[i].metal;
    match.land->plot_metal[i] = match.world.plots[i].metal;
  }
}

void project_plot_occupants(Match& match) {
  const auto project = [&](u32 place) {
    match.world.plots[place].occupant = match.land->spatial_world.plots[place].ground_occupant;
    match.world.plots[place].air_occupant = match.land->spatial_world.plots[place].air_occupant;
  };
  const auto count = static_cast<u32>(match.land->spatial_world.plots.size());
  auto& changed = match.land->spatial_world.changed_plots;
  // The list of changes is used only after one full pass, if it has not overflowed and is shorter
  // than an eighth of the map. With 4096 plots, up to 511 changes go one by one, and 512 cause a
  // full pass. A plot listed twice is merely copied twice.
  if (match.land->occupants_projected && !match.land->spatial_world.changes_overflowed && changed.size() < count / 8) {
    std::for_each(changed.begin(), changed.end(), project);
  } else {
    for (u32 i = 0; i < count; ++i) project(i);
    match.land->occupants_projected = true;
  }
  // List and overflow mark are reset together, since both kinds of pass leave nothing outstanding.
  changed.clear();
  match.land->spatial_world.changes_overflowed = false;
}

bool reclaim_feature(Match& match, zq::Unit& unit, const FixedVec3& position) {
  return feature_runtime::reclaim_feature(match.world, feature_host(match), unit, position);
}

// --- Saved games ---

void place_saved_feature(Match& match, u32 cell, u16 feature, const FixedVec3* position,
                         const feature_runtime::Angles* angles) {
  // Unlike place_map_features this hands over the whole host, footprint_changed included, so no
  // separate projection follows.
  feature_runtime::place_feature(match.world, feature_host(match), cell, feature, position, angles, no_owner);
}

void ignite_saved_feature(Match& match, i32 column, i32 row) {
  feature_runtime::ignite_feature(match.world, feature_host(match), column, row, false);
}

void restart_saved_feature_sequence(Match& match, i32 column, i32 row, bool reclaimed) {
  using feature_runtime::SequenceKind;
  feature_runtime::start_feature_sequence(match.world, feature_host(match), column, row,
                                          reclaimed ? SequenceKind::reclaim : SequenceKind::dying);
}

void adopt_feature_defs(Match& match, std::span<const FeatureDef> definitions) {
  // The match keeps its own copy. The pointer below must be taken after the assignment, which may
  // move the storage, and pointers to earlier definitions no longer hold.
  match.state.feature_defs.assign(definitions.begin(), definitions.end());
  match.world.feature_defs = match.state.feature_defs.data();
  match.world.feature_def_count = match.world.feature_def_total = static_cast<u32>(match.state.feature_defs.size());
}

// --- Weapons without a shooter ---

void launch_meteor(Match& match, i32 weapon, const FixedVec3& position, const FixedVec3& velocity, bool share) {
  // Null when no projectile could be made; then there is neither a sound nor anything to share.
  Projectile* const meteor = weapon_execution::spawn_free_projectile(match.world, weapon, position, velocity);
  if (!meteor) return;
  if (match.listeners->event_hooks.shot_placed) {
    match.listeners->event_hooks.shot_placed(match.listeners->event_hooks.user, match.world, *meteor, ShotSource::free,
                                             nullptr, 0);
  }
  if (!weapon_execution::projectile_weapon(match.world, *meteor)) return;
  // Weapon numbers count from 1 and ids from 0, for the sound as for the shared shot.
  const auto id = static_cast<u8>(weapon - 1);
  play_sound_at(match, match.inputs.weapons->definition(id).assets[combat_state::start_sound].c_str(), position);
  // A shared meteor carries its velocity in the field for the target.
  if (share) share_shot(match, {.position = position, .target = velocity, .weapon = id});
}

}  // namespace zq::sim::match_runtime
