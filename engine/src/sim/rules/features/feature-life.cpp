// Feature runtime: how features burn, die, grow, fall and are reclaimed.
#include <algorithm>
#include <array>

#include "base/look-up.h"
#include "base/measures.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::sim::feature_runtime {

namespace {

// Moves features through burning, dying, reclaiming, falling and regrowth. An untouched sprite
// lives only in its map plot and shares the animation of its definition; once it burns or dies,
// single_out gives it a record with cursors of its own. tick_features then steps the active
// records until their sequence ends, and a remnant or burnt feature takes the place. Damage, fire
// and reclaiming enter through their own functions and meet in the has_record flag, which keeps a
// sprite from being started twice.
constexpr u16 stopped_timer = 0xFFFF;

// Without a random source the result is 0, which passes any chance above zero.
u32 draw(const FeatureHost& host, u32 bound) { return host.random_bounded ? host.random_bounded(host.user, bound) : 0; }

// Plots are stored row by row. The index is not checked, so a position from elsewhere has to pass
// in_map first.
u32 place_of(const World& world, i32 column, i32 row) { return static_cast<u32>(row * world.width_cells + column); }

// --- Sequences ---

bool read_frame(const FeatureHost& host, const FeatureCursor& cursor, FeatureSequenceFrame& frame) {
  return host.sequence_frame && host.sequence_frame(host.user, cursor.sequence, cursor.frame, frame);
}

void start_cursor(const FeatureHost& host, FeatureCursor& cursor, u32 sequence) {
  cursor = {.frame = 0, .timer = stopped_timer, .loops = 0, .sequence = sequence};
  if (sequence == 0) return;
  FeatureSequenceFrame frame;
  const bool known = read_frame(host, cursor, frame);
  // An unknown sequence gets a timer of 0, so the next step already moves past its first frame.
  cursor.timer = known ? frame.duration : u16{0};
  cursor.loops = frame.loops;
}

void start_cursors(const FeatureHost& host, PlacedFeature& record, u32 sequence, u32 shadow) {
  start_cursor(host, record.cursor, sequence);
  // The shadow bit is cleared first because the record may carry it from an earlier sequence, and
  // step_cursors would then go on stepping an old shadow.
  record.flags &= static_cast<u8>(~record_shadow);
  if (shadow == 0) return;
  start_cursor(host, record.shadow_cursor, shadow);
  record.flags |= record_shadow;
}

void step_cursor(const FeatureHost& host, FeatureCursor& cursor) {
  if (cursor.sequence == 0) return;
  // A frame of duration 3 goes from 3 to 2 to 1 and gives way on the third step; durations of 0
  // and 1 both last one step.
  if (cursor.timer >= 2) {
    --cursor.timer;
    return;
  }
  ++cursor.frame;
  FeatureSequenceFrame frame;  // an unknown sequence has none
  bool known = read_frame(host, cursor, frame);
  if (cursor.frame >= frame.frame_count) {
    if (!cursor.loops) {
      // A sequence of 0 marks the end, which burn and tick_features look for.
      cursor.sequence = 0;
      return;
    }
    cursor.frame = 0;
    known = read_frame(host, cursor, frame);
  }
  cursor.timer = known ? frame.duration : u16{0};
}

void step_cursors(const FeatureHost& host, PlacedFeature& record) {
  step_cursor(host, record.cursor);
  if (record.flags & record_shadow) step_cursor(host, record.shadow_cursor);
}

// A record for a sprite that was as good as the others of its kind so far. None when all are taken.
PlacedFeature* single_out(World& world, i32 column, i32 row) {
  MapPlot& anchor = world.plots[place_of(world, column, row)];
  const u32 index = alloc_feature_slot(world);
  if (index == pool_size) return nullptr;
  PlacedFeature& record = world.feature_records[index];
  record.def = anchor.feature;
  record.x = static_cast<i16>(column);
  record.y = static_cast<i16>(row);
  anchor.flags |= has_record;
  // Until now feature_slot held the damage taken by the sprite; from here on it holds the index of
  // the record. The flag tells readers which of the two it is, so both must change together.
  anchor.feature_slot = static_cast<u16>(index);
  return &record;
}

// --- Fire ---

void try_ignite(World& world, const FeatureHost& host, i32 column, i32 row) {
  if (!in_map(world, column, row)) return;
  const MapPlot& plot = world.plots[place_of(world, column, row)];
  const FeatureDef* const def = definition_of(world, plot.feature);
  if (!def || (plot.flags & has_record) || !(def->flags & feature_flag_flamable)) return;
  // The draw comes last, so plots that cannot burn use up no random number. A spread_chance of 25
  // lets 0 to 24 of 100 catch fire.
  if (draw(host, 100) < def->spread_chance) ignite_feature(world, host, column, row, false);
}

// --- The tick ---

void step_standing_animations(World& world, const FeatureHost& host) {
  // The smaller of the two counts bounds the walk over the definitions.
  const u32 count = std::min(world.feature_def_count, world.feature_def_total);
  const auto step = [&](u16& frame, u16& timer, u8 loops, u32& sequence) {
    // The fields lie apart in the definition, so they are gathered into a cursor, stepped and
    // written back. The loop flag is only read.
    FeatureCursor cursor{frame, timer, loops, sequence};
    step_cursor(host, cursor);
    frame = cursor.frame;
    timer = cursor.timer;
    sequence = cursor.sequence;
  };
  for (u32 i = 0; i < count; ++i) {
    FeatureDef& def = world.feature_defs[i];
    if (!(def.flags & feature_flag_animating)) continue;
    step(def.anim_frame, def.anim_timer, def.anim_loop, def.anim_sequence);
    step(def.shadow_frame, def.shadow_timer, def.shadow_loop, def.shadow_sequence);
  }
}

// Looks at one plot in each tick, from the last to the first.
void reproduce(World& world, const FeatureHost& host) {
  const std::span plots(world.plots, static_cast<std::size_t>(world.width_cells * world.height_cells));
  const i32 before = world.reproduce_cursor--;
  if (before <= 0) {
    world.reproduce_cursor = static_cast<i32>(plots.size()) - 1;
    return;
  }
  const i32 place = world.reproduce_cursor;  // a saved game may have it anywhere
  const MapPlot* const plot = base::find_at(plots, static_cast<std::size_t>(place));
  const FeatureDef* const def = plot ? definition_of(world, plot->feature) : nullptr;
  // The value of reproduce is a chance in 100, drawn only for a feature that still stands without
  // a record.
  if (!def || (plot->flags & has_record) || draw(host, 100) >= def->reproduce) return;
  const i32 area = def->reproduce_area;
  // An area of 6 gives offsets of -3 to 2 for both column and row, the column being drawn first.
  const auto aside = [&] { return static_cast<i32>(draw(host, static_cast<u32>(area))) - area / 2; };
  const i32 column = place % world.width_cells + aside(), row = place / world.width_cells + aside();
  if (!in_map(world, column, row) || plot->occupant) return;
  const u32 target = place_of(world, column, row);
  // The new feature needs a plot with neither a feature nor an occupant; otherwise this attempt is
  // lost and no other plot is tried.
  if (world.plots[target].feature != feature_word::none || world.plots[target].occupant) return;
  place_feature(world, host, target, plot->feature, nullptr, nullptr, no_owner);
}

void burn(World& world, const FeatureHost& host, PlacedFeature& record, const FeatureDef& def) {
  constexpr u32 smoke_kind = 5;
  if (world.game_tick % 3 == 0 && host.burning_smoke) {
    host.burning_smoke(host.user, smoke_position(world, host, def, record), smoke_kind);
  }
  step_cursors(host, record);
  // The record must not be touched after this call, since the feature is cleared from its plot
  // there.
  if (record.cursor.sequence == 0) return burn_out_feature(world, host, record);
  if (record.burn_ticks == 0 || (record.flags & record_no_spread)) return;
  // The fire spreads once, on the tick that brings the count to 0. If the sequence ends earlier,
  // it does not spread at all.
  if (--record.burn_ticks == 0) spread_fire(world, host, def, record.x, record.y);
}

void fall(World& world, PlacedFeature& record, u32 index) {
  // In 16.16 this is about 0.175 world units a tick.
  constexpr i32 sinking = -11468;
  FixedVec3 &place = record.position, &velocity = record.velocity;
  // Landing only clears the velocity; the move to the settled list follows on the next tick.
  if (velocity == FixedVec3{}) return move_feature_slot(world, index, FeatureList::settled);
  place += velocity;
  const i32 ground = mean_plot_height(world, place.x, place.z) * 65536;
  if (place.y <= ground) {
    place.y = ground;
    velocity = {};
  } else if (place.y < static_cast<u8>(world.sea_level) * 65536) {
    // Below the surface the feature loses its sideways motion and sinks at a steady rate, without
    // gravity adding to it.
    velocity = {0, sinking, 0};
  } else {
    velocity.y -= world.gravity;
  }
}

}  // namespace

