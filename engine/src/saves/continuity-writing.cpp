// Continuity, as it is written. Each block is told by its name in the account.
#include <algorithm>
#include <stdexcept>

#include "data/persist/bank.h"
#include "data/persist/persist-records.h"
#include "formats/cob.h"
#include "saves/continuity/blocks.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/land/wind.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::data::persist {
namespace {

using sim::match_runtime::Match;

// Writes the continuity of a match as named blocks of bytes into one account of a bank; the match
// itself is only read. Each builder returns the bytes of one block, and save_write_continuity
// stores them under the name by which the reader looks them up. Where the number of records is not
// known beforehand, they are gathered in a second writer and the count is put in front afterwards.
// Fields are read back by position alone, so a change of order or width here needs the same change
// in the reader.
constexpr u32 stream_version = 1, script_version = 2;

void put(Bank& bank, const char* name, const RuntimeBytesWriter& out) { bank_put_blob(bank, name, out.bytes); }

RuntimeBytesWriter random_streams(const Match& match) {
  RuntimeBytesWriter out;
  out.add(match.random.word, match.random_lcg);
  return out;
}

RuntimeBytesWriter wind(const sim::world_environment::WindState& w) {
  RuntimeBytesWriter out;
  // Heading and changed are widened to words, which makes twelve words or 48 bytes, the only size
  // that the reader accepts.
  out.add(w.x, w.y, w.z, w.next_change, w.strength_divisor, u32{w.heading}, w.speed, w.strength, u32{w.changed},
          w.min_speed, w.max_speed, w.now);
  return out;
}

RuntimeBytesWriter order_issue_ticks(const Match& match) {
  // The visitor is a function without captures, so the bytes and both counters travel through its
  // user pointer.
  struct Ticks {
    RuntimeBytesWriter out;
    u32 total = 0, place = 0;
  } ticks;
  const auto visit = [](void* user, const SavedOrder* order, const SavedGoal*) {
    Ticks& to = *static_cast<Ticks*>(user);
    // The place counts the orders of one unit, while total runs on over all units. A unit 5 with
    // three orders gives the places 0, 1 and 2.
    to.out.add(order->unit, u16{0}, to.place++, order->issue_tick);
    ++to.total;
  };
  // Numbers start at 1, as 0 means no unit and the reader refuses it.
  for (u32 unit = 1; unit < match.world.unit_count; ++unit) {
    // Without this reset the places would run on from the unit before.
    ticks.place = 0;
    if (match.world.units[unit].type_index) visit_saved_orders(match, static_cast<u16>(unit), visit, &ticks);
  }
  RuntimeBytesWriter out;
  out.add(ticks.total);
  out.add_bytes(ticks.out.bytes);
  return out;
}

RuntimeBytesWriter player_unit_totals(const World& world) {
  const auto players = std::span{world.players}.first(player_count);
  RuntimeBytesWriter out;
  // Counts by the same test that the loop uses to skip players; the reader refuses a count that
  // does not match the records.
  out.add(static_cast<u32>(std::ranges::count_if(players, [](const Player& p) { return p.active != 0; })));
  for (const Player& p : players) {
    if (!p.active) continue;
    // The zero byte after the player keeps the record at 32 bytes.
    out.add(p.player_id, u8{0}, p.units_owned, p.units_created, p.metal_storage, p.energy_storage);
    out.add(p.metal_produced, p.metal_requested, p.energy_produced, p.energy_requested);
  }
  return out;
}

RuntimeBytesWriter navigation_routes(const Match& match) {
  RuntimeBytesWriter routes;
  u32 count = 0;
  for (u32 unit = 1; unit < match.world.unit_count; ++unit) {
    const auto& runtime = match.movement->ground_runtimes[unit];
    if (!runtime || runtime->mirrored) continue;
    const auto& way = runtime->navigation;
    // The reader refuses such a route, so it is better to fail while saving than to leave a game
    // that cannot be loaded.
    if (way.point_count > way.points.size()) throw std::runtime_error("the match's navigation route cannot be saved");
    routes.add(static_cast<u16>(unit), way.nav_flags, static_cast<u8>(way.point_count), way.search_tick);
    // Writes every place, including those past point_count, to fill the fixed 88 bytes of a
    // record.
    for (const auto& point : way.points) routes.add(point.x, point.z);
    ++count;
  }
  RuntimeBytesWriter out;
  out.add(count);
  out.add_bytes(routes.bytes);
  return out;
}

RuntimeBytesWriter player_sightings(const Match& match) {
  RuntimeBytesWriter out;
  out.add(player_count);
  // Every player gets a record, even one who has seen nothing, so the count in front is known at
  // once.
  for (u32 player = 0; player < player_count; ++player) {
    const auto& seen = match.knowledge->sightings[player];
    // The counts are stored in 16 bits: 65536 would be written as 0, and the units after it would
    // be read as the next record.
    if (seen.sighted_count > 0xFFFF || seen.contact_count > 0xFFFF) {
      throw std::runtime_error("the match's player sighting count cannot be saved");
    }
    out.add(static_cast<u8>(player), u8{seen.targeting_facility}, static_cast<u16>(seen.sighted_count),
            static_cast<u16>(seen.contact_count), u16{0}, seen.refresh_tick);
    for (const u16 unit : seen.sighted_units()) out.add(unit);
    for (const u16 unit : seen.contact_units()) out.add(unit);
  }
  return out;
}

RuntimeBytesWriter movement_maps(const Match& match) {
  // Gathers the classes in use by ground units first, then those that only have a map. Each key is
  // taken once, because the reader refuses duplicates, and a unit with class 0 adds none.
  std::vector<u64> keys;
  for (const auto& runtime : match.movement->ground_runtimes) {
    const u64 key = runtime ? runtime->movement_class : 0;
    if (key && std::ranges::find(keys, key) == keys.end()) keys.push_back(key);
  }
  // The maps of classes that nobody uses yet have their history, too.
  for (const auto& kept : match.routes->movement_class_maps) {
    if (kept.map && std::ranges::find(keys, kept.key) == keys.end()) keys.push_back(kept.key);
  }
  RuntimeBytesWriter out;
  out.add(stream_version, static_cast<u32>(keys.size()));
  for (const u64 key : keys) {
    const auto* map = movement_map(match, key);
    // A class can come from a unit without having a map, and its record could not be written.
    if (!map) throw std::runtime_error("a saved movement class has no occupancy map");
    out.add(static_cast<u32>(key), map->threshold, map->width, map->height, static_cast<u32>(map->cells.size()));
    for (const u32 cells : map->cells) out.add(cells);
  }
  return out;
}

// By which the maps are known.
RuntimeBytesWriter movement_classes(const Match& match) {
  // One word for each type in the order of the type table, without a count.
  RuntimeBytesWriter out;
  for (const auto& type : match.inputs.type_fields) out.add(static_cast<u32>(type.movement_class));
  return out;
}

// The counterpart of read_clocks. The context clocks are always written in full; only the axes may
// be left out.
void add_clocks(RuntimeBytesWriter& out, const sim::script_vm::ClockState& clocks) {
  for (const u8 gait : clocks.context_gait) out.add(gait);
  for (const u8 release : clocks.context_release) out.add(release);
  for (const u32 fraction : clocks.context_fraction) out.add(fraction);
  // Clocks that nothing has set are left out: with those of thousands of units the block would be too large to load.
  const bool any_set = std::ranges::any_of(clocks.axes, [](const auto& axis) {
    return axis.move_gait || axis.turn_gait || axis.move_fraction || axis.turn_fraction;
  });
  // One axis that is set brings all of them into the block, since an axis is known only by its
  // position. Otherwise the count is 0 and the record ends here.
  out.add(any_set ? static_cast<u32>(clocks.axes.size()) : 0);
  if (!any_set) return;
  for (const auto& axis : clocks.axes) {
    out.add(axis.move_gait, axis.turn_gait, axis.move_release, axis.turn_release, axis.move_fraction,
            axis.turn_fraction);
  }
}

RuntimeBytesWriter script_continuity(const Match& match) {
  RuntimeBytesWriter records;
  u32 count = 0;
  for (u32 unit = 1; unit < match.world.unit_count; ++unit) {
    const auto* instance = match.instance(static_cast<u16>(unit));
    if (!instance || !instance->script) continue;
    const auto& vm = instance->script->vm;
    records.add(static_cast<u16>(unit), instance->script->program->identity);
    for (const auto& binding : vm.return_callback_bindings()) {
      // Only tags 1 to 3 can be saved. 0 is taken for a weapon without a callback, so a live
      // callback with that tag would be lost on loading.
      if (binding.has_callback && (binding.callback_tag < 1 || binding.callback_tag > 3)) {
        throw std::runtime_error("a live script callback has no supported save binding");
      }
      records.add(binding.has_callback ? binding.callback_tag : 0);
    }
    add_clocks(records, vm.clock_state());
    ++count;
  }
  RuntimeBytesWriter out;
  out.add(script_version, count);
  out.add_bytes(records.bytes);
  return out;
}

RuntimeBytesWriter projectile_pool(const World& world) {
  // A negative count is saved as an empty pool, which still has its version and count and so is
  // not taken for a missing block.
  const i32 count = std::max(world.projectile_count, 0);
  RuntimeBytesWriter out;
  out.add(stream_version, count);
  for (i32 i = 0; i < count; ++i) {
    const ProjectileImage image = encode_projectile(world.projectiles[i]);
    // The image is stored byte for byte, and its size is what the reader divides by to check the
    // count.
    out.add_bytes({reinterpret_cast<const u8*>(&image), sizeof image});
  }
  return out;
}

void put(Bank& bank, const continuity::Block& block, const Match& match) {
  // A block of this kind writes its own bytes and carries its own name, which the reader uses to
  // find it again.
  RuntimeBytesWriter out;
  block.write(match, out);
  put(bank, block.name, out);
}

}  // namespace

