// Continuity, as it is read: every block is checked whole before any of it counts.
#include <algorithm>
#include <cstring>
#include <set>

#include "data/legacy-defs.h"
#include "data/persist/bank.h"
#include "saves/continuity/blocks.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::data::persist {
namespace {

using continuity::Bytes;
using continuity::MatchOutline;
using continuity::need;

// Reads the continuity account of a bank into a Continuity, without a match at hand. Blocks with a
// layout known here go through the table of readers into typed fields; the others are turned into
// Restoration functions and queued in the order in which they are to run. Counts and sizes are
// compared with the bytes or with fixed limits, and a failed check is reported through need with a
// message of its own. The outline, taken from other accounts of the same bank, gives the limits
// for unit numbers and shots.
constexpr const char* computers_cut_short = "the saved computer-player runtime is truncated";
constexpr u32 most_players = 10;

// Nothing for a block that is missing or empty.
std::optional<Bytes> block(const Bank& bank, const char* name) {
  const auto found = bank_find_blob(bank, name);
  return found && !found->empty() ? found : std::nullopt;
}

void read_random(const Bank& bank, Continuity& out) {
  constexpr const char* invalid = "the saved simulation random streams are invalid";
  const auto bytes = block(bank, "Random Streams");
  // Unlike the blocks in the table, the streams are required. A missing version reads as 0 and is
  // refused like a wrong one. The eight bytes are two words, the shared stream first.
  need(bank_get_int(bank, "Version", 0) == 1 && bytes && bytes->size() == 8, invalid);
  RuntimeBytesReader in{*bytes, invalid};
  Continuity::Streams streams;
  in.read(streams.shared, streams.cosmetic);
  out.random = streams;
}

void read_wind(Bytes bytes, Continuity& out) {
  // Twelve fields of four bytes each, as the writer lays them down.
  need(bytes.size() == 48, "the saved wind scheduler has an invalid size");
  RuntimeBytesReader in{bytes, "the saved wind scheduler is truncated"};
  auto& w = out.wind.emplace();
  in.read(w.x, w.y, w.z, w.next_change, w.strength_divisor, w.heading);
  // The writer widens the heading to a full word; this skips the half that the field does not
  // hold.
  in.take(2);
  in.read(w.speed, w.strength);
  w.changed = in.get<u32>() != 0;
  in.read(w.min_speed, w.max_speed, w.now);
}

void read_movement_maps(Bytes bytes, Continuity& out) {
  constexpr u32 most_maps = 4096, longest_side = 4096, most_words = 1u << 24;
  // The least size is the version and the count; the upper limit is 128 MiB.
  need(bytes.size() >= 8 && bytes.size() <= 128u << 20, "the saved movement-map projections have an invalid size");
  RuntimeBytesReader in{bytes, computers_cut_short};
  need(in.get<u32>() == 1, "the saved movement-map projection version is unsupported");
  const u32 count = in.get<u32>();
  need(count <= most_maps, "the saved movement-map count is invalid");
  std::set<u32> keys;
  for (u32 i = 0; i < count; ++i) {
    SavedMovementMap& map = out.movement_maps.emplace_back();
    u32 words = 0;
    in.read(map.key, map.threshold, map.width, map.height, words);
    // A column takes one word for every 16 cells of height, rounded up: width 100 and height 50
    // need 100 * 4 = 400 words. The sides are limited before the product is formed, so it is at
    // most 4096 * 256 and cannot overflow.
    const bool sound = map.key && map.width <= longest_side && map.height <= longest_side && words <= most_words &&
                       words == map.width * ((map.height + 15) / 16);
    need(sound, "the saved movement-map dimensions are invalid");
    // Maps are applied by key, so a second one with the same key would silently replace the first.
    need(keys.insert(map.key).second, "the saved movement-map handles contain a duplicate");
    // The cells get a reader of their own over exactly their share of the bytes, and the outer
    // reader moves on to the next map.
    RuntimeBytesReader cells{in.take(std::size_t{words} * 4), computers_cut_short};
    map.cells.resize(words);
    for (u32& cell : map.cells) cell = cells.get<u32>();
  }
  in.expect_end("the saved movement-map projections contain trailing bytes");
}

void read_issue_ticks(Bytes bytes, Continuity& out) {
  // Four bytes of count, then twelve for each record: unit, spare, place and tick. One record
  // makes 16 bytes in all.
  need(bytes.size() >= 4 && (bytes.size() - 4) % 12 == 0, "the saved order issue ticks are invalid");
  RuntimeBytesReader in{bytes, "the saved order issue ticks are truncated"};
  const u32 count = in.get<u32>();
  // The product is formed in 64 bits. In 32 bits a count of 1073741825 would wrap to 12 and pass
  // for a single record.
  need(u64{count} * 12 == in.left(), "the saved order issue tick count is invalid");
  while (in.left()) {
    u16 unit = 0, spare = 0;
    u32 place = 0, tick = 0;
    in.read(unit, spare, place, tick);
    // An order is known by its unit and its place among that unit's orders, so the same unit may
    // occur often but each pair only once.
    need(unit && out.units.issue_ticks.try_emplace({unit, place}, tick).second,
         "the saved order issue ticks contain a duplicate or invalid key");
  }
}

void read_movement_classes(Bytes bytes, Continuity& out) {
  constexpr const char* invalid = "the saved movement classes are invalid";
  // There is no count in front: the size gives it, and the position of a word is the number of the
  // type. 16 bytes are the classes of types 0 to 3.
  need(bytes.size() % sizeof(u32) == 0, invalid);
  for (RuntimeBytesReader in{bytes, invalid}; in.left();) out.movement_classes.push_back(in.get<u32>());
}

void read_unit_totals(Bytes bytes, Continuity& out) {
  // Four bytes of count and 32 for each player, so 36 bytes hold one and 68 hold two. A record
  // begins with the player and a filler byte, which is skipped below.
  need(bytes.size() >= 4 && bytes.size() % 32 == 4, "the saved player unit totals are invalid");
  RuntimeBytesReader in{bytes, "the saved player unit totals are truncated"};
  const u32 count = in.get<u32>();
  // The count is limited first, so the 32-bit product is at most 320.
  need(count <= most_players && count * 32 == in.left(), "the saved player unit total count is invalid");
  std::set<u8> players;
  while (in.left()) {
    PlayerUnitTotals& t = out.unit_totals.emplace_back();
    t.player = in.get<u8>();
    in.take(1);
    in.read(t.units, t.created, t.metal_storage, t.energy_storage, t.metal_rates[0], t.metal_rates[1],
            t.energy_rates[0], t.energy_rates[1]);
    need(t.player < most_players && players.insert(t.player).second,
         "the saved player unit totals contain an invalid player");
  }
}

void read_navigation(Bytes bytes, Continuity& out) {
  constexpr const char* invalid = "the saved navigation routes contain an invalid record";
  // A route has eight bytes of head and 80 of points. All the places for points are stored, used
  // or not, which keeps the records equal in size; point_count tells how many of them matter.
  need(bytes.size() >= 4 && (bytes.size() - 4) % 88 == 0, "the saved navigation routes are invalid");
  RuntimeBytesReader in{bytes, "the saved navigation routes are truncated"};
  const u32 count = in.get<u32>();
  need(u64{count} * 88 == in.left(), "the saved navigation route count is invalid");
  while (in.left()) {
    sim::ground_orders::Navigation way;
    const u16 unit = in.get<u16>();
    way.nav_flags = in.get<u8>();
    way.point_count = in.get<u8>();
    way.search_tick = in.get<u32>();
    for (auto& point : way.points) in.read(point.x, point.z);
    need(unit && way.point_count <= way.points.size(), invalid);
    need(out.units.navigation.try_emplace(unit, way).second, invalid);
  }
}

void read_sightings(Bytes bytes, Continuity& out) {
  RuntimeBytesReader in{bytes, "the saved player sightings are truncated"};
  const u32 count = in.get<u32>();
  need(count <= most_players, "the saved player sighting count is invalid");
  std::set<u8> players;
  for (u32 i = 0; i < count; ++i) {
    SavedSightings& seen = out.sightings.emplace_back();
    u8 facility = 0;
    u16 sighted = 0, contacts = 0, spare = 0;
    in.read(seen.player, facility, sighted, contacts, spare, seen.refresh_tick);
    // The lists hold two bytes a unit, so 3 sighted and 2 contacts need 10 more bytes. This is
    // settled before the lists are resized.
    need(seen.player < most_players && facility <= 1 && std::size_t{2} * (sighted + contacts) <= in.left(),
         "the saved player sightings contain an invalid record");
    need(players.insert(seen.player).second, "the saved player sightings contain a duplicate player");
    seen.targeting_facility = facility != 0;
    seen.sighted.resize(sighted);
    seen.contacts.resize(contacts);
    for (u16& unit : seen.sighted) unit = in.get<u16>();
    for (u16& unit : seen.contacts) unit = in.get<u16>();
  }
  in.expect_end("the saved player sightings contain trailing bytes");
}

// Reads one unit's clocks from the middle of the script block and leaves the reader at the next
// record. The order of the fields must stay that of add_clocks, as nothing in the bytes marks
// where a part begins. A motion count of 0 is normal and leaves the axes empty.
void read_clocks(RuntimeBytesReader& in, sim::script_vm::ClockState& clocks) {
  constexpr u32 most_motions = 12288;
  const auto flag = [&](const char* complaint) {
    const u8 value = in.get<u8>();
    need(value <= 1, complaint);
    return value;
  };
  for (u8& gait : clocks.context_gait) gait = flag("the saved script gait state is invalid");
  for (u8& release : clocks.context_release) release = flag("the saved script gait state is invalid");
  for (u32& fraction : clocks.context_fraction) fraction = in.get<u32>();
  const u32 motions = in.get<u32>();
  need(motions <= most_motions, "the saved script motion clock count is invalid");
  for (u32 i = 0; i < motions; ++i) {
    auto& axis = clocks.axes.emplace_back();
    for (u8* part : {&axis.move_gait, &axis.turn_gait, &axis.move_release, &axis.turn_release}) {
      *part = flag("the saved script motion clock flag is invalid");
    }
    in.read(axis.move_fraction, axis.turn_fraction);
  }
}

void read_scripts(Bytes bytes, Continuity& out) {
  // The upper limit is 4 MiB for the scripts of all units together, which is why the writer leaves
  // out clocks that are not set.
  need(bytes.size() >= 8 && bytes.size() <= 4u << 20, "the saved script callbacks have an invalid size");
  RuntimeBytesReader in{bytes, computers_cut_short};
  need(in.get<u32>() == 2, "the saved script callbacks have an unsupported version");
  const u32 count = in.get<u32>();
  need(count <= 0xFFFF, "the saved script callback count is invalid");
  for (u32 i = 0; i < count; ++i) {
    SavedScriptCallbacks record;
    const u16 unit = in.get<u16>();
    record.script = in.get<u32>();
    for (u32& weapon : record.weapons) {
      // 0 means that the weapon has no callback; 1 to 3 are the tags that the writer accepts.
      weapon = in.get<u32>();
      need(weapon <= 3, "the saved script callback tag is invalid");
    }
    read_clocks(in, record.clocks);
    // Unit and script are tested before the insertion, so a record with a zero in either never
    // enters the map.
    need(unit && record.script && out.units.scripts.try_emplace(unit, std::move(record)).second,
         "the saved script callbacks contain an invalid record");
  }
  in.expect_end("the saved script callbacks contain trailing bytes");
}

void read_projectiles(Bytes bytes, Continuity& out) {
  constexpr u32 record = sizeof(ProjectileImage);
  need(bytes.size() >= 8, "the saved projectile pool has an invalid size");
  RuntimeBytesReader in{bytes, "the saved projectile pool is truncated"};
  need(in.get<u32>() == 1, "the saved projectile pool has an unsupported version");
  const u32 count = in.get<u32>();
  // Dividing the bytes avoids a product that could overflow. The remainder must be tested too, or
  // an incomplete last record would vanish in the rounding.
  need(in.left() % record == 0 && count == in.left() / record, "the saved projectile count does not fit its records");
  // Made even for a count of 0, so that an empty pool stays distinct from a missing one.
  auto& all = out.projectiles.emplace();
  for (u32 i = 0; i < count; ++i) {
    ProjectileImage image;
    // The bytes are copied into a local image, so they need no alignment. The layout of
    // ProjectileImage is thereby the saved format, and a change to its size or fields changes what
    // can be loaded.
    std::ranges::copy(in.take(record), reinterpret_cast<u8*>(&image));
    all.push_back(decode_projectile(image));
  }
}

// What the blocks say of units must lie within the match that the summary describes.
void check_units(const Continuity& saved, const MatchOutline& outline) {
  // A sighting must name a unit, so 0 is refused here, while a shot may lack its source or target.
  const auto unit = [&](u16 number) { return number != 0 && outline.holds(number); };
  for (const SavedSightings& seen : saved.sightings) {
    need(std::ranges::all_of(seen.sighted, unit) && std::ranges::all_of(seen.contacts, unit),
         "the saved player sightings do not fit this match");
  }
  if (!saved.projectiles) return;
  const auto known = [&](UnitRef unit) { return !unit || outline.holds(unit.index); };
  // The table of shots is as large as the unit limit asks for.
  const u32 limit = outline.units_per_player ? outline.units_per_player : 0xFFFF;
  // An outline without a unit limit counts as the largest one, 0xFFFF, so the check becomes wider
  // instead of refusing the save.
  const auto capacity = static_cast<std::size_t>(sim::weapon_execution::projectile_capacity(limit));
  need(saved.projectiles->size() <= capacity, "the saved projectile pool holds more than this match can");
  for (const Projectile& shot : *saved.projectiles) {
    // The upper limits of weapon and intercept are themselves allowed, and no_player is a valid
    // owner. The sign of intercept is tested before it is cast to an unsigned type.
    need(shot.weapon >= 0 && shot.weapon <= weapon_type_count && shot.owner <= no_player && known(shot.source_unit) &&
             known(shot.target_unit) && shot.intercept >= 0 && static_cast<std::size_t>(shot.intercept) <= capacity,
         "the saved projectile pool contains an invalid record");
  }
}

MatchOutline read_outline(Bank& bank) {
  // A missing account, a missing number and a number out of range all become 0, for not known: 500
  // is kept, 70000 is not.
  const i32 limit = bank_select_account(bank, "Summary") ? bank_get_int(bank, "maxunits", 0) : 0;
  const auto names = bank_select_account(bank, "Features") ? block(bank, "Feature Type Names") : std::nullopt;
  return {limit > 0 && limit <= 0xFFFF ? static_cast<u32>(limit) : 0, names.value_or(Bytes{})};
}

// Each row is optional and its reader fills parts of the Continuity that no other row touches, so
// the order here only decides which error shows first. A name must be the same as in
// save_write_continuity.
constexpr struct {
  const char* name;
  void (*read)(Bytes bytes, Continuity& out);
} blocks[] = {{"Wind Scheduler", read_wind},
              {"Movement Map Projection", read_movement_maps},
              {"Movement Classes", read_movement_classes},
              {"Order Issue Ticks", read_issue_ticks},
              {"Player Unit Totals", read_unit_totals},
              {"Navigation Routes", read_navigation},
              {"Player Sightings", read_sightings},
              {"Script Continuity", read_scripts},
              {"Projectile Pool", read_projectiles}};

}  // namespace

