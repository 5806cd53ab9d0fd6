/*
 * Reduces a tick of the world to hashes, and lays out hashes and units as fixed-size records and
 * text. Two digests exist side by side: `sample_tick_record` folds moving units and player stocks
 * into 32-bit hashes, while `tick_digest` keeps a 64-bit hash for each section and folds them into
 * a total. Unit sections and unit text both read `unit_field_value`, so a section that differs
 * between two runs can be followed to a field in the text. The order of folding is part of each
 * hash: fields, slots or sections that change places change the digests.
 */
#include "sim/match-runtime/digests/trace.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <iterator>

#include "base/enum-rows.h"
#include "base/look-up.h"
#include "sim/match-runtime/players.h"

namespace zq::sim::trace {

namespace {

// The first word of a record, by which a reader tells the two layouts apart, as both are 24 bytes
// long.
constexpr u32 tick_record_kind = 1, section_record_kind = 16;

// How the unit log prints a field.
enum class Print : u8 { number, signed_number, bits };

struct FieldRow {
  UnitField field;
  const char* name;
  Print print;
};

// The rows stand in the order of UnitField, since a field's number is used as its index here.
constexpr FieldRow field_rows[] = {
    {UnitField::type, "type", Print::number},
    {UnitField::owner, "owner", Print::number},
    {UnitField::flags, "flags", Print::bits},
    {UnitField::state, "state", Print::bits},
    {UnitField::health, "health", Print::signed_number},
    {UnitField::build, "build", Print::bits},
    {UnitField::x, "x", Print::bits},
    {UnitField::y, "y", Print::bits},
    {UnitField::z, "z", Print::bits},
    {UnitField::heading, "heading", Print::number},
    {UnitField::pitch, "pitch", Print::signed_number},
    {UnitField::bank, "bank", Print::signed_number},
    {UnitField::parent, "parent", Print::number},
    {UnitField::piece, "piece", Print::signed_number},
    {UnitField::movement, "movement", Print::number},
    {UnitField::speed, "speed", Print::bits},
    {UnitField::order, "order", Print::number},
    {UnitField::order_kind, "order_kind", Print::number},
    {UnitField::w0_target_a, "w0_target_a", Print::signed_number},
    {UnitField::w0_target_b, "w0_target_b", Print::signed_number},
    {UnitField::w0_reload, "w0_reload", Print::number},
    {UnitField::w0_flags, "w0_flags", Print::bits},
    {UnitField::w0_stockpile, "w0_stockpile", Print::number},
    {UnitField::w1_target_a, "w1_target_a", Print::signed_number},
    {UnitField::w1_target_b, "w1_target_b", Print::signed_number},
    {UnitField::w1_reload, "w1_reload", Print::number},
    {UnitField::w1_flags, "w1_flags", Print::bits},
    {UnitField::w1_stockpile, "w1_stockpile", Print::number},
    {UnitField::w2_target_a, "w2_target_a", Print::signed_number},
    {UnitField::w2_target_b, "w2_target_b", Print::signed_number},
    {UnitField::w2_reload, "w2_reload", Print::number},
    {UnitField::w2_flags, "w2_flags", Print::bits},
    {UnitField::w2_stockpile, "w2_stockpile", Print::number},
};
// A field added to the enum without a row, or a row out of place, stops the build instead of
// printing values under wrong names.
static_assert(std::size(field_rows) == unit_field_count && base::rows_in_order(field_rows, &FieldRow::field));

// The exact bit pattern, not a rounded number: 1.0 gives 0x3f800000, and 0.0 and -0.0 count as
// different.
u32 bits(f32 value) { return std::bit_cast<u32>(value); }
// Keeps the sign over 32 bits: -1 becomes 0xffffffff, which the unit log can print as -1 again.
u32 extended(i16 value) { return static_cast<u32>(i32{value}); }

// The index goes in only if `unit_of` finds the carrier; otherwise the answer is 0, as for a unit
// that is not carried.
u32 carrier(const World& world, const Unit& unit) {
  return unit_of(world, unit.carried_by) ? unit.carried_by.index : 0;
}

// `part` counts in the order of the five fields that UnitField lists for a weapon; what is beyond
// 3 reads the stockpile.
u32 weapon_value(const UnitWeapon& weapon, u32 part) {
  switch (part) {
    case 0:
      return extended(weapon.target_unit);
    case 1:
      return extended(weapon.target_z);
    case 2:
      return weapon.reload_left;
    case 3:
      return weapon.weapon_flags;
    default:
      return weapon.stockpile;
  }
}

// A slot past the end of `sides` reads as an empty side, so a short or empty span is allowed.
UnitSide side_of(std::span<const UnitSide> sides, u32 slot) { return base::at_or(sides, slot, {}); }

// Lowest byte first, whatever the byte order of the machine: 0x01020304 is stored as 04 03 02 01.
// The caller sees to it that `offset + bytes` stays within the array.
template <std::size_t size>
void put(std::array<u8, size>& out, std::size_t offset, u64 value, std::size_t bytes = 4) {
  for (std::size_t i = 0; i < bytes; ++i) out[offset + i] = static_cast<u8>(value >> (8 * i));
}

// FNV-1a over the lowest `bytes` bytes of the value, the lowest first. Because bytes are taken by
// shifting, the hash does not depend on the byte order of the machine.
u64 fold_bytes(u64 hash, u64 value, u32 bytes) {
  for (u32 i = 0; i < bytes; ++i) hash = (hash ^ (value >> (8 * i) & 0xFF)) * 0x100000001b3;
  return hash;
}

}  // namespace

// --- Names ---

const char* section_name(Section section) {
  constexpr base::EnumRow<Section, const char*> names[] = {{Section::total, "total"},
                                                           {Section::units, "units"},
                                                           {Section::weapons, "weapons"},
                                                           {Section::orders, "orders"},
                                                           {Section::projectiles, "projectiles"},
                                                           {Section::players, "players"},
                                                           {Section::random, "random"}};
  static_assert(base::rows_in_order(names));
  return base::said_or(names, section, "unknown");
}

// Not called by the engine.
const char* unit_field_name(UnitField field) {
  // A number past the last row gets the name "unknown".
  return base::at_or(field_rows, static_cast<u32>(field), {field, "unknown", Print::number}).name;
}

Section unit_field_section(UnitField field) {
  // Tested first, because the order fields lie between those of the unit and those of the weapons;
  // the comparison below relies on that layout.
  if (field == UnitField::order || field == UnitField::order_kind) return Section::orders;
  return field < UnitField::order ? Section::units : Section::weapons;
}

u32 unit_field_value(const World& world, const Unit& unit, const UnitSide& side, UnitField field) {
  switch (field) {
    case UnitField::type:
      return unit.type_index;
    case UnitField::owner:
      return unit.player_id;
    case UnitField::flags:
      return unit.state_flags;
    case UnitField::state:
      return unit.activation;
    case UnitField::health:
      return extended(unit.health);
    case UnitField::build:
      return bits(unit.build_remaining);
    case UnitField::x:
      return static_cast<u32>(unit.x);
    case UnitField::y:
      return static_cast<u32>(unit.y);
    case UnitField::z:
      return static_cast<u32>(unit.z);
    case UnitField::heading:
      return unit.heading;
    case UnitField::pitch:
      return extended(unit.pitch);
    case UnitField::bank:
      return extended(unit.roll);
    case UnitField::parent:
      return carrier(world, unit);
    case UnitField::piece:
      return extended(unit.carried_piece);
    case UnitField::movement:
      return side.movement;
    case UnitField::speed:
      return side.speed;
    case UnitField::order:
      return side.order;
    case UnitField::order_kind:
      return side.order_kind;
    default: {
      // The weapon fields are 15 in a row, five for each of three weapons. `w1_reload` is 7 places
      // after `w0_target_a`: 7 / 5 picks weapon 1 and 7 % 5 picks part 2. A field beyond them
      // gives 0.
      const u32 place = static_cast<u32>(field) - static_cast<u32>(UnitField::w0_target_a);
      return place < 15 ? weapon_value(unit.weapons[place / 5], place % 5) : 0;
    }
  }
}

// --- Digests ---

u32 tick_fold(u32 hash, u32 value) { return std::rotl((hash ^ value) * 16777619, 13); }
u64 digest_fold(u64 hash, u32 value) { return fold_bytes(hash, value, 4); }

// Folding the four bytes of a word, lowest first, gives the same hash as `digest_fold` on that
// word.
u64 digest_bytes(u64 hash, std::span<const u8> bytes) {
  for (const u8 byte : bytes) hash = fold_bytes(hash, byte, 1);
  return hash;
}

TickRecord sample_tick_record(const World& world, std::span<const UnitSide> sides, u32 core_random) {
  TickRecord record{.tick = static_cast<u32>(world.game_tick), .random = core_random};
  const auto fold = [&](std::initializer_list<u32> values) {
    for (u32 value : values) record.unit_hash = tick_fold(record.unit_hash, value);
  };
  for (u32 slot = 1; slot < world.unit_count; ++slot) {
    const Unit& unit = world.units[slot];
    const UnitSide& side = side_of(sides, slot);
    // Units without a ground runtime or out of play are left out here, though `digest_units` takes
    // them in. With no sides at all, count and hash therefore stay 0.
    if (!side.movement || !(unit.state_flags & unit_state::in_play)) continue;
    ++record.units;
    fold({unit.type_index});
    if (unit.type_index != 0) {
      fold({extended(unit.health), bits(unit.build_remaining), unit.activation,
            unit.state_flags & unit_state::layer_mask, unit.carried_by != no_unit});
    }
    // A carried unit is described by its carrier and piece; its own coordinates do not enter this
    // hash. The test is on the link itself, so a link that leads to no unit still comes here and
    // folds 0 as the carrier.
    if (unit.carried_by != no_unit) {
      fold({carrier(world, unit), extended(unit.carried_piece)});
    } else {
      // Pitch and roll are widened without their sign here: -1 goes in as 0xffff, whereas
      // `unit_field_value` gives 0xffffffff.
      fold({static_cast<u32>(unit.x), static_cast<u32>(unit.y), static_cast<u32>(unit.z), unit.heading,
            static_cast<u16>(unit.pitch), static_cast<u16>(unit.roll), side.speed});
    }
  }
  for (const Player& player : all_players(world)) {
    // Folded before the skip, so a player who turns inactive changes the hash.
    record.player_hash = tick_fold(record.player_hash, player.active);
    if (player.active == 0) continue;
    // Metal before energy; `digest_players` has them the other way round.
    record.player_hash = tick_fold(tick_fold(record.player_hash, bits(player.metal)), bits(player.energy));
  }
  return record;
}

namespace {

void digest_units(const World& world, std::span<const UnitSide> sides, TickDigest& digest) {
  for (u32 slot = 1; slot < world.unit_count; ++slot) {
    const Unit& unit = world.units[slot];
    if (unit.type_index == 0) continue;
    for (Section section : {Section::units, Section::weapons, Section::orders}) {
      // The slot opens the unit's part in all three sections, so equal units in different slots
      // still give different hashes. The three counts stay equal.
      digest[section].value = digest_fold(digest[section].value, slot);
      ++digest[section].count;
    }
    // One pass in the order of UnitField feeds the three sections in turn, each field going where
    // `unit_field_section` sends it.
    for (u32 i = 0; i < unit_field_count; ++i) {
      const auto field = static_cast<UnitField>(i);
      u64& value = digest[unit_field_section(field)].value;
      value = digest_fold(value, unit_field_value(world, unit, side_of(sides, slot), field));
    }
  }
}

void digest_projectiles(const World& world, SectionDigest& digest) {
  // Without a projectile table the section keeps its starting value and a count of 0.
  if (!world.projectiles) return;
  // A negative count is taken as none; cast directly, it would become a huge number of rounds for
  // the loop.
  digest.count = static_cast<u32>(std::max(world.projectile_count, 0));
  const auto fold = [&](u32 value) { digest.value = digest_fold(digest.value, value); };
  const auto fold_vector = [&](const FixedVec3& vector) {
    for (i32 part : {vector.x, vector.y, vector.z}) fold(static_cast<u32>(part));
  };
  for (u32 i = 0; i < digest.count; ++i) {
    const Projectile& shot = world.projectiles[i];
    fold(i);
    fold(static_cast<u32>(shot.weapon));
    fold_vector(shot.position);
    fold_vector(shot.velocity);
    fold_vector(shot.target);
    for (u32 value :
         {u32{shot.heading}, u32{shot.pitch}, static_cast<u32>(shot.speed), static_cast<u32>(shot.expiry_tick),
          shot.source_unit.number(), shot.target_unit.number(), u32{static_cast<u16>(shot.burst_left)},
          static_cast<u32>(shot.intercept), u32{shot.owner}, u32{shot.state}}) {
      fold(value);
    }
  }
}

void digest_players(const World& world, SectionDigest& digest) {
  const auto fold = [&](u32 value) { digest.value = digest_fold(digest.value, value); };
  for (u32 p = 0; p < player_count; ++p) {
    const Player& player = world.players[p];
    fold(p);
    fold(player.active);
    // An inactive player leaves its index and a 0 in the hash but is not counted, so the count is
    // that of active players.
    if (player.active == 0) continue;
    ++digest.count;
    // Kills and losses go in as their low 16 bits with the sign spread: 0x9c40 is folded as
    // 0xffff9c40.
    for (u32 value :
         {u32{player.controller}, u32{player.player_id}, bits(player.energy), bits(player.metal),
          bits(player.energy_storage), bits(player.metal_storage), u32{player.units_owned}, player.units_created,
          extended(static_cast<i16>(player.kills)), extended(static_cast<i16>(player.losses))}) {
      fold(value);
    }
  }
}

// Folds the tick, then the value and count of each section, so that comparing one number covers
// the whole tick.
u64 total_of(const TickDigest& digest, const std::optional<SectionDigest>& rule_state) {
  u64 total = fold_bytes(digest_basis, digest.tick, 4);
  const auto add = [&](const SectionDigest& section) {
    total = fold_bytes(fold_bytes(total, section.value, 8), section.count, 4);
  };
  // Starts at 1, since section 0 is the total itself.
  for (u32 i = 1; i < section_count; ++i) add(digest.sections[i]);
  // Rule state has no section of its own. If the total differs while the sections agree, the
  // difference lies here or in the tick.
  if (rule_state) add(*rule_state);
  return total;
}

}  // namespace

TickDigest tick_digest(const World& world, std::span<const UnitSide> sides, const RandomState& random,
                       const std::optional<SectionDigest>& rule_state) {
  TickDigest digest{.tick = static_cast<u32>(world.game_tick)};
  // Set for the sections before the folding starts; those that meet no data keep this value.
  for (SectionDigest& section : digest.sections) section.value = digest_basis;
  digest_units(world, sides, digest);
  digest_projectiles(world, digest[Section::projectiles]);
  digest_players(world, digest[Section::players]);
  digest[Section::random].value = digest_fold(digest_fold(digest_basis, random.core), random.lcg);
  // Comes last, because it reads what the lines above have filled in.
  digest[Section::total].value = total_of(digest, rule_state);
  return digest;
}

// --- Text and files ---

u32 format_unit(const World& world, u32 slot, std::span<const UnitSide> sides, u32 tick, char* buffer, u32 capacity) {
  u32 length = 0;
  // What no longer fits is still counted.
  const auto place = [&] { return length < capacity ? buffer + length : nullptr; };
  // Once the text has outgrown the buffer, `snprintf` gets a null pointer and a size of 0, which
  // it permits: it writes nothing and still answers the length. With a capacity of 10 and a length
  // of 14, room is 10 - 10 = 0.
  const auto room = [&] { return capacity - std::min(length, capacity); };
  // `snprintf` answers a negative number on an error, which must not shorten the length.
  const auto add = [&](int written) { length += static_cast<u32>(std::max(written, 0)); };
  add(std::snprintf(place(), room(), "tick=%u slot=%u", tick, slot));
  // A slot outside the world prints its tick and slot and no fields, so `world.units` is not read
  // past its count.
  const std::span<const FieldRow> shown{field_rows, slot < world.unit_count ? unit_field_count : 0};
  for (const auto& [field, name, print] : shown) {
    const u32 value = unit_field_value(world, world.units[slot], side_of(sides, slot), field);
    if (print == Print::number) add(std::snprintf(place(), room(), " %s=%u", name, value));
    if (print == Print::signed_number) add(std::snprintf(place(), room(), " %s=%d", name, static_cast<i32>(value)));
    if (print == Print::bits) add(std::snprintf(place(), room(), " %s=0x%08x", name, value));
  }
  add(std::snprintf(place(), room(), "\n"));
  return length;
}

// Bytes 0 to 4 are set by the list, 5 to 7 stay 0, the record size is at 8 and the seed at 12,
// which fills the 16 bytes.
std::array<u8, trace_header_bytes> encode_header(u32 seed) {
  std::array<u8, trace_header_bytes> out{'Z', 'Q', 'T', '1', 1};
  put(out, 8, trace_record_bytes);
  put(out, 12, seed);
  return out;
}

std::array<u8, trace_record_bytes> encode_tick_record(const TickRecord& record) {
  std::array<u8, trace_record_bytes> out{};
  std::size_t offset = 0;
  // Six words of four bytes fill the record exactly; a seventh would be written past its end.
  for (u32 value : {tick_record_kind, record.tick, record.units, record.unit_hash, record.player_hash, record.random}) {
    put(out, offset, value);
    offset += 4;
  }
  return out;
}

std::array<u8, trace_record_bytes> encode_section_record(u32 tick, Section section, const SectionDigest& digest) {
  std::array<u8, trace_record_bytes> out{};
  put(out, 0, section_record_kind);
  put(out, 4, tick);
  put(out, 8, static_cast<u32>(section));
  // The hash takes bytes 12 to 19, so the count follows at 20 and ends the record at 24.
  put(out, 12, digest.value, 8);
  put(out, 20, digest.count);
  return out;
}

}  // namespace zq::sim::trace