// --- Dying and being reclaimed ---

void start_feature_sequence(World& world, const FeatureHost& host, i32 column, i32 row, SequenceKind kind) {
  if (!in_map(world, column, row)) return;
  const MapPlot& anchor = world.plots[place_of(world, column, row)];
  const FeatureDef* const def = definition_of(world, anchor.feature);
  if (!def) return;
  const bool reclaimed = kind == SequenceKind::reclaim;
  const u32 sequence = reclaimed ? def->seq_reclamate : def->seq_die;
  // Features that are not sprites, or have no sequence for this end, are replaced at once. This
  // comes before the record test because such features may have a record and must still be able to
  // go.
  if (!(def->flags & feature_flag_sprite) || sequence == 0) {
    return replace_with_remnant(world, host, column, row, kind);
  }
  // A sprite with a record is already burning or on its way out, so its sequence is not started
  // again.
  if (anchor.flags & has_record) return;
  PlacedFeature* const record = single_out(world, column, row);
  if (!record) return replace_with_remnant(world, host, column, row, kind);  // it goes without a picture of it
  constexpr u8 kind_bits = record_kind | record_reclaimed;
  // Clearing the burning bit sends the record down the plain branch of tick_features, where the
  // end of the sequence brings the remnant.
  record->flags = static_cast<u8>((record->flags & ~(kind_bits | record_burning)) | (reclaimed ? kind_bits : 0));
  start_cursors(host, *record, sequence, reclaimed ? def->seq_reclamate_shadow : def->seq_die_shadow);
}