void save_write_continuity(const Match& match, Bank& bank) {
  // Comes before the puts, which name only a block and not the account it belongs to.
  bank_open_account(bank, "RuntimeContinuity");
  bank_set_int(bank, "Version", 1);
  put(bank, "Random Streams", random_streams(match));
  put(bank, "Wind Scheduler", wind(match.weather->wind));
  put(bank, "Order Issue Ticks", order_issue_ticks(match));
  put(bank, "Player Unit Totals", player_unit_totals(match.world));
  put(bank, "Navigation Routes", navigation_routes(match));
  put(bank, "Player Sightings", player_sightings(match));
  put(bank, continuity::computer_players, match);
  put(bank, continuity::path_search_jobs, match);
  put(bank, continuity::weapon_sweep_cursors, match);
  put(bank, "Movement Map Projection", movement_maps(match));
  put(bank, "Movement Classes", movement_classes(match));
  put(bank, "Script Continuity", script_continuity(match));
  put(bank, "Projectile Pool", projectile_pool(match.world));
  // The reader skips the additions when this number differs from its own, so it has to change with
  // the layout of any of them.
  bank_set_int(bank, "Additions Version", continuity::additions_version);
  for (const continuity::Block* block : continuity::additions) put(bank, *block, match);
}

}  // namespace zq::data::persist
