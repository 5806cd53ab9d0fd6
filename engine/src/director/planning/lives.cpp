/*
 * Sorts a timeline's flat events and samples into lives, one for each stay of a unit in a slot,
 * since a slot can be used again. The steps of `find_lives` depend on their order: the walk gives
 * events and samples their lives, the grouping lays the samples out side by side for each life,
 * and the lists are then built from the results. The queries at the end read those grouped samples
 * and fall back on a life's first or last point where no sample applies.
 */
#include "director/planning/lives.h"

namespace zq::media::director::planning {
namespace {

using EventKind = TimelineEventKind;

constexpr i64 reach_beyond_build_distance = 96;

class LifeFinder {
 public:
  // One entry for each value that a 16-bit slot number can have, so indexing by slot needs no
  // check.
  explicit LifeFinder(Analysis& analysis) : a_(analysis), current_(UINT16_MAX + 1, no_life) {}

  EventLives take(const TimelineEvent& event) {
    const auto begin = [&] {
      return start_life(event.unit, event.type, event.player, event.tick, event.position,
                        event.flags & event_flag::commander);
    };
    // A creation begins a new life even if the slot still has one, and takes the slot over. Slot 0
    // means no unit.
    if (event.kind == EventKind::unit_created) return {event.unit ? begin() : no_life};

    const bool shot = event.kind == EventKind::shot_placed || event.kind == EventKind::shot_detonated;
    i32 own = life_in(event.unit, event.tick);
    // A unit first met in some other event gets its life here. Shots are left out, because one can
    // land after the unit that fired it has died, and would bring that unit back to life.
    if (own == no_life && event.unit && !shot) own = begin();
    if (own != no_life && event.kind == EventKind::unit_died) {
      Life& life = a_.lives[own];
      // A second death event in the same tick still finds this life, but must not move its end or
      // its last point.
      if (life.end_tick == never) {
        life.end_tick = event.tick;
        life.last_point = ground_of(event.position);
      }
      // A life that began with a sample was not marked as a commander's, so its death may be the
      // first to tell.
      life.commander |= (event.flags & event_flag::commander) != 0;
    }
    return {own, life_in(event.other_unit, event.tick)};
  }

  i32 take(const UnitSample& sample) {
    const i32 life = current_[sample.unit];
    // The end must be later than the sample, whereas `life_in` also accepts the same tick. After a
    // death at tick 500, an event of tick 500 still belongs to the old life, but a sample of tick
    // 500 begins a new one, as does a change of type.
    if (life != no_life && a_.lives[life].end_tick > sample.tick && a_.lives[life].type == sample.type) return life;
    return start_life(sample.unit, sample.type, sample.owner, sample.tick, sample.position, false);
  }

 private:
  // Things still happen to a unit in the tick of its death.
  i32 life_in(u16 slot, u32 tick) const {
    const i32 life = slot ? current_[slot] : no_life;
    return life != no_life && a_.lives[life].end_tick >= tick ? life : no_life;
  }

  i32 start_life(u16 unit, u16 type_id, u8 side, u32 tick, WorldPoint place, bool commander) {
    Life& life = a_.lives.emplace_back();
    life.unit = unit;
    life.type = type_id;
    life.side = side;
    life.commander = commander;
    life.start_tick = tick;
    life.first_point = life.last_point = ground_of(place);
    // A type that isn't known leaves the defaults of `Life` in place.
    if (const TimelineUnitType* type = type_id < a_.unit_types.size() ? a_.unit_types[type_id] : nullptr) {
      life.mobile = type->mobile;
      life.armed = std::ranges::any_of(type->weapons, std::identity{});
      life.builder = type->builder;
      life.factory = type->builder && !type->mobile;
      // The cost and the damage are at least 1, because the weight of a hit multiplies by the one
      // and divides by the other.
      life.metal_cost = std::max(type->metal_cost, 1u);
      life.max_damage = std::max(type->max_damage, 1);
      life.reach = type->build_distance + reach_beyond_build_distance;
    }
    return current_[unit] = static_cast<i32>(a_.lives.size() - 1);
  }