bool reclaim_feature(World& world, const FeatureHost& host, Unit& unit, const FixedVec3& position) {
  const i32 column = position.x / fixed_plot, row = position.z / fixed_plot;
  if (!in_map(world, column, row)) return false;
  // Any plot that the feature covers leads to its anchor, the plot that holds the definition and
  // the record.
  const auto place = anchor_place(world, place_of(world, column, row));
  const FeatureDef* const def = place ? definition_of(world, world.plots[*place].feature) : nullptr;
  // A sprite with a record is refused, so one whose reclaim sequence is still running cannot be
  // credited again.
  if (!def || ((world.plots[*place].flags & has_record) && (def->flags & feature_flag_sprite))) return false;
  if (host.credit_reclaim) host.credit_reclaim(host.user, unit, def->energy, def->metal);
  // The whole feature goes, whichever of its plots was named, so that it pays only once. Peers and recordings rely on
  // that.
  const i32 x = static_cast<i32>(*place) % world.width_cells, z = static_cast<i32>(*place) / world.width_cells;
  start_feature_sequence(world, host, x, z, SequenceKind::reclaim);
  if (host.feature_changed) host.feature_changed(host.user, FeatureChange::reclaimed, x, z, &unit);
  return true;
}

// --- Fire ---

void ignite_feature(World& world, const FeatureHost& host, i32 column, i32 row, bool quiet) {
  // Whether the feature is flamable is not tested here; try_ignite and damage_feature do that
  // before calling. Without a free record no fire starts, and nobody is told.
  if (!in_map(world, column, row)) return;
  const MapPlot& anchor = world.plots[place_of(world, column, row)];
  const FeatureDef* const def = definition_of(world, anchor.feature);
  if (!def || def->seq_burn == 0 || (anchor.flags & has_record)) return;
  PlacedFeature* const record = single_out(world, column, row);
  if (!record) return;
  start_cursors(host, *record, def->seq_burn, def->seq_burn_shadow);
  // A quiet fire burns like any other but never spreads, and the host gets no ignited notice,
  // though the sound is still played.
  record->flags = static_cast<u8>((record->flags & ~(record_reclaimed | record_no_spread)) | record_burning |
                                  (quiet ? record_no_spread : 0));
  // A spark_time of 60 gives 30 to 59 ticks before the fire spreads. The count is kept in 8 bits,
  // which holds spark times of up to 257.
  const u32 half = static_cast<u16>(def->spark_time) / 2u;
  record->burn_ticks = static_cast<u8>(half + draw(host, half));
  if (host.play_sound) host.play_sound(host.user, "treeburn", {column * fixed_plot, 0, row * fixed_plot});
  if (!quiet && host.feature_changed) {
    host.feature_changed(host.user, FeatureChange::ignited, column, row, nullptr);
  }
}