Continuity save_read_continuity(Bank& bank) {
  Continuity out;
  const MatchOutline outline = read_outline(bank);
  // Selected after the outline, because reading that moves the bank to other accounts and the
  // blocks below are looked up in the current one.
  if (!bank_select_account(bank, "RuntimeContinuity")) return out;
  read_random(bank, out);
  for (const auto& [name, read] : blocks) {
    if (const auto bytes = block(bank, name)) read(*bytes, out);
  }
  // Runs once the table is done, since it needs the sightings and the shots together with the
  // outline.
  check_units(out, outline);

  // Reads a block against the outline and queues its restoration; a missing block queues nothing.
  // The number of unit types is known only from the block of the computer players.
  const auto stage = [&](const continuity::Block* kind) {
    const auto bytes = block(bank, kind->name);
    if (!bytes) return;
    out.blocks.push_back(kind->read(*bytes, outline));
    if (kind == &continuity::computer_players) out.unit_type_count = continuity::saved_unit_types(*bytes);
  };
  stage(&continuity::path_search_jobs);
  stage(&continuity::weapon_sweep_cursors);
  // The version must match exactly. Otherwise none of the additions is staged, but the loop still
  // runs, because the computer players take their place from it.
  const bool with_additions = bank_get_int(bank, "Additions Version", 0) == continuity::additions_version;
  for (const continuity::Block* addition : continuity::additions) {
    if (with_additions) stage(addition);
    // Computer players look for ore among the features as they wake, and form their first squads and opinions.
    if (addition == &continuity::feature_pool) stage(&continuity::computer_players);
  }
  return out;
}

}  // namespace zq::data::persist
