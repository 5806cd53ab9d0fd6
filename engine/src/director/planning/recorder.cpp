/*
 * Turns a match being played into a `Timeline`: a header naming what took part, events as they
 * happen, and samples taken at intervals. `begin` empties the recorder and enters the units
 * already in play; the hooks then append events during each tick, `after_tick` adds samples,
 * `finish` fixes the end, and `take` hands the result over. The helpers note a player, weapon or
 * unit type in the header when one first turns up, so later records need carry only its number.
 * What a hook throws is stored, and comes out of `finish` or `take`.
 */
#include "director/planning/recorder.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "sim/rules/economy/unit-activation.h"

namespace zq::media::director {
namespace {

using sim::match_runtime::ShotSource;
using sim::match_runtime::side_commander;
using Kind = TimelineEventKind;

// Statistics are tested for only on a tick that is sampled, so `stats_ticks` has to stay a
// multiple of `sample_ticks`.
constexpr u32 sample_ticks = 15, stats_ticks = 30;

// A name may fill its field with no terminator; the search then stops at the end of the field.
template <std::size_t Size>
std::string text_of(const char (&field)[Size]) {
  return {field, std::find(field, field + Size, '\0')};
}

template <class Whole>
Whole held(f64 value) {
  using Limits = std::numeric_limits<Whole>;
  return std::isnan(value) ? 0 : static_cast<Whole>(std::clamp<f64>(value, Limits::min(), Limits::max()));
}

u32 tick_of(const World& world) { return static_cast<u32>(world.game_tick); }
u8 player_or_nobody(u8 player) { return player < most_players ? player : nobody; }
// References count from 1 and ids from 0, so 5 gives id 4. Anything out of range gives 0, and so
// does reference 1; `note_weapon` enters nothing for id 0.
u8 weapon_of(i64 reference) {
  return reference >= 1 && reference <= weapon_type_count ? static_cast<u8>(reference - 1) : u8{0};
}
// Capped at 65536, so that each slot below the count fits the u16 in which events and samples
// store it.
u32 slot_count(const World& world) { return std::min<u32>(world.unit_count, UINT16_MAX + 1); }
// A reference past the array becomes slot 0, which `unit_in` treats as no unit.
u16 slot_of(const World& world, UnitRef unit) { return unit.index < slot_count(world) ? unit.index : u16{0}; }
// Slot 0 stands for no unit, and a type index of zero marks an empty slot; both give null, as does
// a slot past the end.
const Unit* unit_in(const World& world, u32 slot) {
  return slot && slot < slot_count(world) && world.units[slot].type_index ? &world.units[slot] : nullptr;
}
const Unit* unit_in_play(const World& world, u32 slot) {
  const Unit* unit = unit_in(world, slot);
  return unit && unit->state_flags & unit_state::in_play ? unit : nullptr;
}
// Places are fixed point with 16 fraction bits. The shift drops the fraction: 0x18000, which is
// 1.5, gives 1.
template <class Place>
WorldPoint point_of(const Place& place) {
  return {place.x >> 16, place.y >> 16, place.z >> 16};
}
bool takes_part(const Player& player) {
  return player.active && player.controller >= controller::human && player.controller <= controller::remote &&
         player.player_id != no_player;
}

// The record with this key in an ascending list, and whether it is new.
template <class Record, class Key>
std::pair<Record&, bool> entry(std::vector<Record>& records, Key Record::*key, Key value) {
  // Inserting at the lower bound keeps the list ascending, on which the next search depends. The
  // reference returned is good only until something else is inserted into the same list.
  auto at = std::ranges::lower_bound(records, value, {}, key);
  const bool missing = at == records.end() || (*at).*key != value;
  // Growing the vector invalidates the old iterator, hence the assignment of the one `emplace`
  // returns.
  if (missing) (*(at = records.emplace(at))).*key = value;
  return {*at, missing};
}

// Details are read when the player is first noted and not refreshed later. The index must be below
// `most_players`.
TimelinePlayer& note_player(TimelineHeader& header, const World& world, u8 index) {
  auto [noted, is_new] = entry(header.players, &TimelinePlayer::index, index);
  if (!is_new) return noted;
  const Player& player = world.players[index];
  noted.name = text_of(player.name);
  // `setup_index` counts from 1; with 0, or one past the table, side, logo and watching keep their
  // defaults.
  if (player.setup_index >= 1 && player.setup_index <= std::size(world.setups)) {
    const PlayerSetupInfo& setup = world.setups[player.setup_index - 1];
    noted.side = setup.side;
    noted.logo = setup.colour;
    noted.watches = setup.options & setup_option::watching;
  }
  noted.is_viewer = index == header.viewer;
  for (u8 other = 0; other < most_players; ++other) {
    // One bit for each ally, leaving out the player's own: allies 1 and 3 give 2 + 8 = 10.
    if (other != index && player.allies[other]) noted.allies |= static_cast<u16>(1 << other);
  }
  return noted;
}

void note_weapon(TimelineHeader& header, const World& world, u8 id) {
  if (id == 0 || !world.weapon_defs) return;
  auto [noted, is_new] = entry(header.weapons, &TimelineWeapon::id, id);
  if (!is_new) return;
  const WeaponDef& weapon = world.weapon_defs[id];
  // This overwrites the whole record, key included, so the id has to be given again or the list
  // would lose its order.
  noted = {id,
           text_of(weapon.name),
           static_cast<u32>(weapon.range),
           weapon.flags,
           weapon.area_of_effect,
           weapon.default_damage,
           weapon.shake_magnitude};
}

void note_unit_type(TimelineHeader& header, const World& world, const Unit& unit) {
  auto [noted, is_new] = entry(header.unit_types, &TimelineUnitType::type, unit.type_index);
  // Looked up only for a new type. One without a definition stays in the list with just its number
  // and is not tried again.
  const UnitDef* definition = is_new ? definition_of(world, unit) : nullptr;
  if (!definition) return;
  noted.key = text_of(definition->unit_name);
  noted.mobile = definition->bmcode != 0;
  noted.can_fly = definition->unit_flags & unit_flag_can_fly;
  noted.builder = definition->unit_flags & unit_flag_builder;
  noted.metal_cost = held<u32>(definition->build_cost_metal);
  noted.energy_cost = held<u32>(definition->build_cost_energy);
  noted.max_damage = static_cast<i32>(definition->max_damage);
  noted.build_distance = held<u32>(definition->build_distance);
  std::ranges::transform(definition->weapon, noted.weapons.begin(), weapon_of);
  // `noted` stays valid through these calls, since they insert into the weapon list and not into
  // the unit types.
  for (const u8 weapon : noted.weapons) note_weapon(header, world, weapon);
}

// By where the ground is drawn, which is higher up the higher it lies.
void note_water(TimelineHeader& header, const World& world) {
  // Rounds up, so a strip at the edge narrower than a cell still gets one; a length of zero or
  // less gives none.
  const auto cells = [](i32 length) { return length > 0 ? (length + water_cell - 1) / water_cell : 0; };
  header.water_columns = cells(world.map_width);
  header.water_rows = cells(world.map_height);
  // Without plots the grid has its size but `water_percent` stays empty, so a reader can't infer
  // one from the other.
  if (!world.plots) return;
  struct Count {
    u32 wet = 0, all = 0;
  };
  std::vector<Count> counts(static_cast<std::size_t>(header.water_columns) * header.water_rows);
  for (i32 z = 0; z < world.height_cells; ++z) {
    for (i32 x = 0; x < world.width_cells; ++x) {
      const u8 height = world.plots[z * world.width_cells + x].height;
      // Takes the middle of the plot's row and moves it up by half the ground's height: a height
      // of 40 draws it 20 higher.
      const i32 drawn_at = z * plot_size + plot_size / 2 - height / 2, column = x * plot_size / water_cell,
                row = drawn_at / water_cell;
      // High ground near the top edge can be drawn above the map. `drawn_at` itself is tested
      // because division truncates toward zero: -5 would otherwise count in row 0.
      if (drawn_at < 0 || column >= header.water_columns || row >= header.water_rows) continue;
      Count& count = counts[row * header.water_columns + column];
      ++count.all;
      // Ground exactly at sea level counts as wet.
      count.wet += height <= world.sea_level;
    }
  }
  // Row by row, in whole percent rounded down: 2 wet plots of 3 give 66. A cell in which no plot
  // is drawn gives 0.
  for (const Count& count : counts)
    header.water_percent.push_back(static_cast<u8>(count.all ? count.wet * 100 / count.all : 0));
}

// Null for a slot without a unit.
TimelineEvent* unit_event(Timeline& timeline, const World& world, Kind kind, u16 slot, u16 other = 0) {
  const Unit* unit = unit_in(world, slot);
  if (!unit) return nullptr;
  note_unit_type(timeline.header, world, *unit);
  // Callers get a pointer into this vector to fill in the rest, good only until the next event is
  // appended. Type, owner and position are read from the slot now, so the unit must still be in
  // it.
  TimelineEvent& event = timeline.events.emplace_back();
  event.tick = tick_of(world);
  event.kind = kind;
  event.player = player_or_nobody(unit->player_id);
  event.unit = slot;
  event.other_unit = other;
  event.type = unit->type_index;
  event.position = point_of(*unit);
  return &event;
}

// The reference returned points into the event list, so it must be used before another event is
// added.
TimelineEvent& shot_event(Timeline& timeline, const World& world, Kind kind, const Projectile& shot, u16 target) {
  note_weapon(timeline.header, world, weapon_of(shot.weapon));
  TimelineEvent& event = timeline.events.emplace_back();
  event.tick = tick_of(world);
  event.kind = kind;
  event.player = player_or_nobody(shot.owner);
  event.weapon = weapon_of(shot.weapon);
  event.unit = slot_of(world, shot.source_unit);
  event.other_unit = target;
  // A placed shot is put where it started, a detonated one where it has got to.
  event.position = point_of(kind == Kind::shot_placed ? shot.origin : shot.position);
  return event;
}

void record_created(Timeline& timeline, const World& world, u16 slot) {
  TimelineEvent* event = unit_event(timeline, world, Kind::unit_created, slot);
  if (!event) return;
  const Unit& unit = world.units[slot];
  // The fraction left to build, with 16 fraction bits: 0.25 becomes 16384. The clamp keeps it
  // within 0 to 65536.
  event->build_remaining = held<i32>(std::clamp(unit.build_remaining, 0.0f, 1.0f) * 65536);
  if (side_commander(world, unit)) event->flags = event_flag::commander;
  if (event->player == nobody) return;
  TimelinePlayer& owner = note_player(timeline.header, world, event->player);
  // Only the first unit recorded for a player sets the start; `exchange` raises the flag in the
  // same step, so later units leave it alone.
  if (!std::exchange(owner.has_start, true)) owner.start = event->position;
}

// Samples only units in play that have a definition and can move. Buildings appear through their
// events instead.
void sample_units(Timeline& timeline, const World& world, const UnitVisibilityHooks& visibility) {
  for (u32 slot = 1; slot < slot_count(world); ++slot) {
    const Unit* unit = unit_in_play(world, slot);
    const UnitDef* definition = unit ? definition_of(world, *unit) : nullptr;
    if (!definition || !definition->bmcode) continue;
    note_unit_type(timeline.header, world, *unit);
    u8 flags = 0;
    if (!visibility.visible || visibility.visible(visibility.context, static_cast<u16>(slot)))
      flags |= sample_flag::visible;
    if (unit->activation & activation_bit::cloaked) flags |= sample_flag::cloaked;
    if (unit->carried_by != no_unit) flags |= sample_flag::carried;
    if (unit->build_remaining != 0) flags |= sample_flag::unfinished;
    timeline.samples.push_back({tick_of(world), static_cast<u16>(slot), unit->type_index,
                                player_or_nobody(unit->player_id), flags, unit->heading, unit->health,
                                point_of(*unit)});
  }
}

void sample_players(Timeline& timeline, const World& world) {
  // The counters are stored unsigned but read as signed, and a negative one is held at 0: 65535 is
  // -1 and gives 0.
  const auto count = [](u16 counter) { return held<u32>(static_cast<i16>(counter)); };
  for (u8 index = 0; index < most_players; ++index) {
    const Player& player = world.players[index];
    if (!takes_part(player)) continue;
    timeline.player_stats.push_back({tick_of(world), index, count(player.kills), count(player.losses),
                                     count(player.commander_kills), count(player.commander_losses), player.units_owned,
                                     held<i32>(player.metal), held<i32>(player.energy)});
  }
}

}  // namespace

void TimelineRecorder::begin(const World& world, u8 viewer, std::string_view map_name) {
  *this = {};
  TimelineHeader& header = timeline_.header;
  header.map_name = map_name;
  header.map_width = world.map_width;
  header.map_height = world.map_height;
  header.first_tick = header.last_tick = tick_of(world);
  // Has to be set before players are noted, as `note_player` compares each index with it. Out of
  // range becomes `nobody`, and then no player is the viewer.
  header.viewer = player_or_nobody(viewer);
  note_water(header, world);
  // Players who take part are entered here even if they own no unit yet.
  for (u8 index = 0; index < most_players; ++index) {
    if (takes_part(world.players[index])) note_player(header, world, index);
  }
  // Commanders first: players start where they stand.
  for (const bool commanders : {true, false}) {
    for (u32 slot = 1; slot < slot_count(world); ++slot) {
      const Unit* unit = unit_in_play(world, slot);
      // A unit in play matches exactly one of the two passes, so it gets one creation event.
      if (unit && side_commander(world, *unit) == commanders) record_created(timeline_, world, static_cast<u16>(slot));
    }
  }
}

template <class Recording>
void TimelineRecorder::guarded(void* user, Recording record) {
  // `user` is the pointer `event_hooks` put into the hooks, so it must be a recorder.
  TimelineRecorder& recorder = *static_cast<TimelineRecorder*>(user);
  try {
    record(recorder.timeline_);
  } catch (...) {
    // Keeps the first exception and drops later ones. Recording goes on meanwhile, so the timeline
    // may by then lack the event that failed.
    if (!recorder.error_) recorder.error_ = std::current_exception();
  }
}

// The hooks hold the address of this recorder, which must therefore neither move nor go away while
// the match can call them.
sim::match_runtime::EventHooks TimelineRecorder::event_hooks() {
  sim::match_runtime::EventHooks hooks{this};
  hooks.unit_created = [](void* user, World& world, u16 unit) {
    guarded(user, [&](Timeline& timeline) { record_created(timeline, world, unit); });
  };
  hooks.unit_finished = [](void* user, World& world, u16 unit, u16 builder) {
    guarded(user, [&](Timeline& timeline) { unit_event(timeline, world, Kind::unit_finished, unit, builder); });
  };
  hooks.shot_placed = [](void* user, World& world, Projectile& shot, ShotSource source, const FixedVec3* aim,
                         u16 target) {
    guarded(user, [&](Timeline& timeline) {
      TimelineEvent& event = shot_event(timeline, world, Kind::shot_placed, shot, target);
      // A free shot is recorded with no source unit, whatever the projectile says.
      if (source == ShotSource::free) event.unit = 0;
      if (source == ShotSource::burst) event.flags |= event_flag::burst;
      // Without an aim the event lacks the `aimed` flag, which tells a reader that `aim` holds
      // nothing of use.
      if (!aim) return;
      event.flags |= event_flag::aimed;
      event.aim = point_of(*aim);
    });
  };
  hooks.shot_detonated = [](void* user, World& world, Projectile& shot, sim::unit_spawn::Slot* hit) {
    guarded(user, [&](Timeline& timeline) {
      shot_event(timeline, world, Kind::shot_detonated, shot, hit ? hit->legacy.index : u16{0});
    });
  };
  hooks.unit_damaged = [](void* user, World& world, u16 unit, u16 source, i16 amount, u8 kind) {
    guarded(user, [&](Timeline& timeline) {
      TimelineEvent* event = unit_event(timeline, world, Kind::unit_damaged, unit, source);
      if (!event) return;
      // The attacker's slot may be empty by now; the event then keeps its default `other_player`.
      if (const Unit* attacker = unit_in(world, source)) event->other_player = player_or_nobody(attacker->player_id);
      event->amount = amount;
      event->detail = kind;
    });
  };
  hooks.unit_died = [](void* user, World& world, u16 slot, const sim::match_runtime::KillOutcome& outcome,
                       bool elsewhere) {
    guarded(user, [&](Timeline& timeline) {
      TimelineEvent* event = unit_event(timeline, world, Kind::unit_died, slot);
      if (!event) return;
      // Safe to index: `unit_event` returned an event, so the slot holds a unit.
      const Unit& unit = world.units[slot];
      // The killer is taken from the unit's own record of who last attacked it, not from the
      // outcome.
      event->other_unit = slot_of(world, unit.last_attacker);
      event->other_player = player_or_nobody(unit.last_attacker_player);
      event->detail = static_cast<u8>(outcome.kind);
      if (side_commander(world, unit)) event->flags |= event_flag::commander;
      if (elsewhere) event->flags |= event_flag::settled_elsewhere;
    });
  };
  return hooks;
}

void TimelineRecorder::after_tick(const World& world, const UnitVisibilityHooks& visibility) {
  const u32 tick = timeline_.header.last_tick = tick_of(world), first = timeline_.header.first_tick;
  // An empty optional compares less than any tick, so the first call passes; a tick already
  // sampled does not. Intervals count from the first tick: starting at 7, units are sampled at 7,
  // 22 and 37, and players at 7 and 37.
  if (last_sampled_tick_ >= tick || tick % sample_ticks != first % sample_ticks) return;
  last_sampled_tick_ = tick;
  sample_units(timeline_, world, visibility);
  if (tick % stats_ticks == first % stats_ticks) sample_players(timeline_, world);
}

void TimelineRecorder::finish(const World& world, const ReplayVerdict& verdict) {
  if (error_) std::rethrow_exception(error_);
  TimelineHeader& header = timeline_.header;
  header.last_tick = std::max(tick_of(world), header.first_tick);
  timeline_.verdict = verdict;
  // The end is exclusive, one past the last tick; the `min` keeps the addition from wrapping to 0.
  timeline_.end_tick = std::min(header.last_tick, UINT32_MAX - 1) + 1;
  // A replay that failed ends its timeline at that tick, though not before the first: with a last
  // tick of 900 the end is 901, or 600 if it failed at 600. A failed tick of 0 changes nothing.
  if (verdict.failed_tick && verdict.failed_tick < timeline_.end_tick)
    timeline_.end_tick = std::max(verdict.failed_tick, header.first_tick);
}

Timeline TimelineRecorder::take() {
  // Throwing does not clear the error, so `finish` and `take` go on throwing until `begin` resets
  // the recorder.
  if (error_) std::rethrow_exception(error_);
  last_sampled_tick_.reset();
  return std::exchange(timeline_, {});
}

}  // namespace zq::media::director