void spread_fire(World& world, const FeatureHost& host, const FeatureDef& def, i32 column, i32 row) {
  constexpr i32 reach = 3, downwind_steps = 5;
  // The square is 7 by 7 plots, so 48 neighbours get a try. Those off the map are turned away in
  // try_ignite.
  for (i32 z = row - reach; z <= row + reach; ++z) {
    for (i32 x = column - reach; x <= column + reach; ++x) {
      if (x != column || z != row) try_ignite(world, host, x, z);
    }
  }
  i32 x = column * 65536, z = row * 65536;  // plots
  for (i32 i = 0, last_x = column, last_z = row; i < downwind_steps; ++i) {
    x += 2 * world.wind_x;
    z += 2 * world.wind_z;
    // In a weak wind several steps stay in one plot, which gets only one try for them. With wind_x
    // at 16384 each step moves half a plot, so steps two and four reach new plots, one and two
    // columns on. Plots that near were also tried in the square, and so get a second chance here.
    if (x >> 16 == last_x && z >> 16 == last_z) continue;
    last_x = x >> 16;
    last_z = z >> 16;
    try_ignite(world, host, last_x, last_z);
  }
  // The blast comes after the spreading, so the neighbours are tried as they stood before it.
  if (def.burn_weapon != 0 && host.burn_weapon_blast) {
    host.burn_weapon_blast(host.user, def.burn_weapon, feature_center(world, column, row, def));
  }
}

void burn_out_feature(World& world, const FeatureHost& host, PlacedFeature& record) {
  // The plot and the definition are taken from the record before the feature is cleared, so
  // nothing has to read the record afterwards.
  const u32 plot = place_of(world, record.x, record.y);
  const FeatureDef* const def = definition_of(world, record.def);
  clear_plot_feature(world, host, plot, false);
  // A burnt_feature of -1 leaves the plot empty.
  if (!def || def->burnt_feature == -1) return;
  place_feature(world, host, plot, static_cast<u16>(def->burnt_feature), nullptr, nullptr, no_owner);
}

FixedVec3 smoke_position(const World& world, const FeatureHost& host, const FeatureDef& def,
                         const PlacedFeature& record) {
  FixedVec3 place = feature_center(world, record.x, record.y, def);
  FeatureSequenceFrame frame;
  if (record.cursor.sequence == 0 || !read_frame(host, record.cursor, frame)) return place;
  const auto jitter = [&] { return host.random_cosmetic ? host.random_cosmetic(host.user) : 0; };
  // The smoke draws go through random_cosmetic and not through draw, which serves the chances of
  // fire and growth.
  const i32 r1 = jitter(), r2 = jitter();
  const auto move = [](i32 value, i32 by) {
    // Only the whole part moves, wrapping at 16 bits, while the fraction of the position stays as
    // it was.
    const auto whole = static_cast<u16>((value >> 16) + by);
    return static_cast<i32>(static_cast<u32>(whole) << 16 | (static_cast<u32>(value) & 0xFFFF));
  };
  // The offset falls in the middle half of the frame: a width of 40 gives 10 to 29, less the x
  // origin, for draws of 0 to 32767.
  place.x = move(place.x, frame.width / 4 + (frame.width / 2 * r1 >> 15) - frame.x_origin);
  // The height is doubled after the same kind of draw: a frame 40 high with its y origin at 40
  // gives 22 to 60.
  place.y = move(place.y, 2 * (frame.y_origin - frame.height / 4 - (frame.height / 2 * r2 >> 15)));
  return place;
}

