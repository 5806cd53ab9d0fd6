// Continuity of plots: of units that want the same place one has come first, and units near each other are looked at
// in their own order.
#include <algorithm>

#include "saves/continuity/blocks.h"
#include "sim/match-runtime/land/land.h"

namespace zq::data::persist::continuity {
namespace {

constexpr const char* unfit = "the saved plot occupants do not fit this match";

struct Occupants {
  std::vector<u16> plots;  // on the ground and in the air
  std::vector<u16> heads;  // of the chain off the grid, then of each bucket
  std::vector<u16> next;   // by unit
  std::vector<u32> stamps;
};

void write_occupants(const Match& match, RuntimeBytesWriter& out) {
  const sim::spatial_state::World& map = match.land->spatial_world;
  out.add(static_cast<u32>(map.plots.size() * 2));
  for (const auto& plot : map.plots) out.add(plot.ground_occupant.index, plot.air_occupant.index);
  out.add(static_cast<u32>(map.buckets.size() + 1), map.off_grid.head.index);
  for (const auto& bucket : map.buckets) out.add(bucket.head.index);
  out.add(static_cast<u32>(map.units.size()));
  for (const auto& unit : map.units) out.add(unit.next.index);
  for (const auto& unit : map.units) out.add(unit.footprint_stamp);
}

// Every unit is in one chain at most, and so no chain is a ring.
void check(const Occupants& saved) {
  for (const auto* numbers : {&saved.plots, &saved.heads, &saved.next}) {
    for (const u16 unit : *numbers) need(unit < saved.next.size(), unfit);
  }
  std::vector<bool> chained(saved.next.size());
  for (const u16 head : saved.heads) {
    for (u16 unit = head; unit; unit = saved.next[unit]) {
      need(!chained[unit], unfit);
      chained[unit] = true;
    }
  }
}

// The chains hold those who stand by themselves, all of them. Not so when a unit could not be restored.
bool chains_hold_the_units(const Match& match, const Occupants& saved) {
  std::vector<bool> chained(saved.next.size());
  for (const u16 head : saved.heads) {
    for (u16 unit = head; unit; unit = saved.next[unit]) chained[unit] = true;
  }
  return std::ranges::all_of(match.state.units, [&](const Unit& unit) {
    return chained[unit.index] == (unit.type_index != 0 && unit.carried_by == no_unit);
  });
}

void restore(Match& match, const Occupants& saved) {
  sim::spatial_state::World& map = match.land->spatial_world;
  need(saved.plots.size() == map.plots.size() * 2 && saved.heads.size() == map.buckets.size() + 1 &&
           saved.next.size() == map.units.size(),
       unfit);
  if (!chains_hold_the_units(match, saved)) return;
  // What a factory was building is in no chain, and may be gone all the same.
  const auto known = [&](u16 unit) { return UnitRef{lives(match, unit) ? unit : u16{0}}; };
  for (std::size_t i = 0; i < map.plots.size(); ++i) {
    map.plots[i].ground_occupant = known(saved.plots[2 * i]);
    map.plots[i].air_occupant = known(saved.plots[2 * i + 1]);
  }
  for (std::size_t i = 0; i < map.units.size(); ++i) {
    map.units[i].next = {saved.next[i]};
    map.units[i].footprint_stamp = saved.stamps[i];
  }
  // A unit changes its bucket only with its plots, so it may be in another one than its place would give it.
  for (std::size_t i = 0; i < saved.heads.size(); ++i) {
    const bool on_grid = i != 0;
    (on_grid ? map.buckets[i - 1] : map.off_grid).head = {saved.heads[i]};
    for (u16 unit = saved.heads[i]; unit; unit = saved.next[unit]) {
      auto& record = map.units[unit];
      record.in_bucket = 1, record.bucket_on_grid = on_grid, record.bucket = on_grid ? i - 1 : 0;
    }
  }
  map.changes_overflowed = true;
}

Restoration read_occupants(Bytes bytes, const MatchOutline& outline) {
  RuntimeBytesReader in{bytes, unfit};
  Occupants saved;
  for (auto* numbers : {&saved.plots, &saved.heads, &saved.next}) {
    numbers->resize(read_count(in, sizeof(u16), unfit));
    for (u16& unit : *numbers) in.read(unit);
  }
  saved.stamps.resize(saved.next.size());
  for (u32& stamp : saved.stamps) in.read(stamp);
  in.expect_end(unfit);
  need(outline.holds(static_cast<u32>(saved.next.size()) - 1), unfit);
  check(saved);
  return [saved = std::move(saved)](Match& match) { restore(match, saved); };
}

}  // namespace

const Block plot_occupants{"Plot Occupants", write_occupants, read_occupants};

}  // namespace zq::data::persist::continuity