  Analysis& a_;
  std::vector<i32> current_;  // by slot
};

// A tick's events come before its samples.
void walk_records(Analysis& a) {
  const Timeline& timeline = *a.timeline;
  a.event_lives.resize(timeline.events.size());
  a.sample_life.assign(timeline.samples.size(), no_life);
  LifeFinder finder{a};
  // Both orders have to run by tick, as this iterator only moves forward.
  auto sample = a.sample_order.begin();
  const auto take_samples_before = [&](u32 tick) {
    for (; sample != a.sample_order.end() && timeline.samples[*sample].tick < tick; ++sample)
      a.sample_life[*sample] = finder.take(timeline.samples[*sample]);
  };
  for (const u32 event : a.event_order) {
    take_samples_before(timeline.events[event].tick);
    a.event_lives[event] = finder.take(timeline.events[event]);
  }
  // Takes the samples from the last event's tick onwards.
  take_samples_before(never);
}

void group_samples(Analysis& a) {
  // A counting sort: count the samples of each life, turn the counts into offsets, then put each
  // sample in its place. Counts of 3, 0 and 2 give offsets 0, 3 and 3 and a total of 5. The walk
  // has given each of these samples a life, so the index is valid.
  for (const u32 sample : a.sample_order) ++a.lives[a.sample_life[sample]].sample_count;
  u32 total = 0;
  for (Life& life : a.lives) {
    life.first_sample = total;
    total += std::exchange(life.sample_count, 0);
  }
  a.life_samples.resize(total);
  for (const u32 sample : a.sample_order) {
    Life& life = a.lives[a.sample_life[sample]];
    const UnitSample& taken = a.timeline->samples[sample];
    // `sample_count` was reset to zero and now serves as the write position, ending at the full
    // count again. Samples of one life keep their tick order, which the binary search in
    // `latest_sample` needs.
    a.life_samples[life.first_sample + life.sample_count++] = {taken.tick, ground_of(taken.position), taken.flags};
  }
}

void list_by_player(Analysis& a) {
  for (u32 index = 0; index < a.lives.size(); ++index) {
    const Life& life = a.lives[index];
    // The lists are arrays by player, so a side outside their range is passed over.
    if (life.side >= most_players) continue;
    if (life.commander) a.commanders[life.side].push_back(index);
    if (!life.mobile) a.structures[life.side].push_back(index);
    if (life.mobile && life.builder && !life.commander) a.builders[life.side].push_back(index);
  }
}

// Going by `event_order` puts both lists in order of tick.
void list_what_was_built(Analysis& a) {
  std::vector<u32> made(a.lives.size());
  for (const u32 index : a.event_order) {
    const TimelineEvent& event = a.timeline->events[index];
    const auto [unit, builder] = a.event_lives[index];
    if (unit == no_life) continue;
    const Point point = ground_of(event.position);
    if (event.kind == EventKind::unit_created && event.player < most_players)
      a.creations[event.player].push_back({event.tick, static_cast<u32>(unit), point});
    // Only mobile units finished by a factory are productions. `made` numbers each factory's
    // products from 0.
    if (event.kind == EventKind::unit_finished && a.lives[unit].mobile && builder != no_life &&
        a.lives[builder].factory)
      a.productions.push_back({event.tick, static_cast<u32>(builder), static_cast<u32>(unit), made[builder]++, point});
  }
}

// At or before the tick; null when there is none.
const LifeSample* latest_sample(const Analysis& a, u32 life, u32 tick) {
  const auto own = std::span{a.life_samples}.subspan(a.lives[life].first_sample, a.lives[life].sample_count);
  // Finds the first sample after the tick, so the one before it is the answer. With samples at 10,
  // 20 and 30, tick 20 gives the second and tick 5 gives null.
  const auto after = std::ranges::upper_bound(own, tick, {}, &LifeSample::tick);
  return after == own.begin() ? nullptr : &after[-1];
}

}  // namespace

void find_lives(Analysis& a) {
  walk_records(a);
  group_samples(a);
  list_by_player(a);
  list_what_was_built(a);
}

Point ground_point(const Analysis& a, u32 life, u32 tick) {
  // From its end on, a life stays at the place of its death.
  if (tick >= a.lives[life].end_tick) return a.lives[life].last_point;
  const LifeSample* sample = latest_sample(a, life, tick);
  return sample ? sample->point : a.lives[life].first_point;
}

bool drawn(const Analysis& a, u32 life, u32 tick) {
  const LifeSample* sample = latest_sample(a, life, tick);
  // A unit without a sample so far counts as drawn. Otherwise it must be visible and not cloaked.
  return !sample || (sample->flags & (sample_flag::visible | sample_flag::cloaked)) == sample_flag::visible;
}

bool framable(const Analysis& a, i64 life, u32 tick) {
  // The range is tested first, so callers may pass `no_life` or another index that isn't valid.
  return life >= 0 && life < std::ssize(a.lives) && alive(a.lives[life], tick) &&
         drawn(a, static_cast<u32>(life), tick);
}

std::optional<u32> commander_life(const Analysis& a, i32 player, u32 tick) {
  if (player < 0 || player >= most_players) return {};
  for (const u32 life : a.commanders[player]) {
    if (alive(a.lives[life], tick)) return life;
  }
  return {};
}

}  // namespace zq::media::director::planning
