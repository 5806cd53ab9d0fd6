// Continuity, as it is written. Each block is told by its name in the account.
#include <algorithm>
#include <stdexcept>

#include "data/persist/bank.h"
#include "data/persist/byte-stream.h"
#include "data/persist/continuity.h"
#include "data/persist/free-records.h"
#include "data/persist/persist-records.h"
#include "formats/cob.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/queue-walk.h"
#include "sim/match-runtime/unit-instance.h"
#include "sim/orders/ground-runtime.h"
#include "sim/rules/ai.h"
#include "sim/rules/feature-runtime.h"

namespace zq::data::persist {
namespace {

using sim::match_runtime::Match;

// Five blocks open with stream_version: computer players, path search jobs, sweep cursors,
// movement maps and projectiles. Raising it for one raises it for all five. Only the script block
// carries script_version.
constexpr u32 stream_version = 1, script_version = 2;

void put(Bank& bank, const char* name, const RuntimeBytesWriter& out) { bank_put_blob(bank, name, out.bytes); }

RuntimeBytesWriter random_streams(const Match& match) {
  RuntimeBytesWriter out;
  out.add(match.random.word, match.random_lcg);
  return out;
}

RuntimeBytesWriter wind(const sim::world_environment::WindState& w) {
  RuntimeBytesWriter out;
  // The heading and the changed flag are widened to u32, so a reader has to take them at that
  // width and not at that of the fields.
  out.add(w.x, w.y, w.z, w.next_change, w.strength_divisor, u32{w.heading}, w.speed, w.strength, u32{w.changed},
          w.min_speed, w.max_speed, w.now);
  return out;
}

// The total stands first in the block but is known only after the walk, so the records gather in a
// writer of their own and are added behind it.
RuntimeBytesWriter order_issue_ticks(const Match& match) {
  struct Ticks {
    RuntimeBytesWriter out;
    u32 total = 0, place = 0;
  } ticks;
  const auto visit = [](void* user, const SavedOrder* order, const SavedGoal*) {
    Ticks& to = *static_cast<Ticks*>(user);
    to.out.add(order->unit, u16{0}, to.place++, order->issue_tick);
    ++to.total;
  };
  // Number 0 stands for no unit, so this and the other loops over unit numbers start at 1.
  // unit_count is one past the last.
  for (u32 unit = 1; unit < match.world.unit_count; ++unit) {
    // Places start again at 0 for each unit while the total runs on: two orders of unit 3 and one
    // of unit 5 give places 0, 1 and 0, and a total of 3.
    ticks.place = 0;
    if (match.world.units[unit].type_index) match.visit_saved_orders(static_cast<u16>(unit), visit, &ticks);
  }
  RuntimeBytesWriter out;
  out.add(ticks.total);
  out.add_bytes(ticks.out.bytes);
  return out;
}

// No count goes in front, so the end of the block is the only sign that the records are over.
RuntimeBytesWriter order_details(const Match& match) {
  RuntimeBytesWriter out;
  for (u32 unit = 1; unit < match.world.unit_count; ++unit) {
    const auto& queue = match.unit_views[unit].queue;
    // Counts on from the primary queue into the secondary: two orders in the first and one in the
    // second get 0, 1 and 2.
    u32 place = 0;
    for (const auto* head : {queue.primary, queue.secondary}) {
      sim::match_runtime::walk_queue(head, [&](const sim::simulation_state::Order& order) {
        const auto* o = match.runtime_order(&order);
        // An order without a runtime record is passed over before place is raised, so the places
        // number only the orders that are written.
        if (!o) return true;
        out.add(static_cast<u16>(unit), place++);
        for (const FixedVec3& point : {o->position, o->origin}) out.add(point.x, point.y, point.z);
        out.add(o->anchor_x, o->anchor_z, o->leash_centre[0], o->leash_centre[1], o->parameter, o->work_counter,
                o->work_type, o->parameter2, o->work_count, o->leash, o->work_progress, o->build_pad, o->build_facing);
        return true;
      });
    }
  }
  return out;
}

// An order keeps its goal after the unit has arrived. Sent there again, the unit would arrive a second time.
RuntimeBytesWriter dropped_goals(const Match& match) {
  RuntimeBytesWriter out;
  for (u32 unit = 1; unit < match.world.unit_count; ++unit) {
    const auto* order = match.runtime_order(match.unit_views[unit].queue.primary);
    // Only the head of the primary queue is looked at, and an order with neither kind of goal has
    // nothing to drop.
    if (!order || (!order->goal && !order->air_goal.kind)) continue;
    const auto& ground = match.ground_runtimes[unit];
    // Compares addresses, not contents: a goal is followed only while the unit's driver points at
    // the one this very order holds. The ground goal goes before the air goal, and without a
    // ground runtime it counts as dropped.
    const bool followed = order->goal ? ground && ground->navigation.goal == order->goal.get()
                                      : match.air_drivers[unit].goal == &order->air_goal;
    if (!followed) out.add(static_cast<u16>(unit));
  }
  return out;
}

RuntimeBytesWriter player_unit_totals(const World& world) {
  const auto players = std::span{world.players}.first(player_count);
  RuntimeBytesWriter out;
  // Has to use the same test as the loop below, or the count would not match the records after it.
  // With players 0, 1 and 4 active it is 3.
  out.add(static_cast<u32>(std::ranges::count_if(players, [](const Player& p) { return p.active != 0; })));
  for (const Player& p : players) {
    if (!p.active) continue;
    out.add(p.player_id, u8{0}, p.units_owned, p.units_created, p.metal_storage, p.energy_storage);
    out.add(p.metal_produced, p.metal_requested, p.energy_produced, p.energy_requested);
  }
  return out;
}

RuntimeBytesWriter navigation_routes(const Match& match) {
  RuntimeBytesWriter routes;
  u32 count = 0;
  for (u32 unit = 1; unit < match.world.unit_count; ++unit) {
    const auto& runtime = match.ground_runtimes[unit];
    // Units without a ground runtime and mirrored ones get no record, which is why the count is
    // taken along the way and put in front at the end.
    if (!runtime || runtime->mirrored) continue;
    const auto& way = runtime->navigation;
    // A route may not claim more points than it has slots. One that does stops the save before its
    // record is begun.
    if (way.point_count > way.points.size()) throw std::runtime_error("the match's navigation route cannot be saved");
    routes.add(static_cast<u16>(unit), way.nav_flags, static_cast<u8>(way.point_count), way.search_tick);
    // Every slot is written, also those past point_count, so the length of a record does not hang
    // on how many points are in use.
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
  for (u32 player = 0; player < player_count; ++player) {
    const auto& seen = match.sightings[player];
    // The counts are written as u16. 65535 still fits, but 65536 would come out as 0, and a reader
    // would take the ids that follow for the next player's header.
    if (seen.sighted_count > 0xFFFF || seen.contact_count > 0xFFFF) {
      throw std::runtime_error("the match's player sighting count cannot be saved");
    }
    out.add(static_cast<u8>(player), u8{seen.targeting_facility}, static_cast<u16>(seen.sighted_count),
            static_cast<u16>(seen.contact_count), u16{0}, seen.refresh_tick);
    // Sighted units first, then contacts, with nothing between them: only the two counts above
    // part the lists.
    for (const u16 unit : seen.sighted_units()) out.add(unit);
    for (const u16 unit : seen.contact_units()) out.add(unit);
  }
  return out;
}

void add_task(RuntimeBytesWriter& out, const sim::ai::ComputerTask& t) {
  out.add(u32{static_cast<u8>(t.kind)}, t.squad, t.next_due, t.minimum_group, t.wave_size, t.spread, t.other_squad,
          u32{t.attacking});
  for (const FixedVec3& point : {t.best_point, t.probe_point, t.step}) out.add(point.x, point.y, point.z);
  out.add(t.best_weight);
}

// The leading byte is 1 for a filled table and 0 for an empty one. It does not tell the length, so
// a reader has to know from elsewhere how many values follow.
template <class Value>
void add_table(RuntimeBytesWriter& out, const std::vector<Value>& table) {
  out.add(u8{!table.empty()});
  for (const Value value : table) out.add(value);
}

void add_computer(RuntimeBytesWriter& out, const sim::ai::ComputerPlayer& p) {
  out.add(u8{p.active}, p.player, p.sort_countdown, p.hold_builds_until);
  for (const auto& task : p.tasks) add_task(out, task);
  const auto& known = p.knowledge;
  out.add(known.builders, known.base.x, known.base.y, known.base.z, p.search_radius);
  for (const auto& grid : {p.grid_a, p.grid_b}) {
    out.add(grid.spacing_x, grid.spacing_z, grid.offset_x, grid.offset_z, grid.margin);
  }
  add_table(out, known.owned);
  add_table(out, known.threat);
  add_table(out, known.build_weight);
  add_table(out, known.weight_set);
  add_table(out, known.limit);
  add_table(out, known.limit_set);
  // Unlike the tables above, the spots carry their number with them.
  out.add(static_cast<u32>(p.metal_spots.size()));
  for (const auto& spot : p.metal_spots) out.add(spot.column, spot.row);
}

RuntimeBytesWriter computer_players(const sim::ai::ComputerPlayers* computers) {
  RuntimeBytesWriter out;
  out.add(stream_version);
  if (!computers || !computers->initialized) {
    // Missing and uninitialized computer players look the same in the block. The four fields have
    // the types of the header below, so it can be read before it is known whether players follow;
    // here none do.
    out.add(u8{0}, u32{0}, u8{0}, u8{0});
    return out;
  }
  out.add(u8{1}, static_cast<u32>(computers->types.size()), u8{computers->no_downloadable_types}, u8{computers->plan});
  for (const auto& player : computers->players) add_computer(out, player);
  return out;
}

// What each player thinks of each type. It is worked out anew only now and then, by chance.
RuntimeBytesWriter strategic_scores(const Match& match) {
  RuntimeBytesWriter out;
  for (const auto& strategy : match.strategic_refresh) {
    out.add(static_cast<u32>(strategy.scores.size()));
    for (const auto& score : strategy.scores) out.add(score.attack, score.economy, score.cost);
  }
  return out;
}

// Units know their squad, but not their place in it, and computer players give orders down the line.
RuntimeBytesWriter squad_members(const Match& match) {
  RuntimeBytesWriter out;
  for (u8 player = 0; player < player_count; ++player) {
    for (const auto& [squad, members] : match.squads[player]) {
      // The player is repeated for each squad. A player without squads leaves no trace, while a
      // squad without members is still written, with a count of 0.
      out.add(player, squad, static_cast<u32>(members.size()));
      for (const u16 unit : members) out.add(unit);
    }
  }
  return out;
}

RuntimeBytesWriter remembered_sight(const sim::visibility_state::EyeballMemory& memory) {
  RuntimeBytesWriter out;
  // Only the first memory.count slots go out, and the length of the block is all that tells how
  // many there were. first() needs a count from 0 up to the number of slots.
  for (const auto& [s, expiry_tick] : std::span{memory.slots}.first(static_cast<std::size_t>(memory.count))) {
    out.add(s.player, s.column, s.row, s.range, s.eye_height, s.level, s.x, s.y, s.z, expiry_tick);
  }
  return out;
}

RuntimeBytesWriter kill_board(const World& world) {
  RuntimeBytesWriter out;
  // Inactive players are written too, unlike in the unit totals, so a row's position in the block
  // is enough to tell whose it is.
  for (const Player& p : std::span{world.players}.first(player_count)) {
    out.add(p.commander_kills, p.commander_losses, p.board_rank);
  }
  return out;
}

RuntimeBytesWriter path_search_jobs(const sim::ground_orders::SearchPlayerJobState& jobs) {
  RuntimeBytesWriter out;
  // None of the lists below has its length written. A change in their size or order shifts
  // everything after it, and only the version in front can tell a reader so.
  out.add(stream_version, jobs.current_player);
  for (const u32 word : jobs.unit_cursor) out.add(word);
  for (const i32 word : jobs.credit) out.add(word);
  for (const i32 word : jobs.picks) out.add(word);
  for (const i32 word : jobs.heuristic_scale) out.add(word);
  out.add(jobs.tick_count, jobs.budget, jobs.base_scale, jobs.last_cost, jobs.job_scale);
  return out;
}

RuntimeBytesWriter weapon_sweep_cursors(const Match& match) {
  RuntimeBytesWriter out;
  out.add(stream_version);
  for (const u16 cursor : match.sweep_cursors) out.add(cursor);
  return out;
}

RuntimeBytesWriter movement_maps(const Match& match) {
  std::vector<u64> keys;
  for (const auto& runtime : match.ground_runtimes) {
    // A missing runtime counts as class 0, and class 0 is not gathered from units.
    const u64 key = runtime ? runtime->movement_class : 0;
    // Each class is listed once, in the order in which it turns up. Units of classes 7, 7 and 9,
    // then kept maps for 9 and 4, give 7, 9, 4.
    if (key && std::ranges::find(keys, key) == keys.end()) keys.push_back(key);
  }
  // The maps of classes that nobody uses yet have their history, too.
  for (const auto& kept : match.movement_class_maps) {
    if (kept.map && std::ranges::find(keys, kept.key) == keys.end()) keys.push_back(kept.key);
  }
  RuntimeBytesWriter out;
  out.add(stream_version, static_cast<u32>(keys.size()));
  for (const u64 key : keys) {
    const auto* map = match.movement_map(key);
    // The header has already counted this key, so a class without a map cannot just be skipped
    // here.
    if (!map) throw std::runtime_error("a saved movement class has no occupancy map");
    out.add(static_cast<u32>(key), map->threshold, map->width, map->height, static_cast<u32>(map->cells.size()));
    for (const u32 cells : map->cells) out.add(cells);
  }
  return out;
}

void add_clocks(RuntimeBytesWriter& out, const sim::script_vm::ClockState& clocks) {
  for (const u8 gait : clocks.context_gait) out.add(gait);
  for (const u8 release : clocks.context_release) out.add(release);
  for (const u32 fraction : clocks.context_fraction) out.add(fraction);
  out.add(static_cast<u32>(clocks.axes.size()));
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
    // The program's identity goes with the clocks, so a reader can tell whether they belong to the
    // script that the unit has now.
    records.add(static_cast<u16>(unit), instance->script->program->identity);
    for (const auto& binding : vm.return_callback_bindings()) {
      // The stream says 0 for no callback, so a callback with tag 0 could not be told from none.
      // Tags above 3 are refused as well, and the throw gives up the save rather than lose a
      // callback.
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
  // A negative count is taken as 0, which leaves a block with just its header.
  const i32 count = std::max(world.projectile_count, 0);
  RuntimeBytesWriter out;
  out.add(stream_version, count);
  for (i32 i = 0; i < count; ++i) {
    // The image goes out byte for byte as it lies in memory, so a change to the members of
    // ProjectileImage changes the format. Slots past the count are left out here;
    // encode_free_records keeps some values of every slot.
    const ProjectileImage image = encode_projectile(world.projectiles[i]);
    out.add_bytes({reinterpret_cast<const u8*>(&image), sizeof image});
  }
  return out;
}

// How units last stood in the sea, which their scripts are told only when it changes, and where aircraft steer.
RuntimeBytesWriter unit_surroundings(const Match& match) {
  const World& world = match.world;
  RuntimeBytesWriter out;
  out.add(world.reproduce_cursor, world.units_ticked);
  for (u32 unit = 1; unit < world.unit_count; ++unit) {
    // Places without a type are skipped, so each record has to name its unit. Some of what stays
    // behind in those places goes into the free records.
    if (!world.units[unit].type_index) continue;
    const Unit& u = world.units[unit];
    out.add(static_cast<u16>(unit), u.bob_phase, u.sea_occupy, u.state_flags, u.last_attacker);
    // Written for every unit with a type, whether it flies or not, so that all records are laid
    // out alike.
    const auto& air = match.air_drivers[unit];
    out.add(air.target_x, air.target_y, air.target_z, air.target_dx, air.target_dy, air.target_dz, air.target_heading);
  }
  return out;
}

void add_cursor(RuntimeBytesWriter& out, const sim::feature_runtime::FeatureCursor& cursor) {
  out.add(cursor.frame, cursor.timer, cursor.loops, cursor.sequence);
}

// Of units that want the same place one has come first, and units near each other are looked at in their own order.
RuntimeBytesWriter plot_occupants(const sim::spatial_state::World& map) {
  RuntimeBytesWriter out;
  // Plots and buckets have their sizes in front. The units at the end have none and run to the end
  // of the block.
  out.add(static_cast<u32>(map.plots.size()), static_cast<u32>(map.buckets.size()), map.off_grid.head);
  for (const auto& plot : map.plots) out.add(plot.ground_occupant, plot.air_occupant);
  for (const auto& bucket : map.buckets) out.add(bucket.head);
  // Buckets hold only the heads of their chains and the units hold the links, so the order within
  // a bucket comes back only from both together.
  for (const auto& unit : map.units) out.add(unit.next, unit.footprint_stamp);
  return out;
}

// Burning and falling features in their own order, in which they ask for chance.
RuntimeBytesWriter feature_pool(const World& world) {
  RuntimeBytesWriter out;
  out.add(world.feature_def_count, world.feature_list_active, world.feature_list_settled, world.feature_list_free);
  // Every record goes out, whichever list it is on. The list heads above, the next and prev links
  // and the slots in the plots below all refer to records, and leaving some out would break them.
  for (const auto& f : std::span{world.feature_records, world.feature_record_count}) {
    out.add(f.next, f.prev, f.position.x, f.position.y, f.position.z, f.velocity.x, f.velocity.y, f.velocity.z);
    out.add(f.angles.roll, f.angles.heading, f.angles.pitch);
    add_cursor(out, f.cursor);
    add_cursor(out, f.shadow_cursor);
    out.add(f.damage_taken, f.x, f.y, f.def, f.burn_ticks, f.flags);
  }
  for (const MapPlot& plot : std::span{world.plots, static_cast<std::size_t>(world.width_cells * world.height_cells)}) {
    out.add(plot.feature, plot.feature_slot, plot.flags);
  }
  return out;
}

}  // namespace

// Builds each block in full from the match, which it does not change, and then puts it into the
// bank. Routes, sightings, movement maps and scripts can throw. The blocks before them are then
// already in the bank, so what a throw leaves behind is not a whole save.
void save_write_continuity(const Match& match, Bank& bank) {
  // Has to come first, as the version and the blocks below go into the account that is open.
  bank_open_account(bank, "RuntimeContinuity");
  bank_set_int(bank, "Version", 1);
  put(bank, "Random Streams", random_streams(match));
  put(bank, "Wind Scheduler", wind(match.wind));
  put(bank, "Order Issue Ticks", order_issue_ticks(match));
  put(bank, "Player Unit Totals", player_unit_totals(match.world));
  put(bank, "Navigation Routes", navigation_routes(match));
  put(bank, "Player Sightings", player_sightings(match));
  put(bank, "Computer Player Runtime", computer_players(match.computer_players.get()));
  put(bank, "Path Search Jobs", path_search_jobs(match.search_jobs.jobs));
  put(bank, "Weapon Sweep Cursors", weapon_sweep_cursors(match));
  put(bank, "Movement Map Projection", movement_maps(match));
  put(bank, "Script Continuity", script_continuity(match));
  put(bank, "Projectile Pool", projectile_pool(match.world));
  put(bank, "Order Details", order_details(match));
  put(bank, "Dropped Goals", dropped_goals(match));
  put(bank, "Strategic Scores", strategic_scores(match));
  put(bank, "Squad Members", squad_members(match));
  put(bank, "Remembered Sight", remembered_sight(match.remembered_sight));
  put(bank, "Kill Board", kill_board(match.world));
  put(bank, "Unit Surroundings", unit_surroundings(match));
  put(bank, "Plot Occupants", plot_occupants(match.spatial_world));
  put(bank, "Feature Pool", feature_pool(match.world));
  bank_put_blob(bank, "Free Records", encode_free_records(match.world));
}

}  // namespace zq::data::persist