// --- Damage ---

void damage_feature(World& world, const FeatureHost& host, u32 plot, i32 column, i32 row, const WeaponDef& weapon) {
  // Only column and row are checked against the map, so the plot index must name the same place.
  if (!(world.game_options & game_option::features_take_damage) || !in_map(world, column, row)) return;
  MapPlot& anchor = world.plots[plot];
  const FeatureDef* const def = definition_of(world, anchor.feature);
  if (!def || (def->flags & feature_flag_indestructible)) return;
  if (host.damage_veto && host.damage_veto(host.user, weapon.weapon_id, column, row)) return;
  const bool sets_on_fire = (def->flags & feature_flag_flamable) && weapon.fire_starter != 0;
  const bool recorded = anchor.flags & has_record;
  // A fire weapon sets an untouched flamable feature alight instead of wearing it down, so this
  // hit adds no damage.
  if (sets_on_fire && !recorded) return ignite_feature(world, host, column, row, false);
  if (recorded) {
    PlacedFeature* const record = feature_record(world, anchor.feature_slot);
    // A sprite with a record takes no more damage. For other features the record must belong to
    // this very anchor.
    if ((def->flags & feature_flag_sprite) || !record || record->x != column || record->y != row) return;
    // The sum is capped, since wrapping round at 16 bits would heal the feature.
    record->damage_taken = static_cast<u16>(std::min(record->damage_taken + weapon.default_damage, 0xFFFF));
    if (record->damage_taken < def->damage) return;
  } else {
    // Without a record, feature_slot holds the damage so far. Against a def->damage of 100, hits
    // of 40 store 40 and then 80, and the third reaches 120 and destroys the feature.
    const i32 taken = anchor.feature_slot + weapon.default_damage;
    if (taken < def->damage) {
      anchor.feature_slot = static_cast<u16>(taken);
      return;
    }
  }
  start_feature_sequence(world, host, column, row, SequenceKind::dying);
  if (host.feature_changed) host.feature_changed(host.user, FeatureChange::destroyed, column, row, nullptr);
}

// --- The tick ---

void tick_features(World& world, const FeatureHost& host) {
  // The shared animations need no map, so they run even when there are no plots.
  step_standing_animations(world, host);
  if (!world.plots) return;
  if (!world.judged_elsewhere) reproduce(world, host);

  // Fire and blasts may take away features that come later; those are passed over, since their links then lead into the
  // free list. Peers and recordings rely on that.
  std::array<u16, pool_size> places;
  u32 count = 0;
  // The list is copied first, because handling a record may move it to another list and change the
  // links. The limit keeps the walk within the array even if the links form a ring.
  for (const PlacedFeature* record = feature_record(world, world.feature_list_active); record && count < pool_size;
       record = feature_record(world, record->next)) {
    places[count++] = static_cast<u16>(record - world.feature_records);
  }
  for (u32 i = 0; i < count; ++i) {
    PlacedFeature& record = world.feature_records[places[i]];
    // An earlier record in this loop may have moved or removed this one, so its list is checked
    // again just before use.
    if (record.list != FeatureList::active) continue;
    // The definition is indexed without a check, so an active record must hold a valid one.
    const FeatureDef& def = world.feature_defs[record.def];
    if (!(def.flags & feature_flag_sprite)) {
      fall(world, record, places[i]);
    } else if (record.flags & record_burning) {
      burn(world, host, record, def);
    } else {
      step_cursors(host, record);
      if (record.cursor.sequence == 0) replace_with_remnant(world, host, record.x, record.y, SequenceKind::dying);
    }
  }
}

}  // namespace zq::sim::feature_runtime
